import { isRounded } from '../../common/bson/longNumbers.ts';
import { isRecord } from '../../model/objects.ts';
import type { ErdBox } from '../../model/layout.ts';

/** What stands in for a member of a box that a file holds with a value of the wrong kind. */
const defaults: Readonly<Record<string, unknown>> = {
  id: '',
  x: 10,
  y: 10,
  width: 100,
  height: 100,
  color: {},
  size: 100,
};

/** Makes boxes out of what a file says they are. Members that a box lacks stay missing. */
export const readBoxes = (boxes: unknown): readonly ErdBox[] =>
  (Array.isArray(boxes) ? boxes : [])
    .filter(isRecord)
    .filter(createRepetitionCheck())
    .map(
      (box) =>
        // Every member now has the type that an `ErdBox` gives it.
        Object.fromEntries(
          Object.entries(box).map(([key, value]) => [key, readMember(key, value)]),
        ) as unknown as ErdBox,
    );

/** Nobody could move or delete the second box of an object, which two files leave that were joined by hand. */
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
  // A file's reader keeps all digits of a number, as a text. A place has no use for so many.
  const value = typeof fallback === 'number' && typeof given === 'string' && isRounded(given) ? Number(given) : given;
  const isExpected = typeof value === typeof fallback && value !== null && !Array.isArray(value);

  return isExpected && (typeof value !== 'number' || isPossible(key, value)) ? value : fallback;
};

/** No diagram is that wide, and nothing could be seen of one that reached so far. */
const isPossible = (key: string, value: number): boolean =>
  key === 'x' || key === 'y' ? Math.abs(value) <= 1e7 : value >= 0 && value <= 1e7;
