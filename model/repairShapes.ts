import { assertNever } from '../common/assertNever.ts';
import { isBlank, isRecord, isTextList, omit, textOf } from './objects.ts';
import { withSoundNotes } from './soundNotes.ts';
import { derivedKeys, itemShapes, modelShapes, namedLists, shapesByList, type Shape, type Shapes } from './shapes.ts';

export interface Damage {
  /** By names, from the top: collections, orders, properties. The last is the member itself, as a model calls it. */
  readonly place: string[];
  readonly expected: Shape | 'shallower';
}

/** Where a list had an entry with nothing in it, by names: orders, address, 1. */
export type Gap = (string | number)[];

/** What was left out on the way. */
export interface Losses {
  readonly damages: Damage[];
  readonly gaps: Gap[];
}

type Item = Readonly<Record<string, unknown>>;

/** Far more than anybody models, and far less than a walk can take. */
export const deepestLevel = 200;

/**
 * A model, or some of its lists, with the shapes that all else relies on. Whatever comes from outside passes here before
 * it is part of the open model: what is in there can be saved, and a file with other shapes couldn't be opened again.
 *
 * What is missing or empty is no damage, and a number will do as a text. Where something else stands, it is left out and
 * noted. A model that has its shapes comes back as it is.
 */
export const repairShapes = <Some extends object>(some: Some, losses: Losses): Some =>
  repairItem(some as Item, modelShapes, { ...losses, level: 0 }) as Some;

/** Whether nothing in it would be left out. */
export const hasSoundShapes = (some: object): boolean => {
  const losses: Losses = { damages: [], gaps: [] };
  repairShapes(some, losses);
  return losses.damages.length === 0;
};

interface Descent extends Losses {
  readonly level: number;
}

const repairItem = (item: Item, shapes: Shapes, descent: Descent): Item => {
  let settled = item;
  for (const key in item) {
    const value = item[key];
    const shape = shapes.get(key);
    // Most members are of these two kinds, and a large model has millions.
    if (shape === undefined ? !isTooDeep(value, descent.level) : shape === 'text' && isText(value)) continue;
    const member = repairMember(key, value, shape, descent);
    if (member !== value) settled = member === undefined ? omit(settled, [key]) : { ...settled, [key]: member };
  }
  return settled;
};

/** Nothing for a member that is missing, empty or damaged. */
const repairMember = (key: string, value: unknown, shape: Shape | undefined, descent: Descent): unknown => {
  const { level, damages, gaps } = descent;
  const leaveOut = (expected: Damage['expected']): undefined => void damages.push({ place: [key], expected });
  if (shape === undefined) return leaveOut('shallower');

  const isSound = hasShape(value, shape);
  const mended = isSound ? value : mend(value, shape);
  if (mended === undefined)
    return value === null || isBlank(value) || derivedKeys.has(key) ? undefined : leaveOut(shape);
  if (!isSound && shape === 'items') gaps.push(...listGaps(value, level === 0 ? [key] : []));

  const holdsItems = shape === 'item' || shape === 'items';
  if (holdsItems ? level >= deepestLevel && !isBlank(mended) : isTooDeep(mended, level)) return leaveOut('shallower');
  if (shape === 'notes') return repairNotes(mended as Item);
  if (shape === 'items') return repairItems(key, mended as readonly Item[], descent);
  return shape === 'item' ? repairBelow([key], mended as Item, itemShapes, descent) : mended;
};

const repairNotes = (notes: Item): Item => {
  const sound = withSoundNotes(notes);
  const isDamaged = (name: string) => name in sound && !hasSoundShapes({ [itemsInNotes[name] ?? '']: sound[name] });
  return omit(sound, Object.keys(itemsInNotes).filter(isDamaged));
};

/** The lists of an item or a model whose entries rest in notes. */
const itemsInNotes: Readonly<Record<string, string>> = {
  restingDifferences: 'properties',
  restingRelationships: 'relationships',
};

