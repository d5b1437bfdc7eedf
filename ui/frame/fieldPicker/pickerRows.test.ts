/*
 * Tests the picker's rows without drawing them: which are listed or found, which a rule disables,
 * and which paths the picked ones give. Most tests share `model`, whose orders hold a plain key,
 * an array and a reference into a chain of definitions. A tree is made for one entity or for the
 * whole model, rows are taken from it, and these go to the function under test.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../../config/builtInTargets.ts';
import type { Field } from '../../../model/field.ts';
import type { Model } from '../../../model/model.ts';
import { field } from '../../../testing/documentModels.ts';
import { shopModel } from '../../../testing/exampleShop.ts';
import { getDisabledItems } from './fieldPicker.ts';
import {
  createPickerTree,
  findPickerRows,
  getPickedPaths,
  getRowKey,
  isPartOfKey,
  isRowDisabled,
  listPickerRows,
} from './pickerRows.ts';

/**
 * The id holds both name and definition, so two references to one definition, such as `left:d1`
 * and `right:d1`, stay apart in a path.
 */
const referTo = (id: string, name: string): Field => ({
  id: `${name}:${id}`,
  name,
  type: 'reference',
  refType: 'model',
  refIdPath: ['shop', 'definitions', id],
});
/**
 * Each definition refers twice to the next, so `d29` can be reached from `d0` in 2^29 ways, over
 * 500 million. A search that followed them all would not come back.
 */
const doubling = Array.from({ length: 30 }, (_, level): Field => ({
  id: `d${level}`,
  name: `d${level}`,
  type: 'document',
  properties: level < 29 ? [referTo(`d${level + 1}`, 'left'), referTo(`d${level + 1}`, 'right')] : [],
}));
const properties: readonly Field[] = [
  { id: 'id', name: 'id', type: 'objectId', primaryKey: true },
  { id: 'lines', name: 'lines', type: 'array', properties: [{ id: 'line', type: 'string', arrayItem: true }] },
  referTo('d0', 'total'),
];
const model: Model = {
  ...shopModel,
  collections: [
    { id: 'loose', collectionName: 'loose' },
    { id: 'orders', collectionName: 'orders', bucketId: 'sales', properties },
  ],
  definitions: { id: 'definitions', type: 'definitions', properties: doubling },
};
const ofOrders = createPickerTree({ target, model, entityIds: ['orders'] });

test('the fields of one entity have the names of the tree, and some keys refuse some', () => {
  const rules = [{ type: 'primaryKey' }, { type: 'nested' }];

  // `id` falls to the first rule, and `lines.[0]`, at level 2, to the second. `total` is a closed
  // reference, so no fields of `d0` follow.
  expect(listPickerRows(ofOrders, new Set()).map((row) => [row.fullName, isRowDisabled(row, rules)])).toEqual([
    ['id', true],
    ['lines', false],
    ['lines.[0]', true],
    ['total[d0]', false],
  ]);
});

test('the fields of a choice stand where the choice does, and have a name, which it lacks', () => {
  const named = (name: string, more: Partial<Field> = {}): Field => ({ id: name, name, type: 'string', ...more });
  const choose = (id: string, fields: readonly Field[]): Field => ({
    id,
    type: 'choice',
    choice: 'oneOf',
    properties: [{ id: `${id}1`, type: 'document', subschema: true, properties: fields }],
  });
  const address = named('address', { type: 'document', properties: [choose('b', [named('zip')])] });
  const table = {
    id: 'table',
    collectionName: 'table',
    properties: [named('key'), choose('a', [named('city')]), address],
  };
  const tree = createPickerTree({ target, model: { ...model, collections: [table] }, entityIds: ['table'] });
  const rules = getDisabledItems({ disabledItemStrategy: [{ type: 'inOtherFields' }] });

  // The choices have no name and fall to the `unnamed` rule. `zip` lies in `address`, a named
  // field, and is refused too; `city` has only a choice around it and stays free.
  const free = listPickerRows(tree, new Set()).filter((row) => !isRowDisabled(row, rules));
  expect(free.map(({ node }) => node.name)).toEqual(['key', 'city', 'address']);
});

test('a field can be kept out by its id', () => {
  // Only the field with that id is refused: its array item, the third row, stays free.
  const rules = [{ type: 'fields', parameters: ['lines'] }];

  expect(listPickerRows(ofOrders, new Set()).map((row) => isRowDisabled(row, rules))).toEqual([
    false,
    true,
    false,
    false,
  ]);
});

test('a reference opens one level at a time, and what is picked comes from top to bottom', () => {
  const total = listPickerRows(ofOrders, new Set()).at(-1)!;
  // Drops `id`, `lines` and `lines.[0]`, which leaves the reference and the two fields that
  // opening it has shown.
  const rows = listPickerRows(ofOrders, new Set([getRowKey(total)])).slice(3);

  // The places are `2`, `2,0` and `2,1`. A row whose places begin another's comes first, so the
  // parent leads even though the rows are handed over in reverse.
  expect(getPickedPaths(ofOrders, rows.toReversed())).toEqual([
    ['orders', 'total:d0'],
    ['orders', 'total:d0', 'd0', 'left:d1'],
    ['orders', 'total:d0', 'd0', 'right:d1'],
  ]);
  // When the order has a meaning, the rows keep the one in which they were given.
  expect(getPickedPaths(ofOrders, rows.toReversed(), true)).toEqual(getPickedPaths(ofOrders, rows).toReversed());
});

test('a whole model offers containers, what lies in none, and definitions; a search in it has an end', () => {
  const tree = createPickerTree({ target, model });
  const headings = listPickerRows(tree, new Set()).filter(({ level }) => level === 0);

  expect(headings.map(({ node, places }) => [node.name, places.length])).toEqual([
    ['sales', 1],
    ['orders', 2],
    ['loose', 1],
    ['Definitions', 1],
  ]);
  // The search also walks through `orders` and its references, and ends because the number of
  // references it follows is bounded.
  expect(getPickedPaths(tree, findPickerRows(tree, 'Definitions.d29'))).toEqual([['shop', 'definitions', 'd29']]);
});

const inside = { properties: [field('city', 'string')] };

test('of two uses of a definition, a key has the field that is at its path', () => {
  // Both references lead to the same `d29`, so its `city` has one id but two places in the tree.
  const orders = {
    id: 'orders',
    collectionName: 'orders',
    properties: [referTo('d29', 'one'), referTo('d29', 'other')],
  };
  const definitions = {
    id: 'definitions',
    type: 'definitions',
    properties: [field('d29', 'document', inside)],
  } as const;
  const tree = createPickerTree({
    target,
    model: { ...model, collections: [orders], definitions },
    entityIds: ['orders'],
  });
  const cities = findPickerRows(tree, 'city').map(({ node }) => node);
  // The matches come in tree order: first the city below `one`, then that below `other`.
  const listParts = (path: readonly string[]) =>
    cities.map((node) => isPartOfKey({ chosenIds: ['city'], chosenPaths: [path] }, node));

  expect(listParts(['orders', 'other:d29', 'd29', 'city'])).toEqual([false, true]);
  // A path of a single id says nothing about the way to the field, so both uses count.
  expect(listParts(['city'])).toEqual([true, true]);
});
