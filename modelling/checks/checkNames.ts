import type { TargetConfigs } from '../../config/target.ts';
import type { AnyItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getNameValidationError, type NamedCategory } from '../names/nameErrors.ts';
import { getMark, mergeErrors } from './itemErrors.ts';
import { getKeyInDatabase, ignoresCase, isNameless } from './namesInDatabase.ts';

/** The mark of a name that a sibling has as well. */
export const duplicateMark = 'duplicate';

interface NameChecks<Item> {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly category: NamedCategory;
  readonly siblings: readonly Item[];
  /** Whether the database takes `Note` and `NOTE` for the same name. For fields, this depends on their owner. */
  readonly isWithoutCase?: boolean;
  /** Names may repeat between groups: tables of two schemas are often called alike. */
  readonly groupOf?: (item: Item) => string | undefined;
  /** The items whose names an edit changed; the others keep their marks. All items when left out. */
  readonly changedIds?: ReadonlySet<Id> | undefined;
}

/**
 * Marks the names that break the target's rules, and those that stand twice, in the model or in the database. Items
 * whose marks stay as they are come back as they are, so that nothing is drawn again for them.
 */
export const checkNames = <Item extends AnyItem>({
  target,
  model,
  category,
  siblings,
  isWithoutCase = category !== 'field' && ignoresCase(target),
  groupOf,
  changedIds,
}: NameChecks<Item>): readonly Item[] => {
  const businessKey = category === 'collection' ? 'collectionName' : 'name';
  const isInModelTwice = findRepeated(siblings, (item) => item[businessKey], groupOf);
  const isInDatabaseTwice = findRepeated(siblings, (item) => getKeyInDatabase(item, isWithoutCase), groupOf);

  return mapList(siblings, (item) => {
    let marked = item;
    for (const keyword of [businessKey, 'code']) {
      const known = getMark(item, category, keyword);
      const isNameThere = (keyword === 'code') === Boolean(item.code);
      const isRepeated = (isNameThere && isInDatabaseTwice(item)) || (keyword === businessKey && isInModelTwice(item));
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
 * Finds the names that stand more than once in their group. An edit checks thousands of siblings, so no keys are built
 * where upper and lower case count as different.
 */
const findRepeated = <Item extends AnyItem>(
  siblings: readonly Item[],
  nameOf: (item: Item) => unknown,
  groupOf: NameChecks<Item>['groupOf'],
): ((item: Item) => boolean) => {
  const counts = new Map<string | undefined, Map<unknown, number>>();
  for (const item of siblings) {
    const name = nameOf(item);
    if (!name || isNameless(item)) continue;

    const group = groupOf?.(item);
    const names = counts.get(group) ?? new Map<unknown, number>();
    names.set(name, (names.get(name) ?? 0) + 1);
    counts.set(group, names);
  }
  return (item) => (counts.get(groupOf?.(item))?.get(nameOf(item)) ?? 0) > 1;
};

interface NameCheck extends Omit<NameChecks<AnyItem>, 'siblings' | 'isWithoutCase' | 'groupOf' | 'changedIds'> {
  readonly item: AnyItem;
  readonly keyword: string;
}

/** Rules apply to the name that the database gets: the technical one, or the business name where there is no other. */
const checkName = ({ target, model, category, item, keyword }: NameCheck): boolean | string => {
  if ((keyword === 'code') !== Boolean(item.code) || isNameless(item)) return false;
  // An item without a name couldn't be told from others in the tree, or referred to.
  if (!item[keyword]) return true;

  return getNameValidationError({ target, model, category, item, fieldKeyword: keyword });
};
