import type { Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { move } from '../../../model/lists.ts';
import { moveWithSameFields } from '../../../modelling/edits/sameFields.ts';
import { beginsWith } from '../../../modelling/itemPaths.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import type { Thunk } from '../../store/store.ts';
import { editFields } from './editFields.ts';
import { changeChildren, getChildren, getParentPath } from '../../../modelling/edits/fieldTree.ts';
import { selectFields } from './selectFields.ts';

export const moveUpField = ({ path }: { readonly path: IdPath }): Thunk => moveAmongSiblings(path, -1);
export const moveDownField = ({ path }: { readonly path: IdPath }): Thunk => moveAmongSiblings(path, 1);

const moveAmongSiblings = (path: IdPath, distance: -1 | 1): Thunk =>
  function moveFieldAmongSiblingsAction(dispatch, getState) {
    const ownPath = getReferenceRootPath(getState().mainModel, path);
    const parentPath = ownPath.slice(0, -1);
    dispatch(
      editFields([parentPath], ({ model }) =>
        changeChildren(model, parentPath, (children) => {
          const from = children.findIndex(({ id }) => id === ownPath.at(-1));
          return children[from + distance] && from >= 0 ? move(children, from, from + distance) : children;
        }),
      ),
    );
  };

export interface DroppedFields {
  /** The item that they were dropped into. */
  readonly targetPath: IdPath;
  /** The place among the parent's present children before which the fields go. Last without one. */
  readonly targetIndex?: number | undefined;
  /** In the order in which they are shown. */
  readonly paths: readonly IdPath[];
}

/** Moves the fields that were dragged into an item. Into one of themselves they can't go. */
export const cutPasteDroppedFields = ({ targetPath, targetIndex, paths }: DroppedFields): Thunk =>
  function cutPasteDroppedFieldsAction(dispatch, getState) {
    const { mainModel } = getState();
    const ownPaths = getOutermost(paths.map((path) => getReferenceRootPath(mainModel, path)));
    if (ownPaths.some((path) => beginsWith(targetPath, path))) return;

    const dragged = new Set(ownPaths.map((path) => path.at(-1)));
    const next = getChildren(mainModel, targetPath)
      .slice(targetIndex ?? Infinity)
      .find(({ id }) => !dragged.has(id));
    dispatch(moveAndSelect(ownPaths, targetPath, (others) => next && others.findIndex(({ id }) => id === next.id)));
  };

/** @param findIndex where each goes among the children that the parent has without it */
const moveAndSelect = (
  paths: readonly IdPath[],
  holderPath: IdPath,
  findIndex: (others: readonly Field[]) => number | undefined,
): Thunk =>
  function moveFieldsAction(dispatch, getState) {
    const parentPath = getParentPath(getState().mainModel, holderPath);
    const newPaths: IdPath[] = [];
    dispatch(
      editFields([...paths.map((path) => path.slice(0, -1)), parentPath], (editing) =>
        paths.reduce((model, path) => {
          const index = findIndex(getChildren(model, parentPath).filter(({ id }) => id !== path.at(-1)));
          const moved = moveWithSameFields({ ...editing, model }, path, { parentPath, index });
          newPaths.push(moved.path);
          return moved.model;
        }, editing.model),
      ),
    );
    dispatch(selectFields(newPaths));
  };

/** Fields that are dragged together with the one that they stand in go along with that. */
export const getOutermost = (paths: readonly IdPath[]): readonly IdPath[] => {
  const dragged = new Set(paths.map((path) => path.join()));

  return paths.filter((path) => !path.some((_id, length) => dragged.has(path.slice(0, length).join())));
};
