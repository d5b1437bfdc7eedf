import { mapList } from '../../model/lists.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { withNote } from '../../model/systemData.ts';
import { relationshipsOf } from '../../modelling/relationships/relationshipsOf.ts';

/**
 * A relationship that one side has embedded is marked so, as long as the embedded fields are there: they have
 * relationships to their originals. Else the next denormalization would embed the same content once more. That side may
 * also have deleted it, as embedding in one direction does, and the other one has kept it.
 */
export const keepDenormalizedMarks = (model: Model, sides: readonly Model[], base: Model | undefined): Model => {
  const wasEmbeddedBy = (side: Model, relationship: RelationshipRecord): boolean => {
    const there = indexById(side.relationships).get(relationship.id);
    if (there) return isMarked(there);

    const former = indexById((base ?? sides.find((each) => each !== side))?.relationships);
    return former.has(relationship.id) && listEmbedding(side, relationship).some(({ id }) => !former.has(id));
  };
  const restoreMark = (relationship: RelationshipRecord): RelationshipRecord => {
    if (isMarked(relationship) || !sides.some((side) => wasEmbeddedBy(side, relationship))) return relationship;

    return listEmbedding(model, relationship).length > 0
      ? withNote(relationship, 'isDenormalized', true)
      : relationship;
  };
  return withChanges(model, {
    ...(model.relationships && { relationships: mapList(model.relationships, restoreMark) }),
  });
};

/** The relationships of embedded fields to their originals, between the same two entities. */
const listEmbedding = (
  model: Model,
  { parentCollection = '', childCollection }: RelationshipRecord,
): readonly RelationshipRecord[] =>
  relationshipsOf(model, parentCollection).filter(
    (each) => isMarked(each) && [each.parentCollection, each.childCollection].includes(childCollection),
  );

const isMarked = (relationship: RelationshipRecord | undefined): boolean =>
  relationship?.quorvelanMeta?.isDenormalized === true;
