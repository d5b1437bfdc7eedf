import type { Entity } from '../../../model/entity.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { omit } from '../../../model/objects.ts';

/**
 * Makes containers and entities agree, since a container lists its entities, and each entity names its container. If
 * the two differ, the entity's container counts. If that doesn't exist, the container that lists the entity counts, or
 * else that of its parent.
 */
export const repairContainers = (model: Model): Model => {
  const { buckets = [], collections = [] } = model;
  const containers = indexById(buckets);
  const listedIn = new Map<Id, Id>();
  for (const { id, collectionIds = [] } of buckets) for (const member of collectionIds) listedIn.set(member, id);

  const findContainer = (entity: Entity, passed: readonly Id[] = []): Id | undefined => {
    const { id, bucketId, parentCollection = '' } = entity;
    if (bucketId && containers.has(bucketId)) return bucketId;
    const parent = passed.includes(id) ? undefined : indexById(collections).get(parentCollection);
    return listedIn.get(id) ?? (parent && findContainer(parent, [...passed, id]));
  };
  const repairedEntities = mapList(collections, (entity) => {
    const { bucketId } = entity;
    const found = findContainer(entity);
    if (bucketId ? containers.has(bucketId) : found === undefined) return entity;
    return found === undefined ? omit(entity, ['bucketId']) : { ...entity, bucketId: found };
  });

  const members = Map.groupBy(repairedEntities, ({ bucketId }) => bucketId);
  const repairedContainers = mapList(buckets, (container) => {
    const { id, collectionIds = [] } = container;
    const ids = new Set((members.get(id) ?? []).map((entity) => entity.id));
    const isSound = collectionIds.length === ids.size && collectionIds.every((member) => ids.has(member));
    return isSound ? container : { ...container, collectionIds: [...ids] };
  });

  return repairedEntities === collections && repairedContainers === buckets
    ? model
    : { ...model, collections: repairedEntities, buckets: repairedContainers };
};
