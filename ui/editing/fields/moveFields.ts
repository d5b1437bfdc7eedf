import type { Field, TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList, move } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { getFieldPaths } from '../../../model/relationship.ts';
import { convertFieldToMatchParentDataType } from '../../../modelling/items/convertRole.ts';
import { getNewFieldQuorvelanMeta } from '../../../modelling/items/fieldsInPlace.ts';
import { beginsWith, isSamePath } from '../../../modelling/itemPaths.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';
import type { Thunk } from '../../store/store.ts';
import { withRelationships } from '../../../modelling/relationships/fieldLinks.ts';
import { editFields, type FieldEditing } from './editFields.ts';
import { withUniqueNames } from './fieldNames.ts';
import {
  changeChildren,
  findChild,
  getChildren,
  getParent,
  insertFields,
  type FieldPlace,
} from '../../../modelling/edits/fieldTree.ts';
import { followMoves } from '../../../modelling/edits/followMoves.ts';
import { forgetInKeys, forgetInRelationships } from '../../../modelling/edits/forgetFields.ts';
import { leaveInternalDefinitions } from '../../../modelling/edits/referenceUse.ts';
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

/** Moves a field below another item, though not below itself. Relationships, and all else that leads to it, follow. */
export const moveFieldToParentAndReplacePaths = ({
  path,
  parentPath,
  position,
}: {
  readonly path: IdPath;
  readonly parentPath: IdPath;
  /** Among the children that the parent has without the field. */
  readonly position?: number | undefined;
}): Thunk =>
  function moveFieldToParentAndReplacePathsAction(dispatch, getState) {
    const ownPath = getReferenceRootPath(getState().mainModel, path);
    if (beginsWith(parentPath, ownPath)) return;

    dispatch(
      editFields([ownPath.slice(0, -1), parentPath], (editing) =>
        moveField(editing, ownPath, { parentPath, index: position }),
      ),
    );
    dispatch(selectFields([[...parentPath, ownPath.at(-1) ?? '']]));
  };

export interface DroppedFields {
  /** The item that they were dropped into. */
  readonly targetPath: IdPath;
  /** Before which of its present children. Last without one. */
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
    dispatch(
      editFields([...ownPaths.map((path) => path.slice(0, -1)), targetPath], (editing) =>
        ownPaths.reduce((model, path) => {
          const others = getChildren(model, targetPath).filter(({ id }) => id !== path.at(-1));
          const index = next ? others.findIndex(({ id }) => id === next.id) : undefined;
          return moveField({ ...editing, model }, path, { parentPath: targetPath, index });
        }, editing.model),
      ),
    );
    dispatch(selectFields(ownPaths.map((path) => [...targetPath, path.at(-1) ?? ''])));
  };

/** Fields that are dragged together with the one that they stand in go along with that. */
export const getOutermost = (paths: readonly IdPath[]): readonly IdPath[] => {
  const dragged = new Set(paths.map((path) => path.join()));

  return paths.filter((path) => !path.some((_id, length) => dragged.has(path.slice(0, length).join())));
};

const moveField = (
  { target, model }: Pick<FieldEditing, 'target' | 'model'>,
  path: IdPath,
  place: FieldPlace,
): Model => {
  const field = findChild(model, path);
  const { parentPath } = place;
  if (!field) return model;

  const taken = changeChildren(model, path.slice(0, -1), (children) => children.filter(({ id }) => id !== field.id));
  if (isSamePath(parentPath, path.slice(0, -1))) return insertFields(taken, place, [field]);

  const placed = insertFields(taken, place, [fitIntoParent({ target, model: taken }, field, parentPath)]);
  const newPath = [...parentPath, field.id];
  const moved = followMoves(target, placed, [{ oldPath: path, newPath }]);
  if (path[0] === parentPath[0]) return moved;

  const joined = followToEntity(forgetInKeys(target, moved, { field, path }), newPath);
  return leaveInternalDefinitions(target, joined, newPath);
};

/** The field in the role and under the names that it can have below another parent. */
export const fitIntoParent = (
  { target, model }: Pick<FieldEditing, 'target' | 'model'>,
  field: Field,
  parentPath: IdPath,
): Field => {
  const parent: TreeItem = getParent(model, parentPath) ?? { id: '' };
  const quorvelanMeta = getNewFieldQuorvelanMeta({ model, parentPath, field });
  const ownMeta = Object.keys(quorvelanMeta).length > 0 || field.quorvelanMeta ? { quorvelanMeta } : {};

  return withUniqueNames(
    convertFieldToMatchParentDataType(target, parent, { ...field, ...ownMeta }),
    parent.properties ?? [],
  );
};

/**
 * A relationship joins the entities that its fields are in. When only some of them have moved, it goes on joining those
 * that haven't.
 */
const followToEntity = (model: Model, newPath: IdPath): Model => {
  const isMoved = (path: IdPath): boolean => beginsWith(path, newPath);
  const { relationships = [], collections } = model;
  if (!indexById(collections).has(newPath[0] ?? '')) return forgetInRelationships(model, newPath);

  const followed = mapList(relationships, (relationship) => {
    const [parents, children] = [getFieldPaths(relationship.parentField), getFieldPaths(relationship.childField)];
    if (![...parents, ...children].some(isMoved)) return relationship;

    const parentCollection = findEntity(parents, relationship.parentCollection);
    const childCollection = findEntity(children, relationship.childCollection);
    const isJoined = (_path: IdPath, index: number): boolean =>
      (parents[index]?.[0] ?? parentCollection) === parentCollection &&
      (children[index]?.[0] ?? childCollection) === childCollection;
    const parentField = parents.filter(isJoined);
    return { ...relationship, parentCollection, childCollection, parentField, childField: children.filter(isJoined) };
  });
  return withRelationships(model, followed);
};

const findEntity = (paths: readonly IdPath[], present: Id = ''): Id => {
  const owners = paths.map(([id = '']) => id);
  return owners.includes(present) ? present : (owners[0] ?? present);
};
