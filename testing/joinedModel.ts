import type { Field } from '../model/field.ts';
import type { Model } from '../model/model.ts';
import type { RelationshipRecord } from '../model/relationship.ts';
import { withRelationships } from '../modelling/relationships/fieldLinks.ts';

/**
 * A MongoDB model of pairs like "a>b": b has a foreign key `a_id` to a. Each entity has a key `id` and a field `name`.
 * Entities have their names as ids, fields are "b.a_id".
 */
export const createJoinedModel = (pairs: readonly string[]): Model => {
  const ends = pairs.map((pair) => pair.split('>') as [string, string]);
  const byChild = Map.groupBy(ends, ([, child]) => child);
  const collections = [...new Set(ends.flat())].map((id) => {
    const field = (name: string): Field => ({ id: `${id}.${name}`, name, type: 'string' });
    const foreignKeys = (byChild.get(id) ?? []).map(([parent]) => ({ ...field(`${parent}_id`), required: true }));
    const properties = [{ ...field('id'), primaryKey: true }, ...foreignKeys, field('name')];
    return { id, type: 'object', collectionName: id, properties };
  });
  const relationships = ends.map(([parent, child]): RelationshipRecord => ({
    id: `${parent}>${child}`,
    name: `${parent}>${child}`,
    relationshipType: 'Foreign Key',
    parentCollection: parent,
    parentField: [[parent, `${parent}.id`]],
    parentCardinality: '1',
    childCollection: child,
    childField: [[child, `${child}.${parent}_id`]],
    childCardinality: '0..n',
  }));

  return withRelationships({ id: 'model', appTarget: 'MONGODB', modelName: 'joined', collections }, relationships);
};
