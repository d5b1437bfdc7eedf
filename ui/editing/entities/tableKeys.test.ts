/*
 * Runs the key thunks on a small DynamoDB table and looks at the resulting fields and indexes. The
 * cases cover moving and clearing the table's own keys, and local indexes that have to follow its
 * partition key.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../../model/model.ts';
import type { WindowServices } from '../../store/services.ts';
import { createWindowStore, type Thunk } from '../../store/store.ts';
import { changeIndexType, changePartitionKey, changeSortKey, changeTableKey } from './tableKeys.ts';

const field = (id: string, others = {}) => ({ id, type: 'string', name: id, ...others });
/**
 * The index begins with day as its partition key, while the table has customer, so taking over the
 * table's key is a visible change.
 */
const model: Model = {
  id: 'shop',
  appTarget: 'DYNAMODB',
  modelName: 'Shop',
  collections: [
    {
      id: 'orders',
      type: 'object',
      collectionName: 'orders',
      properties: [field('customer', { partitionKey: true }), field('day', { sortKey: true }), field('total')],
      indexes: [{ id: 'byTotal', name: 'byTotal', partitionKey: [{ keyId: 'day' }] }],
    },
  ],
};

/**
 * Each call starts from a new store with the same model, then runs the thunks in order, so tests
 * don't affect one another.
 */
const run = (...thunks: readonly Thunk[]) => {
  const { dispatch, getState } = createWindowStore({
    services: {} as WindowServices,
    isChecked: true,
    preloadedState: { mainModel: model },
  });
  thunks.forEach((thunk) => dispatch(thunk));
  return getState().mainModel.collections?.[0];
};

test('a table has one partition key and one sort key, which are different fields', () => {
  // Day was the sort key and gives that up as it becomes the partition key. Customer loses its
  // mark, which leaves the table without a sort key.
  expect(run(changePartitionKey({ path: ['orders', 'day'] }))?.properties).toEqual([
    field('customer'),
    field('day', { partitionKey: true }),
    field('total'),
  ]);
  // The sort key moves from day to total. Then an undefined field id clears the partition key from
  // customer and marks no other field.
  expect(
    run(
      changeSortKey({ path: ['orders', 'total'] }),
      changeTableKey({ tableId: 'orders', key: 'partitionKey', fieldId: undefined }),
    )?.properties,
  ).toEqual([field('customer'), field('day'), field('total', { sortKey: true })]);
});

test('a local index takes over the partition key of its table', () => {
  const selected = { category: 'collection', path: ['orders'] } as const;
  const propertyPath = [{ key: 'indexes', id: 'byTotal' }];
  // Besides the key, `includeSortKey` is switched on, though the change named only `lsi`.
  expect(run(changeIndexType({ selected, fieldKeyword: 'lsi', value: true, propertyPath }))?.indexes).toEqual([
    { id: 'byTotal', name: 'byTotal', lsi: true, partitionKey: [{ keyId: 'customer' }], includeSortKey: true },
  ]);
});

test('a local index goes on with another partition key when its table does', () => {
  const selected = { category: 'collection', path: ['orders'] } as const;
  const propertyPath = [{ key: 'indexes', id: 'byTotal' }];
  // The index goes from day to customer when it becomes local, and on to total with the table.
  const table = run(
    changeIndexType({ selected, fieldKeyword: 'lsi', value: true, propertyPath }),
    changePartitionKey({ path: ['orders', 'total'] }),
  );
  expect(table?.indexes).toMatchObject([{ id: 'byTotal', partitionKey: [{ keyId: 'total' }] }]);
});
