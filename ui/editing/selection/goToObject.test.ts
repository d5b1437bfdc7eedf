import { expect, test } from 'vitest';
import type { ItemCategory } from '../../../model/itemKinds.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { getOpenTabs } from '../../store/openTabs.ts';
import { openTab } from '../tabs/tabActions.ts';
import { goToObject } from './goToObject.ts';

test.each<[string, ItemCategory, string, string]>([
  ['', 'field', 'orders.buyer', 'diagram'],
  ['', 'field', 'shop.definitions.money', 'modeldefinitions'],
  ['', 'definitions', 'orders.orderDefinitions', 'orders internaldefinitions'],
  ['customers', 'field', 'orders.buyer', 'orders schema'],
  ['customers', 'bucket', 'sales', 'diagram'],
  ['customers', 'relationship', 'places', 'diagram'],
  ['overview', 'collection', 'customers', 'overview diagram'],
  ['overview', 'collection', 'orders', 'diagram'],
])('from the tab "%s", the %s %s is shown on: %s', (tab, category, ids, expected) => {
  const { dispatch, getState } = createShopStore();
  dispatch(openTab({ id: tab }));
  dispatch(goToObject({ category, path: ids.split('.') }));

  const { shown, modelPage } = getOpenTabs(getState());
  expect(shown ? `${shown.id} ${shown.page}` : modelPage).toBe(expected);
  expect(getState().selection.selectedObject).toMatchObject({ category, path: ids.split('.') });
});
