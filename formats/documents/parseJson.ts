import { LiteralSyntaxError, parseLiteralJson } from '../../common/bson/literalJson.ts';
import type { Place } from '../importing/readFailure.ts';

export type Parsed = { readonly value: unknown } | { readonly fault: string; readonly place: Place };

/** JSON, also with comments and with the literals of the MongoDB shell. A wrong text gives what is wrong, and where. */
export const parseJson = (text: string): Parsed => {
  try {
    return { value: JSON.parse(text) };
  } catch {
    return parseLeniently(text);
  }
};

const parseLeniently = (text: string): Parsed => {
  try {
    return { value: parseLiteralJson(text, (_kind, value) => value) };
  } catch (error) {
    // A text of nothing but opening brackets exhausts the stack.
    if (error instanceof RangeError) return { fault: error.message, place: {} };
    if (!(error instanceof LiteralSyntaxError)) throw error;

    return { fault: error.message, place: { line: error.line, column: error.column + 1 } };
  }
};
