/*
 * Checks how the fields of an object become a tree, and how that tree is laid out, navigated,
 * selected in, dropped on, collapsed and drawn. Small builders make a model, createTree grows it,
 * and the tests look nodes up by the start of their ids. One tree grown at load time is shared by
 * the tests of structure, keys, selection and dropping, so a field added to its model shifts
 * several expected lists. The tests of size, style, collapsing and drawing prepare their own
 * input.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { entity, field, itemOf, modelOf } from '../../testing/documentModels.ts';
import { createShopSource } from '../../testing/exampleShop.ts';
import { getDrawing } from '../drawing.ts';
import { getCentre, intersects } from '../geometry/rectangles.ts';
import { countOverlaps } from '../../testing/countOverlaps.ts';
import { getSight } from '../view.ts';
import { collapseAtFirst } from './collapsing.ts';
import { drawTreeInStrips, drawTreeSvg } from './drawTree.ts';
import { findTreeDrop, isNodeDraggingPossible } from './dropPlaces.ts';
import { findNeighbour, getSelectedObjectsOnDTD } from './selectNodes.ts';
import { createTree, getLinkPath, type TreeNode } from './tree.ts';
import { getFirstView } from './treeViews.ts';

const holder = (id: string, properties: readonly Field[]): Field => field(id, 'document', { properties });
/**
 * The path must match the ids "model" and "definitions" set in withDefinitions, or the reference
 * has nothing to unfold.
 */
const reference = (id: string, ref: string): Field =>
  field(id, 'reference', { ref, refType: 'model', refIdPath: ['model', 'definitions', ref] });

const withDefinitions = (properties: readonly Field[], definitions: readonly Field[] = []): Model =>
  modelOf([entity('orders', properties)], {
    id: 'model',
    definitions: { id: 'definitions', type: 'definitions', properties: definitions },
  });

/**
 * Covers the special kinds of node: a definition that refers to itself through "former", a choice
 * whose only option is empty, and a field of several types. In "note", the text is deliberately
 * before the item, since the tree is expected to reverse them.
 */
const model = withDefinitions(
  [
    field('number', 'string'),
    holder('customer with a long name', [field('first', 'string'), field('last', 'string')]),
    reference('shipTo', 'address'),
    field('choice', 'choice', { choice: 'oneOf', properties: [{ ...holder('card', []), subschema: true }] }),
    field('note', 'multiple', { properties: [field('text', 'string'), itemOf('line', 'string')] }),
  ],
  [holder('address', [field('city', 'string'), reference('former', 'address')])],
);

/**
 * The path is fixed, so each model passed in needs an entity "orders"; createTree returns
 * undefined otherwise. The lookup takes the first node, parents before children, whose id starts
 * with the text: "customer" is enough for the long name, and "a" finds the holder before "a0".
 */
const growFrom = (shown: Model, target: TargetConfigs = mongoDbTarget) => {
  const display = { displayName: 'business', enableAbbreviationMode: false, showsDetails: false } as const;
  const tree = createTree({ target, model: shown, display, path: ['orders'] })!;
  return { tree, at: (id: string) => tree.nodes.find(({ item }) => item.id.startsWith(id))! };
};
const { tree, at } = growFrom(model);
const idsOf = (nodes: readonly (TreeNode | undefined)[]) => nodes.map((node) => node?.item.id);

test('references unfold until they would repeat, and the items of several types come first', () => {
  // The first five nodes are orders, number, customer, first and last. Unfolding ends at the
  // second "address", which is listed without its city.
  expect(tree.nodes.slice(5).map(({ category, path }) => `${category} ${path.slice(1).join('.')}`)).toEqual([
    'referenceRoot shipTo.address',
    'reference shipTo.address.city',
    'referenceRoot shipTo.address.former.address',
    'field choice',
    'field choice.card',
    'field note',
    'field note.line',
    'field note.text',
  ]);
});

