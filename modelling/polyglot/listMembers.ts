/*
 * Rebuilds the collectionIds of the containers from the bucketId of the collections, so the
 * collections decide who belongs where.
 */
import { isEqual } from '../../common/records.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';

/** Updates the lists of entities in all containers. */
export const listMembers = (model: Model): Model => {
  const members = Map.groupBy(model.collections ?? [], ({ bucketId }) => bucketId);
  const buckets = mapList(model.buckets ?? [], (container) => {
    const ids = new Set(members.get(container.id)?.map(({ id }) => id));
    // Known ids keep their order and new ones follow: b, x, a with members a, b, c becomes b, a,
    // c.
    const collectionIds = [...new Set([...(container.collectionIds ?? []).filter((id) => ids.has(id)), ...ids])];
    return isEqual(collectionIds, container.collectionIds) ? container : { ...container, collectionIds };
  });

  return { ...model, buckets };
};
