import { memoize } from '../../common/memoize.ts';
import { groupByKeyword } from '../../config/descriptors/search.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeByIds } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import { type Cardinality, getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import { findAffectedOwners, findChangedTrees } from '../edits/changedTrees.ts';
import { changeField } from '../edits/fieldTree.ts';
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

    const [was, now] = [getUsualOfFields(target, before, old), getUsualOfFields(target, model, relationship)];
    const isOwn = (key: keyof Cardinalities): boolean =>
      relationship[key] !== old[key] || !isFromColumns({ target, model: before }, old, key);
    return withChanges(relationship, {
      ...(!isOwn('parentCardinality') && { parentCardinality: now.parentCardinality }),
      ...(!isOwn('childCardinality') &&
        was.childCardinality !== now.childCardinality && { childCardinality: now.childCardinality }),
    });
  });
  return withChanges(model, { relationships: followed });
};

/** Whether a cardinality says no more than the columns do, and not what a person has chosen. */
export const isFromColumns = (
  { target, model }: ModelOfTarget,
  relationship: RelationshipRecord,
  keyword: keyof Cardinalities,
): boolean => {
  const [said, usual] = [relationship, getUsualOfFields(target, model, relationship)].map((each) => each[keyword]);
  return said === usual || (isForMany(said) && isForMany(usual));
};

const getUsualOfFields = (target: TargetConfigs, model: Model, relationship: RelationshipRecord): Cardinalities => ({
  ...getUsual(target),
  ...getCardinalitiesOfFields(model, relationship),
});

/** Scripts bring "1..n" where a line that is drawn has "0..n". Columns tell no difference. */
const isForMany = (cardinality: Cardinality | undefined): boolean => cardinality === '0..n' || cardinality === '1..n';

/**
 * The other way round: the child's columns become what a person has said of the line, as far as they can. Those of the
 * primary key are never empty, and other keys than a column's own stay.
 */
export const followCardinality = (
  { target, model }: ModelOfTarget,
  relationship: RelationshipRecord,
  keyword: keyof Cardinalities,
): Model => {
  const { [keyword]: cardinality = '' } = relationship;
  const paths = getFieldPaths(relationship.childField);
  const set = (changed: readonly IdPath[], values: Partial<Field>): Model =>
    changed.reduce((edited, path) => changeField(edited, path, (field) => withChanges(field, values)), model);
  if (keyword === 'childCardinality') {
    const [path] = paths;
    const field = path && paths.length === 1 ? getItemByPath(model, path) : undefined;
    if (!path || !field || !canBeUnique(target, field)) return model;
    const isSingle = getCardinalitiesOfFields(model, relationship).childCardinality !== undefined;
    const isWanted = cardinality === '1' || cardinality === '0..1';
    return isSingle === isWanted ? model : set([path], { unique: isWanted });
  }

  const free = listOutsideOfKey(model, paths);
  if (cardinality === '1') return set(free, { required: true });
  const isOptional = getCardinalitiesOfFields(model, relationship).parentCardinality !== undefined;
  if (cardinality !== '0..1' || isOptional) return model;
  // A column that belongs to other relationships, too, would make those optional as well.
  const others = relationshipsOf(model, relationship.childCollection ?? '').filter(({ id }) => id !== relationship.id);
  const shared = new Set(others.flatMap(({ childField }) => getFieldPaths(childField).map((path) => path.at(-1))));
  const own = free.filter((path) => !shared.has(path.at(-1)));
  return set(own.length > 0 ? own : free, { required: false });
};

/** Whether the child's columns can't be what the line says: they are in the primary key. */
export const isAgainstKey = (model: Model, relationship: RelationshipRecord, keyword: keyof Cardinalities): boolean => {
  const paths = getFieldPaths(relationship.childField);
  if (paths.length === 0 || listOutsideOfKey(model, paths).length > 0) return false;
  const { [keyword]: said } = relationship;
  const { childCardinality: single } = getCardinalitiesOfFields(model, relationship);
  return keyword === 'parentCardinality' ? said === '0..1' : isForMany(said) && single !== undefined;
};

const listOutsideOfKey = (model: Model, paths: readonly IdPath[]): readonly IdPath[] => {
  const table = getItemByPath(model, paths[0]?.slice(0, -1) ?? []);
  const primary = indexById(table && findPrimaryKey(table));
  return paths.filter((path) => !primary.has(path.at(-1) ?? ''));
};

const canBeUnique = (target: TargetConfigs, field: TreeItem): boolean =>
  groupByKeyword(getConfigStructureByItemAndCategory({ target, item: field, category: 'field' })).has('unique');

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
