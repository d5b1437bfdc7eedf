import { isEqual, mapValues } from '../../common/records.ts';
import { followInBuckets, followInEntity } from '../../formats/following/followNames.ts';
import {
  followsFrom,
  isGenerated,
  updatePipelineAfterEdit,
} from '../../formats/mongoDb/pipeline/updatePipelinesAfterEdit.ts';
import { hasPipelines } from '../../formats/mongoDb/pipeline/updateView.ts';
import { updateQuery } from '../../formats/sql/views/updateMergedQueries.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, listRows, pick, textOrEmpty } from '../../model/objects.ts';
import { isNameKey, queryKeys } from '../../model/propertyRoles.ts';
import { getRestingPart, isLostPart } from '../../modelling/keys/lostParts.ts';
import { exchangeNames } from '../../modelling/names/namesInTexts.ts';
import { isThere } from '../../modelling/navigation.ts';
import { mapIdPaths } from '../../modelling/polyglot/mapIdPaths.ts';
import { collectIds } from '../../model/replaceIds.ts';
import type { View } from '../../model/view.ts';
import { compareProperties } from '../visual/compareProperties.ts';
import type { ComparedRow, Comparison, PropertyDifference } from '../visual/comparison.ts';
import { isAlike } from '../visual/isAlike.ts';
import { indexItems } from '../visual/shownItems.ts';
import { listColumns } from './tornKeys.ts';
import { keepProperties, listKeys, withProperties } from './keepProperties.ts';

/**
 * Keys, indexes and the queries of views name fields. A change that only follows from a change of those fields isn't
 * anybody's own: one person may drop a column of an index that another one deletes, and each may rename a field that a
 * view shows.
 */
export const withoutConsequences = (comparison: Comparison): Comparison => {
  const followFormer = createFollower(comparison);
  const visit = (row: ComparedRow): ComparedRow => {
    const own = namesFields.has(row.category) ? withoutLinks(row) : row;
    const written = withoutRenamedTexts(comparison.target, own, followFormer(row));
    const { category, children } = written;
    const visitBelow = holdsObjects.has(category) ? visit : category === 'view' ? withoutNewWays : undefined;
    return visitBelow && children ? { ...written, children: mapList(children, visitBelow) } : written;
  };
  /** A column of a view goes on showing a field that was moved. */
  const withoutNewWays = (column: ComparedRow): ComparedRow => {
    const isFollowing = ({ key, oldValue, currentValue }: PropertyDifference): boolean => {
      const [before, now] = [oldValue, currentValue] as [IdPath, IdPath];
      return key === 'refPath' && before?.at(-1) === now?.at(-1) && !isThere(comparison.right.model, before);
    };
    const own = withProperties(column, without(column.properties, isFollowing));
    return own.children ? { ...own, children: mapList(own.children, withoutNewWays) } : own;
  };
  const withoutLinks = (row: ComparedRow): ComparedRow => {
    if (row.properties.length === 0) return row;

    const own = withoutLostFields(row).filter(
      (difference) =>
        !leadToSameFields(difference) && (!queryKeys.has(difference.key) || !isConsequence(comparison, row)),
    );
    return withProperties(row, own);
  };
  return { ...comparison, root: visit(comparison.root) };
};

const holdsObjects: ReadonlySet<ComparedRow['category']> = new Set(['model', 'bucket', 'heading']);
const namesFields: ReadonlySet<ComparedRow['category']> = new Set(['collection', 'view', 'relationship']);

/** Without the definition that an entity stood for, a relationship finds the same fields on a shorter way. */
export const leadToSameFields = (
  { keyword, oldValue, currentValue }: PropertyDifference,
  shorten = (path: IdPath): IdPath => [path[0] ?? '', path.at(-1) ?? ''],
): boolean =>
  (keyword === 'parentField' || keyword === 'childField') &&
  isEqual(...([oldValue, currentValue].map((end) => mapIdPaths(end, shorten)) as [unknown, unknown]));

/** Whether the query of a view differs only by what others have made of the fields that it names. */
export const isConsequence = (
  { target, left, right }: Pick<Comparison, 'target' | 'left' | 'right'>,
  { left: before, right: now }: Pick<ComparedRow, 'left' | 'right'>,
): boolean => {
  if (!before || !now) return false;

  const edit = { model: exchangeNames(right.model), before: exchangeNames(left.model) };
  if (!hasPipelines(target)) {
    const view = { ...now, selectStatement: before.selectStatement } as View;
    return updateQuery({ ...edit, old: before as View, view }).selectStatement === now.selectStatement;
  }
  const versions = [
    { model: left.model, view: before as View },
    { model: right.model, view: now as View },
  ];
  // What nobody has written only says which fields the view has.
  if (versions.every(({ model, view }) => !view.pipeline || isGenerated({ target, model }, view))) return true;
  return followsFrom({ target, ...edit }, before as View, now as View);
};

