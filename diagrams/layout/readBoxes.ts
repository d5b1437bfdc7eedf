import { isRounded } from '../../common/bson/longNumbers.ts';
import { isRecord } from '../../model/objects.ts';
import type { ErdBox } from '../../model/layout.ts';

/** The values that replace members with a wrong type. */
const defaults: Readonly<Record<string, unknown>> = {
  id: '',
  x: 10,
  y: 10,
  width: 100,
  height: 100,
  color: {},
  size: 100,
};

/** Converts the boxes in a file to valid ones. Missing members are not added. */
export const readBoxes = (boxes: unknown): readonly ErdBox[] =>
  (Array.isArray(boxes) ? boxes : [])
    .filter(isRecord)
    .filter(createRepetitionCheck())
    .map(
      (box) =>
        // Now every member has the type that `ErdBox` requires.
        Object.fromEntries(
          Object.entries(box).map(([key, value]) => [key, readMember(key, value)]),
        ) as unknown as ErdBox,
    );

/**
 * Creates a check for the second box of an object, which people couldn't move or delete. It may exist after two files
 * were joined by hand.
 */
const createRepetitionCheck = () => {
  const known = new Set<unknown>();
  return ({ id }: Readonly<Record<string, unknown>>): boolean => {
    const isFirst = !known.has(id);
    known.add(id);
    return isFirst;
  };
};

const readMember = (key: string, given: unknown): unknown => {
  if (!Object.hasOwn(defaults, key)) return given;
  const fallback = defaults[key];
  // Numbers with many digits are read as text, which a place doesn't need.
  const value = typeof fallback === 'number' && typeof given === 'string' && isRounded(given) ? Number(given) : given;
  const isExpected = typeof value === typeof fallback && value !== null && !Array.isArray(value);

  return isExpected && (typeof value !== 'number' || isPossible(key, value)) ? value : fallback;
};

/** Whether the value is realistic. A larger diagram couldn't be shown. */
const isPossible = (key: string, value: number): boolean =>
  key === 'x' || key === 'y' ? Math.abs(value) <= 1e7 : value >= 0 && value <= 1e7;
