import { expect, test } from 'vitest';
import {
  calcCollectionPutPosition,
  calcCollectionPutPositions,
  getEntityRelativePosition,
  getGraphConnectionRelativePosition,
} from './putPosition.ts';
import { emptyLayout, type ErdBox, type ErdLayout } from '../../model/layout.ts';

const measures = {
  width: 144_000,
  height: 144_000,
  padding: 80,
  defaultCollectionWidth: 240,
  defaultCollectionHeight: 100,
};
const box = (id: string, x: number, y: number): ErdBox => ({ id, x, y, width: 240, height: 100 });

test('entities that arrive together stand in a run, each high enough for its fields', () => {
  const entities = [
    { id: 'a', fields: 5 },
    { id: 'b', fields: 2 },
    { id: 'c', fields: 0 },
  ];
  const boxes = calcCollectionPutPositions(emptyLayout, { entities, measures, countFields: ({ fields }) => fields });

  expect(boxes).toEqual([
    { id: 'a', x: 80, y: 80, width: 240, height: 101 },
    { id: 'b', x: 100, y: 100, width: 240, height: 100 },
    { id: 'c', x: 120, y: 120, width: 240, height: 100 },
  ]);
});

test('a new entity starts in the corner of its container', () => {
  const shop: ErdLayout = { ...emptyLayout, buckets: [{ id: 'shop', x: 500, y: 300 }] };
  const taken: ErdLayout = { ...shop, erd: [box('a', 564, 364)] };

  expect(calcCollectionPutPosition(shop, { measures, containerId: 'shop' })).toEqual({ x: 564, y: 364 });
  expect(calcCollectionPutPosition(taken, { measures, containerId: 'shop' })).toEqual({ x: 584, y: 384 });
});

test('the pointer’s place is taken as it is, otherwise a free corner in sight', () => {
  const request = {
    holder: emptyLayout,
    measures,
    category: 'collection',
    viewPosition: { x: 980, y: 480 },
    zoom: 0.5,
  };

  expect(getEntityRelativePosition({ ...request, category: 'collection', mousePosition: { x: 3, y: 4 } })).toEqual({
    x: 3,
    y: 4,
  });
  expect(getEntityRelativePosition({ ...request, category: 'collection' })).toEqual({ x: 2000, y: 1000 });
  expect(getEntityRelativePosition({ ...request, category: 'collection', skipCalculations: true })).toBeUndefined();
});

test('a graph connection stands in the gap between its ends', () => {
  const layout = { ...emptyLayout, erd: [box('people', 0, 0), box('pets', 400, 0)] };
  const ends = { parentCollection: 'pets', childCollection: 'people' };

  expect(getGraphConnectionRelativePosition(ends, { layout, measures, viewPosition: { x: 0, y: 0 }, zoom: 1 })).toEqual(
    {
      x: 320,
      y: 50,
    },
  );
});
