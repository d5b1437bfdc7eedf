/*
 * Works out where dragged fields land on a diagram and moves or copies them there.
 * getDraggedFields settles which paths travel, findDroppedFields turns a place beside or inside an
 * item into a parent path and an index, and dropFields hands that result to dropFieldsInto. The
 * middle step only reads state, so it also serves to ask whether a drop would be taken.
 */
import type { IdPath } from '../../../model/ids.ts';
import { holdsFields } from '../../../modelling/fieldTypes/nesting.ts';
import { beginsWith, isSamePath } from '../../../modelling/itemPaths.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import { canMoveInto } from '../../../modelling/edits/placeRules.ts';
import type { DroppedFields } from '../../editing/fields/moveFields.ts';
import { dropFieldsInto } from '../../editing/fields/pasteFields.ts';
import { getSelectedItems } from '../../editing/selection/selectObjects.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import type { FieldPlace } from '../../../diagrams/actions.ts';

/** A dragged field takes along those that are selected with it. */
export const getDraggedFields = ({ selection }: WindowState, path: IdPath): readonly IdPath[] => {
  // A path of one id is an object, not a field, so selected boxes never travel along.
  const selected = getSelectedItems(selection).flatMap((item) => (item.path.length > 1 ? [item.path] : []));
  return selected.some((each) => isSamePath(each, path)) ? selected : [path];
};

/** Where fields would go that are let go at a place of a diagram; nothing when they may not stand there. */
export const findDroppedFields = (
  state: WindowState,
  paths: readonly IdPath[],
  { targetPath, position }: FieldPlace,
): DroppedFields | undefined => {
  const { mainModel: model } = state;
  const target = getTarget(state);
  const isInside = position === 'inside';
  const parentPath = getReferenceRootPath(model, isInside ? targetPath : targetPath.slice(0, -1));
  const parent = getItemByPath(model, parentPath);
  const { properties: siblings = [] } = parent ?? {};
  // The check is for nested parents without children: they take fields only if their type holds
  // them. An object itself has a path of one id and passes even when empty.
  if (parentPath.length > 1 && siblings.length === 0 && !holdsFields(target, parent)) return undefined;

  // For a drop inside, the target is the parent and not a sibling, so this index goes unused.
  const place = siblings.findIndex(({ id }) => id === targetPath.at(-1));
  const canStand = paths.every((each) => {
    // The rules judge the path that getReferenceRootPath gives, while the result carries the paths
    // as they were dragged. One path that may not move rejects the whole drop.
    const path = getReferenceRootPath(model, each);
    // A field can't go beside itself: there it is.
    return !beginsWith(targetPath, path) && canMoveInto({ target, model, parentPath }, path);
  });

  // With orderId and buyer as siblings, buyer has index 1: its top gives 1 and its bottom 2.
  return canStand
    ? { paths, targetPath: parentPath, targetIndex: isInside ? 0 : position === 'top' ? place : place + 1 }
    : undefined;
};

export const dropFields = (paths: readonly IdPath[], place: FieldPlace, isCopy: boolean): Thunk =>
  function dropFieldsAction(dispatch, getState) {
    const dropped = findDroppedFields(getState(), paths, place);
    if (dropped) dispatch(dropFieldsInto({ ...dropped, isCopy }));
  };
