import { checkFeature, checkNestingFeature, hasNestedEntities } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit } from '../../model/objects.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { withNested } from './membership.ts';

/** The parents of an entity in the order that the person chose, the main one among them. */
export const getParentIds = ({ parentCollection, parentCollections = [] }: Entity): readonly Id[] =>
  [...new Set([...parentCollections, parentCollection ?? ''])].filter(Boolean);

/** The entities nested in each parent, in the order of the model. */
export const groupByParent = (entities: readonly Entity[]): ReadonlyMap<Id, readonly Entity[]> => {
  const pairs = entities.flatMap((child) =>
    getParentIds(child).flatMap((id) => (indexById(entities).has(id) ? { id, child } : [])),
  );
  return new Map([...Map.groupBy(pairs, ({ id }) => id)].map(([id, own]) => [id, own.map(({ child }) => child)]));
};

interface Parents {
  readonly childId: Id;
  readonly parentIds: readonly Id[];
}

/**
 * Nests an entity in these parents and no others. Parents and children refer to each other, and only this function
 * changes both sides. If the main parent is removed, the one that replaces it becomes the main parent, or else the
 * first one.
 */
export const withParents = ({ target, model }: ModelOfTarget, { childId, parentIds: wanted }: Parents): Model => {
  const { collections = [] } = model;
  const child = indexById(collections).get(childId);
  if (!child) return model;

  const below = withNested(model, [childId]);
  const parentIds = [...new Set(wanted)].filter((id) => indexById(collections).has(id) && !below.has(id));
  const before = getParentIds(child);
  if (String(before) === String(parentIds)) return model;

  const { parentCollection: formerMain = '' } = child;
  const successor = parentIds[before.indexOf(formerMain)] ?? '';
  const main = [formerMain, before.includes(successor) ? '' : successor, ...parentIds].find((id) =>
    parentIds.includes(id),
  );
  const listsParents = child.parentCollections !== undefined || hasSeveralParents(target);
  const nested: Entity = {
    ...omit(child, ['parentCollection', 'parentCollections']),
    ...(main && { parentCollection: main }),
    ...(main && listsParents && { parentCollections: parentIds }),
  };
  const updateNesting = (entity: Entity): Entity => {
    const { id, childCollection = [] } = entity;
    if (id === childId) return nested;
    if (parentIds.includes(id) === childCollection.includes(childId)) return entity;
    const others = childCollection.filter((other) => other !== childId);
    return { ...entity, childCollection: parentIds.includes(id) ? [...others, childId] : others };
  };
  return { ...model, collections: mapList(collections, updateNesting) };
};

export const hasSeveralParents = (target: TargetConfigs): boolean => checkNestingFeature(target, 'hasMultipleParents');

/** Whether a child is deleted with its last parent. In other targets it becomes an entity outside of all others. */
export const needsParent = (target: TargetConfigs): boolean =>
  (hasSeveralParents(target) && !checkNestingFeature(target, 'standAlone')) ||
  checkNestingFeature(target, 'isVirtual') ||
  (hasNestedEntities(target) && checkFeature(target, 'apiTarget'));

/**
 * The entities that can be nested in a parent: those of the same container that aren't nested yet, so that no entity
 * ever contains itself.
 */
export const getNestableEntities = ({ collections = [] }: Model, parentId: Id): readonly Entity[] => {
  const parent = indexById(collections).get(parentId);
  if (!parent) return [];

  const above = withAncestors(parentId, (id) => {
    const entity = indexById(collections).get(id);
    return entity && getParentIds(entity);
  });
  return collections.filter(
    ({ id, parentCollection, bucketId }) =>
      !parentCollection && (bucketId ?? '') === (parent.bucketId ?? '') && !above.has(id),
  );
};

/** The entity, its parents, the parents of those, and so on. In a damaged file, entities may be nested in a circle. */
export const withAncestors = (entityId: Id, parentsOf: (id: Id) => readonly Id[] | undefined): ReadonlySet<Id> => {
  const found = new Set([entityId]);
  for (const id of found) for (const parentId of parentsOf(id) ?? []) found.add(parentId);
  return found;
};
