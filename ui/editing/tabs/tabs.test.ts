/*
 * Follows tabs through a store: opening, closing, renaming and removing their objects, undo and
 * redo, and what is selected afterwards. Tabs, pages and selection are separate parts of the state
 * that must stay in step, so most tests run several actions in a row and read the state between
 * them. The last test checks only the names of the commands.
 */
import { expect, test } from 'vitest';
import { dynamoDbTarget, mongoDbTarget } from '../../../config/builtInTargets.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { removeObjects } from '../items/removeObjects.ts';
import { renameItem } from '../names/renameItem.ts';
import { topTabShown } from '../../store/centralPane.ts';
import { redo, undo } from '../../store/history.ts';
import { getOpenTabs, getShownDiagram } from '../../store/openTabs.ts';
import { getSelectedItems, selectBoxes, setSelectedObject } from '../selection/selectObjects.ts';
import { closeTab, openSelectedTabs, openTab, showModelPage } from './tabActions.ts';
import { getOpenEntitiesInNewTabName, getOpenInNewTabName } from './tabTexts.ts';

test('a tab follows its object: its name, its removal, and its return', () => {
  const { dispatch, getState } = createShopStore();
  const namesOfTabs = () => getOpenTabs(getState()).topTabs.map(({ name }) => name);
  dispatch(openTab({ id: 'orders', page: 'jsonpreview' }));
  dispatch(openTab({ id: 'customers' }));
  dispatch(renameItem({ category: 'collection', id: 'orders', fieldKeyword: 'collectionName', value: 'sales' }));
  expect(namesOfTabs()).toEqual(['sales', 'customers']);

  dispatch(removeObjects(['customers']));
  // The tab of the removed object was in front, so the model's page shows, while the other tab
  // keeps its page and stays behind.
  expect(getOpenTabs(getState())).toEqual({
    topTabs: [{ id: 'orders', type: 'collection', name: 'sales', page: 'jsonpreview' }],
    modelPage: 'diagram',
  });
  dispatch(undo);
  // The tab returns in its old place with its object, without being opened again.
  expect(namesOfTabs()).toEqual(['sales', 'customers']);
});

test('undo and redo go to the page on which the edit was made, but open no closed tab', () => {
  const { dispatch, getState } = createShopStore();
  const getPage = () => getOpenTabs(getState()).shown?.page ?? getOpenTabs(getState()).modelPage;
  const rename = (value: string) =>
    dispatch(renameItem({ category: 'collection', id: 'orders', fieldKeyword: 'collectionName', value }));
  dispatch(openTab({ id: 'orders', page: 'jsonpreview' }));
  rename('sales');
  dispatch(showModelPage('modeldefinitions'));
  rename('purchases');
  dispatch(openTab({ id: 'customers', page: 'schema' }));
  // The steps run one after the other on the same store. The first undo takes back "purchases",
  // made on the model definitions, and the second takes back "sales", made on the JSON preview of
  // orders; the redos visit the same pages in reverse.
  const pages = [undo, undo, redo, redo].map((step) => {
    dispatch(step);
    return getPage();
  });
  expect(pages).toEqual(['modeldefinitions', 'jsonpreview', 'jsonpreview', 'modeldefinitions']);

  dispatch(undo);
  dispatch(closeTab('orders'));
  // This takes back the edit made in the tab that was just closed, which must not bring the tab
  // back.
  dispatch(undo);
  expect(getOpenTabs(getState()).topTabs.map(({ id }) => id)).toEqual(['customers']);
});

test('an object opens on the page where it was last; closing its tab shows the model again', () => {
  const { dispatch, getState } = createShopStore();
  dispatch(openTab({ id: 'orders', page: 'jsonpreview' }));
  dispatch(closeTab('orders'));
  expect(getOpenTabs(getState())).toEqual({ topTabs: [], modelPage: 'diagram' });
  // No page is given, so openTab takes the one remembered for this object, which outlives the
  // closing of its tab.
  dispatch(openTab({ id: 'orders' }));
  expect(getOpenTabs(getState()).shown?.page).toBe('jsonpreview');

  dispatch(openTab({ id: 'customers' }));
  // The closed tab is behind that of customers, yet the model comes to the front: closeTab does so
  // whenever any object's tab was showing.
  dispatch(closeTab('orders'));
  expect(getOpenTabs(getState()).shown).toBeUndefined();
});

test('what is opened is selected, unless a part of it is', () => {
  const { dispatch, getState } = createShopStore();
  const customerId = { category: 'field', path: ['customers', 'customerId'] } as const;
  dispatch(setSelectedObject(customerId));
  dispatch(openTab({ id: 'customers' }));
  // The path of the field contains "customers" and the page is one where parts are edited, so the
  // field stays selected.
  expect(getState().selection.selectedObject).toEqual(customerId);
  dispatch(openTab({ id: 'orders' }));
  expect(getState().selection.selectedObject).toEqual({ category: 'collection', path: ['orders'] });

  dispatch(selectBoxes(['orders', 'customers']));
  // The ids are read before the first tab opens. That matters because opening orders already
  // reduces the selection to orders alone; customers is opened last and so ends up in front and
  // selected.
  dispatch(openSelectedTabs);
  expect(getOpenTabs(getState()).shown?.id).toBe('customers');
  expect(getSelectedItems(getState().selection)).toEqual([{ category: 'collection', path: ['customers'] }]);
});

test('a diagram view in front is what commands work on, by whichever road it was opened', () => {
  const { dispatch, getState } = createShopStore();
  // Dispatched directly, this skips the choice of page in openTab and leaves the diagram view with
  // a page it does not have. It must still count as the diagram shown.
  dispatch(topTabShown({ id: 'overview', page: 'schema' }));
  expect(getShownDiagram(getState())).toEqual({ diagramId: 'overview', isGraph: false });
  dispatch(setSelectedObject({ category: 'diagramView', path: ['overview'] }));
  dispatch(openSelectedTabs);
  // openSelectedTabs asks for "schema", which is no page of a diagram view, so openTab falls back
  // to the diagram.
  expect(getOpenTabs(getState()).shown?.page).toBe('diagram');
  expect(getShownDiagram(getState())).toEqual({ diagramId: 'overview', isGraph: false });
  expect(getState().selection.selectedObject).toEqual({ category: 'diagramView', path: ['overview'] });

  dispatch(closeTab('overview'));
  expect(getShownDiagram(getState())).toEqual({ isGraph: false });
  // The view no longer in front has nothing to show in the pane, so closing its tab selects the
  // model.
  expect(getState().selection.selectedObject.category).toBe('model');
});

test('commands that open tabs speak as the target does', () => {
  expect(getOpenInNewTabName(mongoDbTarget, 'collection')).toBe('Open Collection In New Tab');
  expect(getOpenInNewTabName(mongoDbTarget, 'view')).toBe('Open view In New Tab');
  expect(getOpenInNewTabName(mongoDbTarget, 'referenceRoot')).toBe('Open Definitions In New Tab');
  expect(getOpenEntitiesInNewTabName(mongoDbTarget, 'collection')).toBe('Open Collections In New Tab');
  // The noun comes from the target's own texts, and the "s" in brackets stays small.
  expect(getOpenEntitiesInNewTabName(dynamoDbTarget, 'collection')).toBe('Open Table(s) In New Tab');
});
