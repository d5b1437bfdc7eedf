import { expect, test } from 'vitest';
import { atOnce } from '../../common/breathe.ts';
import { compareModelObjects } from '../../compare/visual/compareModels.ts';
import type { ComparedRow } from '../../compare/visual/comparison.ts';
import { takeSide } from '../../compare/visual/decisions.ts';
import { mergeModels } from '../../compare/merging/mergeModels.ts';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import { emptyLayout } from '../../model/layout.ts';
import type { Field } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { shopModel } from '../../testing/exampleShop.ts';
import { films, networkTarget } from '../../testing/graphPlugin.ts';
import { getPropertyTabs } from './propertyLines.ts';

type Change = Pick<Field, 'type'> & Partial<Field>;

const createModel = (field: Change): Model => ({
  id: 'shop',
  appTarget: 'PLAINSQL',
  modelName: 'Shop',
  collections: [
    { id: 'orders', type: 'object', collectionName: 'orders', properties: [{ id: 'total', name: 'total', ...field }] },
  ],
  definitions: {
    id: 'definitions',
    type: 'definitions',
    properties: [{ id: 'money', name: 'money', type: 'numeric' }],
  },
});

test.each<[name: string, right: Change, lines: readonly string[]]>([
  ['another type', { type: 'string', childType: 'varchar' }, ['Type: int > varchar']],
  [
    'a definition',
    {
      type: 'reference',
      refType: 'model',
      $ref: '#model/definitions/money',
      refIdPath: ['shop', 'definitions', 'money'],
    },
    ['Type: int > reference', '$ref:  > #model/definitions/money'],
  ],
])('a field that has become %s says so in the words of the properties pane', (_name, right, lines) => {
  const target = exampleTarget;
  const toSide = (field: Change) => ({ model: createModel(field), layout: emptyLayout });
  const sides = { left: toSide({ type: 'numeric', childType: 'int' }), right: toSide(right) };
  const comparison = atOnce(compareModelObjects({ target, ...sides }));
  const tabs = getPropertyTabs({ comparison, row: comparison.differences[0]!, displayName: 'business' });
  expect(
    tabs.flatMap((tab) =>
      tab.lines.flatMap((line) => (line.difference ? `${line.name}: ${line.left} > ${line.right}` : [])),
    ),
  ).toEqual(lines);
});

test('the model doesn’t repeat its relationships, which have rows of their own', () => {
  const side = { model: shopModel, layout: emptyLayout };
  const comparison = atOnce(compareModelObjects({ target: mongoDbTarget, left: side, right: side }));
  const tabs = getPropertyTabs({ comparison, row: comparison.root, displayName: 'business' });
  expect(tabs.flatMap((tab) => tab.lines.map((line) => line.name))).not.toContain('relationships');
});

test('the merged model says what it has: an index isn’t there without a field that wasn’t taken', () => {
  const indexes = [{ id: 'byNote', name: 'byNote', key: [{ keyId: 'note', type: 'ascending' }] }];
  const note: Field = { id: 'note', name: 'note', type: 'string' };
  const collections = shopModel.collections!.map((entity) =>
    entity.id === 'orders' ? { ...entity, indexes, properties: [...entity.properties!, note] } : entity,
  );
  const left = { model: shopModel, layout: emptyLayout };
  const right = { ...left, model: { ...shopModel, collections } };
  const comparison = atOnce(compareModelObjects({ target: mongoDbTarget, left, right }));
  const [orders, added] = comparison.differences as [ComparedRow, ComparedRow];
  const all = takeSide(comparison, 'right');

  for (const [decisions, key] of [
    [all, 'note (ascending)'],
    [new Map(all).set(added.key, { resolution: false }), ''],
  ] as const) {
    const { model } = atOnce(mergeModels(comparison, decisions));
    const merged = { model, item: indexById(model.collections).get('orders')! };
    const tabs = getPropertyTabs({ comparison, row: orders, displayName: 'business', merged });
    const line = tabs.flatMap(({ lines }) => lines).find(({ name }) => name === 'Key');
    expect(line).toMatchObject({ left: '', right: 'note (ascending)', merged: key });
  }
});

test('an edge of a graph has the properties of relationships', () => {
  const [edge, ...others] = films.model.relationships!;
  const relationships = [{ ...edge!, name: 'PLAYED_IN', description: 'A role' }, ...others];
  const right = { ...films, model: { ...films.model, relationships } };
  const comparison = atOnce(compareModelObjects({ target: networkTarget, left: films, right }));
  const tabs = getPropertyTabs({ comparison, row: comparison.differences[0]!, displayName: 'business' });
  const changed = tabs.flatMap(({ name, lines }) =>
    lines.flatMap((line) => (line.difference ? `${name}: ${line.name}` : [])),
  );
  expect(changed).toEqual(['Details: Business name', 'Details: Description']);
});
