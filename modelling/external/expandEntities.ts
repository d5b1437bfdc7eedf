import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { convertReferenceToCollection } from '../convert/references.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';
import { type PathChange, replaceFieldPaths } from '../paths/rewritePaths.ts';
import { isVodaravoReference } from '../references/referenceKinds.ts';

/**
 * The model with entities of its own in place of those that refer to a definition. Those that stand for an entity of a
 * polyglot model stay: they follow that model.
 */
export const expandExternalCollectionReferences = (target: TargetConfigs, model: Model): Model => {
  const changes: PathChange[] = [];
  const expand = (entity: Entity): Entity => {
    const definition = isReference(entity) ? getDefinitionByReference(entity, model) : undefined;
    if (!definition) return entity;
    if (isVodaravoReference(entity) && definition.definitionEntityType !== 'field') return entity;

    const { collection, idMap } = convertReferenceToCollection(entity, definition);
    changes.push({ oldPath: [entity.id, definition.id], newPath: [collection.id], idMap });
    return collection;
  };
  const collections = model.collections && mapList(model.collections, expand);

  return changes.length === 0 ? model : replaceFieldPaths(target, { ...model, collections }, changes);
};
