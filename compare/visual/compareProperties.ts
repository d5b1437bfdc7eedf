import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { getUsualValue } from '../../config/descriptors/usualValues.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { GroupRow } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { getProperty, isBlank, isRecord, listRows, omit, recordOrEmpty } from '../../model/objects.ts';
import { isGroup } from '../../model/referenceDiff.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { alignSiblings } from './alignSiblings.ts';
import { tieColumnKeys } from './columnKeys.ts';
import { gatherBlocks, getComparedProperties } from './comparedProperties.ts';
import type { PropertyDifference } from './comparison.ts';
import { isAlike } from './isAlike.ts';
import { tieToType } from './typeChanges.ts';

export interface ItemPair {
  readonly target: TargetConfigs;
  readonly ignoreExtraProperties?: boolean | undefined;
  /** Finds what that leaves out, and says so. */
  readonly marksExtraProperties?: boolean | undefined;
  readonly category: ItemCategory;
  /** As they are shown: with what they refer to in them. */
  readonly left: TreeItem;
  readonly right: TreeItem;
  /** Of a field: the entity that it is in has a primary key on the right. */
  readonly hasKeyOnRight?: boolean | undefined;
}

/** The properties in which an object's two versions differ, without what stands below it. */
export const compareProperties = (pair: ItemPair): readonly PropertyDifference[] => {
  const { target, category, left, right, ignoreExtraProperties = false } = pair;
  const compared = getComparedProperties(target, ignoreExtraProperties)(category);
  const differences: PropertyDifference[] = [];
  const compare = (keyword: string): void => {
    const old = getProperty(left, keyword);
    const current = getProperty(right, keyword);
    const descriptor = old === current ? undefined : compared.get(keyword);
    const difference = descriptor && compareValues(descriptor, old, current);
    if (difference) differences.push(difference);
  };
  for (const keyword in left) compare(keyword);
  for (const keyword in right) if (!(keyword in left)) compare(keyword);
  if (differences.length === 0) return none;

  const found = pair.marksExtraProperties ? markExtra(pair, differences) : differences;
  if (category !== 'field') return tieTogether(found, category);
  return tieToType(pair, tieColumnKeys(tieTogether(found, category), pair.hasKeyOnRight ?? false));
};

/**
 * Properties that the comparison doesn't show, such as notes, are merged without a question: the left value stays, and
 * the right one is taken where the left side has none.
 */
const markExtra = ({ target, category }: ItemPair, differences: readonly PropertyDifference[]) => {
  const shown = getComparedProperties(target, true)(category);
  return differences.map((difference): PropertyDifference =>
    shown.has(difference.keyword)
      ? difference
      : { ...difference, isLeftOut: true, startsAs: isBlank(difference.oldValue) ? 'right' : 'left' },
  );
};

const none: readonly PropertyDifference[] = [];

const compareValues = (
  descriptor: PropertyDescriptor,
  oldValue: unknown,
  currentValue: unknown,
  above = '',
): PropertyDifference | undefined => {
  const { fieldKeyword: keyword = '', fieldType, structure, limit = -1 } = descriptor;
  const key = above + keyword;
  const preset = getUsualValue(descriptor);
  // A box without a tick says no. Whatever else is empty says nothing, and nobody has changed it to that.
  const saysNothing = fieldType !== 'checkbox' && isBlank(currentValue ?? preset);
  const startsAs = saysNothing ? 'left' : 'right';
  const difference = { key, keyword, type: 'modified', startsAs, oldValue, currentValue } as const;
  if (isAlike(oldValue ?? preset, currentValue ?? preset)) return undefined;
  if (keyword === 'lineageTimestamp' || (keyword === 'sources' && haveSameOrigin(oldValue, currentValue)))
    return undefined;
  if (keyword === 'multipleTypes') return haveSameTypes(oldValue, currentValue) ? undefined : difference;
  if (!structure) return difference;

  const below = { structure: gatherBlocks(structure, keyword), above: `${key}/` };
  const parts = compareInside(below, { oldValue, currentValue, limit });
  // A column that counts by the preset numbers is another than one that doesn't count.
  if (parts?.length === 0 && isFilledBlock(oldValue) !== isFilledBlock(currentValue)) return difference;
  // Rows may differ in what the target says nothing about.
  if (parts?.length === 0) return undefined;
  return parts ? { ...difference, parts, ...(limit >= 0 && { limit }) } : difference;
};

const isFilledBlock = (value: unknown): boolean =>
  isRecord(value) && Object.entries(value).some(([keyword, part]) => keyword !== 'id' && !isBlank(part));

