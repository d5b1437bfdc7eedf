import { memoize } from '../../common/memoize.ts';
import type { DependencyContext } from '../../config/descriptors/checkDependency.ts';
import { filterConfig } from '../../config/descriptors/filterConfig.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import type { PropertyRecord } from '../../config/descriptors/propertyValues.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { validate } from '../../config/values/checks/validate.ts';
import type { AnyItem } from '../../model/field.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { isBlank, isRecord } from '../../model/objects.ts';
import { isNameKey } from '../../model/propertyRoles.ts';
import { getLostNames } from '../../model/systemData.ts';
import { duplicateMark } from './checkNames.ts';
import { getMark, isField, mergeErrors } from './itemErrors.ts';

export interface ItemCheck<Item> {
  readonly target: TargetConfigs;
  readonly item: Item;
  readonly category: ItemCategory;
  readonly context: DependencyContext;
}

/**
 * The item with a mark for each wrong value, and for no other. The same object is returned when its marks don't change.
 */
export const markItem = <Item extends AnyItem>(check: ItemCheck<Item>): Item =>
  mergeErrors(check.item, check.category, findMarks(check));

/**
 * The marks of an item by keyword, `false` for one that is out of date. An item is checked as a whole, since one
 * property decides what others may be: a default, for example, must not be below the minimum. A group is marked if any
 * of its rows is wrong.
 */
export const findMarks = (check: ItemCheck<AnyItem>): Readonly<Record<string, boolean | string>> => {
  const { target, item, category } = check;
  // Names are checked together with those of the siblings, and not here.
  const isLeftAlone = (keyword: string): boolean =>
    isNameKey(keyword) && (!withoutSiblings.has(category) || getMark(item, category, keyword) === duplicateMark);
  const marks: Record<string, boolean | string> = {};
  const stored = isField(category) ? item.error : item.quorvelanMeta?.validationErrors;
  // Keys with a bracket are the marks of rows: "indexes[2].key".
  for (const keyword of Object.keys(stored ?? {}))
    if (!isLeftAlone(keyword) && !keyword.includes('[')) marks[keyword] = false;

  const descriptors = getConfigStructureByItemAndCategory({ target, item, category });
  for (const [keyword, mark] of listWrongValues(check, { values: item, descriptors }))
    if (!isLeftAlone(keyword)) marks[keyword] = mark;
  if (isField(category) && isSecondPrimaryKey(check)) marks['primaryKey'] = true;
  if (isField(category) && item.quorvelanMeta?.lostColumn) marks['expression'] = lostColumnMark;
  // A query stays as it was written when its source is removed or renamed, so the view is marked.
  if (category === 'view' && !isBlank(item.pipeline)) {
    if (isBlank(item.viewOn)) marks['viewOn'] = true;
    if (item.quorvelanMeta?.hasUnclearNames) marks['pipeline'] = oldNamesMark;
  }
  if (category === 'view' && getLostNames(item).length > 0)
    marks[isBlank(item.pipeline) ? 'selectStatement' : 'pipeline'] = lostNamesMark;
  return marks;
};

export const oldNamesMark = 'oldNames';
export const lostColumnMark = 'lostColumn';
export const lostNamesMark = 'lostNames';

/** A field can't be a primary key beside one that lists its fields. */
const isSecondPrimaryKey = ({ item, context }: ItemCheck<AnyItem>): boolean => {
  const isListed = (field: AnyItem): boolean => field.compositePrimaryKey === true;
  const parent = context.parent as AnyItem | undefined;
  return item['primaryKey'] === true && !isListed(item) && parent?.properties?.some(isListed) === true;
};

const withoutSiblings: ReadonlySet<ItemCategory> = new Set(['model', 'relationship']);

/** The item itself, or a row or block in it. */
interface Owner {
  readonly values: PropertyRecord;
  readonly descriptors: readonly PropertyDescriptor[];
}

/** Rows of the model itself aren't checked here: they are items of their own, or say where the model came from. */
export const isRowWrong = (check: ItemCheck<AnyItem>, row: Owner): boolean =>
  check.category !== 'model' && listWrongValues(check, row).length > 0;

/** Checks values as the properties pane does, so that each mark in the tree leads to a message there. */
const listWrongValues = (
  check: ItemCheck<AnyItem>,
  { values, descriptors }: Owner,
): readonly (readonly [keyword: string, mark: true | string])[] => {
  const { item, category, context } = check;
  const hasNames = values !== item || withoutSiblings.has(category);
  // Most properties are unset. Only those with a rule of their own can be wrong without a value.
  const judged = getJudged(descriptors).filter(
    (descriptor) =>
      (descriptor.validation !== undefined || readValue(values, descriptor) !== undefined) &&
      (hasNames || !isNameKey(descriptor.fieldKeyword)),
  );
  return filterConfig({ descriptors: judged, item: values, context }).flatMap((descriptor) => {
    const mark = !descriptor.disabled && judgeValue(check, values, descriptor);
    return mark ? [[descriptor.fieldKeyword ?? '', mark] as const] : [];
  });
};

const judgeValue = (
  check: ItemCheck<AnyItem>,
  data: PropertyRecord,
  descriptor: PropertyDescriptor,
): boolean | string => {
  const { target, category, context } = check;
  const { fieldKeyword = '', structure } = descriptor;
  const value = readValue(data, descriptor);
  if (structure)
    return [value].flat().some((row) => isRecord(row) && isRowWrong(check, { values: row, descriptors: structure }));

  const parent = context.parent as AnyItem | undefined;
  const found = validate({
    target,
    descriptor,
    data,
    value,
    category,
    dbVersion: context.model?.dbVersion,
    ...(parent && { parent }),
  });
  const own = found[fieldKeyword];
  return typeof own === 'string' ? own : [own, found['enums'], found['exampleItems']].flat().some(Boolean);
};

const readValue = (values: PropertyRecord, descriptor: PropertyDescriptor): unknown => {
  const { fieldKeyword = '', parentObject, fallbackValueKeyword } = descriptor;
  const record = parentObject && values[parentObject];
  const value = (isRecord(record) ? record : values)[fieldKeyword];
  return value === undefined && fallbackValueKeyword ? values[fallbackValueKeyword] : value;
};

const getJudged = memoize((descriptors: readonly PropertyDescriptor[]) =>
  descriptors.filter(({ fieldKeyword, referencedInput }) => fieldKeyword && !referencedInput),
);
