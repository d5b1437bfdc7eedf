/*
 * Checks that edits made while the search lags behind give the same result as with a search that
 * keeps up. The same series of edits runs twice under a mocked clock, once slow and once standing
 * still, and what was seen on the way is compared. A separate test covers how rows of an older
 * tree are matched against a newer model.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { SelectedItem } from '../../../model/selectedItem.ts';
import type { WindowState } from '../../store/state.ts';
import { entity, field, modelOf, referTo } from '../../../testing/documentModels.ts';
import { jsonTarget } from '../../../config/builtInTargets.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { deleteSelected } from '../../editing/items/deleteSelected.ts';
import { searchChanged } from '../navigationPane.ts';
import { renameRow, selectRow } from '../rowActions.ts';
import { getModelRows } from '../rows/modelTree.ts';
import { listRows } from '../rows/rowList.ts';
import type { TreeRow } from '../rows/treeRow.ts';
import {
  bringUpToDate,
  getCurrentMatch,
  getFindings,
  getShownRow,
  getShownRows,
  isSearchBehind,
} from '../shownRows.ts';
import { findNext, findPrevious, finishSearch } from './findActions.ts';
import { multipleReplaceItemValues, replaceItemValue } from './replace.ts';

const listNames = (state: WindowState) => listRows(getShownRows(state)).map(({ item }) => item.name ?? item.id);
const getMatchId = (state: WindowState) => getFindings(state)?.exactMatchedItems[getCurrentMatch(state)]?.item.id;

const orders: SelectedItem = { category: 'collection', path: ['orders'] };

const isDeleted = (row: TreeRow | undefined): boolean => row?.selection?.path[0] === 'openOrders';

/** Each edit takes a match away. The search goes on only after the last one. */
const editMatches = async () => {
  const { dispatch, getState } = createShopStore();
  const seen: unknown[] = [];
  // Records the counted match along with the selection, since the two can drift apart.
  const look = (): void => void seen.push([getMatchId(getState()), getState().selection.selectedObject.path]);

  dispatch(searchChanged({ text: 'r' }));
  dispatch(renameRow(orders, 'deals'));
  look();
  // 'rr' still contains the searched 'r', so a replaced row can remain a match. `replaceItemValue`
  // then has to move on instead of replacing in it again.
  for (const text of ['l', 'rr', 'l']) {
    dispatch(replaceItemValue(text));
    look();
  }
  dispatch(findPrevious);
  look();
  dispatch(selectRow({ category: 'view', path: ['openOrders'] }));
  dispatch(deleteSelected);
  look();
  // Looks each row up by its place, as a reader of the tree would, and collects those that still
  // lead to the deleted view.
  seen.push(listRows(getShownRows(getState())).filter((_, index) => isDeleted(getShownRow(getState(), index))));
  dispatch(findNext);
  look();
  // Taken before `finishSearch`, which catches up and would leave nothing to tell the runs apart.
  const isBehind = isSearchBehind(getState());
  await dispatch(finishSearch());
  look();
  dispatch(searchChanged({ text: 'deals' }));
  dispatch(replaceItemValue('sales'));
  // Nothing is left to go to.
  seen.push(getState().selection.selectedObject.path);
  dispatch(searchChanged({ text: 'r' }));
  dispatch(renameRow(orders, 'orders'));
  // Follows the renaming without a `finishSearch` between them. If the search is behind, the
  // replacement has to search the tree itself, or it would miss 'orders'.
  dispatch(multipleReplaceItemValues('x'));
  await dispatch(finishSearch());
  return { isBehind, seen, after: listNames(getState()), model: getState().mainModel };
};

test('while a search has yet to see the last edits, matches are shown and replaced as if it had', async () => {
  let time = 0;
  // Each look at the clock is a second later, far beyond the 16 ms that an edit waits for a
  // search.
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (time += 1000));
  onTestFinished(() => void vi.restoreAllMocks());
  const later = await editMatches();
  // A busy machine would be behind as well.
  clock.mockReturnValue(time);
  // Now no time passes, so each search is done within its limit.
  const atOnce = await editMatches();

  // Makes sure that the two runs really differed. Otherwise the comparison below would prove
  // nothing.
  expect([atOnce.isBehind, later.isBehind]).toEqual([false, true]);
  expect({ ...later, isBehind: false }).toEqual(atOnce);
});

test('with an entity, all its rows are gone, also those of a definition that others show as well', () => {
  const address = field('address', 'document', { properties: [field('city', 'string')] });
  const definitions = { id: 'definitions', type: 'definitions', properties: [address] } as const;
  const model = modelOf([entity('customers', [referTo('address', 'home')]), entity('orders', [])], { definitions });
  const rows = listRows(getModelRows({ target: jsonTarget, model })).filter(({ path }) => path[0] === 'customers');
  // Only 'customers' is dropped. The definition with 'city' stays in the model, so its row must
  // lose its selection because of the entity above it.
  const left = { ...model, collections: model.collections?.slice(1) };

  // Keeps the next check from passing on an empty list.
  expect(rows).toHaveLength(3);
  expect(rows.filter((row) => bringUpToDate(left, row).selection)).toEqual([]);
});
