/*
 * Runs the placement of boxes on the example shop or on small hand-made layouts and compares
 * coordinates, heights and overlaps afterwards. The cases share one constant source, from which
 * they derive their own model and layout by spreading. A single helper builds the request, so a
 * case names only what differs from the plain call. Some cases check exact numbers, others only
 * that nothing overlaps, which leaves the arrangement free to change.
 */
import { expect, test } from 'vitest';
import type { Entity } from '../../model/entity.ts';
import { emptyLayout, type ErdLayout, type Rectangle } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { placeInContainer } from '../../modelling/entities/membership.ts';
import { createShopSource } from '../../testing/exampleShop.ts';
import { findFaults } from '../../testing/invariants.ts';
import { countOverlaps } from '../../testing/countOverlaps.ts';
import { placeNewObjects } from './placeNewObjects.ts';

const { model: shop, layout: shopLayout, target, options } = createShopSource();
/**
 * Whatever is in `more` is spread last, so it can also replace the shared target, as the graph
 * case does.
 */
const place = (model: Model, layout: ErdLayout, more = {}) =>
  placeNewObjects({ document: { model, layout }, target, options, ...more });
/**
 * Boxes and containers are counted separately, because a container rightly covers its own members.
 */
const getOverlaps = ({ erd, decorativeSymbols, buckets }: ErdLayout) => [
  countOverlaps([...erd, ...decorativeSymbols]),
  countOverlaps(buckets as readonly Rectangle[]),
];
const createEntity = (id: string, fieldCount: number, bucketId?: string): Entity => ({
  id,
  type: 'object',
  collectionName: id,
  ...(bucketId && { bucketId }),
  properties: Array.from({ length: fieldCount }, (_, index) => ({
    id: `${id} ${index}`,
    name: 'name',
    type: 'string',
  })),
});

test('a model without boxes gets them, each in the size of its content', async () => {
  const { model, layout } = await place(shop, emptyLayout);

  // Sorting compares each pair as text, so the order in which the boxes were created doesn't
  // matter here.
  expect(layout.erd.map(({ id, height }) => [id, height]).toSorted()).toEqual([
    ['customers', 105],
    ['openOrders', 32],
    ['orders', 69],
  ]);
  expect(getOverlaps(layout)).toEqual([0, 0]);
  expect(findFaults({ ...model, diagramViews: [] }, layout)).toEqual([]);
});

test('new boxes stand beside the rest or join their container; its neighbour makes room', async () => {
  const added = [createEntity('wide', 300), ...['a', 'b', 'c', 'd'].map((id) => createEntity(id, 9, 'sales'))];
  const { layout } = await place({ ...shop, collections: [...shop.collections!, ...added] }, shopLayout);
  const wide = layout.erd.find(({ id }) => id === 'wide')!;

  // New boxes are appended, so the first three are the old ones, which must keep both their places
  // and their sizes.
  expect(layout.erd.slice(0, 3)).toEqual(shopLayout.erd);
  expect(getOverlaps(layout)).toEqual([0, 0]);
  expect(countOverlaps([wide, ...(layout.buckets as readonly Rectangle[])])).toBe(0);
  // The expected heights further down, 122 for 5 fields and 392 for 20, mean 18 per field and 32
  // besides. 300 fields would thus take 5432, so this box is cut off at a maximum.
  expect(wide.height).toBe(1000);
});

test('an entity that another container got leaves the frame of the old one', async () => {
  const stock = ['a', 'b'].map((id) => createEntity(id, 9, 'stock'));
  const buckets = [...shop.buckets!, { id: 'stock', name: 'stock', collectionIds: ['a', 'b'] }];
  const { model, layout } = await place(
    { ...shop, buckets, collections: [...shop.collections!, ...stock] },
    shopLayout,
  );
  // By now `b` has a box, so nothing is unplaced. Without `movedIds`, the call would return the
  // document as it is and leave `b` inside the frame of its former container.
  const moved = await place(placeInContainer(model, ['b'], 'sales'), layout, { movedIds: ['b'] });
  expect(getOverlaps(moved.layout)).toEqual([0, 0]);
});

test('changed entities are measured again, unless a person has sized them, and fitted in diagram views', async () => {
  const options = [{ id: 'customers', autoWidth: false, autoHeight: false }];
  const diagramViews = [{ id: 'billing', entities: shopLayout.erd.filter(({ id }) => id === 'orders') }];
  const sized = { ...shopLayout, options, diagramViews };
  const { layout } = await place(shop, sized, { changedIds: ['customers', 'orders'] });
  // Only `orders` takes its measured 69. `customers` keeps 100 since its options fix both sides,
  // although its content would need 105 as in the first test. The remaining box isn't among the
  // changed ones.
  expect(layout.erd.map(({ height }) => height)).toEqual([100, 69, 100]);
  expect(layout.expandCollections).toEqual(['orders']);
});

test('what a changed entity would cover makes room, also in rectangles; with enough of it, all stays', async () => {
  const sizes = { width: 150, height: 70 };
  const erd = [
    { id: 'changed', x: 100, y: 100, ...sizes },
    { id: 'below', x: 100, y: 300, ...sizes },
    { id: 'beside', x: 400, y: 100, ...sizes },
  ];
  const decorativeSymbols = [{ id: 'around', x: 80, y: 80, width: 190, height: 310 }];
  const grow = async (fieldCount: number) => {
    const collections = erd.map(({ id }) => createEntity(id, id === 'changed' ? fieldCount : 2));
    const model = {
      ...shop,
      collections,
      views: [],
      decorativeSymbols: [{ id: 'around', name: '', type: 'rectangle' as const }],
    };
    const { layout } = await place(model, { ...emptyLayout, erd, decorativeSymbols }, { changedIds: ['changed'] });
    return [...layout.erd, ...layout.decorativeSymbols].map(({ y, height }) => [y, height]);
  };

  // The changed box ends at 100 + 122 = 222, still 78 above the one below, so no other box moves.
  expect(await grow(5)).toEqual([
    [100, 122],
    [300, 70],
    [100, 70],
    [80, 310],
  ]);
  // The changed box now ends at 492, past 300, where the next one began. That one moves down by
  // 224 to 524, which leaves a gap of 32. The rectangle grows by 220 and ends at 610, so it still
  // encloses the moved box, which ends at 594.
  expect(await grow(20)).toEqual([
    [100, 392],
    [524, 70],
    [100, 70],
    [80, 530],
  ]);
});

test('it ends when it is cancelled', async () => {
  // The signal is aborted before the call starts, and its reason itself must arrive as the
  // rejection.
  await expect(place(shop, emptyLayout, { signal: AbortSignal.abort('enough') })).rejects.toBe('enough');
});

test('in a graph target, each new entity has a node of the graph view too', async () => {
  const graphTarget = { ...target, featuresConfigJSON: { graphDB: true } };
  const { layout } = await place(shop, emptyLayout, { target: graphTarget });

  // `openOrders` gets a box in the first test but no node here, as nodes are only made for the
  // model's collections.
  expect(layout.graphView?.erd.map(({ id }) => id)).toEqual(['customers', 'orders']);
});
