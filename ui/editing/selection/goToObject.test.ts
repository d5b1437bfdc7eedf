/*
 * Runs goToObject against the example shop's store and checks where it leads: the page in front
 * afterwards, the selected object, and the containers still hidden. The first test varies the
 * starting tab, since the page chosen depends on what is already in front.
 */
import { expect, test } from 'vitest';
import type { ItemCategory } from '../../../model/itemKinds.ts';
import { getItemCategory } from '../../../modelling/itemCategory.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { getOpenTabs } from '../../store/openTabs.ts';
import { getHiddenContainers, hideContainers } from '../diagramViews/hiddenContainers.ts';
import { openTab } from '../tabs/tabActions.ts';
import { goToObject } from './goToObject.ts';

// The same object can lead to different pages. From "overview", customers keeps that diagram view
// in front, while orders, which is not among its entities, leads to the model's diagram.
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
  // An object's tab reads as "orders schema"; a page of the model reads as its name alone.
  expect(shown ? `${shown.id} ${shown.page}` : modelPage).toBe(expected);
  // A partial match, because goToObject also sets isSought on the selected object.
  expect(getState().selection.selectedObject).toMatchObject({ category, path: ids.split('.') });
});

test('an external definition is shown on the page of those', () => {
  const { dispatch, getState } = createShopStore();
  const externalDefinitions = { id: 'external', type: 'definitions', properties: [] } as const;
  dispatch(modelReplaced({ model: { ...getState().mainModel, externalDefinitions } }));
  dispatch(goToObject({ category: 'definitions', path: ['shop', 'external'] }));
  expect(getOpenTabs(getState()).modelPage).toBe('externaldefinitions');
});

test.each(['sales', 'orders', 'places'])('the container that hides %s is shown again, and no other', (id) => {
  const { dispatch, getState } = createShopStore();
  // The list replaces what was hidden before, so goToObject has to pass on "archive" to keep it
  // hidden.
  dispatch(hideContainers(['sales', 'archive'], undefined));
  dispatch(goToObject({ category: getItemCategory(getState().mainModel, [id]), path: [id] }));
  expect(getHiddenContainers(getState(), undefined)).toEqual(['archive']);
});
