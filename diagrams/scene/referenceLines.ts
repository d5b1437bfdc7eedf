import { memoize } from '../../common/memoize.ts';
import type { Entity } from '../../model/entity.ts';
import { indexById } from '../../model/indexById.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';

/**
 * Returns the relations between entities that aren't relationships: from each entity to fields of others that refer to
 * it.
 */
export const findReferenceLines = (entities: readonly Entity[] = []): readonly RelationshipRecord[] => {
  const known = indexById(entities);
  return entities.flatMap(getReferenceLines).filter(({ parentCollection = '' }) => known.has(parentCollection));
};

const getReferenceLines = memoize((entity: Entity): readonly RelationshipRecord[] =>
  [...indexFields(entity).values()].flatMap(({ field: { id, ref }, path }) =>
    ref === undefined || ref === entity.id
      ? []
      : [{ id: `${id}${ref}`, name: '', parentCollection: ref, childCollection: entity.id, childField: [path] }],
  ),
);
