import { LiteralSyntaxError, parseLiteralValues } from '../../common/bson/literalJson.ts';
import { markLongNumbers } from '../../common/bson/longNumbers.ts';
import { ownValue } from '../../model/objects.ts';
import type { Place } from '../reading/readFailure.ts';

export type Parsed = { readonly value: unknown } | { readonly fault: string; readonly place: Place };

/**
 * JSON, also with comments and with the literals of the MongoDB shell. Documents that follow each other give their
 * list. A wrong text gives what is wrong, and where.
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

/** Shells print more literals than this application writes, and with blanks. Each becomes Extended JSON. */
const withKnownLiterals = (text: string): string =>
  text.replace(
    /"[^"\\\n]*(?:\\.[^"\\\n]*)*"?|(?:\bnew )?\b([A-Z]\w{3,15})\(([^()\n]{0,100000})\)/g,
    (whole, name = '', given = '') => {
      const key = ownValue(wrappers, name);
      const content = String(given)
        .split(',')
        .at(name === 'BinData' ? -1 : 0)
        ?.replace(/["']/g, '')
        .trim();
      return key ? JSON.stringify({ [key]: content }) : whole;
    },
  );

const wrappers: Readonly<Record<string, string>> = {
  ObjectId: '$oid',
  ISODate: '$date',
  Date: '$date',
  NumberInt: '$numberInt',
  NumberLong: '$numberLong',
  Long: '$numberLong',
  NumberDecimal: '$numberDecimal',
  Timestamp: '$timestamp',
  BinData: '$binary',
  UUID: '$uuid',
};
