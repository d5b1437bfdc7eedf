import type { TargetConfigs } from '../../config/target.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { convertReferenceToCollection } from '../convert/references.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';
import { replaceFieldPaths } from '../paths/rewritePaths.ts';
import { findAllReferences } from '../references/allReferences.ts';
import { addReferencePathToDefinition, followInKeys, removeReferencePathFromDefinition } from './referenceUse.ts';

/** Gives an entity the content of its definition for its own. From then on it is edited like any other. */
export const replaceCollectionByAttributes = (target: TargetConfigs, model: Model, id: Id): Model => {
  const entity = indexById(model.collections).get(id);
  const definition = entity && isReference(entity) ? getDefinitionByReference(entity, model) : undefined;
  if (!entity || !definition) return model;

  const { collection, idMap } = convertReferenceToCollection(entity, definition);
  const unused = removeReferencePathFromDefinition(model, [id]);
  const replaced = { ...unused, collections: changeById(model.collections ?? [], id, () => collection) };
  const keyed = followInKeys({ target, model: replaced }, [id], idMap);
  return findAllReferences(collection).reduce(
    (changed, { path }) => addReferencePathToDefinition(changed, path),
    replaceFieldPaths(target, keyed, [{ oldPath: [id, definition.id], newPath: [id], idMap }]),
  );
};
