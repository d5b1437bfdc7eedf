/*
 * Runs whole models through validateModel and compares the marks that its result puts on them.
 * Most models are one small entity with a single flaw, so an expected mark can be traced to one
 * rule. Besides the rules, the tests hold on to three promises: right marks leave the record as it
 * is, outdated marks go away, and a slow regular expression can't stall the check. Pauses are
 * replaced by a function that returns at once.
 */
import { expect, test } from 'vitest';
import { builtInTargets, mongoDbTarget as target } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { shopModel } from '../../testing/exampleShop.ts';
import { getNewContainer, getNewEntity, getEmptyModel, getView } from '../items/newEntities.ts';
import { getField } from '../items/newFields.ts';
import { validateModel } from './validateModel.ts';

/**
 * validateModel gives undefined when all marks are right, so the model itself is returned then,
 * and tests can use `toBe` to prove that nothing was replaced.
 */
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

// Each row has the values of a field and the marks expected after the check. A minimum of 9 above
// a maximum of 2 marks both ends, and the duplicate mark on the name has to survive beside them.
// The nested repetition in `^(a+)+$` makes matching 45 letters and a `!` grow exponentially, so no
// verdict is expected and the field stays unmarked. In the last row a mark without a cause
// disappears, along with the whole `error`.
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

// The entity starts with the mark `old`, which has no cause. It must be gone in both rows, whether
// a new mark takes its place or none is left.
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

test.each([
  [{}, { Indxs: true }],
  [{ indxKey: [{ keyId: 'a' }] }, undefined],
  // It has all columns.
  [{ indxType: 'Columnstore', clusteredIndx: true }, undefined],
])('an index of a table with %j marks the table %j', async (index, marks) => {
  const properties = [{ id: 'a', name: 'a', type: 'int' }];
  const entity = withEntity({ properties, Indxs: [{ id: 'i', indxName: 'i', ...index }] });
  // The index properties used here belong to a target with tables, so the model is given that
  // target's link instead of the one withEntity sets.
  const model = { ...entity, appTarget: exampleTarget.target.link };
  const marked = (await validateModel({ target: exampleTarget, model, breathe: async () => {} }))?.(model) ?? model;
  expect(marked.collections![0]!.quorvelanMeta?.validationErrors).toEqual(marks);
});

// Columns `a` and `b` form the composite key together and stay unmarked. Only `c`, which claims to
// be the primary key by itself, is at fault.
test('beside a composite primary key, a column that says it is the primary key is marked', async () => {
  const listed = { type: 'int', primaryKey: true, compositePrimaryKey: true };
  const properties = [
    { id: 'a', name: 'a', ...listed },
    { id: 'b', name: 'b', ...listed },
    { id: 'c', name: 'c', type: 'int', primaryKey: true },
  ];
  const model = { ...withEntity({ properties }), appTarget: exampleTarget.target.link };
  const marked = await validateModel({ target: exampleTarget, model, breathe: async () => {} });
  expect(marked?.(model).collections![0]!.properties!.map(({ error }) => error)).toEqual([
    undefined,
    undefined,
    { primaryKey: true },
  ]);
});

// The entity takes its fields from the definition `d` and stores only differences. Field `a`
// inherits a maximum of 2 and sets a minimum of 9 itself, so the conflict shows only once both are
// merged. Field `c` has no entry yet and gets one for its mark, after the existing ones, whose
// order is kept.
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
  // Other entities may derive from the same definition, so it has to remain the very same record.
  expect(marked.vodaravoDefinitions).toBe(vodaravoDefinitions);
  // A second check finds the stored marks right and changes nothing, so marking settles after one
  // pass.
  expect(await check(marked)).toBe(marked);
});

test('the expressions of a plugin judge relationships, and none of them can hold the check up', async () => {
  const validationRegularExpressions = { relationshipName: '^(a+)+$' };
  const ends = { relationshipType: 'Foreign Key', parentField: [], childField: [] };
  // The name `b` breaks the expression, `aa` fits it, and 60 letters with a `!` would take
  // exponential time to refuse. That last one is expected to stay unmarked, like a valid name.
  const relationships = ['b', 'aa', `${'a'.repeat(60)}!`].map((name) => ({ id: name, name, ...ends }));
  const model = withEntity({}, { relationships });
  const plugin = { ...target, validationConfigJSON: { validationRegularExpressions } };

  const mark = await validateModel({ target: plugin, model, breathe: async () => {} });
  expect(mark?.(model).relationships?.map(({ quorvelanMeta }) => quorvelanMeta)).toEqual([
    { validationErrors: { name: true } },
    undefined,
    undefined,
  ]);
});

test.each([...builtInTargets, exampleTarget].map((each) => [each.target.link, each] as const))(
  'nothing that is new in %s has a mark',
  async (_, target) => {
    // One field of each type in the target's structure, so the defaults of every type are held
    // against that target's rules.
    const properties = Object.keys(target.fieldConfiguration.structure).map((type) => getField({ target, type }));
    const model = {
      ...getEmptyModel(target),
      buckets: [getNewContainer({ target })],
      collections: [{ ...getNewEntity({ target }), properties }],
      views: [getView({ target })],
    };
    // Compared by content, since what counts is that no mark appears, whether or not a function is
    // returned.
    expect((await validateModel({ target, model, breathe: async () => {} }))?.(model) ?? model).toEqual(model);
  },
);
