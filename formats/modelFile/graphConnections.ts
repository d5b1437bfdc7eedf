import type { Field } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, omit } from '../../model/objects.ts';
import { joinEdges } from '../../modelling/relationships/edges.ts';
import type { GraphConnection, RelationshipRecord } from '../../model/relationship.ts';

/**
 * Where relationships have data, a file has its fields on the relationship. In memory they belong to a graph connection
 * with the relationship's id, so that they can be edited like those of an entity.
 */
export const joinRelationshipsAndData = (model: Model): Model => {
  const { relationships = [], graphConnections = [] } = model;

  return {
    ...model,
    relationships: joinEdges(model, relationships),
    graphConnections: graphConnections.map((connection) => omit(connection, ['properties'])),
  };
};

export const splitGraphRelationshipData = (model: Model): Model => {
  const { relationships, graphConnections } = model;
  if (!relationships) return model;

  const known = indexById(graphConnections);
  const collected = relationships.flatMap((relationship): readonly GraphConnection[] => {
    if (!hasData(relationship)) return [];
    const { id, name, bucketId, properties } = relationship;
    return [{ id, name, ...known.get(id), ...(bucketId && { bucketId }), properties }];
  });

  return {
    ...model,
    relationships: relationships.map((each) => (hasData(each) ? omit(each, ['properties']) : each)),
    // Graph connections of the file keep their order.
    graphConnections: [
      ...(graphConnections ?? []).flatMap(({ id }) => indexById(collected).get(id) ?? []),
      ...collected.filter(({ id }) => !known.has(id)),
    ],
  };
};

type WithData = RelationshipRecord & { readonly properties: readonly Field[] };

const hasData = (relationship: RelationshipRecord): relationship is WithData =>
  Array.isArray(getProperty(relationship, 'properties'));
