import type { Field } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getProperty } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { relationshipsOf } from './relationshipsOf.ts';

/**
 * Finds the tables in which others meet that no relationship joins: a vaccination refers to an animal and to a vaccine.
 * @param isUsable whether a table can be read for that
 */
export const findMeetings = (model: Model, ids: readonly Id[], isUsable: (id: Id) => boolean): readonly Id[] => {
  const all = new Set(ids);
  const findJoined = (): ReadonlySet<Id> => {
    const joined = new Set(ids.slice(0, 1));
    for (const id of joined)
      for (const other of [...listEnds(model, id, 'parents'), ...listEnds(model, id, 'children')])
        if (all.has(other)) joined.add(other);
    return joined;
  };
  for (let joined = findJoined(); joined.size < all.size; joined = findJoined()) {
    const isOther = (id: Id): boolean => all.has(id) && !joined.has(id);
    const meeting = [...joined]
      .flatMap((id) => listEnds(model, id, 'children'))
      .find((id) => !all.has(id) && isUsable(id) && listEnds(model, id, 'parents').some(isOther));
    if (!meeting) break;
    all.add(meeting);
  }
  return [...all].slice(new Set(ids).size);
};

/** The tables that refer to one by columns, or those that it refers to. */
const listEnds = (model: Model, id: Id, end: 'parents' | 'children'): readonly Id[] =>
  relationshipsOf(model, id).flatMap((relationship) => {
    const { parentCollection, childCollection } = relationship;
    const [own, other] = end === 'parents' ? [childCollection, parentCollection] : [parentCollection, childCollection];
    return own === id && other && other !== id && joinsColumns(relationship) ? other : [];
  });

const joinsColumns = ({ parentField, childField }: RelationshipRecord): boolean =>
  getFieldPaths(childField).length > 0 && getFieldPaths(parentField).length === getFieldPaths(childField).length;

/** Whether each row has a value in the column. */
export const isAlwaysFilled = (field: Field | undefined): boolean =>
  ['required', 'primaryKey', 'compositePrimaryKey'].some((keyword) => getProperty(field, keyword) === true);
