import type { IdPath } from '../../../model/ids.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import { getChildren } from '../../../modelling/edits/fieldTree.ts';
import { selectFields } from '../fields/selectFields.ts';
import { cutItem, deleteItem } from './deleteItems.ts';
import { getSelectedItems } from '../selection/selectObjects.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';

/** Deletes what is selected. After a field, the next one is selected, so that a person can go on deleting. */
export const deleteSelected: Thunk = function deleteSelectedAction(dispatch, getState) {
  dispatch(deleteItem(selectNext(findNext(getState()))));
};

export const cutSelected: Thunk = function cutSelectedAction(dispatch, getState) {
  dispatch(cutItem(selectNext(findNext(getState()))));
};

const selectNext = (next: IdPath | undefined): Thunk =>
  function selectNextAction(dispatch, getState) {
    // Something is selected still when the item was only emptied.
    if (next && getState().selection.selectedObject.path.length === 0) dispatch(selectFields([next]));
  };

/** The next field is always a sibling: pressing the key once too often never deletes anything bigger. */
const findNext = ({ mainModel, selection }: WindowState): IdPath | undefined => {
  const paths = getSelectedItems(selection).map(({ path }) => getReferenceRootPath(mainModel, path));
  const [path = []] = paths;
  if (path.length < 2) return undefined;

  const parentPath = path.slice(0, -1);
  const siblings = getChildren(mainModel, parentPath);
  const deleted = new Set(paths.map((each) => each.at(-1)));
  const next = siblings.slice(siblings.findIndex(({ id }) => deleted.has(id))).find(({ id }) => !deleted.has(id));
  return next && [...parentPath, next.id];
};
