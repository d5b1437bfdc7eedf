/*
 * Checks on one small layout that a container's box is calculated from its shown members, and is
 * returned only if it differs from the stored one. The box outside containers and the container
 * without members add nothing to the result.
 */
import { expect, test } from 'vitest';
import { getCalculatedUiData } from './containers.ts';
import { emptyLayout, type ErdBox, type ErdLayout } from '../../model/layout.ts';

const box = (id: string, x: number): ErdBox => ({ id, x, y: 200, width: 240, height: 100 });
const mainModel = {
  buckets: [
    { id: 'shop', name: 'Shop', collectionIds: ['orders'] },
    { id: 'empty', name: 'Empty' },
  ],
  collections: [
    { id: 'orders', collectionName: 'Orders', bucketId: 'shop' },
    { id: 'plants', collectionName: 'Plants' },
  ],
  views: [{ id: 'open', name: 'Open orders', bucketId: 'shop' }],
  decorativeSymbols: [{ id: 'note', name: '', type: 'annotation', bucketId: 'shop' }],
} as const;
const dbLevel: ErdLayout = {
  ...emptyLayout,
  erd: [box('orders', 200), box('open', 600), box('plants', 2000)],
  decorativeSymbols: [box('note', 1000)],
};
const question = { mainModel, dbLevel, measures: { padding: 80 } };

test('a container encloses its entities, views and annotations with room around them', () => {
  // The members get 64 on each side: x is 200 - 64 = 136, and the right edge is 1000 + 240 + 64 =
  // 1304, so the width is 1168.
  const shop = { id: 'shop', x: 136, y: 136, width: 1168, height: 228 };

  expect(getCalculatedUiData(question)).toEqual([shop]);
  expect(getCalculatedUiData({ ...question, dbLevel: { ...dbLevel, buckets: [shop] } })).toEqual([]);
  // Only the first box still counts, so the width is 240 + 2 * 64 = 368.
  expect(
    getCalculatedUiData({ ...question, hideModelViews: true, dbLevel: { ...dbLevel, decorativeSymbols: [] } }),
  ).toEqual([{ ...shop, width: 368 }]);
});
