import { describe, expect, test } from 'vitest';
import { jsonTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import type { Entity } from '../../model/entity.ts';
import { getComplexItemsCount, getNestedElementsCount, sortEntities } from './entityLists.ts';
import { getCollectionClosestSiblingIndex, getIndex, getPropertyKeyDefaultData } from './indexes.ts';
import { handleNestedCollections } from './nestedEntities.ts';

test('a new index has no key yet', () => {
  const entity: Entity = { id: 'order', collectionName: 'Order' };
  expect(getIndex({ target: mongoDbTarget, entity, id: 'new' })).toMatchObject({
    id: 'new',
    name: 'New Index',
    key: [],
  });
});

test.each([
  [['ascending', 'descending'], { keyId: 'a', type: 'ascending' }],
  [[], { keyId: 'a' }],
  [
    {
      order: { propertyType: 'select', options: ['ASC', 'DESC'] },
      nulls: { propertyType: 'select' },
      length: { propertyType: 'text', defaultValue: '10' },
    },
    { keyId: 'a', order: 'ASC', length: '10' },
  ],
])('a part of a key of the types %j begins as %j', (types, row) => {
  expect(getPropertyKeyDefaultData('a', types)).toEqual(row);
});

const entity = (id: string, collectionName: string, more: Partial<Entity> = {}): Entity => ({
  id,
  collectionName,
  bucketId: 'shop',
  ...more,
});

test('imported entities that name their parent are joined with it, inside of one container', () => {
  const elsewhere = entity('c', 'Order', { bucketId: 'log' });

  expect(
    handleNestedCollections([entity('a', 'Order'), entity('b', 'Line', { parentCollection: 'Order' }), elsewhere]),
  ).toEqual([
    entity('a', 'Order', { childCollection: ['b'] }),
    entity('b', 'Line', { parentCollection: 'a' }),
    elsewhere,
  ]);
});

describe('the entities of a container', () => {
  const entities = [entity('a', 'T10'), entity('b', 'Log', { bucketId: 'log' }), entity('c', 'T9'), entity('d', 'T1')];

  test('are sorted in the places that they have', () => {
    expect(sortEntities({ entities, bucketId: 'shop' }).map(({ collectionName }) => collectionName)).toEqual([
      'T1',
      'Log',
      'T9',
      'T10',
    ]);
  });

  test('have neighbours', () => {
    const from = (index: number, direction: 'up' | 'down') =>
      getCollectionClosestSiblingIndex({ target: jsonTarget, entities, index, direction });

    expect([from(2, 'up'), from(0, 'down'), from(0, 'up'), from(3, 'down')]).toEqual([0, 2, 0, 3]);
  });
});

test('counts the fields at every depth', () => {
  const properties = [{ id: 'a', type: 'document', properties: [{ id: 'b', type: 'string' }] }];

  expect(getNestedElementsCount(entity('e', 'E', { properties }))).toBe(2);
  expect(getComplexItemsCount(jsonTarget, entity('e', 'E', { properties }))).toBe(1);
});
