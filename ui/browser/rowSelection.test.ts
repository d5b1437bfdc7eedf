/*
 * Checks, on the rows of an example shop that all cases share, which collapsed rows get marked for
 * a hidden selection and that the selected row is found.
 */
import { expect, test } from 'vitest';
import { mongoDbTarget } from '../../config/builtInTargets.ts';
import type { SelectedItem } from '../../model/selectedItem.ts';
import { shopModel } from '../../testing/exampleShop.ts';
import { getModelRows } from './rows/modelTree.ts';
import { getRowAt } from './rows/rowList.ts';
import { findFoldsOfSelection, findSelectedRow } from './rowSelection.ts';

const rows = getModelRows({ target: mongoDbTarget, model: shopModel });
const city: SelectedItem = { category: 'field', path: ['customers', 'address', 'city'] };
const moneyPath = ['shop', 'definitions', 'money'];

// Each case is a selection, the collapsed keys and the keys to be marked. Keys are joined ids,
// such as customersaddress. With sales and customers both collapsed, only sales is marked, since
// customers is itself out of sight. A collapsed row that is itself the selection hides nothing.
test.each<[SelectedItem, string[], string[]]>([
  [city, ['sales', 'customers'], ['sales']],
  [city, ['customersaddress', 'orders'], ['customersaddress']],
  [city, ['orders'], []],
  [{ category: 'collection', path: ['customers'] }, ['customers'], []],
  [{ category: 'relationship', path: ['places'] }, ['sales', 'shoprelationships'], ['shoprelationships']],
  [{ category: 'field', path: moneyPath }, ['sales', 'shopdefinitions'], ['shopdefinitions']],
])('the outermost collapsed row stands for a hidden selection: %j under %j', (selectedObject, collapsed, marked) => {
  expect([...findFoldsOfSelection(rows, new Set(collapsed), { selectedObject, selectedObjects: [] })]).toEqual(marked);
});

test.each([city, { category: 'field', path: moneyPath } as const])('finds the row of %j', (selectedObject) => {
  const row = getRowAt(rows, findSelectedRow(rows, { selectedObject, selectedObjects: [] }));
  expect(row?.path).toEqual(selectedObject.path);
});
