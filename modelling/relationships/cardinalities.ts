import { memoize } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeByIds } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { findAffectedOwners, findChangedTrees } from '../edits/changedTrees.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { getRelationship } from '../items/newRelationships.ts';
import { findPrimaryKey, listUniqueKeys } from '../keys/uniqueKeys.ts';
import { getItemByPath, isReference } from '../navigation.ts';
import { relationshipsOf } from './relationshipsOf.ts';

/**
 * The cardinalities of a new relationship that follow from the child's fields: a parent has at most one child if they are
 * a key, and a child may have no parent if one of them may be missing or empty.
 */
export const getCardinalitiesOfFields = (
  model: Model,
  { childCollection, childField }: Pick<RelationshipRecord, 'childCollection' | 'childField'>,
): Cardinalities => {
  const paths = getFieldPaths(childField);
  const table = getItemByPath(model, paths[0]?.slice(0, -1) ?? []);
  if (!table) return {};
  const ids = new Set(paths.map((path) => path.at(-1)));
  const primary = indexById(findPrimaryKey(table));
  const isSingle = listUniqueKeys(table).some((key) => key.columns.every(({ id }) => ids.has(id)));
  const isOptional = paths
    .flatMap((path) => listFieldsOnWay(model, path, childCollection))
    .some(({ id, required }) => !required && !primary.has(id));
  return { ...(isSingle && { childCardinality: '0..1' }), ...(isOptional && { parentCardinality: '0..1' }) };
};

/**
 * Cardinalities follow the columns that they came from: whether these are required, and a key. One that a person has
 * chosen otherwise stays.
 * @param before the model before the edit
 */
export const followColumns = ({ target, model, before }: ModelOfTarget & { readonly before: Model }): Model => {
  const { relationships } = model;
  if (!relationships) return model;

  const owners = findAffectedOwners({ target, model }, findChangedTrees(before, model));
  const former = indexById(before.relationships);
  const hasSameList = relationships === before.relationships;
  const edited = hasSameList ? [] : relationships.filter((each) => each !== former.get(each.id));
  const touched = [...edited, ...[...owners].flatMap((id) => relationshipsOf(model, id))];
  const followed = changeByIds(relationships, new Set(touched.map(({ id }) => id)), (relationship) => {
    const old = former.get(relationship.id);
    if (!old) return relationship;

    const was = { ...getUsual(target), ...getCardinalitiesOfFields(before, old) };
    const now = { ...getUsual(target), ...getCardinalitiesOfFields(model, relationship) };
    const isOwn = (key: keyof Cardinalities): boolean => relationship[key] !== old[key] || old[key] !== was[key];
    return withChanges(relationship, {
      ...(!isOwn('parentCardinality') && { parentCardinality: now.parentCardinality }),
      ...(!isOwn('childCardinality') && { childCardinality: now.childCardinality }),
    });
  });
  return withChanges(model, { relationships: followed });
};

type Cardinalities = Pick<RelationshipRecord, 'parentCardinality' | 'childCardinality'>;

/** Those of a relationship whose columns say nothing else. */
const getUsual = memoize((target: TargetConfigs): Cardinalities => {
  const { parentCardinality, childCardinality } = getRelationship({ target, data: { id: '', name: '' } });
  return { parentCardinality, childCardinality };
});

/** The field at a path and those around it: a document may lack the one that would hold the field. */
const listFieldsOnWay = (model: Model, path: IdPath, entityId = path[0] ?? ''): readonly TreeItem[] => {
  const items = path.map((_, place) => getItemByPath(model, path.slice(0, place + 1)));
  // Below a reference, the path names its definition first.
  return items
    .filter((_, place) => place > path.indexOf(entityId) && !isReference(items[place - 1]))
    .filter((item) => item !== undefined);
};
