import type { Definitions, TreeItem } from '../model/field.ts';
import type { IdPath } from '../model/ids.ts';
import { indexById } from '../model/indexById.ts';
import type { Model } from '../model/model.ts';
import { getItemByPath, getItemByPathWithoutResolvedReferenceDiff, isReference } from './navigation.ts';
import { isCrossTargetReference, isReferenceToPolyglot, marksShownFields } from './references/referenceKinds.ts';

/** The block of definitions that the second id of a path belongs to. */
export const getDefinitionsBlock = (model: Model, path: IdPath): Definitions | undefined => {
  const [first = '', second] = path;
  const root: TreeItem | undefined = indexById(model.collections).get(first) ?? indexById(model.views).get(first);
  const blocks = [model.definitions, model.externalDefinitions, root?.definitions, model.vodaravoDefinitions];

  return second === undefined ? undefined : blocks.find((block) => block?.id === second);
};

/**
 * The path of the first reference along a path, or the path itself when there is none. Undefined when the path goes on
 * inside of a reference whose content can't be edited there.
 */
export const getPathOfRootReference = (model: Model, path: IdPath): IdPath | undefined => {
  for (let length = path[0] === model.id ? 2 : 1; length <= path.length; length += 1) {
    const item = getItemByPathWithoutResolvedReferenceDiff(model, path.slice(0, length));
    if (!item) return path;
    if (!isReference(item)) continue;

    if (length === path.length) return path;
    if (length + 1 === path.length) return path.slice(0, -1);
    return isReferenceToPolyglot(item) && !isCrossTargetReference(item, model) ? path : undefined;
  }

  return path;
};

/**
 * The path of the field that has the marks for the item at a path. Definitions are shared, so their references are
 * marked.
 */
export const getPathOfMarkedField = (model: Model, path: IdPath): IdPath => {
  // Nearly all keys stand directly in their entity, and an import asks for thousands.
  if (path.length === 2 && !isReference(indexById(model.collections).get(path[0] ?? ''))) return path;

  let isInPolyglot = false;
  let above: TreeItem | undefined;
  for (let length = path[0] === model.id ? 2 : 1; length < path.length; length += 1) {
    const item = getItemByPath(model, path.slice(0, length));
    // What follows a reference is its definition, which may refer to another one.
    const isDefinition = isReference(above);
    above = item;
    if (!isReference(item) || isDefinition) continue;

    // Fields shown by a polyglot reference can differ there, so they have their own marks.
    if (isInPolyglot || !marksShownFields(item, model) || length + 1 === path.length) return path.slice(0, length);
    isInPolyglot = true;
  }
  return path;
};
