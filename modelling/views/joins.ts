import type { Entity } from '../../model/entity.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, textOf } from '../../model/objects.ts';
import { getFieldPaths } from '../../model/relationship.ts';
import { getNameInDatabase } from '../items/idToNames.ts';
import { getItemByPath } from '../navigation.ts';
import { relationshipsOf } from '../relationships/relationshipsOf.ts';

/** A duality view shows the rows of a table as documents, with those of related tables inside. */
export const isDualityView = (item: TreeItem | undefined): boolean => item?.duality === true;

export const isJoinSubquery = (item: TreeItem | undefined): boolean =>
  (item?.childType ?? item?.type) === 'joinSubquery';

/** A part of a view in which only the fields of one entity can stand: a duality view, a join subquery, a lookup. */
export interface Join {
  readonly item: TreeItem;
  /** Undefined when the join names no entity of the model. */
  readonly entity: Entity | undefined;
}

/** The nearest join at this path, or above it. */
export const findJoin = (model: Model, path: IdPath): Join | undefined => {
  const item = path
    .map((_id, place) => getItemByPath(model, path.slice(0, place + 1)))
    // The item of a subquery that gives a list may be a subquery itself. The table is that of the list.
    .findLast((each) => isDualityView(each) || (isJoinSubquery(each) && !each?.arrayItem) || each?.isLookupRef);

  return item && { item, entity: indexById(model.collections).get(getJoinedId(model, item) ?? '') };
};

const getJoinedId = (model: Model, item: TreeItem): Id | undefined => {
  const { viewOn, joinedCollectionRefIdPath: joined, stage, properties } = item;
  if (!isRecord(stage)) return textOf(Array.isArray(joined) && joined.length === 1 ? joined[0] : viewOn);

  const isNamed = (entity: Entity): boolean => getNameInDatabase(entity) === stage['from'];
  return properties?.find(({ refIdPath }) => refIdPath)?.refIdPath?.[0] ?? model.collections?.find(isNamed)?.id;
};

/** The tables that a subquery inside of the item at this path can join. */
export const getRelatedTables = (model: Model, parentPath: IdPath): readonly Entity[] => {
  const { id = '' } = findJoin(model, parentPath)?.entity ?? {};
  const others = relationshipsOf(model, id).map(({ parentCollection, childCollection }) =>
    parentCollection === id ? childCollection : parentCollection,
  );

  return [...new Set(id ? others : [])].flatMap((other = '') => indexById(model.collections).get(other) ?? []);
};

/**
 * A new lookup. It is named like its collection, and joins the fields of a relationship between the two, if there is
 * one.
 */
export const proposeLookup = (
  model: Model,
  ownId: Id,
  fromId: Id,
): { readonly as: string; readonly localField?: IdPath; readonly foreignField?: IdPath } => {
  const entity = indexById(model.collections).get(fromId);
  const ends = relationshipsOf(model, ownId)
    .map(({ parentField, childField }) => [getFieldPaths(parentField)[0], getFieldPaths(childField)[0]])
    .find((paths) => paths.some((path) => path?.[0] === fromId));
  const [localField, foreignField] = [ownId, fromId].map((id) => ends?.find((path) => path?.[0] === id));

  return {
    as: entity ? getNameInDatabase(entity) : '',
    ...(localField && foreignField && { localField, foreignField }),
  };
};