/** Reading the same source once more only gives it another time, and another id. */
const haveSameOrigin = (...lists: readonly unknown[]): boolean => {
  const [old, current] = lists.map((list) =>
    listRows(list).map((row) => omit(row, ['lineageSourceGUID', 'lineageTimestamp'])),
  );
  return isAlike(old, current);
};

/** A field can have each of its types at any time, so they have no order. */
const haveSameTypes = (...lists: readonly unknown[]): boolean => {
  const [old, current] = lists.map((list) =>
    (listRows(list) as readonly Field[]).toSorted((one, other) => typeOf(one).localeCompare(typeOf(other))),
  );
  return isAlike(old, current);
};

/** The parts of a list of rows or of a block. Nothing for a list that is one value, such as that of a key's fields. */
const compareInside = (
  { structure, above }: Below,
  {
    oldValue,
    currentValue,
    limit,
  }: { readonly oldValue: unknown; readonly currentValue: unknown; readonly limit: number },
): readonly PropertyDifference[] | undefined => {
  const values = [oldValue, currentValue];
  if (!values.some(Array.isArray)) {
    return values.some(isRecord)
      ? compareParts({ structure, above }, recordOrEmpty(oldValue), recordOrEmpty(currentValue))
      : undefined;
  }
  const old = oldValue || [];
  const current = currentValue || [];
  return isGroup(old) && isGroup(current) ? compareRows({ structure, above }, { old, current, limit }) : undefined;
};

interface Below {
  readonly structure: readonly PropertyDescriptor[];
  /** What the keys of the parts begin with. */
  readonly above: string;
}

type Values = Readonly<Record<string, unknown>>;

const compareParts = ({ structure, above }: Below, old: Values, current: Values): readonly PropertyDifference[] => {
  const descriptors = new Map(structure.map((descriptor) => [descriptor.fieldKeyword ?? '', descriptor]));
  return [...descriptors].flatMap(
    ([keyword, descriptor]) => (keyword && compareValues(descriptor, old[keyword], current[keyword], above)) || [],
  );
};

interface RowLists extends Readonly<Record<'old' | 'current', readonly GroupRow[]>> {
  readonly limit: number;
}

/** Rows such as indexes and constraints are things of their own: one that the right side has deleted stays at first. */
const compareRows = ({ structure, above }: Below, { old, current, limit }: RowLists): readonly PropertyDifference[] => {
  const aligned = alignSiblings(old, current).filter(({ isMoved }) => isMoved !== 'left');
  const hasRoom = limit < 0 || aligned.length <= limit;

  return aligned.flatMap(({ item: { id }, left, right, isMoved }): PropertyDifference[] => {
    const row = { key: above + id, keyword: '', id, oldValue: left, currentValue: right, startsAs: 'right' } as const;
    if (!right) return [{ ...row, type: 'deleted', startsAs: hasRoom ? 'left' : 'right' }];
    if (!left) return [{ ...row, type: 'added' }];

    const parts = compareParts({ structure, above: `${above}${id}/` }, left, right);
    if (parts.length > 0) return [{ ...row, type: 'modified', parts }];
    // The list has one order: that of the side whose list is taken.
    return isMoved ? [{ ...row, type: 'moved', decidedBy: above.slice(0, -1) }] : [];
  });
};

/** Of several properties that only make sense together, the first one decides. */
const tieTogether = (
  differences: readonly PropertyDifference[],
  category: ItemCategory,
): readonly PropertyDifference[] => {
  const isOther = (keyword: string): boolean => differences.some((each) => each.keyword === keyword);
  const keywords = inseparable[category]?.find(([first = '']) => isOther(first)) ?? [];
  const tied = differences.filter(({ keyword }) => keywords.includes(keyword));
  const [leader] = tied;
  if (!leader) return differences;

  const startsAs = tied.some((each) => each.startsAs === 'right') ? 'right' : 'left';
  return differences.map((difference) => {
    if (difference === leader) return { ...difference, startsAs };
    return tied.includes(difference) ? { ...difference, decidedBy: leader.key } : difference;
  });
};

const parents = ['parentCollection', 'parentCollections'];

/** All of a list go together when its first one differs. */
const inseparable: Readonly<Partial<Record<ItemCategory, readonly (readonly string[])[]>>> = {
  collection: [parents, parents.toReversed()],
  relationship: [
    ['parentCollection', 'parentField', 'childCollection', 'childField'],
    ['childCollection', 'parentField', 'childField'],
    ['parentField', 'childField'],
  ],
  // A pipeline names the fields of the collection that it begins with.
  view: [['viewOn', 'pipeline']],
  // An expression is no name.
  field: [['isPatternField', 'name', 'code']],
};
