import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { shopModel } from '../../testing/exampleShop.ts';
import { validateModel } from './validateModel.ts';

const check = async (model: Model) =>
  (await validateModel({ target, model, breathe: async () => {} }))?.(model) ?? model;
const withEntity = (entity: object, more = {}) =>
  ({
    id: 'm',
    modelName: 'm',
    appTarget: 'MONGODB',
    collections: [{ id: 'e', collectionName: 'e', ...entity }],
    ...more,
  }) as Model;

test('a sound model stays the same record', async () => expect(await check(shopModel)).toBe(shopModel));

test.each([
  [{ type: 'numeric', mode: 'integer32', default: 1.5 }, { default: true }],
  [
    { type: 'string', minLength: 9, maxLength: 2, error: { name: 'duplicate' } },
    { name: 'duplicate', minLength: true, maxLength: true },
  ],
  [{ type: 'string', pattern: '^a+$', default: 'b' }, { default: true }],
  [{ type: 'string', pattern: '^(a+)+$', default: `${'a'.repeat(45)}!`, sample: `${'a'.repeat(45)}!` }, undefined],
  [{ type: 'string', minLength: 1, error: { minLength: true } }, undefined],
])('%j deep in an entity is marked %j', async (values, marks) => {
  const model = withEntity({
    properties: [{ id: 'o', name: 'o', type: 'document', properties: [{ id: 'f', name: 'f', ...values }] }],
  });
  expect((await check(model)).collections![0]!.properties![0]!.properties![0]!.error).toEqual(marks);
});

test.each([
  [[], { indexes: true }],
  [[{ keyId: 'f', type: 'ascending' }], undefined],
])('an index with the keys %j marks its entity %j', async (key, marks) => {
  const model = withEntity({
    indexes: [{ id: 'i', name: 'i', key }],
    quorvelanMeta: { validationErrors: { old: true } },
  });
  expect((await check(model)).collections![0]!.quorvelanMeta?.validationErrors).toEqual(marks);
});

test('the marks of a polyglot entity stand in its differences, beside what it has removed', async () => {
  const fields = [
    { id: 'a', name: 'a', type: 'string', maxLength: 2 },
    { id: 'b', name: 'b', type: 'string' },
    { id: 'c', name: '$c', type: 'string' },
  ];
  const vodaravoDefinitions = {
    id: 'v',
    properties: [{ id: 'd', name: 'd', definitionEntityType: 'collection', properties: fields }],
  };
  const removed = { id: 'b', referenceDiffDeleted: true };
  const reference = {
    type: 'reference',
    refType: 'vodaravo',
    ref: 'd',
    refIdPath: ['v', 'd'],
    referenceDiff: { properties: [removed, { id: 'a', minLength: 9 }] },
  };

  const marked = await check(withEntity(reference, { vodaravoDefinitions }));
  expect(marked.collections![0]!.referenceDiff).toEqual({
    properties: [
      removed,
      { id: 'a', minLength: 9, error: { minLength: true, maxLength: true } },
      { id: 'c', error: { name: true } },
    ],
  });
  expect(marked.vodaravoDefinitions).toBe(vodaravoDefinitions);
  expect(await check(marked)).toBe(marked);
});
