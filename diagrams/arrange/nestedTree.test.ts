import { expect, test } from 'vitest';
import type { Entity } from '../../model/entity.ts';
import { placeNestedTree } from './nestedTree.ts';

const entity = (id: string, ...childCollection: string[]): Entity => ({ id, collectionName: id, childCollection });
const box = (id: string, width = 240, height = 100) => ({ id, x: 500, y: 200, width, height });
const boxes = [box('shop'), box('order'), box('customer', 300), box('line')];

test.each([
  // The order takes as much room as what is nested in it.
  ['below', false, { shop: [500, 200], order: [335, 330], customer: [605, 330], line: [335, 460] }],
  ['to the right', true, { shop: [500, 200], order: [770, 135], customer: [770, 265], line: [1040, 135] }],
])('nested entities stand %s', (_side, isVertical, expected) => {
  // A damaged file may lead back to the beginning.
  const entities = [
    entity('shop', 'order', 'customer'),
    entity('order', 'line'),
    entity('customer'),
    entity('line', 'shop'),
  ];
  const places = placeNestedTree({ entities, boxes, rootId: 'shop', isVertical });
  expect(Object.fromEntries([...places].map(([id, { x, y }]) => [id, [x, y]]))).toEqual(expected);
});

test('an entity without others in it stays where it is, and a tree stays on the paper', () => {
  const entities = [entity('shop', 'order', 'line'), entity('order'), entity('line')];
  expect(placeNestedTree({ entities, boxes, rootId: 'order' }).size).toBe(0);
  const atEdge = boxes.map((each) => ({ ...each, x: 10 }));
  expect(placeNestedTree({ entities, boxes: atEdge, rootId: 'shop' }).get('order')?.x).toBe(40);
});
