import { memoize } from '../../common/memoize.ts';
import type { DependencyContext } from '../../config/descriptors/checkDependency.ts';
import { filterConfig } from '../../config/descriptors/filterConfig.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { validate } from '../../config/values/checks/validate.ts';
import type { AnyItem } from '../../model/field.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { isField, mergeErrors } from './itemErrors.ts';

export interface ItemCheck<Item> {
  readonly target: TargetConfigs;
  readonly item: Item;
  readonly category: ItemCategory;
  readonly context: DependencyContext;
}

/** The item with a mark for each wrong value, and for no other; the same record where those are the marks it has. */
export const markItem = <Item extends AnyItem>(check: ItemCheck<Item>): Item =>
  mergeErrors(check.item, check.category, findMarks(check));

/**
 * By keyword, false for a mark that is out of date. An item is judged as a whole, since one of its properties decides
 * what the others may be: a default, for example, keeps within the minimum.
 */
export const findMarks = ({
  target,
  item,
  category,
  context,
}: ItemCheck<AnyItem>): Readonly<Record<string, boolean | string>> => {
  const marks: Record<string, boolean | string> = {};
  const stored = isField(category) ? item['error'] : item.quorvelanMeta?.validationErrors;
  // Other keys are the marks of rows: "indexes[2].key".
  for (const keyword of Object.keys(stored ?? {}))
    if (!names.has(keyword) && !keyword.includes('[')) marks[keyword] = false;

  // Most properties are unset, and only one with a rule of its own can be wrong for that.
  const descriptors = getJudged(getConfigStructureByItemAndCategory({ target, item, category })).filter(
    ({ fieldKeyword = '', validation }) => validation !== undefined || item[fieldKeyword] !== undefined,
  );
  const parent = context.parent as AnyItem | undefined;
  for (const descriptor of filterConfig({ descriptors, item, context })) {
    const { fieldKeyword = '' } = descriptor;
    const found = validate({
      target,
      descriptor,
      data: item,
      value: item[fieldKeyword],
      category,
      ...(parent && { parent }),
    });
    const own = found[fieldKeyword];
    const mark = typeof own === 'string' ? own : [own, found['enums'], found['exampleItems']].flat().some(Boolean);
    if (mark) marks[fieldKeyword] = mark;
  }
  return marks;
};

/** Names are judged among those of the siblings, by whoever changes them. */
const names: ReadonlySet<string> = new Set(['name', 'collectionName', 'code']);

/** What is wrong in the rows of a group is found when they are shown. */
const getJudged = memoize((descriptors: readonly PropertyDescriptor[]) =>
  descriptors.filter(({ fieldKeyword, structure }) => fieldKeyword && !names.has(fieldKeyword) && !structure),
);
