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
  for (const relationship of relationships) {
    const { parentCollection, childCollection, parentField, childField } = relationship;
    const paths = [...getFieldPaths(parentField), ...getFieldPaths(childField)];
    const ends = [parentCollection, childCollection, ...paths.map(([id]) => id)];
    for (const id of new Set(ends)) {
      if (!id) continue;
      const group = groups.get(id);
      if (group) group.push(relationship);
      else groups.set(id, [relationship]);
    }
  }

  return groups;
});
