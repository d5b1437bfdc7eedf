import { mapList } from '../../model/lists.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { relationshipsOf } from '../../modelling/relationships/relationshipsOf.ts';

/**
 * A relationship that one side has embedded stays marked so, as long as the embedded fields are there: they have
 * relationships to their originals. Else the next denormalization would embed the same content once more.
 */
export const keepDenormalizedMarks = (model: Model, sides: readonly Model[]): Model => {
  const restoreMark = (relationship: RelationshipRecord): RelationshipRecord => {
    const { id, parentCollection = '', childCollection } = relationship;
    const wasMarked = sides.some(({ relationships }) => isMarked(indexById(relationships).get(id)));
    if (isMarked(relationship) || !wasMarked) return relationship;

    const isEmbedded = relationshipsOf(model, parentCollection).some(
      (each) => isMarked(each) && [each.parentCollection, each.childCollection].includes(childCollection),
    );
    return isEmbedded
      ? { ...relationship, quorvelanMeta: { ...relationship.quorvelanMeta, isDenormalized: true } }
      : relationship;
  };
  return withChanges(model, {
    ...(model.relationships && { relationships: mapList(model.relationships, restoreMark) }),
  });
};

const isMarked = (relationship: RelationshipRecord | undefined): boolean =>
  relationship?.quorvelanMeta?.isDenormalized === true;
