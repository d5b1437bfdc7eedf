import { assertNever } from '../../common/assertNever.ts';
import { isBlank, isRecord, isTextList, textOf } from '../../model/objects.ts';
import { nameInFile } from './idKeys.ts';
import { derivedKeys, itemShapes, modelShapes, namedLists, shapesByList, type Shape, type Shapes } from './shapes.ts';

export interface Damage {
  /** By names, from the top: collections, orders, properties. */
  readonly place: readonly string[];
  readonly expected: Shape | 'shallower';
}

/** Where a list had an entry with nothing in it, by names: orders, address, 1. */
export type Gap = (string | number)[];

type Item = Record<string, unknown>;

/** Far more than anybody models, and far less than a walk can take. */
export const deepestLevel = 200;

/**
 * Gives the members of a file that was just parsed the shapes that all else relies on, in place. What is missing or
 * empty is no damage, and a number will do as a text. Where something else stands, the first such place comes back:
 * showing the rest of the model would mean to lose that part at the next save.
 * @param gaps gets the empty entries that were dropped
 */
export const settleShapes = (file: Item, gaps: Gap[]): Damage | undefined =>
  settleItem(file, modelShapes, { level: 0, gaps });

interface Descent {
  readonly level: number;
  readonly gaps: Gap[];
}

const settleItem = (item: Item, shapes: Shapes, descent: Descent): Damage | undefined => {
  const { level, gaps } = descent;
  if (level > deepestLevel) return { place: [], expected: 'shallower' };
  for (const key in item) {
    const value = item[key];
    const shape = shapes.get(key);
    // Most members are of these two kinds, and a large model has millions.
    if (shape === undefined ? !isTooDeep(value, level) : shape === 'text' && isText(value)) continue;
    if (shape === undefined) return { place: [key], expected: 'shallower' };
    if (!hasShape(value, shape)) {
      const mended = mend(value, shape);
      if (shape === 'items' && Array.isArray(value))
        gaps.push(
          ...value.flatMap((entry, index): Gap[] => (isRecord(entry) ? [] : [level === 0 ? [key, index] : [index]])),
        );
      if (mended !== undefined) item[key] = mended;
      else if (value === null || isBlank(value) || derivedKeys.has(key)) delete item[key];
      else return { place: [nameInFile(key)], expected: shape };
    }
    const damage = key in item ? settleBelow(item, key, { shape, level, gaps }) : undefined;
    if (damage) return { ...damage, place: [key, ...damage.place] };
  }
  return undefined;
};

const settleBelow = (
  holder: Item,
  key: string,
  { shape, level, gaps }: Descent & { readonly shape: Shape },
): Damage | undefined => {
  if (shape === 'item') return settleNamed(holder[key] as Item, itemShapes, { level: level + 1, gaps, place: key });
  if (shape !== 'items') return isTooDeep(holder[key], level) ? { place: [], expected: 'shallower' } : undefined;

  const shapes = shapesByList.get(key) ?? itemShapes;
  for (const [index, item] of (holder[key] as Item[]).entries()) {
    if (sound.get(item) === shapes) continue;
    const damage = settleNamed(item, shapes, { level: level + 1, gaps, place: index });
    if (damage) return { ...damage, place: [getName(item) ?? `[${index}]`, ...damage.place] };
    if (namedLists.has(key)) item['name'] ??= '';
    if (level === 0) sound.set(item, shapes);
  }
  return undefined;
};

/** Versions of a model may share most of its entities, which are looked into once. */
const sound = new WeakMap<Item, Shapes>();

/** The gaps inside of an item get its name in front, or its place where it has none. */
const settleNamed = (
  item: Item,
  shapes: Shapes,
  descent: Descent & { readonly place: string | number },
): Damage | undefined => {
  const { gaps, place } = descent;
  const known = gaps.length;
  const damage = settleItem(item, shapes, descent);
  for (let index = known; index < gaps.length; index += 1)
    gaps[index]?.unshift(getName(item) ?? textOf(item['choice']) ?? place);
  return damage;
};

const getName = ({ collectionName, name }: Item): string | undefined =>
  [collectionName, name].filter(isText).find(Boolean);

const hasShape = (value: unknown, shape: Shape): boolean => {
  switch (shape) {
    case 'text':
      return isText(value);
    case 'texts':
      return isTextList(value);
    case 'paths':
      return Array.isArray(value) && (value.every(isTextList) || isTextList(value));
    case 'record':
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
