import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit, withChanges } from '../../model/objects.ts';
import type { GraphConnection, RelationshipRecord } from '../../model/relationship.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { getEntityModelConfig } from '../items/defaults.ts';
import { connectsEntitiesOnly } from '../items/newFields.ts';

/** Whether relationships between entities have fields of their own, as in most graphs. */
export const hasEdges = (target: TargetConfigs): boolean => checkFeature(target, 'relationships.hasData');

/**
 * Gives each relationship between entities the record that holds its fields, with its name and container, where the
 * target has such. Whatever adds or changes relationships ends with this, or nobody could add a field to them.
 */
export const withEdges = ({ target, model }: ModelOfTarget): Model => {
  const { relationships, graphConnections } = model;
  if (!hasEdges(target) || !graphConnections) return withMissingEdges({ target, model });

  const owners = indexById(relationships);
  const named = mapList(graphConnections, (edge) => nameEdge(edge, owners.get(edge.id)));
  return withMissingEdges({ target, model: withChanges(model, { graphConnections: named }) });
};

/** The same for a file that was just opened: the records that it has stay as they are. */
export const withMissingEdges = ({ target, model }: ModelOfTarget): Model => {
  const { relationships = [], graphConnections = [] } = model;
  if (!hasEdges(target)) return model;

  const known = indexById(graphConnections);
  const missing = relationships.filter(({ id, level }) => level === 'entity' && !known.has(id));
  if (missing.length === 0) return model;
  return { ...model, graphConnections: [...graphConnections, ...missing.map((each) => createEdge(target, each))] };
};

/** Where lines only join whole nodes, the foreign keys of a source become such lines. Fields have to be linked after it. */
export const joinNodes = ({ target, model }: ModelOfTarget): Model => {
  const { relationships } = model;
  if (!relationships || !hasEdges(target) || !connectsEntitiesOnly(target)) return model;

  const joinWhole = (relationship: RelationshipRecord): RelationshipRecord =>
    relationship.level === 'entity'
      ? relationship
      : { ...relationship, level: 'entity', parentField: [], childField: [] };
  return withChanges(model, { relationships: mapList(relationships, joinWhole) });
};

const nameEdge = (edge: GraphConnection, relationship: RelationshipRecord | undefined): GraphConnection => {
  if (!relationship) return edge;

  const { name, bucketId } = relationship;
  const isPlaced = (edge.bucketId || '') === (bucketId || '');
  return isPlaced ? withChanges(edge, { name }) : { ...omit(edge, ['bucketId']), name, ...(bucketId && { bucketId }) };
};

const createEdge = (target: TargetConfigs, { id, name, bucketId }: RelationshipRecord): GraphConnection => ({
  ...getEntityModelConfig(target, 'graphConnection'),
  id,
  name,
  ...(bucketId && { bucketId }),
  properties: [],
});

/** A relationship with the fields of its edge, as files and plugins have it. */
export type JoinedRelationship = RelationshipRecord & { readonly properties?: readonly Field[] };

/** Joins the relationships of a model with their fields. The others stay the same. */
export const joinEdges = (
  { graphConnections }: Pick<Model, 'graphConnections'>,
  relationships: readonly RelationshipRecord[],
): readonly JoinedRelationship[] => {
  const edges = indexById(graphConnections);
  return mapList<JoinedRelationship>(relationships, (each) => {
    const edge = edges.get(each.id);
    return edge ? { ...each, properties: edge.properties ?? [] } : each;
  });
};
