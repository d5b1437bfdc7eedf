import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import { convertFieldToMatchParentDataType } from '../items/convertRole.ts';
import { getNewFieldQuorvelanMeta } from '../items/fieldsInPlace.ts';
import { beginsWith, isSamePath } from '../itemPaths.ts';
import { leaveCompositeKeys } from '../keys/fieldKeys.ts';
import { createNamer } from '../names/freeNames.ts';
import { withRelationships } from '../relationships/fieldLinks.ts';
import { getDefinitionsBlock } from '../structure.ts';
import { changeChildren, findChild, getParent, insertFields, type FieldPlace } from './fieldTree.ts';
import { followMoves } from './followMoves.ts';
import { forgetInKeys, forgetInRelationships } from './forgetFields.ts';
import type { ModelOfTarget } from './modelOfTarget.ts';
import { leaveInternalDefinitions } from './referenceUse.ts';
import { releaseUsers } from './withoutField.ts';

/** Moves a field below another item. Relationships, and all else that leads to it, follow. */
export const moveField = ({ target, model: before }: ModelOfTarget, path: IdPath, place: FieldPlace): Model => {
  const { parentPath } = place;
  const isInBlock = (each: IdPath): boolean => getDefinitionsBlock(before, each) !== undefined;
  // References lead to a kind of definitions. Those to one that leaves its kind keep its content.
  const leavesBlock = isInBlock(path) && !beginsWith(parentPath, path.slice(0, 2));
  const model = leavesBlock ? releaseUsers({ target, model: before }, path) : before;
  const field = findChild(model, path);
  if (!field) return model;

  const taken = changeChildren(model, path.slice(0, -1), (children) => children.filter(({ id }) => id !== field.id));
  if (isSamePath(parentPath, path.slice(0, -1))) return insertFields(taken, place, [field]);

  const staysInOwner = path[0] === parentPath[0];
  const own = staysInOwner ? field : leaveCompositeKeys(field);
  const placed = insertFields(taken, place, [fitIntoParent({ target, model: taken }, own, parentPath)]);
  const newPath = [...parentPath, field.id];
  const moved = followMoves(target, placed, [{ oldPath: path, newPath }]);
  if (staysInOwner) return moved;

  const joined = followToEntity(forgetInKeys(target, moved, { field, path }), newPath);
  return leaveInternalDefinitions(target, joined, newPath);
};

/** The field in the role and under the names that it can have below another parent. */
export const fitIntoParent = ({ target, model }: ModelOfTarget, field: Field, parentPath: IdPath): Field => {
  const parent: TreeItem = getParent(model, parentPath) ?? { id: '' };
  const quorvelanMeta = getNewFieldQuorvelanMeta({ model, parentPath, field });
  const ownMeta = Object.keys(quorvelanMeta).length > 0 || field.quorvelanMeta ? { quorvelanMeta } : {};

  const fitting = convertFieldToMatchParentDataType(target, parent, { ...field, ...ownMeta });
  const isNameless = fitting.arrayItem || fitting.subschema || fitting.type === 'choice';

  return isNameless ? fitting : createNamer('name', parent.properties)(fitting);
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
