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
    const names = new Set(listColumns(present).map(toSmall));
    const gone =
      present.length > 0 ? [...listColumns(former), ...noted].filter((name) => !names.has(toSmall(name))) : [];
    const isGone = present.length === 0 && (former.length > 0 || noted.some((name) => toSmall(name) === old.name));
    return { old, present, gone, lost: isGone ? [former[0] ? getNameInDatabase(former[0]) : old.name] : [] };
  });
  if (read.every(({ gone, lost }) => gone.length === 0 && lost.length === 0)) return [];

  const sources = read.map(({ old, present, gone }) => {
    const describe = (isLost: boolean) => (name: string) => [toSmall(name), { name, isLost }] as const;
    return { old, columns: new Map([...gone.map(describe(true)), ...listColumns(present).map(describe(false))]) };
  });
  const columns = filterUsedColumns(textOrEmpty(view.selectStatement), sources, ({ isLost }) => isLost);
  return [...new Set([...read.flatMap(({ lost }) => lost), ...columns.map(({ name }) => name)])];
};

const listColumns = (items: readonly TreeItem[]): readonly string[] =>
  items.flatMap(({ properties = [] }) => properties.map(getNameInDatabase));

const toSmall = (name: string): string => name.toLowerCase();
