import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { omit } from '../../../model/objects.ts';

/**
 * Puts entities into a container, or into none. Those nested in them go along: they lie where their parent lies.
 * Entity and container name each other, so both sides change here and nowhere else.
 */
export const placeInContainer = (model: Model, entityIds: readonly Id[], containerId: Id | undefined): Model => {
  const { collections = [], buckets = [] } = model;
  const moved = withNested(model, entityIds);
  const entities = indexById(collections);

  return {
    ...model,
    collections: mapList(collections, (entity) => {
      if (!moved.has(entity.id) || (entity.bucketId ?? '') === (containerId ?? '')) return entity;
      return containerId ? { ...entity, bucketId: containerId } : omit(entity, ['bucketId']);
    }),
    buckets: mapList(buckets, (container) => {
      const before = container.collectionIds ?? [];
      const isTarget = container.id === containerId;
      const others = before.filter((id) => !moved.has(id));
      const added = isTarget ? [...moved].filter((id) => entities.has(id) && !before.includes(id)) : [];
      if (isTarget ? added.length === 0 : others.length === before.length) return container;

      return { ...container, collectionIds: isTarget ? [...before, ...added] : others };
    }),
  };
};

/** The entities and all that are nested in them, at any depth. */
export const withNested = (model: Model, entityIds: readonly Id[]): ReadonlySet<Id> => {
  const entities = indexById(model.collections);
  const found = new Set(entityIds);
  // A set that grows while it is walked gives the new members, too.
  for (const id of found) for (const child of entities.get(id)?.childCollection ?? []) found.add(child);

  return found;
};
