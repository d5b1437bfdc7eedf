import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';

/**
 * Moves entities into a container, or out of any, with all entities nested in them. Entities and containers refer to
 * each other, and only this function changes both sides.
 */
export const placeInContainer = (model: Model, entityIds: readonly Id[], containerId: Id | undefined): Model => {
  const { collections = [], buckets = [] } = model;
  const moved = withNested(model, entityIds);
  const entities = indexById(collections);

  return {
    ...model,
    collections: mapList(collections, (entity) => (moved.has(entity.id) ? withContainer(entity, containerId) : entity)),
    buckets: mapList(buckets, (container) => {
      const before = container.collectionIds ?? [];
      if (container.id !== containerId) {
        const others = before.filter((id) => !moved.has(id));
        return others.length < before.length ? { ...container, collectionIds: others } : container;
      }
      const present = new Set(before);
      const added = [...moved].filter((id) => entities.has(id) && !present.has(id));
      return added.length > 0 ? { ...container, collectionIds: [...before, ...added] } : container;
    }),
  };
};

/** The entities and all that are nested in them, at any depth. */
export const withNested = (model: Model, entityIds: readonly Id[]): ReadonlySet<Id> => {
  const entities = indexById(model.collections);
  const found = new Set(entityIds);
  // The loop also reaches the entities that it adds.
  for (const id of found) for (const child of entities.get(id)?.childCollection ?? []) found.add(child);

  return found;
};

/** The entities, and all that are nested in nothing else and can't stay without them. */
export const withOrphans = (model: Model, entityIds: readonly Id[]): ReadonlySet<Id> => {
  const entities = indexById(model.collections);
  const found = new Set(entityIds);
  for (const id of found) {
    for (const child of entities.get(id)?.childCollection ?? []) {
      const parents = entities.get(child)?.parentCollections ?? [];
      if (parents.every((parent) => found.has(parent) || !entities.has(parent))) found.add(child);
    }
  }

  return found;
};

/** The item with the id of its container, or without one. */
export const withContainer = <Item extends { readonly bucketId?: Id }>(
  item: Item,
  containerId: Id | undefined,
): Item => {
  if ((item.bucketId || undefined) === (containerId || undefined)) return item;

  return containerId ? { ...item, bucketId: containerId } : omit(item, ['bucketId']);
};
