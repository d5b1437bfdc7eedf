/*
 * Resolves the names by which a plugin refers to entities into ids of the model. One function
 * gives `linkNamedTables` a lookup for the references in an entity's properties, and the other
 * rewrites the parents and children of a whole list. The lookup falls back to other containers,
 * while nesting stays within the entity's own container.
 */
import type { TargetConfigs } from '../../config/target.ts';
import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import { alignNesting } from '../../modelling/entities/repairNesting.ts';
import { linkNamedTables } from '../sql/toModel/namedTables.ts';

interface Named {
  readonly collections: readonly Entity[];
  readonly buckets: readonly Container[];
  readonly onMissing: (name: string) => void;
}

/**
 * Finds the entities that properties refer to, which a plugin can only name: alone, or behind the name of the
 * container.
 */
export const findNamedEntities = (
  target: TargetConfigs,
  entity: Entity,
  { collections, buckets, onMissing }: Named,
): Entity => {
  // An empty name matches nothing, so a missing name is not taken for an entity without a `code`.
  const isCalled = (name: unknown, ...names: readonly (string | undefined)[]): boolean =>
    Boolean(name) && names.some((own) => own === name);
  const findTable = (value: unknown): Entity | undefined => {
    // For `['b', 'old']` the first part is the container and the last the entity. A lone `'gone'`
    // serves as both.
    const names: readonly unknown[] = [value].flat();
    const called = collections.filter(({ collectionName, code }) => isCalled(names.at(-1), collectionName, code));
    const container = buckets.find(({ name, code }) => isCalled(names[0], name, code));
    // If the container is unknown or has no such entity, the first entity of that name is taken.
    return called.find(({ bucketId }) => container && bucketId === container.id) ?? called[0];
  };
  return linkNamedTables(target, entity, { findTable, onMissing });
};

/**
 * Nests entities by name. Each names its parent or its children. If several have the same name, the last one is meant.
 */
export const nestByNames = (collections: readonly Entity[]): readonly Entity[] => {
  const keyOf = (bucketId = '', name: unknown = ''): string => JSON.stringify([bucketId, name]);
  const ids = new Map(collections.map(({ bucketId, collectionName, id }) => [keyOf(bucketId, collectionName), id]));
  const nested = collections.map((entity) => {
    // The names are taken out of `own`, so one that isn't found leaves no property behind.
    const { bucketId, parentCollection, parentCollections, childCollection, ...own } = entity;
    const find = (...names: readonly unknown[]) => names.flat().flatMap((name) => ids.get(keyOf(bucketId, name)) ?? []);
    const parentIds = find(parentCollection, parentCollections);
    const childIds = find(childCollection);
    return {
      ...own,
      bucketId,
      ...(parentIds.length > 0 && { parentCollection: parentIds[0] }),
      ...(parentIds.length > 1 && { parentCollections: parentIds }),
      ...(childIds.length > 0 && { childCollection: childIds }),
    };
  });
  return alignNesting(nested);
};
