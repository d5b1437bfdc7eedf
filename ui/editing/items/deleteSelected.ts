import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { getItemCategory } from '../../../modelling/itemCategory.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import { getChildren } from '../../../modelling/edits/fieldTree.ts';
import { selectFields } from '../fields/selectFields.ts';
import { cutItem, deleteItem } from './deleteItems.ts';
import { getSelectedItems, setSelectedObject } from '../selection/selectObjects.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';

/** Deletes what is selected, and selects what stands beside it: whoever deletes one field may go on with the next. */
export const deleteSelected: Thunk = function deleteSelectedAction(dispatch, getState) {
  dispatch(deleteItem(selectNext(findNext(getState()))));
};

export const cutSelected: Thunk = function cutSelectedAction(dispatch, getState) {
  dispatch(cutItem(selectNext(findNext(getState()))));
};

const selectNext = (next: IdPath | undefined): Thunk =>
  function selectNextAction(dispatch, getState) {
    const { mainModel, selection } = getState();
    // Something is selected still when the item was only emptied.
    if (!next || selection.selectedObject.path.length > 0) return;
    if (next.length > 1) dispatch(selectFields([next]));
    else dispatch(setSelectedObject({ category: getItemCategory(mainModel, next), path: next }));
  };

/** The next field, the one before it, or what held both. For an entity, its container. */
const findNext = ({ mainModel, selection }: WindowState): IdPath | undefined => {
  const paths = getSelectedItems(selection).map(({ path }) => getReferenceRootPath(mainModel, path));
  const [path = []] = paths;
  if (path.length < 2) {
    const { bucketId } = indexById(mainModel.collections).get(path[0] ?? '') ?? {};
    return bucketId && paths.length === 1 ? [bucketId] : undefined;
  }
  const parentPath = path.slice(0, -1);
  const siblings = getChildren(mainModel, parentPath);
  const deleted = new Set(paths.map((each) => each.at(-1)));
  const isLeft = ({ id }: { readonly id: Id }): boolean => !deleted.has(id);
  const first = siblings.findIndex(({ id }) => deleted.has(id));
  const sibling = siblings.slice(first).find(isLeft) ?? siblings.slice(0, first).findLast(isLeft);
  return sibling ? [...parentPath, sibling.id] : getReferenceRootPath(mainModel, parentPath);
};
