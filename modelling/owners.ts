import type { TreeItem } from '../model/field.ts';
import type { IdPath } from '../model/ids.ts';
import type { Model } from '../model/model.ts';
import { getItemByPath, isReference } from './navigation.ts';
import { isCrossTargetReference, isReferenceToPolyglot } from './references/referenceKinds.ts';

export interface Owner {
  readonly entity: TreeItem | undefined;
  readonly rootPath: IdPath;
  /** The ids below the owner or, inside of a reference, below its definition. */
  readonly fieldPath: IdPath;
  /** Whether changes below the owner are stored as its differences. */
  readonly isPolyglotReference: boolean;
}

/** The owner of the item at a path: its entity, or the polyglot reference that stores changes of the item. */
export const getParentEntityData = (model: Model, path: IdPath): Owner => {
  // Paths to definitions begin with the model's id and that of a block, so the first id alone leads to no item.
  for (let length = path[0] === model.id ? 2 : 1; length <= path.length; length += 1) {
    const rootPath = path.slice(0, length);
    const entity = getItemByPath(model, rootPath);
    if (!entity) break;
    if (isReferenceToPolyglot(entity) && !isCrossTargetReference(entity, model)) {
      return { entity, rootPath, fieldPath: path.slice(length + 1), isPolyglotReference: true };
    }
  }

  return {
    entity: getItemByPath(model, path.slice(0, 1)),
    rootPath: path.slice(0, 1),
    fieldPath: path.slice(1),
    isPolyglotReference: false,
  };
};

/** The nearest reference around the item at a path. Without one, the root path is empty. */
export const getRootExternalReferenceData = (model: Model, path: IdPath): Omit<Owner, 'isPolyglotReference'> => {
  for (let length = path.length - 1; length > 0; length -= 1) {
    const rootPath = path.slice(0, length);
    const entity = getItemByPath(model, rootPath);
    if (!entity) break;
    if (isReference(entity)) return { entity, rootPath, fieldPath: path.slice(length + 1) };
  }

  return { entity: undefined, rootPath: [], fieldPath: path.slice(1) };
};

/**
 * The path of the reference that shows the definition at a path. Actions on such a definition concern the reference.
 */
export const getReferenceRootPath = (model: Model, path: IdPath): IdPath =>
  path.length > 1 && isReference(getItemByPath(model, path.slice(0, -1))) ? path.slice(0, -1) : path;
