import { expect, test } from 'vitest';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { findPathOfField, getForeign, setParents, type FieldNode } from './fieldNodes.ts';
import { addNodeWithReordering, getNestedCollectionsBranch, makeTreeByProperties, type PathNode } from './pathTree.ts';

const reference: Field = {
  id: 'ref',
  type: 'reference',
  refType: 'model',
  ref: 'node',
  refIdPath: ['model', 'definitions', 'node'],
};
const node: Field = {
  id: 'node',
  name: 'Node',
  type: 'document',
  properties: [
    { id: 'a/b', name: 'a/b', type: 'string' },
    { ...reference, id: 'next' },
  ],
};
const list: Field = { id: 'list', name: 'list', type: 'array', properties: [{ ...reference, arrayItem: true }] };
const model: Model = {
  id: 'model',
  appTarget: 'JSON',
  modelName: '',
  buckets: [{ id: 'shop', name: 'Shop' }],
  collections: [
    { id: 'order', collectionName: 'Order', bucketId: 'shop', properties: [list] },
    { id: 'line', collectionName: 'Line', parentCollection: 'order' },
    { id: 'loop', collectionName: 'Loop', parentCollection: 'loop' },
  ],
  definitions: { id: 'definitions', name: 'definitions', type: 'definitions', properties: [node] },
};
const { collections = [], buckets = [], definitions } = model;

const open = (parent: FieldNode, ...places: readonly number[]): FieldNode =>
  places.reduce((opened, place) => opened.getChildren()[place]!, parent);
const order = setParents({ model, data: collections[0]!, collections, buckets, resolvesReferences: true });

test('a reference shows its definition, but never itself again', () => {
  const item = open(order, 0, 0);

  expect([item.name, item.ids]).toEqual(['[0][Node]', ['ref', 'node']]);
  expect(open(item, 1)).toMatchObject({ isRef: false, ids: ['next'] });
  expect(open(item, 1).getChildren()).toEqual([]);
});

test('a picked field knows its ids and its names', () => {
  const field = open(order, 0, 0, 0);
  const definition = open(setParents({ model, data: definitions! }), 0);

  expect(getForeign({ model, item: field })).toEqual(['order', 'list', 'ref', 'node', 'a/b']);
  expect(findPathOfField(field)).toBe('#/Shop/Order/properties/list/properties/0/properties/a%2Fb');
  expect(getForeign({ model, item: definition })).toEqual(['model', 'definitions', 'node']);
  expect(getForeign({ model, item: definition, isExternalDefinition: true })).toEqual(['definitions', 'node']);
});

const path = (id: string, ...properties: readonly PathNode[]): PathNode => ({
  id,
  type: id,
  ...(properties.length > 0 && { properties }),
});

test('branches are merged, and known children stand in their order', () => {
  const tree = [path('modelDefinitions'), path('databases', path('noBucket')), path('databases', path('shop'))].reduce(
    addNodeWithReordering,
    path('model'),
  );

  expect(tree).toEqual(path('model', path('databases', path('shop'), path('noBucket')), path('modelDefinitions')));
});

test('the way to a field leads through the entities around its own', () => {
  const branch = getNestedCollectionsBranch(model, path('line'), collections[1]!);

  expect(branch).toMatchObject({
    id: 'order',
    properties: [{ id: 'nestedCollections', properties: [{ id: 'line' }] }],
  });
  expect(getNestedCollectionsBranch(model, path('loop'), collections[2]!)).toEqual(path('loop'));
  expect(makeTreeByProperties([list], ['list', 'ref'])).toMatchObject({ id: 'list', properties: [{ id: 'ref' }] });
  expect(makeTreeByProperties([list], ['list', 'gone'])).toBeUndefined();
});
