/*
 * Decides where dragged rows may be dropped, and carries out the drop. Objects go into containers,
 * while fields go inside a holder or next to another field; a mixture of both goes nowhere. The
 * same search for a place serves the display during the drag and the drop itself, so what is shown
 * is what happens. A place names its kind, and that chooses the action dispatched at the end.
 */
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { fieldCategories, holdingCategories, objectCategories } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { holdsFields } from '../../modelling/fieldTypes/nesting.ts';
import { getReferenceRootPath } from '../../modelling/owners.ts';
import { changeContainer } from '../editing/containers/changeContainer.ts';
import { canMoveInto } from '../../modelling/edits/placeRules.ts';
import type { DroppedFields } from '../editing/fields/moveFields.ts';
import { dropFieldsInto } from '../editing/fields/pasteFields.ts';
import type { SelectedItem } from '../../model/selectedItem.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { expandRows } from './collapseActions.ts';
import { rowsDragged } from './navigationPane.ts';
import { noContainerId, type TreeRow } from './rows/treeRow.ts';

export type DropPosition = 'top' | 'inside' | 'bottom';

export interface RowDrop {
  readonly row: TreeRow;
  /**
   * Whether the row's children are shown, which changes what its lower part stands for.
   */
  readonly isOpen: boolean;
  /** How far down in the row the pointer is, from 0 to 1. */
  readonly height: number;
}

/** Where what is dragged would go, and how the row shows it. */
export type DropPlace = { readonly position: DropPosition } & (
  | { readonly kind: 'container'; readonly ids: readonly Id[]; readonly bucketId: Id | undefined }
  | ({ readonly kind: 'fields' } & DroppedFields)
);

/** Of a definition that a reference shows, only the definition itself can move its fields. */
export const isDraggable = ({ selection }: TreeRow): boolean =>
  selection !== undefined && (objectCategories.has(selection.category) || fieldCategories.has(selection.category));

/** Undefined where it can't be dropped. */
export const findDropPlace = (state: WindowState, drop: RowDrop): DropPlace | undefined => {
  const { draggedItems } = state.navigationPane;
  // Needed because every is true for an empty list, so that an empty drag would pass as one of
  // fields.
  if (draggedItems.length === 0) return undefined;
  if (draggedItems.every(({ category }) => fieldCategories.has(category)))
    return findFieldPlace(state, draggedItems, drop);

  return draggedItems.every(({ category }) => objectCategories.has(category))
    ? findContainer(state, draggedItems, drop)
    : undefined;
};

const findContainer = (
  { mainModel }: WindowState,
  items: readonly SelectedItem[],
  { row }: RowDrop,
): DropPlace | undefined => {
  const bucketId = getContainerOf(mainModel, row);
  // An item with an empty path has no id and is dropped from the list.
  const ids = items.flatMap(({ path: [id] }) => id ?? []);
  // One object from elsewhere is enough to allow the drop. All ids are then passed on, also those
  // already in the container.
  const isMoved = ids.some((id) => findContainerId(mainModel, id) !== bucketId);

  // noContainerId serves only for comparing; outside this function, having no container is told by
  // undefined.
  return bucketId === undefined || !isMoved
    ? undefined
    : { kind: 'container', position: 'inside', ids, bucketId: bucketId === noContainerId ? undefined : bucketId };
};

/** A container's headings begin with its id, and what lies in it names it. */
const getContainerOf = (model: Model, { path: [id = ''], selection }: TreeRow): Id | undefined => {
  // The heading of objects without a container counts as a container as well, so objects can be
  // taken out by dropping them there.
  if (id === noContainerId || indexById(model.buckets).has(id)) return id;

  return selection && objectCategories.has(selection.category) ? findContainerId(model, id) : undefined;
};

/**
 * Looks through the three kinds in turn. What has no bucketId in any of them gets noContainerId,
 * so the result is always an id that can be compared.
 */
const findContainerId = ({ collections, views, decorativeSymbols }: Model, id: Id): Id =>
  indexById(collections).get(id)?.bucketId ||
  indexById(views).get(id)?.bucketId ||
  indexById(decorativeSymbols).get(id)?.bucketId ||
  noContainerId;

const findFieldPlace = (
  state: WindowState,
  items: readonly SelectedItem[],
  { row, isOpen, height }: RowDrop,
): DropPlace | undefined => {
  const { selection, place } = row;
  if (!selection) return undefined;

  const { mainModel: model } = state;
  // Fields seen through a reference are traced to the path of their definition, so that the rules
  // are asked about what would really move.
  const paths = items.map(({ path }) => getReferenceRootPath(model, path));
  const target = getTarget(state);
  // A single field that may not go there forbids the drop for all.
  const canTake = (parentPath: IdPath): boolean =>
    paths.every((path) => canMoveInto({ target, model, parentPath }, path));
  // Without a targetIndex, which is added only for an open row.
  const inside: DropPlace = { kind: 'fields', position: 'inside', paths, targetPath: selection.path };
  // A row without a place has no position among sibling fields, so the only choice is to drop
  // inside it, wherever the pointer is.
  if (place === undefined)
    return holdingCategories.has(selection.category) && canTake(selection.path) ? inside : undefined;
  if (!fieldCategories.has(selection.category)) return undefined;

  const ownPath = getReferenceRootPath(model, selection.path);
  // The middle of a holder means inside it and its edges mean beside it. At height 0.5 the fields
  // go inside. At 0.8 they go below a closed row, but become the first children of an open one. At
  // 0.2 they go above in both cases.
  const isHolder = row.category === 'field' && holdsFields(target, row.item) && canTake(ownPath);
  // Below an open row come its children, not its next sibling.
  if (isHolder && height > 0.25 && (height < 0.75 || isOpen)) return { ...inside, ...(isOpen && { targetIndex: 0 }) };

  // Beside a field means inside its parent, so the last step of the path is cut off.
  const targetPath = ownPath.slice(0, -1);
  // The halves decide between before and after: for a row at place 3, height 0.4 gives index 3 and
  // 0.6 gives index 4.
  const isAbove = height < 0.5;
  return canTake(targetPath)
    ? {
        kind: 'fields',
        position: isAbove ? 'top' : 'bottom',
        paths,
        targetPath,
        targetIndex: isAbove ? place : place + 1,
      }
    : undefined;
};

/** Puts what is dragged where it was let go. */
export const dropRows = (drop: RowDrop, isCopy: boolean): Thunk =>
  function dropRowsAction(dispatch, getState) {
    // The place must be found before the next line empties the dragged items, because
    // findDropPlace reads them from the state. They are emptied even when there is no place, so
    // that a failed drop ends the drag too.
    const place = findDropPlace(getState(), drop);
    dispatch(rowsDragged([]));
    if (!place) return;
    // A closed row opens, so that the person sees what they have dropped into it.
    if (place.position === 'inside') dispatch(expandRows(new Set([drop.row.key])));
    if (place.kind === 'container') dispatch(changeContainer(place));
    if (place.kind === 'fields') dispatch(dropFieldsInto({ ...place, isCopy }));
  };
