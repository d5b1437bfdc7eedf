import { isEqual } from '../../common/records.ts';
import { followInEntity } from '../../formats/following/followNames.ts';
import { updatePipelineAfterEdit } from '../../formats/mongoDb/pipeline/updatePipelinesAfterEdit.ts';
import { hasPipelines } from '../../formats/mongoDb/pipeline/updateView.ts';
import { parseStages } from '../../formats/mongoDb/pipeline/shape.ts';
import { updateQuery } from '../../formats/sql/views/updateMergedQueries.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList, without } from '../../model/lists.ts';
import { getProperty, pick } from '../../model/objects.ts';
import { isLostPart } from '../../modelling/keys/lostParts.ts';
import { mapIdPaths } from '../../modelling/polyglot/mapIdPaths.ts';
import { collectIds } from '../../model/replaceIds.ts';
import type { View } from '../../model/view.ts';
import { compareProperties } from '../visual/compareProperties.ts';
import type { ComparedRow, Comparison, PropertyDifference } from '../visual/comparison.ts';
import { isAlike } from '../visual/isAlike.ts';
import { keepProperties, listKeys, withProperties } from './keepProperties.ts';

/**
 * Keys, indexes and the queries of views name fields. A change that only follows from a change of those fields isn't
 * anybody's own: one person may drop a column of an index that another one deletes, and each may rename a field that a
 * view shows.
 */
export const withoutConsequences = (comparison: Comparison): Comparison => {
  const visit = (row: ComparedRow): ComparedRow => {
    const { category, children } = row;
    if (holdsObjects.has(category)) return children ? { ...row, children: mapList(children, visit) } : row;
    if (category === 'collection') return withoutRenamedTexts(comparison, withoutLinks(row));
    return namesFields.has(category) ? withoutLinks(row) : row;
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
const leadToSameFields = ({ keyword, oldValue, currentValue }: PropertyDifference): boolean =>
  (keyword === 'parentField' || keyword === 'childField') &&
  isEqual(...([oldValue, currentValue].map((end) => mapIdPaths(end, nameEnds)) as [unknown, unknown]));

const nameEnds = (path: IdPath): IdPath => [path[0] ?? '', path.at(-1) ?? ''];

const queryKeys: ReadonlySet<string> = new Set(['pipeline', 'selectStatement']);

const isConsequence = ({ target, left, right }: Comparison, { left: before, right: now }: ComparedRow): boolean => {
  if (!before || !now) return false;

  const edit = { model: right.model, before: left.model };
  if (!hasPipelines(target)) {
    const view = { ...now, selectStatement: before.selectStatement } as View;
    return updateQuery({ ...edit, old: before as View, view }).selectStatement === now.selectStatement;
  }
  const view = { ...now, pipeline: before.pipeline } as View;
  const { pipeline } = updatePipelineAfterEdit({ target, ...edit }, before as View, view);
  return isEqual(parseStages(pipeline), parseStages((now as View).pipeline));
};

/** A text that only has other names in it now was written by nobody: checks, filters, computed columns. */
const withoutRenamedTexts = ({ target, left, right }: Comparison, row: ComparedRow): ComparedRow => {
  const before = indexById(left.model.collections).get(row.left?.id ?? '');
  if (!before || !row.left || !row.right) return row;
  const followed = followInEntity(before, right.model, [left.model]);
  if (followed === before) return row;

  const reduce = (each: ComparedRow, former: TreeItem | undefined): ComparedRow => {
    if (!former || !each.right || each.category === 'heading' || each.properties.length === 0) return each;
    const { category, left: old = former, right: now } = each;
    const listDifferent = (one: TreeItem) =>
      new Set(compareProperties({ target, category, left: one, right: now }).flatMap(listKeys));
    const [before, written] = [listDifferent(old), listDifferent(former)];
    const isRenamed = (key: string): boolean => before.has(key) && !written.has(key);
    return keepProperties(each, (key) => !isRenamed(key));
  };
  const named = {
    ...row.left,
    ...pick(
      followed,
      Object.keys(followed).filter((key) => getProperty(followed, key) !== getProperty(before, key)),
    ),
  };
  const fields = indexById(named.properties);
  const children =
    row.children && mapList(row.children, (child) => reduce(child, child.left && fields.get(child.left.id)));
  return { ...reduce(row, named), ...(children && { children }) };
};

const withoutLostFields = ({ left, right, properties }: ComparedRow): readonly PropertyDifference[] => {
  const before = collectIds(left);
  const now = collectIds(right);
  const isLost = (id: Id): boolean => before.has(id) && !now.has(id);
  const reduce = (difference: PropertyDifference): readonly PropertyDifference[] => {
    const { oldValue, currentValue, parts } = difference;
    if (!parts) return lacksOnly(isLost, currentValue, oldValue) ? [] : [difference];
    const own = parts.flatMap(reduce);
    return own.length > 0 ? [{ ...difference, parts: own }] : [];
  };
  return properties.flatMap(reduce);
};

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
