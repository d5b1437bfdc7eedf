import { assertNever } from '../../common/assertNever.ts';
import { isBlank, isRecord } from '../../model/objects.ts';
import { nameInFile } from './idKeys.ts';
import { derivedKeys, itemShapes, modelShapes, namedLists, shapesByList, type Shape, type Shapes } from './shapes.ts';

export interface Damage {
  /** By names, from the top: collections, orders, properties. */
  readonly place: readonly string[];
  readonly expected: Shape | 'shallower';
}

type Item = Record<string, unknown>;

/** Far more than anybody models, and far less than a walk can take. */
export const deepestLevel = 200;

/**
 * Gives the members of a file that was just parsed the shapes that all else relies on, in place. What is missing or
 * empty is no damage, and a number will do as a text. Where something else stands, the first such place comes back:
 * showing the rest of the model would mean to lose that part at the next save.
 */
export const settleShapes = (file: Item): Damage | undefined => settleItem(file, modelShapes, 0);

const settleItem = (item: Item, shapes: Shapes, level: number): Damage | undefined => {
  if (level > deepestLevel) return { place: [], expected: 'shallower' };
  for (const key in item) {
    const value = item[key];
    const shape = shapes.get(key);
    // Most members are of these two kinds, and a large model has millions.
    if (shape === undefined ? !isTooDeep(value, level) : shape === 'text' && isText(value)) continue;
    if (shape === undefined) return { place: [key], expected: 'shallower' };
    if (!hasShape(value, shape)) {
      const mended = mend(value, shape);
      if (mended !== undefined) item[key] = mended;
      else if (value === null || isBlank(value) || derivedKeys.has(key)) delete item[key];
      else return { place: [nameInFile(key)], expected: shape };
    }
    const damage = key in item ? settleBelow(item, key, { shape, level }) : undefined;
    if (damage) return { ...damage, place: [key, ...damage.place] };
  }
  return undefined;
};

const settleBelow = (
  holder: Item,
  key: string,
  { shape, level }: { shape: Shape; level: number },
): Damage | undefined => {
  if (shape === 'item') return settleItem(holder[key] as Item, itemShapes, level + 1);
  if (shape !== 'items') return isTooDeep(holder[key], level) ? { place: [], expected: 'shallower' } : undefined;

  const shapes = shapesByList.get(key) ?? itemShapes;
  for (const [index, item] of (holder[key] as Item[]).entries()) {
    const damage = settleItem(item, shapes, level + 1);
    if (damage) return { ...damage, place: [getName(item) ?? `[${index}]`, ...damage.place] };
    if (namedLists.has(key)) item['name'] ??= '';
  }
  return undefined;
};

const getName = ({ collectionName, name }: Item): string | undefined =>
  [collectionName, name].filter(isText).find(Boolean);

const hasShape = (value: unknown, shape: Shape): boolean => {
  switch (shape) {
    case 'text':
      return isText(value);
    case 'texts':
      return isTexts(value);
    case 'paths':
      return Array.isArray(value) && (value.every(isTexts) || isTexts(value));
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
  if (shape === 'items') return entries.some(Array.isArray) ? undefined : entries.filter(isRecord);
  // Scripts number what they make.
  const mended = entries.map((entry) => (Array.isArray(entry) ? entry.map(numberToText) : numberToText(entry)));
  return hasShape(mended, shape) ? mended : undefined;
};

const numberToText = (value: unknown): unknown => (typeof value === 'number' ? String(value) : value);

const isText = (value: unknown): value is string => typeof value === 'string';
const isTexts = (value: unknown): boolean => Array.isArray(value) && value.every(isText);

const isTooDeep = (value: unknown, level: number): boolean => {
  if (typeof value !== 'object' || value === null) return false;
  if (level > 2 * deepestLevel) return true;
  for (const member of Array.isArray(value) ? value : Object.values(value)) {
    if (isTooDeep(member, level + 1)) return true;
  }
  return false;
};
