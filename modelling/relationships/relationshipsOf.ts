/*
 * Finds the relationships of an entity by grouping a model's whole list by entity id. The groups
 * are remembered for a list, so a changed list has to be a new array.
 */
import { memoize } from '../../common/memoize.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';

/** The relationships that begin or end at an entity. */
export const relationshipsOf = (model: Model, entityId: Id): readonly RelationshipRecord[] =>
  (model.relationships && groupByEntity(model.relationships).get(entityId)) ?? noRelationships;

const noRelationships: readonly RelationshipRecord[] = [];

/** Grouped only once for each list, since diagrams and checks ask for every entity. */
const groupByEntity = memoize((relationships: readonly RelationshipRecord[]) => {
  const groups = new Map<Id, RelationshipRecord[]>();
  const add = (id: Id | undefined, relationship: RelationshipRecord): void => {
    const group = id && groups.get(id);
    // A relationship is added completely before the next one, so comparing with the last of the
    // group is enough to list it once, even if both its ends are at one entity.
    if (!id || group?.at(-1) === relationship) return;
    if (group) group.push(relationship);
    else groups.set(id, [relationship]);
  };
  for (const relationship of relationships) {
    const { parentCollection, childCollection, parentField, childField } = relationship;
    add(parentCollection, relationship);
    add(childCollection, relationship);
    // A path may begin with another id than the collection's, such as the model's for a joined
    // definition.
    for (const [id] of getFieldPaths(parentField)) add(id, relationship);
    for (const [id] of getFieldPaths(childField)) add(id, relationship);
  }

  return groups;
});
