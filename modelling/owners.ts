import type { TreeItem } from '../model/field.ts';
import type { IdPath } from '../model/ids.ts';
import type { Model } from '../model/model.ts';
import { getItemByPath, isReference } from './navigation.ts';
import { isCrossTargetReference, isReferenceToPolyglot } from './references/referenceKinds.ts';

export interface Owner {
  readonly entity: TreeItem | undefined;
  readonly rootPath: IdPath;
  /** From below the owner on; inside of a reference, from below its definition on. */
  readonly fieldPath: IdPath;
  /** Whatever changes below the owner goes into its differences. */
  readonly isPolyglotReference: boolean;
}

/** Who keeps the item at a path: the entity, or the polyglot reference whose differences a change belongs to. */
export const getParentEntityData = (model: Model, path: IdPath): Owner => {
  // The model's own id leads to no item: its blocks of definitions do.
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

/** Whoever acts on a definition that is shown under a reference means the reference. */
export const getReferenceRootPath = (model: Model, path: IdPath): IdPath =>
  path.length > 1 && isReference(getItemByPath(model, path.slice(0, -1))) ? path.slice(0, -1) : path;
