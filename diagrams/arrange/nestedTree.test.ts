/*
 * Checks exact places from placeNestedTree for children below or beside their parent, stacked
 * children and subclasses. The cases share four boxes that start at the same point, so differences
 * come from nesting, sizes and look. The entities only name their children, so each child belongs
 * to the parent that reaches it first.
 */
import { expect, test } from 'vitest';
import type { Entity } from '../../model/entity.ts';
import { placeNestedTree } from './nestedTree.ts';

const entity = (id: string, ...childCollection: string[]): Entity => ({ id, collectionName: id, childCollection });
const box = (id: string, width = 240, height = 100) => ({ id, x: 500, y: 200, width, height });
const boxes = [box('shop'), box('order'), box('customer', 300), box('line')];

// With the gap of 30, the order takes 270 and the customer 330, together 600. Centred on the
// shop's middle at 620, the row starts at 320, so the order's middle is 455 and its left edge 335.
test.each([
  // The order takes as much room as what is nested in it.
  ['below', 'horizontal', { shop: [500, 200], order: [335, 330], customer: [605, 330], line: [335, 460] }],
  ['to the right', 'vertical', { shop: [500, 200], order: [770, 135], customer: [770, 265], line: [1040, 135] }],
] as const)('nested entities stand %s', (_side, nestedLayout, expected) => {
  // A damaged file may lead back to the beginning.
  const entities = [
    entity('shop', 'order', 'customer'),
    entity('order', 'line'),
    entity('customer'),
    entity('line', 'shop'),
  ];
  const places = placeNestedTree({ entities, boxes, rootId: 'shop', nestedLayout });
  expect(Object.fromEntries([...places].map(([id, { x, y }]) => [id, [x, y]]))).toEqual(expected);
});

test('an entity without others in it stays where it is, and a tree stays on the paper', () => {
  const entities = [entity('shop', 'order', 'line'), entity('order'), entity('line')];
  expect(placeNestedTree({ entities, boxes, rootId: 'order' }).size).toBe(0);
  // The shop's middle is now 130, and the row of 540 would put the order at -125. The whole tree
  // moves right by 165, which brings the order to 40.
  const atEdge = boxes.map((each) => ({ ...each, x: 10 }));
  expect(placeNestedTree({ entities, boxes: atEdge, rootId: 'shop' }).get('order')?.x).toBe(40);
});

// Stacked boxes touch, so they follow at steps of 100, their height. With stackedEmpty, the
// customer stands apart because it has a field, and it comes before the stack of the other two.
test.each([
  [{ nestedLayout: 'stacked' }, { order: [500, 330], customer: [470, 430], line: [500, 530] }],
  [{ nestedLayout: 'stackedEmpty' }, { customer: [335, 330], order: [665, 330], line: [665, 430] }],
  [{ hasSubclasses: true }, { order: [200, 400], customer: [470, 400], line: [800, 400] }],
] as const)('three children with %o', (look, expected) => {
  const customer = { ...entity('customer'), properties: [{ id: 'name', name: 'name', type: 'string' }] };
  const entities = [entity('shop', 'order', 'customer', 'line'), entity('order'), customer, entity('line')];
  const places = placeNestedTree({ entities, boxes, rootId: 'shop', ...look });
  expect(Object.fromEntries([...places].map(([id, { x, y }]) => [id, [x, y]]))).toEqual({
    shop: [500, 200],
    ...expected,
  });
});

test('the middle one of three subclasses stands right below its superclass, however wide the others are', () => {
  const entities = [entity('shop', 'customer', 'order', 'line'), entity('order'), entity('customer'), entity('line')];
  const places = placeNestedTree({ entities, boxes, rootId: 'shop', hasSubclasses: true });
  // Left of the middle child's centre lie 330 for the customer and 135 for half of the order. The
  // row thus starts at 155 and the order's centre is 620, like the shop's. Halving the row of 870
  // would put it 30 too far right.
  expect([...places.values()].map(({ x }) => x)).toEqual([500, 170, 500, 770]);
});
