import { toExactNumber } from './bson/longNumbers.ts';

/** A number, or its text where a number would lose digits: `9223372036854775807`. */
export const readNumber = (text: string): number | string | undefined =>
  /^[+-]?(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?$/.test(text) ? toExactNumber(text) : undefined;

/** Nothing for an empty field, which `Number` would turn into 0. */
export const numberOf = (value: unknown): number | undefined => {
  const number = typeof value === 'string' ? readNumber(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
};
