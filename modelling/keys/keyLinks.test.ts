/*
 * Checks that key links are found from the rows that name a field, and that dropping such rows
 * leaves indexes meaningful. The models are minimal: in the first two tests the links come from
 * the key rows alone, so the entity that owns a key needn't contain the field.
 */
import { expect, test } from 'vitest';
import { couchbaseTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { field } from '../../testing/documentModels.ts';
import { getKeyLinks, mapKeyRows } from './keyLinks.ts';

test('finds the keys and indexes that name a field', () => {
  const model: Model = {
    id: 'model',
    appTarget: 'MONGODB',
    modelName: '',
    collections: [
      {
        id: 'order',
        collectionName: 'Order',
        properties: [{ id: 'total', type: 'numeric' }],
        indexes: [
          { id: 'by-total', key: [{ keyId: 'total', type: 'ascending' }] },
          { id: 'by-number', key: [{ keyId: 'number' }] },
        ],
      },
    ],
  };

  // The list must match in length too, so a link from by-number, which names another field, would
  // fail here.
  expect(getKeyLinks(mongoDbTarget, model, 'total')).toMatchObject([
    {
      path: ['order'],
      parentFieldKeyword: 'indexes',
      groupItemId: 'by-total',
      fieldKeyword: 'key',
      logicType: 'mongoDbIndex',
    },
  ]);
  expect(getKeyLinks(mongoDbTarget, { ...model, collections: [] }, 'total')).toEqual([]);
});

test('containers name fields by their path, and fields name fields', () => {
  const segments = [{ id: 'segment', segmentKey: [{ keyId: 'total' }] }];
  const model: Model = {
    id: 'model',
    appTarget: 'COUCHBASE',
    modelName: '',
    buckets: [
      { id: 'shop', name: 'Shop', indexes: [{ id: 'index', indxKey: [{ id: 'row', path: ['order', 'total'] }] }] },
    ],
    collections: [
      {
        id: 'order',
        collectionName: 'Order',
        properties: [{ id: 'key', type: 'string', primaryKey: true, primaryKeyStructure: segments }],
      },
    ],
  };

  // The bucket's row has no keyId; its field is the last id of the path, here total. Collections
  // are read before buckets, which fixes the order of the links.
  expect(getKeyLinks(couchbaseTarget, model, 'total')).toMatchObject([
    {
      path: ['order', 'key'],
      parentFieldKeyword: 'primaryKeyStructure',
      groupItemId: 'segment',
      fieldKeyword: 'segmentKey',
    },
    { path: ['shop'], parentFieldKeyword: 'indexes', groupItemId: 'index', keyPath: ['order', 'total'] },
  ]);
});

test('an index keeps the place of a field that is gone, since it would be another one without it', () => {
  const properties = [field('total', 'numeric'), field('number', 'numeric')];
  const indexes = [
    { id: 'index', key: [{ keyId: 'total' }, { keyId: 'number' }] },
    { id: 'alone', key: [{ keyId: 'total' }] },
  ];
  const item = { id: 'order', properties, indexes };
  const request = { target: mongoDbTarget, item, category: 'collection' } as const;

  // In index, number is still there, so total leaves a placeholder that keeps number second. In
  // alone nothing but the placeholder would remain, so the list is emptied, while the index itself
  // stays.
  expect(mapKeyRows({ ...request, change: (row) => (row.keyId === 'total' ? undefined : row) })).toEqual({
    ...item,
    indexes: [
      { id: 'index', key: [{ name: 'total', isLost: true }, { keyId: 'number' }] },
      { id: 'alone', key: [] },
    ],
  });
  // Checks identity, not just equality: when no row changes, the very same item must come back.
  expect(mapKeyRows({ ...request, change: (row) => row })).toBe(item);
});
