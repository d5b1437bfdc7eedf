/*
 * Checks how boxes are moved, raised and added, on the model's diagram and on diagram views. The
 * tests share one layout with two boxes side by side, one of which the definitions show too.
 * Several compare by identity, since unchanged layouts and boxes must remain the same objects.
 */
import { expect, test } from 'vitest';
import { addContainerBoxes, addNewBox, moveLayoutBoxes, putInFront, type NewBox } from './boxes.ts';
import { emptyLayout, type ErdBox, type ErdLayout } from '../../model/layout.ts';

const measures = {
  width: 144_000,
  height: 144_000,
  padding: 80,
  defaultCollectionWidth: 240,
  defaultCollectionHeight: 100,
};
const people: ErdBox = { id: 'people', x: 100, y: 200, width: 240, height: 100 };
const pets: ErdBox = { id: 'pets', x: 500, y: 200, width: 240, height: 100 };
/**
 * The copy in the definitions has another x, so that a move of the wrong one would show.
 */
const layout: ErdLayout = {
  ...emptyLayout,
  erd: [people, pets],
  erdDefinitions: { entities: ['people'], erd: [{ ...people, x: 0 }], decorativeSymbols: [] },
};

test('a box that the definitions show too is moved on the model’s diagram', () => {
  const moved = moveLayoutBoxes(layout, [{ id: 'people', x: 1, y: 2 }]);

  expect(moved.erdDefinitions).toEqual(layout.erdDefinitions);
  expect(moved.erd[0]).toEqual({ ...people, x: 1, y: 2 });
});

test('boxes that stay where they are remain the same records', () => {
  // One box is moved to where it already is and the other id does not exist, so neither counts as
  // a change.
  expect(moveLayoutBoxes(layout, [people, { id: 'unknown', x: 1, y: 1 }])).toBe(layout);
  expect(moveLayoutBoxes(layout, [{ ...people, x: 0 }]).erd[1]).toBe(pets);
});

// At x 400, people reaches to 640 and covers pets, which starts at 500. At 100 it ends at 340 and
// touches nothing. Pets at 200 covers people, but already comes later in the list, so the order
// stays.
test.each([
  ['onto a later one', 'people', 400, ['pets', 'people']],
  ['beside it', 'people', 100, ['people', 'pets']],
  ['onto an earlier one', 'pets', 200, ['people', 'pets']],
])('a box that is put %s lies in front', (_, id, x, order) => {
  // The move comes first, because overlaps are judged by the new places.
  const moved = moveLayoutBoxes(layout, [{ id, x, y: 250 }]);
  expect(putInFront(moved, new Set([id]), undefined).erd.map((box) => box.id)).toEqual(order);
});

/**
 * A copy is shifted by a quarter of its source: 100 + 240 / 4 = 160 and 200 + 100 / 4 = 225. An x
 * of 0 is replaced by the padding of 80, while the given y of 300 is kept.
 */
const newBoxes: readonly [string, NewBox, Partial<ErdBox>][] = [
  ['a copy lands on its source', { id: 'a', sourceId: 'people' }, { x: 160, y: 225, width: 240, height: 100 }],
  ['0 is no place', { id: 'a', x: 0, y: 300 }, { x: 80, y: 300, width: 240, height: 100, color: {} }],
];
test.each(newBoxes)('new box: %s', (_, box, expected) => {
  // New boxes are appended, so index 2 follows people and pets.
  expect(addNewBox(layout, { box, measures }).erd[2]).toMatchObject(expected);
});

test('a box is never added twice, and a diagram view has boxes of its own', () => {
  const withView = { ...layout, diagramViews: [{ id: 'view', entities: [], buckets: [{ id: 'shop', x: 0, y: 0 }] }] };
  const added = addNewBox(withView, { box: { id: 'plants' }, diagramId: 'view', measures });
  const placed = addContainerBoxes(
    withView,
    [
      { id: 'shop', x: 5, y: 6 },
      { id: 'farm', x: 7, y: 8, width: 10 },
    ],
    'view',
  );

  expect(addNewBox(layout, { box: { id: 'people' }, measures })).toBe(layout);
  expect(added.erd).toBe(layout.erd);
  expect(added.diagramViews?.[0]?.entities).toMatchObject([{ id: 'plants', x: 80 }]);
  // The existing shop is moved, not listed twice, and farm loses its width because only id and
  // coordinates are stored.
  expect(placed.diagramViews?.[0]?.buckets).toEqual([
    { id: 'shop', x: 5, y: 6 },
    { id: 'farm', x: 7, y: 8 },
  ]);
});
