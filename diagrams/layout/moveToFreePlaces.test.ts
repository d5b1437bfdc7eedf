import { expect, test } from 'vitest';
import { emptyLayout } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { moveToFreePlaces } from './moveToFreePlaces.ts';

test('a new table without a free place in its schema goes where the other schemas move least', () => {
  const inSales = ['customers', 'orders', 'refunds'];
  const model = {
    id: 'model',
    buckets: [
      { id: 'sales', collectionIds: inSales },
      { id: 'stock', collectionIds: ['parts'] },
      { id: 'staff', collectionIds: ['people'] },
    ],
    collections: [...inSales, 'parts', 'people'].map((id) => ({ id })),
  } as unknown as Model;
  const box = (id: string, x: number, y: number) => ({ id, x, y, width: 300, height: 100 });
  const frame = (id: string, x: number, y: number, height: number) => ({ id, x, y, width: 428, height });
  const layout = {
    ...emptyLayout,
    erd: [box('customers', 144, 144), box('orders', 144, 280), box('refunds', 0, 0)].concat(
      box('parts', 604, 144),
      box('people', 144, 550),
    ),
    buckets: [frame('sales', 80, 80, 374), frame('stock', 540, 80, 238), frame('staff', 80, 486, 238)],
  };
  const moved = moveToFreePlaces({ model, layout, ids: ['refunds'], near: { x: 144, y: 144 } });
  expect(moved.erd.filter(({ id }) => id !== 'refunds').map(({ id, x, y }) => [id, x, y])).toEqual([
    ['customers', 144, 144],
    ['orders', 144, 280],
    ['parts', 604, 144],
    ['people', 144, 720],
  ]);
});
