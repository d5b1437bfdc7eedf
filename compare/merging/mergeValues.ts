import type { TargetConfigs } from '../../config/target.ts';
import type { GroupRow } from '../../model/entity.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import { getAssociatedId } from '../../model/ids.ts';
import { getProperty, omit, pick, recordOrEmpty, setOrRemove, textOrEmpty } from '../../model/objects.ts';
import { shownThroughKeys } from '../../model/propertyRoles.ts';
import { isGroup } from '../../model/referenceDiff.ts';
import { withNote } from '../../model/systemData.ts';
import { isReference } from '../../modelling/navigation.ts';
import { lookupKeys } from '../../modelling/views/mergeViewFields.ts';
import { alignSiblings } from '../visual/alignSiblings.ts';
import { inCommonOrder } from './commonOrder.ts';
import type { ChosenSide, ComparedRow, Decisions, PropertyDifference } from '../visual/comparison.ts';
import { getPropertyResolution, getTypeResolution } from '../visual/decisions.ts';
import { findTypeDifference, listBesideType, mergeMultipleAttributes } from '../visual/typeChanges.ts';

export type SharedRow = ComparedRow & Readonly<Record<'left' | 'right', TreeItem>>;

/** An object that both sides have, with the values that were chosen. One that all come from is given back itself. */
export const mergeValues = (target: TargetConfigs, decisions: Decisions, row: SharedRow): TreeItem => {
  const { left, right, properties } = row;
  const sideOf: SideOf = ({ key }) => getPropertyResolution(decisions, row, key);
  if (properties.every((each) => isWhollyFrom(each, 'right', sideOf))) return right;
  if (properties.every((each) => isWhollyFrom(each, 'left', sideOf))) return left;

  const merged: Record<string, unknown> = { ...takeType(target, row, getTypeResolution(decisions, row)) };
  const leader = findTypeDifference(properties);
  for (const difference of properties) {
    const { key, keyword, decidedBy } = difference;
    if (difference === leader || (leader && decidedBy === leader.key)) continue;
    const together = decidedTogether.get(key);
    if (!together) setOrRemove(merged, keyword, mergeValue(difference, sideOf));
    else if (sideOf(difference) === 'left')
      for (const each of together) setOrRemove(merged, each, getProperty(left, each));
  }
  const noted = withNoteOfKey(merged as TreeItem, row, sideOf);
  return isReference(left) === isReference(right) ? noted : withWords(noted);
};

/** Whether a column may be empty again without its key is noted on the side that has made it a part of the key. */
const withNoteOfKey = (item: TreeItem, { left, right, properties }: SharedRow, sideOf: SideOf): TreeItem => {
  const difference = properties.find(({ key }) => key === 'primaryKey');
  if (!difference) return item;
  const { quorvelanMeta } = sideOf(difference) === 'left' ? left : right;
  return withNote(item, 'isOptionalWithoutKey', quorvelanMeta?.isOptionalWithoutKey);
};

/** What people have written about a field stays, whatever it has become. */
const withWords = (item: TreeItem): TreeItem => {
  const [shown, hidden] = getWordKeys(item);
  const [own, other] = [shown, hidden].map((keyword) => textOrEmpty(getProperty(item, keyword)));
  if (!other) return item;
  const words = own?.includes(other) ? own : [own, other].filter(Boolean).join('\n');
  return { ...omit(item, [hidden]), [shown]: words } as TreeItem;
};

/**
 * The property that holds what people have written about an item, and the one that does so where it isn't a reference, or
 * is one: the usual one of a reference shows the description of its definition.
 */
export const getWordKeys = (item: TreeItem) =>
  isReference(item) ? (['refDescription', 'description'] as const) : (['description', 'refDescription'] as const);

/** Where a reference leads, and which documents a view looks up, take several properties to say. */
const decidedTogether: ReadonlyMap<string, readonly string[]> = new Map([
  ['refPath', shownThroughKeys],
  ['stage', lookupKeys],
]);

type SideOf = (difference: PropertyDifference) => ChosenSide;

const isWhollyFrom = (difference: PropertyDifference, side: ChosenSide, sideOf: SideOf): boolean =>
  sideOf(difference) === side && (difference.parts ?? []).every((part) => isWhollyFrom(part, side, sideOf));

/** The right item with the type that was chosen, and with all that belongs to that type. */
const takeType = (target: TargetConfigs, { left, right }: SharedRow, side: ChosenSide | undefined): TreeItem => {
  if (side === undefined || side === 'right') return right;

  const old = left as Field;
  const current = right as Field;
  if (side === 'both') {
    const createId = (type: string) => getAssociatedId(type, right.id);
    return mergeMultipleAttributes(target, { left: old, right: current, createId });
  }
  const shared = listBesideType(target, current);
  return { ...pick(right, shared), ...omit(old, shared) };
};

const mergeValue = (difference: PropertyDifference, sideOf: SideOf): unknown => {
  const { oldValue, currentValue, parts } = difference;
  if (isWhollyFrom(difference, 'right', sideOf)) return currentValue;
  if (!parts || isWhollyFrom(difference, 'left', sideOf)) return oldValue;
  if (isGroup(oldValue ?? []) && isGroup(currentValue ?? [])) return mergeRowsOfList(difference, sideOf);

  const merged = { ...recordOrEmpty(currentValue) };
  for (const part of parts) setOrRemove(merged, part.keyword, mergeValue(part, sideOf));
  return merged;
};

/** The rows that stay, in the order of the side whose list was chosen. */
const mergeRowsOfList = (difference: PropertyDifference, sideOf: SideOf): readonly GroupRow[] => {
  const { oldValue, currentValue, parts = [], limit = Infinity } = difference;
  const [old, current] = [oldValue, currentValue].map((rows) => (rows ?? []) as readonly GroupRow[]);
  const partOf = new Map(parts.map((part) => [part.id, part]));
  const leftPlaces = sideOf(difference) === 'left';

  const taken = alignSiblings(old, current).filter(({ item, left, right, isMoved }) => {
    if (isMoved) return leftPlaces === (isMoved === 'left');
    const part = partOf.get(item.id);
    return !part || (left && right) || (sideOf(part) === 'left') === Boolean(left);
  });
  const rows = inCommonOrder(taken, (each) => each).map(({ item, right }) => {
    const part = partOf.get(item.id);
    return { item: part?.parts ? (mergeValue(part, sideOf) as GroupRow) : item, isOnRight: right !== undefined };
  });
  const excess = rows.length - limit;
  if (excess <= 0) return rows.map(({ item }) => item);

  const dropped = new Set([...rows.filter(({ isOnRight }) => !isOnRight), ...rows.toReversed()].slice(0, excess));
  return rows.filter((row) => !dropped.has(row)).map(({ item }) => item);
};
