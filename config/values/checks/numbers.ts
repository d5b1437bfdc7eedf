import { isRounded } from '../../../common/bson/longNumbers.ts';
import { ownValue } from '../../../model/objects.ts';
import { isPresent, type Mark } from './propertyCheck.ts';

const wholeNumber = /^[+-]?\d+$/;

/** The smallest and the largest whole number of each mode. */
const wholeNumberRanges: Readonly<Record<string, readonly [bigint, bigint]>> = {
  integer32: [-(2n ** 31n), 2n ** 31n - 1n],
  integer: [-(2n ** 63n), 2n ** 63n - 1n],
  integer64: [-(2n ** 63n), 2n ** 63n - 1n],
};

/** Whether a value isn't a number of the mode. Without a mode, every number is allowed. */
export const breaksNumberMode = (value: unknown, mode?: unknown): boolean => {
  const text = String(value).trim();
  if (text === '' || text.endsWith('.') || Number.isNaN(Number(text))) return true;
  if (typeof mode !== 'string') return false;
  if (mode === 'double') return !Number.isFinite(Number(text));

  const range = ownValue(wholeNumberRanges, mode);
  if (!range) return false;
  const number = toWholeNumber(text);
  return number === undefined || number < range[0] || number > range[1];
};

/**
 * Text is converted directly to a BigInt: as a number, the largest 64-bit integer would be rounded up, out of its
 * range.
 */
export const toWholeNumber = (text: string): bigint | undefined => {
  if (wholeNumber.test(text)) return BigInt(text);
  const number = Number(text);
  return Number.isInteger(number) && !isRounded(text) ? BigInt(number) : undefined;
};

export interface Bound {
  readonly value: unknown;
  readonly limit: unknown;
  /** In the oldest draft, true makes the limit exclusive. In later ones, this is a limit of its own. */
  readonly exclusive?: unknown;
}

export const checkMinimum = ({ value, limit, exclusive }: Bound): Mark =>
  checkBound({ value, limit, exclusive, distance: subtract });

export const checkMaximum = ({ value, limit, exclusive }: Bound): Mark =>
  checkBound({ value, limit, exclusive, distance: (number, bound) => subtract(bound, number) });

const checkBound = ({ value, limit, exclusive, distance }: Bound & { readonly distance: typeof subtract }): Mark => {
  if (!isNumeric(value)) return false;

  const exclusiveBound = exclusive === true ? limit : exclusive;
  if (isNumeric(exclusiveBound) && distance(value, exclusiveBound) <= 0) return 'maxMinErrMessage';
  return isNumeric(limit) && distance(value, limit) < 0;
};

const subtract = (one: number | string, other: number | string): number => {
  const whole = readLongNumbers(one, other);
  return whole ? Number(whole[0] - whole[1]) : Number(one) - Number(other);
};

/**
 * Both as exact numbers, if one has more digits than a JavaScript number. Otherwise close ones would count as equal.
 */
const readLongNumbers = (...values: readonly [number | string, number | string]) => {
  if (values.every((value) => Math.abs(Number(value)) <= Number.MAX_SAFE_INTEGER)) return undefined;
  const [one, other] = values.map((value) => toWholeNumber(String(value).trim()));
  return one === undefined || other === undefined ? undefined : ([one, other] as const);
};

/** Zero divides nothing, so such a limit has no effect. */
export const checkMultiple = ({ value, limit }: Bound): Mark => {
  if (!isNumeric(value) || !isNumeric(limit) || Number(limit) === 0) return false;
  const whole = readLongNumbers(value, limit);
  if (whole) return whole[0] % whole[1] === 0n ? false : 'multipleOfErrMessage';

  // 1 % 0.1 is 0.09999999999999995, so a rounding error of the number is allowed.
  const number = Number(value);
  const nearestMultiple = Math.round(number / Number(limit)) * Number(limit);
  const rounding = Math.max(5e-11, Math.abs(number) * 2 * Number.EPSILON);
  const isMultiple = Math.abs(nearestMultiple - number) <= rounding;
  return isMultiple ? false : 'multipleOfErrMessage';
};

const isNumeric = (value: unknown): value is number | string =>
  (typeof value === 'number' || typeof value === 'string') && isPresent(value) && !Number.isNaN(Number(value));
