/*
 * Checks which rows an entity's tab shows, each written as the number of its lines and its name,
 * while different nodes are collapsed in the navigation pane.
 */
import { expect, test } from 'vitest';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { openTab } from '../../editing/tabs/tabActions.ts';
import { rowsCollapsed } from '../navigationPane.ts';
import { listRows } from '../rows/rowList.ts';
import { getSchemaRows } from './schemaRows.ts';

test('an entity’s tab shows its fields, also while the entity is closed in the object browser', () => {
  const store = createShopStore();
  const getRows = () =>
    listRows(getSchemaRows(store.getState())).map(({ item, lines }) => `${lines.length} ${item.name}`);
  store.dispatch(rowsCollapsed(['customers']));
  store.dispatch(openTab({ id: 'customers' }));
  const all = getRows();
  expect(all).toContain('0 address');
  expect(all).toContain('1 city');

  store.dispatch(rowsCollapsed(['customersaddress']));
  // Rows without lines are the top fields, so `address` stays as the collapsed row and `city`
  // below it goes.
  expect(getRows()).toEqual(all.filter((row) => row.startsWith('0')));
});
