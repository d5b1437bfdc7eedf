import type { Entity } from './entity.ts';
import { indexById } from './indexById.ts';
import type { Id } from './ids.ts';
import type { Model } from './model.ts';

export interface ForwardEngineeringEntity {
  readonly entity?: Entity;
  /** Of an edge of a graph: the names of the entities at its ends. */
  readonly startNodeName?: string;
  readonly endNodeName?: string;
}

/** What a script is generated for: an entity, or a view or an edge in the form of one. */
export const getEntityForForwardEngineering = ({
  id,
  model,
}: {
  readonly id: Id;
  readonly model: Model;
}): ForwardEngineeringEntity => {
  const entities = indexById(model.collections);
  const entity = entities.get(id);
  if (entity) return { entity };

  const view = indexById(model.views).get(id);
  if (view) return { entity: { ...view, collectionName: view.name } };

  const connection = indexById(model.graphConnections).get(id);
  const relationship = indexById(model.relationships).get(id);
  if (!connection || !relationship) return {};

  const { bucketId, name, code, isActivated, parentCollection = '', childCollection = '' } = relationship;
  return {
    entity: { ...connection, bucketId, collectionName: name, code, ...(isActivated === false && { isActivated }) },
    startNodeName: entities.get(parentCollection)?.collectionName,
    endNodeName: entities.get(childCollection)?.collectionName,
  };
};
