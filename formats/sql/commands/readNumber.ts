import { toExactNumber } from '../../../common/bson/longNumbers.ts';

/** A number, or its text where a number would lose digits: `9223372036854775807`. */
export const readNumber = (text: string): number | string | undefined =>
  /^[+-]?(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?$/.test(text) ? toExactNumber(text) : undefined;
