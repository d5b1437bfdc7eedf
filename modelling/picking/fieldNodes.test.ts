/*
 * Checks the tree in which fields are chosen by opening nodes one after another. Children exist
 * only once `getChildren` is called, so `open` walks down by place, each step starting from the
 * node before. Picked nodes are then turned into id paths by going back up through their parents.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../model/model.ts';
import { field, referTo } from '../../testing/documentModels.ts';
import { getForeign, setParents, type FieldNode } from './fieldNodes.ts';

/**
 * `next` refers to the definition that contains it, so resolving it at every level would never
 * end.
 */
const node = field('node', 'document', { name: 'Node', properties: [field('a/b', 'string'), referTo('node', 'next')] });
const list = field('list', 'array', { properties: [referTo('node', 'ref', { name: '', arrayItem: true })] });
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

  // The reference has no name, so its place `[0]` stands in front of the definition's name.
  expect([item.name, item.ids]).toEqual(['[0][Node]', ['ref', 'node']]);
  // The ids above `next` are `order`, `list`, `ref` and `node`. As its definition `node` is among
  // them, the reference is shown as a plain item.
  expect(open(item, 1)).toMatchObject({ isRef: false, ids: ['next'] });
  expect(open(item, 1).getChildren()).toEqual([]);
});

test('a column of a view has its own name alone', () => {
  const shown = { ref: 'a/b', refType: 'collectionReference', refIdPath: ['order', 'total'] } as const;
  const total = field('total', 'number');
  const orders = { ...collections[0]!, properties: [total] };
  const view = { id: 'view', name: 'View', properties: [field('column', 'reference', { ...shown, name: 'sum' })] };
  const node = setParents({ model: { ...model, collections: [orders] }, data: view, resolvesReferences: true });
  // For a `collectionReference` the name of the definition isn't appended, but both ids are still
  // kept.
  expect(open(node, 0)).toMatchObject({ name: 'sum', isRef: true, ids: ['column', 'total'] });
});

test('a picked field knows its ids', () => {
  const field = open(order, 0, 0, 0);
  const definition = open(setParents({ model, data: definitions! }), 0);

  // The way up ends at the entity, so its container `shop` isn't in the path.
  expect(getForeign({ model, item: field })).toEqual(['order', 'list', 'ref', 'node', 'a/b']);
  // The model's id is put before the block of definitions, unless `isExternalDefinition` is set.
  expect(getForeign({ model, item: definition })).toEqual(['model', 'definitions', 'node']);
  expect(getForeign({ model, item: definition, isExternalDefinition: true })).toEqual(['definitions', 'node']);
});
