import { checkStrictlyFeatureByPath } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { type Cardinality, type RelationshipRecord, relationshipTypes } from '../../model/relationship.ts';
import { connectsEntitiesOnly } from '../items/newFields.ts';
import { getRelationship } from '../items/newRelationships.ts';
import { getCardinalitiesOfFields } from './cardinalities.ts';
import { getForeignKeyRelationshipName } from './relationshipName.ts';

interface Joining {
  readonly target: TargetConfigs;
  /** The model with the entities. A relationship without a name is named after them. */
  readonly model: Model;
  readonly name?: string;
  readonly type?: string;
  /**
   * Paths that begin with the id of their entity. Each child field is joined with the parent field at the same place.
   */
  readonly parentField: readonly IdPath[];
  readonly childField: readonly IdPath[];
  /** Without it, both cardinalities follow from the child's fields, as for a line that a person draws. */
  readonly childCardinality?: Cardinality;
}

/** Joins pairs of fields: in one relationship where the target has composite ones, otherwise in one for each pair. */
export const joinFields = (joining: Joining): readonly RelationshipRecord[] => {
  const { target, model, name, type = relationshipTypes.foreignKey, childCardinality } = joining;
  if (connectsEntitiesOnly(target)) return [joinEntities(joining)];

  const count = Math.min(joining.parentField.length, joining.childField.length);
  const size = checkStrictlyFeatureByPath(target, 'relationships.compositeRelationships') ? count : 1;

  return Array.from({ length: count && count / size }, (_, index) => {
    const parentField = joining.parentField.slice(index, index + size);
    const childField = joining.childField.slice(index, index + size);
    const ends = {
      parentCollection: parentField[0]?.[0],
      parentField,
      childCollection: childField[0]?.[0],
      childField,
    };

    return getRelationship({
      target,
      data: {
        ...ends,
        name: name ?? getForeignKeyRelationshipName({ target, model, relationship: ends }),
        relationshipType: type,
        ...(childCardinality ? { childCardinality } : getCardinalitiesOfFields(model, ends)),
      },
    });
  });
};

/** In a graph, edges join whole nodes. */
const joinEntities = ({
  target,
  model,
  name,
  parentField,
  childField,
  childCardinality,
}: Joining): RelationshipRecord => {
  const [parent, child] = [parentField, childField].map(([path]) => indexById(model.collections).get(path?.[0] ?? ''));

  return getRelationship({
    target,
    data: {
      name: name ?? `${parent?.collectionName} to ${child?.collectionName}`,
      level: 'entity',
      parentCollection: parent?.id,
      childCollection: child?.id,
      ...(childCardinality && { childCardinality }),
    },
  });
};
