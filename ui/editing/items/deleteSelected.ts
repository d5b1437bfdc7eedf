/*
 * Deletes or cuts what is selected and then moves the selection on. The target is worked out from
 * the state before the deletion, while the siblings are still there, and is passed on as a thunk
 * that selects it afterwards. If anything is still selected by then, it stays so.
 */
import type { IdPath } from '../../../model/ids.ts';
import { getItemCategory } from '../../../modelling/itemCategory.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import { getChildren } from '../../../modelling/edits/fieldTree.ts';
import { selectFields } from '../fields/selectFields.ts';
import { cutItem, deleteItem } from './deleteItems.ts';
import { getSelectedItems, setSelectedObject } from '../selection/selectObjects.ts';
import { selectionChanged } from '../../store/selection.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';

/** Deletes what is selected. After a field, the next one is selected, so that a person can go on deleting. */
export const deleteSelected: Thunk = function deleteSelectedAction(dispatch, getState) {
  dispatch(deleteItem(selectNext(findNext(getState()))));
};

export const cutSelected: Thunk = function cutSelectedAction(dispatch, getState) {
  dispatch(cutItem(selectNext(findNext(getState()))));
};

interface Next {
  readonly path: IdPath;
  readonly isParent: boolean;
}

const selectNext = (next: Next | undefined): Thunk =>
  function selectNextAction(dispatch, getState) {
    // Something is selected still when the item was only emptied.
    if (!next || getState().selection.selectedObject.path.length > 0) return;
    const { path, isParent } = next;
    // A path of several ids is selected as a field. A path of one id is the object that held the
    // fields, and that needs its category.
    if (path.length > 1) dispatch(selectFields([path]));
    else dispatch(setSelectedObject({ category: getItemCategory(getState().mainModel, path), path, isOffered: true }));
    // This comes after the selecting, because the state is read anew here and the flag has to join
    // the new selection.
    if (isParent) dispatch(selectionChanged({ ...getState().selection, isLeftEmpty: true }));
  };

/** The next field, or what held the last one. */
const findNext = ({ mainModel, selection }: WindowState): Next | undefined => {
  const paths = getSelectedItems(selection).map(({ path }) => getReferenceRootPath(mainModel, path));
  const [path = []] = paths;
  if (path.length < 2) return undefined;

  const parentPath = path.slice(0, -1);
  const siblings = getChildren(mainModel, parentPath);
  const deleted = new Set(paths.map((each) => each.at(-1)));
  // The search starts at the first deleted sibling and goes forward only: of a, b, c and d with b
  // and c deleted it finds d, but with d deleted it finds nothing, and the parent is taken.
  const next = siblings.slice(siblings.findIndex(({ id }) => deleted.has(id))).find(({ id }) => !deleted.has(id));
  return next ? { path: [...parentPath, next.id], isParent: false } : { path: parentPath, isParent: true };
};
