/*
 * Brings the two sides of nesting into line in two passes over the entities. The first settles the
 * parents of each and writes them to it. The second derives the child lists from that result, so
 * the order of the passes matters. An entity that already fits is passed on as the same object.
 */
import { isEqual } from '../../common/records.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { omit, withChanges } from '../../model/objects.ts';
import { getParentIds, groupByParent, withAncestors } from './nesting.ts';

/**
 * Makes parents and children refer to each other again. Where they disagree, the child's parents count or, if it has
 * none, those that list it. A circle is cut, since its entities would have no place in the object browser.
 */
export const repairNesting = (model: Model): Model =>
  model.collections ? withChanges(model, { collections: alignNesting(model.collections) }) : model;

export const alignNesting = (entities: readonly Entity[]): readonly Entity[] => {
  const parents = findParents(entities);
  const nested = mapList(entities, (entity) => withParentIds(entity, parents.get(entity.id) ?? []));
  const children = groupByParent(nested);
  return mapList(nested, (entity) => withChildren(entity, children.get(entity.id) ?? []));
};

/**
 * Entities are settled in the order of the model, and the ancestor check sees only those settled
 * so far. If a names b and b names a, a keeps b, and b then loses a, because a already leads up to
 * b. An entity that names itself loses that parent too.
 */
const findParents = (entities: readonly Entity[]): ReadonlyMap<Id, readonly Id[]> => {
  const listings = Map.groupBy(
    entities.flatMap(({ id, childCollection = [] }) => childCollection.map((childId) => ({ id, childId }))),
    ({ childId }) => childId,
  );
  const parents = new Map<Id, readonly Id[]>();
  const parentsOf = (id: Id) => parents.get(id);
  for (const entity of entities) {
    const named = getParentIds(entity);
    // Parents missing from the model still count as named here, so such an entity ends up with
    // none, even if a child list contains it.
    const wanted = named.length > 0 ? named : [...new Set(listings.get(entity.id)?.map(({ id }) => id))];
    parents.set(
      entity.id,
      wanted.filter((id) => indexById(entities).has(id) && !withAncestors(id, parentsOf).has(entity.id)),
    );
  }
  return parents;
};

const withParentIds = (entity: Entity, parentIds: readonly Id[]): Entity => {
  const { parentCollection = '', parentCollections } = entity;
  const main = parentIds.includes(parentCollection) ? parentCollection : (parentIds[0] ?? '');
  if (main === parentCollection && isEqual(parentIds, getParentIds(entity))) return entity;

  return {
    ...omit(entity, ['parentCollection', 'parentCollections']),
    ...(main && { parentCollection: main }),
    ...(main && (parentCollections || parentIds.length > 1) && { parentCollections: parentIds }),
  };
};

const withChildren = (entity: Entity, children: readonly Entity[]): Entity => {
  const { childCollection: listed = [] } = entity;
  const ids = new Set(children.map(({ id }) => id));
  // Listed children keep their order and new ones follow: with c and x listed, and b and c as the
  // children, the result is c, b.
  const childCollection = [...new Set([...listed.filter((id) => ids.has(id)), ...ids])];

  return isEqual(childCollection, listed) ? entity : { ...entity, childCollection };
};
