import { expect, onTestFinished, test, vi } from 'vitest';
import type { WindowState } from '../../store/state.ts';
import { createShopStore } from '../../../testing/exampleShop.ts';
import { searchChanged } from '../navigationPane.ts';
import { renameRow } from '../rowActions.ts';
import { listRows } from '../rows/rowList.ts';
import { getCurrentMatch, getShownRows } from '../shownRows.ts';
import { finishSearch } from './findActions.ts';
import { multipleReplaceItemValues, replaceItemValue } from './replace.ts';

const listNames = (state: WindowState) => listRows(getShownRows(state)).map(({ item }) => item.name ?? item.id);

const replaceSome = async () => {
  const { dispatch, getState } = createShopStore();
  dispatch(searchChanged({ text: 'order' }));
  const before = listNames(getState());
  dispatch(renameRow({ category: 'collection', path: ['customers'] }, 'orderers'));
  const after = listNames(getState());
  const seen: unknown[] = [];
  for (const text of ['sale', 'purchase']) {
    await dispatch(replaceItemValue(text));
    await dispatch(finishSearch());
    seen.push([getCurrentMatch(getState()), getState().selection.selectedObject, listNames(getState())]);
  }
  await dispatch(multipleReplaceItemValues('deal'));
  return { before, after, seen, model: getState().mainModel };
};

test('a search that takes long goes on after an edit, and replacing waits for it', async () => {
  const atOnce = await replaceSome();
  expect(atOnce.after).not.toEqual(atOnce.before);

  let time = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => (time += 1000));
  onTestFinished(() => void vi.restoreAllMocks());
  const later = await replaceSome();
  expect(later.after).toEqual(later.before);
  expect([later.seen, later.model]).toEqual([atOnce.seen, atOnce.model]);
});