/** Returns a function that gives what a row has on its left side, with the names of the right side in its texts. */
const createFollower = ({ target, left, right }: Comparison): ((row: ComparedRow) => TreeItem | undefined) => {
  const edit = { target, model: exchangeNames(right.model), before: exchangeNames(left.model) };
  const buckets = indexById(followInBuckets(edit));
  return ({ category, left: item, right: now }) => {
    if (!item || !now || item === now) return undefined;
    if (category === 'bucket') return buckets.get(item.id);
    if (category === 'view' && hasPipelines(target)) return updatePipelineAfterEdit(edit, item as View, item as View);

    const before = category === 'collection' ? indexById(edit.before.collections).get(item.id) : undefined;
    const followed = before && followInEntity(before, edit.model, [edit.before]);
    if (!before || !followed || followed === before) return undefined;
    const keys = Object.keys(followed).filter((key) => getProperty(followed, key) !== getProperty(before, key));
    const hasMoved = ({ id }: Row): boolean => {
      const columns = listColumns({ target, model: edit.before }, item.id).get(id) ?? [];
      const places = new Set([...columns].map((columnId) => findRootId(right.model, columnId)));
      return places.size === 1 && !places.has(item.id) && !places.has(undefined);
    };
    return { ...item, ...withMovedRows(pick(followed, keys), { before, now, hasMoved }) };
  };
};

type Row = Readonly<Record<string, unknown>>;

/**
 * A check or an index whose columns are together in another entity wasn't lost with them: it was put there, or somebody
 * has deleted it.
 */
const withMovedRows = (
  followed: object,
  {
    before,
    now,
    hasMoved,
  }: { readonly before: TreeItem; readonly now: TreeItem; readonly hasMoved: (row: Row) => boolean },
): object =>
  mapValues(followed, (value: unknown, key) => {
    const present = collectIds([value, getProperty(now, key)]);
    const moved = listRows(getProperty(before, key)).filter(
      (row) => !present.has(textOrEmpty(row['id'])) && hasMoved(row),
    );
    return moved.length > 0 ? [...listRows(value), ...moved] : value;
  });

/** The entity, or the list of definitions, in which a field stands. */
const findRootId = (model: Model, id: Id): Id | undefined => {
  const { item, parent } = indexItems(model).get(id) ?? {};
  return parent ? findRootId(model, parent.id) : item?.id;
};

/**
 * A text that only has other names in it now was written by nobody: checks, filters, the conditions of indexes, and what
 * the columns of tables and views compute.
 * @param followed the left side of the row with today's names
 */
const withoutRenamedTexts = (target: TargetConfigs, row: ComparedRow, followed: TreeItem | undefined): ComparedRow => {
  const { category, left: before, right: now, properties, children } = row;
  if (!followed || !before || !now || followed === before || category === 'heading') return row;

  const own = properties.length > 0 ? keepProperties(row, createTestOfWritten(target, row, followed)) : row;
  if (!children || holdsObjects.has(category)) return own;

  const fields = indexById(followed.properties);
  return {
    ...own,
    children: mapList(children, (child) => withoutRenamedTexts(target, child, fields.get(child.item.id))),
  };
};

/** Finds the properties that have more than other names now. */
const createTestOfWritten = (
  target: TargetConfigs,
  { category, left: before, right: now }: ComparedRow,
  followed: TreeItem,
): ((key: string) => boolean) => {
  const [different, written] = [before, followed].map((left) =>
    left && now && category !== 'heading'
      ? new Set(compareProperties({ target, category, left, right: now }).flatMap(listKeys))
      : undefined,
  );
  // The columns of a view have the names of what they show, which others go by.
  return (key) => isNameKey(key) || !different?.has(key) || written?.has(key) === true;
};

const withoutLostFields = ({ left, right, properties }: ComparedRow): readonly PropertyDifference[] => {
  const before = collectIds(left);
  const now = collectIds(right);
  const isLost = (id: Id): boolean => before.has(id) && !now.has(id);
  const reduce = (difference: PropertyDifference): readonly PropertyDifference[] => {
    const { oldValue, currentValue, parts } = difference;
    if (!parts)
      return lacksOnly(isLost, withRestingParts(currentValue), withRestingParts(oldValue)) ? [] : [difference];
    const own = parts.flatMap(reduce);
    return own.length > 0 ? [{ ...difference, parts: own }] : [];
  };
  return properties.flatMap(reduce);
};

/** A part of a key that rests until another file has its field again is the same part. */
const withRestingParts = (list: unknown): unknown =>
  Array.isArray(list) ? list.map((part: unknown) => getRestingPart(part) ?? part) : list;

type IdTest = (id: Id) => boolean;

/** The list has all entries of the whole one, but for those that name something lost. These may have left a trace. */
const lacksOnly = (isLost: IdTest, list: unknown, whole: unknown): boolean =>
  Array.isArray(whole) &&
  isAlike(
    whole.filter((entry) => !mentions(entry, isLost)),
    Array.isArray(list) ? without(list, isLostPart) : list,
  );

const mentions = (value: unknown, isLost: IdTest): boolean =>
  typeof value === 'string' ? isLost(value) : Object.values(value ?? {}).some((each) => mentions(each, isLost));