test('each level is a column behind the widest node of the one before, and nothing overlaps', () => {
  const { root } = tree;
  // Only nodes with the shape of a field are widened to their column, so the choice keeps its own
  // width of 40.
  expect(at('choice')).toMatchObject({ x: root.width + 30, width: 40, height: 30 });
  expect(at('card').x).toBe(2 * 30 + root.width + at('customer').width);
  expect(countOverlaps(tree.nodes)).toBe(0);
  // The centres are at 50 + 15 = 65 and 80 + 10 = 90. The vertical line is half a column gap
  // before the child, at 200 - 15 = 185.
  expect(getLinkPath({ x: 100, y: 50, width: 40, height: 30 }, { x: 200, y: 80, width: 90, height: 20 })).toEqual([
    { x: 140, y: 65 },
    { x: 185, y: 65 },
    { x: 185, y: 90 },
    { x: 200, y: 90 },
  ]);
});

test('a large tree opens on its root and its first fields, and a node that is sought comes half-way down', () => {
  const fill = (id: string) =>
    holder(
      id,
      Array.from({ length: 100 }, (_, index) => field(`${id}${index}`, 'string')),
    );
  const large = growFrom(withDefinitions([fill('a'), fill('b')]));
  const pane = { width: 900, height: 700 };
  const show = (selected?: TreeNode) => getSight(getFirstView(large.tree, { pane, stored: undefined, selected }), pane);

  // With 100 fields each, both centring distances reach their limit of 200, so "a0" is 400 above
  // the root, centre to centre. The view begins 40 above the highest node, and 700 pixels are
  // enough to include the root too.
  expect(['orders', 'a', 'a0'].map((id) => intersects(large.at(id), show()))).toEqual([true, true, true]);
  // The view's y is rounded, so this exact comparison needs a node whose centre is a whole number.
  expect(getCentre(show(large.at('b50'))).y).toBe(getCentre(large.at('b50')).y);
  expect(countOverlaps(large.tree.nodes)).toBe(0);
});

test('of the styles that a target gives a node, the earlier one wins', () => {
  // The first entry depends on the type "string", so "customer", a document, only gets the second.
  // "number" gets both: red wins, and the dashes are still added. The click handler must not reach
  // the style.
  const dtd = [
    { value: { stroke: 'red', onclick: 'run()' }, dependency: { key: 'type', value: 'string' } },
    { value: { stroke: 'blue', 'stroke-dasharray': '2, 3' } },
  ];
  const pane = mongoDbTarget.centralPaneConfigJSON;
  const collectionLevel = { ...pane.collectionLevel, styleConfig: { field: { dtd } } };
  const styled = growFrom(model, { ...mongoDbTarget, centralPaneConfigJSON: { ...pane, collectionLevel } });

  expect(['number', 'customer'].map((id) => styled.at(id).face.style)).toEqual([
    { stroke: 'red', strokeDasharray: [2, 3] },
    { stroke: 'blue', strokeDasharray: [2, 3] },
  ]);
});

// Steps up and down stay among siblings: "last" leads nowhere, although "shipTo" follows in the
// tree.
test.each([
  ['number', 'up', undefined],
  ['number', 'right', undefined],
  ['orders', 'left', undefined],
  ['last', 'down', undefined],
  ['customer', 'down', 'shipTo'],
  ['shipTo', 'right', 'city'],
  ['city', 'left', 'shipTo'],
] as const)('from %s, %s leads to %s', (from, step, to) => {
  expect(findNeighbour(at(from), step)?.item.id).toBe(to);
});

// The range from "note" back to "shipTo" covers places 4 to 2, and comes out from top to bottom. A
// click in another family replaces a single node but leaves a selection of two as it is. "former"
// and "city" are siblings, so only the rule about references keeps "city" out.
test.each([
  [['number'], 'shipTo', 'toggle', ['number', 'shipTo']],
  [['number', 'shipTo'], 'number', 'toggle', ['shipTo']],
  [['note'], 'shipTo', 'range', ['shipTo', 'choice', 'note']],
  [['number', 'shipTo'], 'first', 'toggle', ['number', 'shipTo']],
  [['number'], 'first', 'toggle', ['first']],
  [['former'], 'city', 'toggle', ['former']],
] as const)('with %j selected, %s joins by %s', (before, clicked, mode, after) => {
  const selection = { nodes: before.map(at), anchor: at(before[0]) };
  expect(idsOf(getSelectedObjectsOnDTD(selection, at(clicked), mode).nodes)).toEqual(after);
});

