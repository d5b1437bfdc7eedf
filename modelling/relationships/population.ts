import type { Entity } from '../../model/entity.ts';
import type { ReferenceDiffEntry } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import { mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { deleteRelationshipLinks, type RelationshipLinks, relationshipLinkKeys } from '../items/relationshipLinks.ts';
import { getDefinitionByReferenceWithoutReferenceDiffResolving } from '../navigation.ts';
import { createFullReferenceDiffWithGhosts, filterRedundantReferenceDiff } from '../references/editDiff.ts';
import { isCrossTargetReference, isVodaravoReference } from '../references/referenceKinds.ts';
import { getPathOfMarkedField } from '../structure.ts';
import { relationshipsOf } from './relationshipsOf.ts';

/**
 * Fields repeat the relationships that end at them: a parent field lists them, a child field names its parent.
 * This gives the entity as the model's relationships have it now, and forgets what its fields said before.
 */
export const regenerateCollectionPopulation = (entity: Entity, model: Model): Entity => {
  const links = getRelationshipLinksOfFields(model, entity.id);
  const definition =
    isVodaravoReference(entity) && getDefinitionByReferenceWithoutReferenceDiffResolving(entity, model);
  if (definition && !isCrossTargetReference(entity, model)) {
    // The fields are the definition's. What is said about them here belongs to the differences.
    const differences = createFullReferenceDiffWithGhosts({ ...entity.referenceDiff, id: entity.id }, definition);
    return filterRedundantReferenceDiff({ ...entity, referenceDiff: populateEntry(differences, links) });
  }

  return mapPropertiesWithDefinitions(entity, (item) => {
    const own = links.get(item.id);
    const cleaned = deleteRelationshipLinks(item);
    return own ? { ...cleaned, ...own } : cleaned;
  });
};

const populateEntry = <Entry extends ReferenceDiffEntry>(
  entry: Entry,
  links: ReadonlyMap<Id, RelationshipLinks>,
): Entry => ({
  ...omit(entry, relationshipLinkKeys),
  ...links.get(entry.id),
  ...(entry.properties && { properties: entry.properties.map((below) => populateEntry(below, links)) }),
});

/** By field: what it should say about the relationships that it is an end of. */
export const getRelationshipLinksOfFields = (model: Model, entityId: Id): ReadonlyMap<Id, RelationshipLinks> => {
  const linksByField = new Map<Id, RelationshipLinks>();
  const add = (path: readonly Id[], change: (links: RelationshipLinks) => RelationshipLinks): void => {
    if (path[0] !== entityId) return;
    const fieldId = getPathOfMarkedField(model, path).at(-1) ?? '';
    linksByField.set(fieldId, change(linksByField.get(fieldId) ?? {}));
  };

  for (const { id, level, relationshipType, parentCollection, ...ends } of relationshipsOf(model, entityId)) {
    if (level === 'entity') continue;

    const parentPaths = getFieldPaths(ends.parentField);
    for (const path of parentPaths) {
      add(path, (links) => ({
        ...links,
        childRelationships: [...new Set([...(links.childRelationships ?? []), id])],
      }));
    }
    for (const [index, path] of getFieldPaths(ends.childField).entries()) {
      add(path, (links) => ({
        ...links,
        relationshipType,
        parentRelationship: id,
        foreignCollection: parentCollection,
        foreignField: parentPaths[index] ?? [],
      }));
    }
  }

  return linksByField;
};
