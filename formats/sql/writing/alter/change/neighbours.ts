/*
 * Fills each of the two models with the unchanged items that only the other one has, down to the
 * fields of tables.
 */
import type { Entity } from '../../../../../model/entity.ts';
import type { Id } from '../../../../../model/ids.ts';
import { indexById } from '../../../../../model/indexById.ts';
import type { Model } from '../../../../../model/model.ts';
import { type Delta, deltaGroups } from '../../../../delta/delta.ts';

/**
 * The delta with all that either model tells of what hasn't changed: each only has what its own scripts need of that.
 */
export const withAllNeighbours = (delta: Delta): Delta => {
  const { old, new: present } = delta;
  // An id in any group counts as changed, whichever side it is on.
  const changed = new Set(
    deltaGroups.flatMap((group) => [...delta[group].old, ...delta[group].new].map(({ id }) => id)),
  );
  const unite = <Item extends { readonly id: Id }>(
    items: readonly Item[] = [],
    others: readonly Item[] = [],
    join = (item: Item, _other: Item): Item => item,
  ): readonly Item[] => {
    const [known, added] = [indexById(items), indexById(others)];
    // With items a and b, and others b and c, the result is a, b, c. If c has changed it stays
    // out, since a created or deleted item would otherwise seem to be in both models.
    return [
      ...items.map((item) => {
        const other = changed.has(item.id) ? undefined : added.get(item.id);
        return other ? join(item, other) : item;
      }),
      ...others.filter(({ id }) => !known.has(id) && !changed.has(id)),
    ];
  };
  const joinFields = (entity: Entity, other: Entity): Entity => ({
    ...entity,
    properties: unite(entity.properties, other.properties),
  });
  const complete = (model: Model, other: Model): Model => ({
    ...model,
    buckets: unite(model.buckets, other.buckets),
    // Views that others read are among the tables, too.
    collections: unite(model.collections, other.collections, joinFields).filter(
      ({ id }) => !indexById(model.views).has(id),
    ),
    relationships: unite(model.relationships, other.relationships),
  });
  // Both calls read the models as given, so neither sees what the other has added.
  return { ...delta, old: complete(old, present), new: complete(present, old) };
};