const repairItems = (key: string, items: readonly Item[], descent: Descent): readonly Item[] => {
  const shapes = shapesByList.get(key) ?? itemShapes;
  const repair = (item: Item, index: number): Item => {
    const settled = repairBelow([key, index], item, shapes, descent);
    return namedLists.has(key) && settled['name'] === undefined ? { ...settled, name: '' } : settled;
  };
  let changed: Item[] | undefined;
  for (const [index, item] of items.entries()) {
    const settled =
      descent.level === 0 ? repairOnce(item, shapes, descent, () => repair(item, index)) : repair(item, index);
    if (settled !== item) (changed ??= [...items])[index] = settled;
  }
  return changed ?? items;
};

/** Versions of a model may share most of its entities, which are looked into once. */
const repairOnce = (item: Item, shapes: Shapes, { damages }: Losses, repair: () => Item): Item => {
  const known = soundItems.get(item);
  if (known?.shapes === shapes) return known.settled;
  const count = damages.length;
  const settled = repair();
  if (damages.length === count) soundItems.set(item, { shapes, settled });
  return settled;
};

const soundItems = new WeakMap<Item, { readonly shapes: Shapes; readonly settled: Item }>();

/** An item behind a key, or in the list there. */
const repairBelow = (
  [key, index]: readonly [key: string, index?: number],
  item: Item,
  shapes: Shapes,
  { level, damages, gaps }: Descent,
): Item => {
  const damageCount = damages.length;
  const gapCount = gaps.length;
  const settled = repairItem(item, shapes, { level: level + 1, damages, gaps });
  if (damages.length === damageCount && gaps.length === gapCount) return settled;

  const name = getName(item);
  for (const { place } of damages.slice(damageCount))
    place.unshift(key, ...(index === undefined ? [] : [name ?? `[${index}]`]));
  for (const gap of gaps.slice(gapCount)) gap.unshift(name ?? textOf(item['choice']) ?? index ?? key);
  return settled;
};

const getName = ({ collectionName, name }: Item): string | undefined =>
  [collectionName, name].filter(isText).find(Boolean);

const listGaps = (value: unknown, way: Gap): readonly Gap[] =>
  (Array.isArray(value) ? value : []).flatMap((entry, index): Gap[] => (isRecord(entry) ? [] : [[...way, index]]));

const hasShape = (value: unknown, shape: Shape): boolean => {
  switch (shape) {
    case 'text':
      return isText(value);
    case 'texts':
      return isTextList(value);
    case 'paths':
      return Array.isArray(value) && (value.every(isTextList) || isTextList(value));
    case 'record':
    case 'notes':
    case 'item':
      return isRecord(value);
    case 'items':
      return Array.isArray(value) && value.every(isRecord);
    default:
      return assertNever(shape);
  }
};

const mend = (value: unknown, shape: Shape): unknown => {
  if (shape === 'text') return typeof value === 'number' || typeof value === 'boolean' ? String(value) : undefined;
  if (!Array.isArray(value)) return undefined;

  const entries = value.filter((entry) => entry !== null);
  if (shape === 'items')
    return entries.every((entry) => isRecord(entry) || !entry) ? entries.filter(isRecord) : undefined;
  // Scripts number what they make.
  const mended = entries.map((entry) => (Array.isArray(entry) ? entry.map(numberToText) : numberToText(entry)));
  return hasShape(mended, shape) ? mended : undefined;
};

const numberToText = (value: unknown): unknown => (typeof value === 'number' ? String(value) : value);

const isText = (value: unknown): value is string => typeof value === 'string';

const isTooDeep = (value: unknown, level: number): boolean => {
  if (typeof value !== 'object' || value === null) return false;
  if (level > 2 * deepestLevel) return true;
  for (const member of Array.isArray(value) ? value : Object.values(value)) {
    if (isTooDeep(member, level + 1)) return true;
  }
  return false;
};
