import { LiteralSyntaxError, parseLiteralValues } from '../../common/bson/literalJson.ts';
import { markLongNumbers } from '../../common/bson/longNumbers.ts';
import { type MarkerKind, markers } from '../../common/bson/markers.ts';
import { ownValue } from '../../model/objects.ts';
import type { Place } from '../reading/readFailure.ts';

export type Parsed = { readonly value: unknown } | { readonly fault: string; readonly place: Place };

/**
 * Parses JSON, also with comments and with the literals of the MongoDB shell. Several documents in a row give a list.
 * For an invalid text, the result is the fault and its place.
 */
export const parseJson = (text: string): Parsed => {
  try {
    return { value: JSON.parse(markLongNumbers(text)) };
  } catch {
    return parseLeniently(text);
  }
};

const parseLeniently = (text: string): Parsed => {
  try {
    const values = parseLiteralValues(withKnownLiterals(text), (_kind, value) => value);
    return { value: values.length === 1 ? values[0] : values };
  } catch (error) {
    // A text of nothing but opening brackets exhausts the stack.
    if (error instanceof RangeError) return { fault: error.message, place: {} };
    if (!(error instanceof LiteralSyntaxError)) throw error;

    return { fault: error.message, place: { line: error.line, column: error.column + 1 } };
  }
};

/**
 * Shells print more literals than this application writes, and with blanks. Each becomes a marked text, since in plain
 * JSON an object of Extended JSON is data.
 */
const withKnownLiterals = (text: string): string =>
  text.replace(
    /"[^"\\\n]*(?:\\.[^"\\\n]*)*"?|(?:\bnew )?\b([A-Z]\w{3,15})\(([^()\n]{0,100000})\)/g,
    (whole, name = '', given = '') => {
      const kind = ownValue(kinds, name);
      const content = String(given)
        .split(',')
        .at(name === 'BinData' ? -1 : 0)
        ?.replace(/["']/g, '')
        .trim();
      return kind ? JSON.stringify(`${markers[kind]}${content}`) : whole;
    },
  );

const kinds: Readonly<Record<string, MarkerKind>> = {
  ObjectId: 'objectId',
  ISODate: 'date',
  Date: 'date',
  NumberInt: 'integer32',
  NumberLong: 'integer64',
  Long: 'integer64',
  NumberDecimal: 'decimal128',
  Timestamp: 'timestamp',
  BinData: 'binary',
  UUID: 'binary',
};
