import type { Sliced } from '../../../common/breathe.ts';
import type { ReferenceDiff, TreeItem } from '../../../model/field.ts';
import { getAssociatedId, type Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { getTopItems } from '../../../model/modelParts.ts';
import { isBlank } from '../../../model/objects.ts';
import { isAddedInReference, listAdded } from '../../../model/referenceDiff.ts';
import { collectIds, replaceIdsByMap } from '../../../model/replaceIds.ts';
import { copyDefinitionIntoEntity } from '../../edits/polyglotItems.ts';
import { findFieldById } from '../../fieldIndex.ts';
import { relationshipsOf } from '../../relationships/relationshipsOf.ts';
import { takeOverRelationships } from '../breakLink.ts';
import { findDerivedObjects, getDefinitionsOf, getOriginId, listObjectIds } from '../links.ts';
import type { Source } from '../source.ts';
import { findAddedIds, type UpdateRequest } from './plan.ts';

// Fields that were added in a derived model are stored in its references, and would be lost when the source deletes the
// definitions.

/**
 * Makes entities that the source has lost the model's own, if fields were added to them. There is no need where the
 * source now has the entity, or the document with the added fields, as a field of another entity, or its fields in a
 * new entity: the added fields move there.
 */
export function* takeOverExtendedEntities(request: UpdateRequest): Sliced<Model> {
  const { target, source, skipped } = request;
  const offered = new Set(listObjectIds(source.model));
  const lost = getDefinitionsOf(request.model, source.link).filter(({ id }) => !offered.has(id) && !skipped?.has(id));
  const derivedObjects = findDerivedObjects(request.model);
  const isField = (id: Id): boolean =>
    (source.model.collections ?? []).some((other) => derivedObjects.has(other.id) && findFieldById(other, id));
  const addedIds = findAddedIds(request);
  const hasSuccessor = ({ properties }: TreeItem): boolean =>
    (source.model.collections ?? []).some(
      (other) => addedIds.has(other.id) && other.properties?.some(({ id }) => indexById(properties).has(id)),
    );
  const taken = collectIds(getTopItems(source.model));
  const idMap: Record<Id, Id> = {};
  let { model } = request;
  for (const entity of request.model.collections ?? []) {
    const id = getOriginId(entity) ?? '';
    const definition = indexById(lost).get(id);
    if (!definition || listHolders(id, entity.referenceDiff).every(isField) || hasSuccessor(definition)) continue;
    model = takeOverOwnRelationships(copyDefinitionIntoEntity(target, model, entity.id), entity.id, source);
    // The fields keep their ids, which identify them in comparisons, but no two entities may have the same ones.
    for (const fieldId of collectIds([definition, entity.referenceDiff])) {
      if (!taken.has(fieldId)) idMap[getAssociatedId(fieldId, entity.id)] = fieldId;
      taken.add(fieldId);
    }
    yield;
  }
  return isBlank(idMap) ? model : replaceIdsByMap(idMap, model);
}

/**
 * Makes the entity's relationships the model's own. Those that the source still has between other entities are removed,
 * since the update adds them again.
 */
const takeOverOwnRelationships = (model: Model, entityId: Id, source: Source): Model => {
  const { vodaravoDefinitions: block, relationships } = model;
  const offered = indexById(source.model.relationships);
  const renewed = new Set(
    relationshipsOf(model, entityId)
      .map(getOriginId)
      .filter((id = '') => offered.has(id)),
  );
  const others: Model = {
    ...model,
    ...(relationships && { relationships: relationships.filter((each) => !renewed.has(getOriginId(each))) }),
    ...(block && {
      vodaravoDefinitions: { ...block, properties: block.properties?.filter(({ id }) => !renewed.has(id)) },
    }),
  };
  return takeOverRelationships(renewed.size > 0 ? others : model, entityId);
};

/** The ids of the items that fields were added to: the entity itself, or fields of it. */
const listHolders = (id: Id, { properties = [], definitions }: ReferenceDiff = {}): readonly Id[] => [
  ...properties.flatMap((entry) => {
    if (isAddedInReference(entry)) return id;
    return listAdded({ properties: [entry] }).length > 0 ? entry.id : [];
  }),
  ...(listAdded(definitions).length > 0 ? [id] : []),
];
