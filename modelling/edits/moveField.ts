import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdMap, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { withoutAddedMark } from '../../model/referenceDiff.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { copyNotesOfFields } from '../../model/sourceDigest.ts';
import { withNote } from '../../model/systemData.ts';
import { mapProperties, mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { findFieldById } from '../fieldIndex.ts';
import { convertFieldToMatchParentDataType } from '../items/convertRole.ts';
import { getContainerKeyMarks } from '../convert/containerKeys.ts';
import { type Renewed, renewIds } from '../items/duplicate.ts';
import { getNewFieldQuorvelanMeta } from '../items/fieldsInPlace.ts';
import { deleteRelationshipLinks } from '../items/relationshipLinks.ts';
import { beginsWith, isSamePath } from '../itemPaths.ts';
import { resetEntityKeys, resetPrimaryKey } from '../keys/fieldKeys.ts';
import { listConstraintKeywords } from '../names/constraintNames.ts';
import { createNamer } from '../names/freeNames.ts';
import { withRelationships } from '../relationships/fieldLinks.ts';
import { getDefinitionsBlock } from '../structure.ts';
import {
  changeChildren,
  findChild,
  getParent,
  insertFields,
  isInForeignContent,
  type FieldPlace,
} from './fieldTree.ts';
import { findKeyPath } from './keyPaths.ts';
import { getStoredPath } from './changeItemAt.ts';
import { replaceMovedPaths } from './replaceMovedPaths.ts';
import { removeFromKeys, removeFromRelationships } from './removeFieldUses.ts';
import type { ModelOfTarget } from './modelOfTarget.ts';
import { referToModel, takeDefinitionsAlong } from './carryDefinitions.ts';
import { redirectLinks } from './referenceUse.ts';
import { replaceReferencesTo } from './withoutField.ts';
import type { NamingConvention } from '../names/conventions/namingOptions.ts';

interface Placing extends ModelOfTarget {
  readonly options?: { readonly namingConvention: NamingConvention };
}

/** Moves a field below another item, and updates relationships, keys and all other links to it. */
export const moveField = (placing: Placing, path: IdPath, place: FieldPlace): MovedField => {
  const { target, model: before } = placing;
  const { parentPath } = place;
  const unmoved = { model: before, path };
  const isInBlock = (each: IdPath): boolean => getDefinitionsBlock(before, each) !== undefined;
  // References lead to a kind of definitions. Those to one that leaves its kind keep its content, unless it becomes one of
  // the model: all can refer to that.
  const leavesBlock = isInBlock(path) && !beginsWith(parentPath, path.slice(0, 2));
  const becomesModels =
    leavesBlock && path[0] !== before.id && isSamePath(parentPath, [before.id, before.definitions?.id ?? '']);
  const model = leavesBlock && !becomesModels ? replaceReferencesTo({ target, model: before }, path) : before;
  const field = findChild(model, path);
  if (!field) return unmoved;

  const withoutMoved = (children: readonly Field[]): readonly Field[] => children.filter(({ id }) => id !== field.id);
  if (isSamePath(parentPath, path.slice(0, -1))) {
    // In one change: a reference that is without fields of its own for a moment would forget their order.
    const reorder = (children: readonly Field[]) => withoutMoved(children).toSpliced(place.index ?? Infinity, 0, field);
    return { model: changeChildren(model, parentPath, reorder), path };
  }
  const taken = changeChildren(model, path.slice(0, -1), withoutMoved);
  if (taken === model) return unmoved;

  const staysInOwner = path[0] === parentPath[0];
  const becomesShared = isInBlock(getStoredPath(model, [...parentPath, ''])) && !isInBlock(path);
  const { item, idMap } = copyForeignField(model, field, path);
  // What others will share has no marks of its own. The reference that shows it has those of relationships and keys that
  // still lead there.
  const unlinked = becomesShared ? mapPropertiesWithDefinitions(resetPrimaryKey(item), deleteRelationshipLinks) : item;
  const own =
    staysInOwner && !becomesShared ? item : omit(resetEntityKeys(unlinked), getContainerKeyMarks(target, item));
  const inserted = insertFields(taken, place, [fitIntoParent({ ...placing, model: taken }, own, parentPath)]);
  // The new parent may have been removed with the field: a reference can show a field inside of itself.
  if (inserted === taken) return unmoved;
  const placed = copyNotesOfFields(inserted, path.slice(0, 1), idMap);

  const newPath = [...parentPath, item.id];
  // A definition is referred to where it is kept, and not by way of a reference that shows it.
  const storedPath = isInBlock(path) ? getStoredPath(placed, newPath) : newPath;
  const shownPath = becomesShared ? findKeyPath(placed, path[0] ?? '', newPath.at(-1) ?? '', newPath) : undefined;
  const move = { oldPath: path, newPath: shownPath ?? storedPath, idMap, isInKey: becomesShared };
  const linked =
    staysInOwner || shownPath
      ? redirectLinks({ target, model: placed }, [move])
      : becomesModels
        ? replaceMovedPaths(target, placed, [move])
        : updateJoinedEntities(
            removeFromKeys(target, replaceMovedPaths(target, placed, [move]), [{ field, path }]),
            newPath,
          );
  const whole = takeDefinitionsAlong(target, linked, newPath);
  return {
    model: becomesModels ? referToModel(whole, path[0] ?? '', { oldPath: newPath, newPath }) : whole,
    path: newPath,
  };
};

interface MovedField {
  readonly model: Model;
  readonly path: IdPath;
}

/** The field to insert elsewhere. One that belongs to the definition of another model stays there, and a copy moves. */
export const copyForeignField = (model: Model, field: Field, path: IdPath): Renewed<Field> => {
  if (!isInForeignContent(model, path.slice(0, -1))) return { item: field, idMap: {} };
  const { item, idMap } = renewIds(field);
  return { item: noteOrigins(model, item, idMap), idMap };
};

/** A field of a polyglot model notes which one it was, so that it still gets what its source changes. */
export const noteOrigins = ({ vodaravoDefinitions }: Model, item: Field, idMap: IdMap): Field => {
  const origins = new Map(Object.entries(idMap).map(([id, copyId]) => [copyId, id]));
  const noteOrigin = (field: Field): Field => {
    const id = origins.get(field.id) ?? '';
    return vodaravoDefinitions && findFieldById(vodaravoDefinitions, id) ? withNote(field, 'movedFrom', id) : field;
  };
  return origins.size > 0 ? (mapProperties([item], noteOrigin)[0] ?? item) : item;
};

/** The field in the role and under the names that it can have below another parent. */
export const fitIntoParent = ({ target, model, options }: Placing, field: Field, parentPath: IdPath): Field => {
  const parent: TreeItem = getParent(model, parentPath) ?? { id: '' };
  const quorvelanMeta = getNewFieldQuorvelanMeta({ model, parentPath, field });
  const ownMeta = Object.keys(quorvelanMeta).length > 0 || field.quorvelanMeta ? { quorvelanMeta } : {};

  const below = field.properties && { properties: mapProperties(field.properties, withoutAddedMark) };
  // Each table that uses a definition would get a constraint of the same name, which a database refuses.
  const isDefinition = parentPath[0] === model.id || parent.type === 'definitions';
  const own = isDefinition ? omit(field, listConstraintKeywords(field)) : field;
  const fitting = convertFieldToMatchParentDataType(target, parent, { ...own, ...ownMeta, ...below });
  const isNameless = fitting.arrayItem || fitting.subschema || fitting.type === 'choice';

  return isNameless ? fitting : createNamer('name', parent.properties, options?.namingConvention)(fitting);
};

/** Lets relationships join the entities that their fields are in after a move. */
export const updateJoinedEntities = (model: Model, newPath: IdPath): Model => {
  const isMoved = (path: IdPath): boolean => beginsWith(path, newPath);
  const { relationships = [], collections } = model;
  if (!indexById(collections).has(newPath[0] ?? '')) return removeFromRelationships(model, [newPath]);

  const updated = mapList(relationships, (relationship) => {
    const { parentField, childField } = relationship;
    return [parentField, childField].flatMap(getFieldPaths).some(isMoved)
      ? joinOwnersOfFields(relationship)
      : relationship;
  });
  return withRelationships(model, updated);
};

/**
 * The relationship between the entities that its fields are in. When only some of the fields have moved, it goes on
 * joining the entities of the others.
 */
export const joinOwnersOfFields = (relationship: RelationshipRecord): RelationshipRecord => {
  const parents = getFieldPaths(relationship.parentField);
  const children = getFieldPaths(relationship.childField);
  const parentCollection = findEntity(parents, relationship.parentCollection);
  const childCollection = findEntity(children, relationship.childCollection);
  const isJoined = (_path: IdPath, index: number): boolean =>
    (parents[index]?.[0] ?? parentCollection) === parentCollection &&
    (children[index]?.[0] ?? childCollection) === childCollection;
  const parentField = parents.filter(isJoined);
  return { ...relationship, parentCollection, childCollection, parentField, childField: children.filter(isJoined) };
};

/** The entity that these fields are in. The present one stays as long as it has any of them. */
export const findEntity = (paths: readonly IdPath[], present: Id = ''): Id => {
  const owners = paths.map(([id = '']) => id);
  return owners.includes(present) ? present : (owners[0] ?? present);
};
