/*
 * Makes relationships from the lines of a diagram. A line that names child fields is joined field
 * by field and may yield several relationships, while one without them yields a single
 * relationship between whole entities. Both kinds then go through the same last step, which sets
 * cardinalities, further values, ids and names.
 */
import { memoizeFew } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { type Cardinality, type RelationshipRecord, relationshipTypes } from '../../model/relationship.ts';
import { getNameGroup } from '../../modelling/checks/relationshipNames.ts';
import { getRelationship } from '../../modelling/items/newRelationships.ts';
import { createNameChecker } from '../../modelling/names/uniqueNames.ts';
import { joinFields } from '../../modelling/relationships/joinFields.ts';

/** A line between two entities of a diagram. Few diagrams say which fields it joins. */
export interface Line {
  /**
   * May be empty, which counts as no name.
   */
  readonly name: string;
  readonly parentCollection: Id;
  readonly childCollection: Id;
  /** The fields at the same place in both lists belong together. */
  readonly parentField?: readonly IdPath[];
  readonly childField?: readonly IdPath[];
  readonly parentCardinality: Cardinality;
  readonly childCardinality: Cardinality;
  /** Other values of the relationship. */
  readonly values?: Partial<RelationshipRecord>;
}

interface Drawing {
  readonly target: TargetConfigs;
  readonly collections: readonly Entity[];
  readonly lines: readonly Line[];
}

export const createRelationships = ({ target, collections, lines }: Drawing): readonly RelationshipRecord[] => {
  const model = { id: '', appTarget: '', modelName: '', collections };
  // Created outside the loop, so that lines whose relationships belong to the same name group can
  // share a checker.
  const getNamer = memoizeFew((_group: string) => createNameChecker({ fieldKeyword: 'name', siblings: [] }));
  return lines.flatMap((line) => {
    const { parentField = [], childField = [], parentCardinality, childCardinality, values } = line;
    const name = line.name || undefined;
    // The child's fields alone decide. A line with only parent fields is joined as a whole, and
    // those fields are dropped.
    const joined =
      childField.length > 0
        ? joinFields({ target, model, name, parentField, childField, childCardinality })
        : [joinWhole(target, line)];

    // The order of the spreads sets what wins: the line's other values replace the cardinalities,
    // but not the id and the name below. If a line with the id "r1" gives two relationships, the
    // first becomes "r1" and the second keeps its own id, so no id occurs twice.
    return joined.map((relationship, index) => ({
      ...relationship,
      parentCardinality,
      ...values,
      // One relationship for each pair of fields, if the target doesn't support several in one.
      id: (index === 0 && values?.id) || relationship.id,
      name: getNamer(getNameGroup(target, relationship))(relationship.name),
    }));
  });
};

/**
 * The parent's cardinality isn't set here, since the caller adds it to both kinds of
 * relationships.
 */
const joinWhole = (target: TargetConfigs, line: Line): RelationshipRecord => {
  const { name, parentCollection, childCollection, childCardinality } = line;
  const relationshipType = relationshipTypes.foreignKey;
  const data = { parentCollection, childCollection, childCardinality, relationshipType, level: 'entity' } as const;

  return getRelationship({ target, data: { ...data, ...(name && { name }) } });
};
