import { isEqual } from '../../../common/records.ts';
import type { TreeItem } from '../../../model/field.ts';
import { findInLists, indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { textOrEmpty } from '../../../model/objects.ts';
import { getLostNames, withNote } from '../../../model/systemData.ts';
import type { View } from '../../../model/view.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { asOwnItem } from '../../../modelling/polyglot/asOwnItem.ts';
import { filterUsedColumns } from '../writing/columnUses.ts';
import type { QuerySource } from '../writing/queries.ts';
import { findSourcesOfView, readQuery } from '../writing/renameInQueries.ts';
import type { QueryColumn } from './queryColumns.ts';
import { readView } from './readView.ts';

interface Change {
  readonly model: Model;
  /** The models from before an edit or a merge. */
  readonly versions: readonly Model[];
}

/**
 * Notes on a view which names in its query have lost what they named: no database takes it until a person has changed
 * it. Only versions from before can tell, since queries also read what the model never had.
 */
export const noteLostNames = (view: View, change: Change): View => {
  const lost = findLostNames(view, change);
  return isEqual(lost, getLostNames(view)) ? view : withNote(view, 'lostNames', lost);
};

const findLostNames = (view: View, { model, versions }: Change): readonly string[] => {
  const formerViews = versions.map(({ views }) => indexById(views).get(view.id));
  const noted = [view, ...formerViews].flatMap((each) => (each ? getLostNames(each) : []));
  const findFormer = (source: QuerySource, present: readonly TreeItem[]): readonly TreeItem[] =>
    versions.flatMap((version, place) => {
      if (present.length === 0) return findSourcesOfView(version, formerViews[place] ?? view, source);
      const found = present.map(({ id }) => findInLists<TreeItem>([version.collections, version.views], id));
      return found.flatMap((item) => (item ? asOwnItem(version, item) : []));
    });

  const read = readQuery(view).sources.map((old) => {
    const present = findSourcesOfView(model, view, old);
    const former = findFormer(old, present).filter((item) => !present.includes(item));
    const known = new Set(listColumns(present).map(toSmall));
    const others =
      present.length > 0 ? [...listColumns(former), ...noted].filter((name) => !known.has(toSmall(name))) : [];
    const columns = others.map((name) => ({ name, isLost: !present.some((item) => mayGive(model, item, name)) }));
    const isGone = present.length === 0 && (former.length > 0 || noted.some((name) => toSmall(name) === old.name));
    return { old, present, columns, lost: isGone ? [former[0] ? getNameInDatabase(former[0]) : old.name] : [] };
  });
  if (read.every(({ columns, lost }) => lost.length === 0 && !columns.some(({ isLost }) => isLost))) return [];

  const sources = read.map(({ old, present, columns }) => {
    const all = [...columns, ...listColumns(present).map((name) => ({ name, isLost: false }))];
    return { old, columns: new Map(all.map((column) => [toSmall(column.name), column])) };
  });
  const lostColumns = filterUsedColumns(textOrEmpty(view.selectStatement), sources, ({ isLost }) => isLost);
  return [...new Set([...read.flatMap(({ lost }) => lost), ...lostColumns.map(({ name }) => name)])];
};

/**
 * Whether it is a view whose query gives the column, maybe without a field for it: somebody has just typed it. What the
 * query only names, and none of its tables has, is gone there, too.
 */
const mayGive = (model: Model, { id }: TreeItem, name: string): boolean => {
  const view = indexById(model.views).get(id);
  if (!view?.selectStatement) return false;
  const { columns, tables = [] } = readView(model, view) ?? {};
  const isGiven = ({ source, isComputed }: QueryColumn): boolean =>
    source !== undefined || isComputed || tables.some(({ owner }) => !owner);
  return !columns || columns.some((column) => toSmall(column.name ?? name) === toSmall(name) && isGiven(column));
};

const listColumns = (items: readonly TreeItem[]): readonly string[] =>
  items.flatMap(({ properties = [] }) => properties.map(getNameInDatabase));

const toSmall = (name: string): string => name.toLowerCase();