test('the root and what a reference shows stay where they are', () => {
  expect(idsOf(tree.nodes.filter((node) => !isNodeDraggingPossible(tree, node)))).toEqual(['orders', 'city', 'former']);
});

test.each([
  ['the middle of a document', 'customer', 0, ['customer with a long name', undefined]],
  ['the middle of a text', 'number', -1, ['orders', 'number']],
  ['above a first child', 'first', -25, ['customer with a long name', 'first']],
  ['between two', 'first', 19, ['customer with a long name', 'last']],
  ['the middle of a reference', 'shipTo', 1, ['orders', 'choice']],
  ['what a reference shows', 'former', 0, [undefined, undefined]],
])('dropped on %s', (_, id, down, expected) => {
  const { x, y } = getCentre(at(id));
  // References pass this check, yet a drop on "shipTo" is expected beside it, before "choice".
  const canTake = ({ item }: TreeNode) => item.type !== 'string' && item.type !== 'choice';
  const drop = findTreeDrop(tree, { point: { x, y: y + down }, canTake });
  expect(idsOf([drop?.parent, drop?.next])).toEqual(expected);
});

test('an entity is collapsed at first where its target says so, and only once', () => {
  const featuresConfigJSON = { ...mongoDbTarget.featuresConfigJSON, collapseEntityAttributesInRE: { entityDTD: true } };
  const showing = { target: { ...mongoDbTarget, featuresConfigJSON }, model, path: ['orders'] };

  // "card" is absent as it has no children, and the reference is listed by the path that includes
  // its definition.
  expect(collapseAtFirst([], showing).map((path) => path.slice(1).join())).toEqual([
    'customer with a long name',
    'shipTo,address',
    'choice',
    'note',
  ]);
  // A list that already has entries comes back unchanged, so nodes that were expanded since are
  // not collapsed again.
  expect(collapseAtFirst([['orders', 'note']], showing)).toEqual([['orders', 'note']]);
  expect(collapseAtFirst([], { ...showing, target: mongoDbTarget })).toEqual([]);
});

test.each([
  [200, 0],
  [201, 201],
])('of %i definitions, %i are collapsed at first', (count, collapsed) => {
  // Each definition has a field, so that there is something to collapse.
  const definitions = Array.from({ length: count }, (_, index) => holder(`d${index}`, [field(`f${index}`, 'string')]));
  const showing = { target: mongoDbTarget, model: withDefinitions([], definitions), path: ['model', 'definitions'] };
  expect(collapseAtFirst([], showing)).toHaveLength(collapsed);
});

test('on paper, a long tree consists of pictures that cut none of its nodes', () => {
  const names = Array.from({ length: 100 }, (_, index) => `field${index}`);
  const source = createShopSource();
  const properties = names.map((name) => field(name, 'string'));
  const model = { ...source.model, collections: [{ ...source.model.collections![0]!, properties }] };
  const svg = drawTreeInStrips({ ...source, model, path: ['customers'] }) ?? '';
  expect(svg.split('<svg').length).toBeGreaterThan(20);
  // Equal lists mean that each name is drawn once and in order; a field repeated on two pictures
  // would fail here.
  expect([...svg.matchAll(/>(field\d+)<\/text>/g)].map(([, name]) => name)).toEqual(names);
});

test('a single field, a view and a block of definitions are drawn without a page', () => {
  const source = createShopSource();
  const svg = drawTreeSvg({ ...source, path: ['customers', 'address'] }) ?? '';

  // The pattern only finds texts made entirely of small letters, here each name followed by its
  // abbreviated type.
  expect([...svg.matchAll(/>([a-z]+)<\/text>/g)].map(([, text]) => text).join(' ')).toBe(
    'address doc street str city str',
  );
  expect(drawTreeSvg({ ...source, path: ['openOrders'] })).toContain('>openOrders<');
  expect(drawTreeSvg({ ...source, path: ['nowhere'] })).toBeUndefined();
  expect(getDrawing({ ...source, kind: 'tree', diagramId: 'orderDefinitions' }).area.height).toBeLessThan(180);
});
