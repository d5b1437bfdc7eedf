import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { isMultipleStructureField } from '../fieldTypes/fieldTypes.ts';
import { getNameValidationError, type NamedCategory } from '../names/nameErrors.ts';
import type { AnyItem } from '../../model/field.ts';
import { getMark, mergeErrors } from './itemErrors.ts';

/** What is wrong with a name that a sibling has too. */
export const duplicateMark = 'duplicate';

interface NameChecks<Item> {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly category: NamedCategory;
  readonly siblings: readonly Item[];
  /** Names may repeat between groups: tables of two schemas are often called alike. */
  readonly groupOf?: (item: Item) => string | undefined;
  /** The items whose names an edit changed. Those of all others were judged before. All items when left out. */
  readonly changedIds?: ReadonlySet<Id> | undefined;
}

/**
 * Marks the names that break the target's rules, and those that stand twice. Items whose marks stay as they are come
 * back as they are, so that nothing is drawn again for them.
 */
export const checkNames = <Item extends AnyItem>({
  target,
  model,
  category,
  siblings,
  groupOf,
  changedIds,
}: NameChecks<Item>): readonly Item[] => {
  const keywords = [category === 'collection' ? 'collectionName' : 'name', 'code'];
  const counts = keywords.map((keyword) => ({ keyword, byGroup: countNames(siblings, keyword, groupOf) }));

  return mapList(siblings, (item) => {
    let marked = item;
    for (const { keyword, byGroup } of counts) {
      const known = getMark(item, category, keyword);
      const isRepeated = (byGroup.get(groupOf?.(item))?.get(item[keyword]) ?? 0) > 1;
      const isJudged = changedIds !== undefined && !changedIds.has(item.id) && known !== duplicateMark;
      const mark = isRepeated
        ? duplicateMark
        : isJudged
          ? known
          : checkName({ target, model, category, item, keyword });
      if (mark !== known) marked = mergeErrors(marked, category, { [keyword]: mark });
    }
    return marked;
  });
};

/**
 * How often each name stands in each group. An edit asks this of thousands of siblings, so no texts are made for it.
 */
const countNames = <Item extends AnyItem>(
  siblings: readonly Item[],
  keyword: string,
  groupOf: NameChecks<Item>['groupOf'],
): ReadonlyMap<string | undefined, ReadonlyMap<unknown, number>> => {
  const counts = new Map<string | undefined, Map<unknown, number>>();
  for (const item of siblings) {
    const name = item[keyword];
    if (!name) continue;

    const group = groupOf?.(item);
    const names = counts.get(group) ?? new Map<unknown, number>();
    names.set(name, (names.get(name) ?? 0) + 1);
    counts.set(group, names);
  }
  return counts;
};

interface NameCheck extends Omit<NameChecks<AnyItem>, 'siblings' | 'groupOf' | 'changedIds'> {
  readonly item: AnyItem;
  readonly keyword: string;
}

/** Rules are about the name that the database gets: the technical one, or the business name where there is no other. */
const checkName = ({ target, model, category, item, keyword }: NameCheck): boolean | string => {
  if ((keyword === 'code') !== Boolean(item['code']) || isNameless(item)) return false;
  // Nobody could tell it from others in the tree, or refer to it.
  if (!item[keyword]) return true;

  return getNameValidationError({ target, model, category, item, fieldKeyword: keyword });
};

/** Alternatives are told apart by their content, items of arrays by their place. A name is possible, but not needed. */
const isNameless = (item: AnyItem): boolean =>
  !item.name && Boolean(item.subschema || item.choice || item.arrayItem || isMultipleStructureField(item));

/** The parts of a reference to a document have the names that the database gives them, whatever it allows to others. */
export const hasGivenNames = (parent: TreeItem | undefined): boolean => parent?.['dbRef'] === true;
