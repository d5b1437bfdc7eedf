/*
 * Checks the defaults of new indexes and of new key parts, and the sorting of entities within one
 * container.
 */
import { expect, test } from 'vitest';
import { dynamoDbTarget, mongoDbTarget } from '../../config/builtInTargets.ts';
import { checkDependency } from '../../config/descriptors/checkDependency.ts';
import { getPropertyConfig } from '../../config/descriptors/search.ts';
import { getEntityLevel } from '../../config/levels/levelConfigs.ts';
import type { Entity } from '../../model/entity.ts';
import { sortEntities } from './entityLists.ts';
import { getIndex, getPropertyKeyDefaultData } from './indexes.ts';

test('a new index has no key yet', () => {
  const entity: Entity = { id: 'order', collectionName: 'Order' };
  expect(getIndex({ target: mongoDbTarget, entity, id: 'new' })).toMatchObject({
    id: 'new',
    name: 'New Index',
    key: [],
  });
});

test('a new index of DynamoDB shows the capacity that it gets, unless its table is on demand', () => {
  for (const capacityMode of ['Provisioned', 'On-demand']) {
    const index = getIndex({ target: dynamoDbTarget, entity: { id: 'order', collectionName: 'order', capacityMode } });
    // The descriptor of the capacity field is looked up in the target's own configuration, so the
    // test fails if the default index and the condition for showing the field no longer fit
    // together.
    const [shown] = getPropertyConfig(
      getEntityLevel(dynamoDbTarget).flatMap(({ structure }) => structure),
      ['indexes'],
    )!.structure!.filter(({ fieldKeyword }) => fieldKeyword === 'readCapacity');
    expect(checkDependency({ condition: shown!.dependency!, item: index })).toBe(capacityMode === 'Provisioned');
  }
});

// A list of types presets its first one, and an empty list presets none. With several properties,
// a select takes its first option and a text its default value. `nulls` has no options, so its
// preset is empty and left out of the row.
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

/**
 * `more` is spread last, so that a test can put an entity into another container.
 */
const entity = (id: string, collectionName: string, more: Partial<Entity> = {}): Entity => ({
  id,
  collectionName,
  bucketId: 'shop',
  ...more,
});

test('the entities of a container are sorted in the places that they have', () => {
  // The container `shop` holds the places 0, 2 and 3, which are filled with T1, T9 and T10 in this
  // order. `Log` belongs elsewhere and stays at place 1. Numbers in names compare by value, or T10
  // would come before T9.
  const entities = [entity('a', 'T10'), entity('b', 'Log', { bucketId: 'log' }), entity('c', 'T9'), entity('d', 'T1')];

  expect(sortEntities({ entities, bucketId: 'shop' }).map(({ collectionName }) => collectionName)).toEqual([
    'T1',
    'Log',
    'T9',
    'T10',
  ]);
});
