import {
  getDigits,
  markLongNumber,
  markLongNumbers,
  printLongNumbers,
  printLongScalars,
} from '../../common/bson/longNumbers.ts';
import { decodeBsonValuesByDecorators, type MarkerSerializers } from '../../common/bson/serializeMarkers.ts';

/** How YAML writes texts. Texts that need quotes always get them. */
export type QuotingType = 'unquoted' | 'single' | 'double';

/** A schema or a document as JSON text. Values that only a database knows are written as its shell writes them. */
export const toJsonText = (value: unknown): string =>
  printLongNumbers(decodeBsonValuesByDecorators(value, shellLiterals));

/** One marked value as a person enters it: ObjectId("…"). */
export const toShellLiteral = (marked: string): string => toJsonText(marked);

/** A schema or a document as YAML text. YAML has no values of a database, so those are plain ones. */
export const toYaml = async (value: unknown, quotingType: QuotingType = 'unquoted'): Promise<string> => {
  const { Document, visit } = await import('yaml');
  const document = new Document(toPlainValues(value), {
    aliasDuplicateObjects: false,
    // Many readers still take an unquoted `no` for false, and a date for more than a text.
    compat: 'yaml-1.1',
  });
  visit(document, {
    Scalar: (_key, scalar) => {
      // Without its mark, the text is a number again.
      if (getDigits(scalar.value) !== undefined) scalar.type = 'PLAIN';
      if (typeof scalar.value === 'string' && onlyQuoted.test(scalar.value)) scalar.type = 'QUOTE_DOUBLE';
    },
  });

  const text = document.toString({
    singleQuote: quotingType === 'single',
    defaultStringType: stringTypes[quotingType],
    defaultKeyType: 'PLAIN',
    lineWidth: 0,
  });
  return printLongScalars(text).replaceAll(
    lineBreaks,
    (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );
};

/** Older readers take these for ends of lines, or refuse them, as they do a tab in a line without quotes. */
const lineBreaks = /[\u007f-\u009f\u2028\u2029\ufeff\ufffe\uffff]/g;
const onlyQuoted = /^=$|^[^\t\n]*\t[^\n]*$|[\u007f-\u009f\u2028\u2029\ufeff\ufffe\uffff]/;

const stringTypes = { unquoted: 'PLAIN', single: 'QUOTE_SINGLE', double: 'QUOTE_DOUBLE' } as const;

/** The value as a parser of YAML would return it. */
export const toPlainValues = (value: unknown): unknown =>
  value === undefined ? value : JSON.parse(markLongNumbers(decodeBsonValuesByDecorators(value, plainValues)));

/** The value with JSON's own types in place of those that only a database knows, as a standard schema expects. */
export const toPlainJson = (value: unknown): unknown =>
  value === undefined ? value : JSON.parse(toPlainJsonText(value));

/** The same as text, in which numbers have all of their digits. */
export const toPlainJsonText = (value: unknown): string =>
  printLongNumbers(decodeBsonValuesByDecorators(value, plainValues));

const quoted = (_match: string, content = ''): string => JSON.stringify(content);
const call =
  (name: string) =>
  (match: string, content = '') =>
    `${name}(${quoted(match, content)})`;
const key =
  (name: string) =>
  (_match: string, value = '') =>
    `{ "${name}": ${Number(value) || 1} }`;
const code =
  (rest: string) =>
  (match: string, content = '') =>
    `{ "_bsontype": "Code", "code": ${quoted(match, content)}${rest} }`;

const shellLiterals: MarkerSerializers = {
  objectId: call('ObjectId'),
  date: call('ISODate'),
  timestamp: 'Timestamp($1$2)',
  regexp: '/$1/$2',
  binary: (match, data = '') => `BinData(${/_(\d+)_/.exec(match)?.[1] ?? 0},${quoted(match, data)})`,
  js: code(''),
  jsScope: code(', "scope": []'),
  minKey: key('$minKey'),
  maxKey: key('$maxKey'),
  integer32: 'Int32($1)',
  integer64: 'Long($1)',
  double: 'Double($1)',
  decimal128: call('Decimal128'),
};

const number = (_match: string, digits = ''): string => (markLongNumber(digits) ? digits : String(Number(digits) || 0));

/** The database takes a day without a time, and a time without a zone; the format "date-time" doesn't. */
const moment = (match: string, text = ''): string => {
  const [, day, time = '00:00', seconds = ':00'] = /^(\d{4}-\d\d-\d\d)(?:[T ](\d\d:\d\d)(:[\d.]+)?)?$/.exec(text) ?? [];

  return quoted(match, day ? `${day}T${time}${seconds}Z` : text);
};

const plainValues: MarkerSerializers = {
  default: quoted,
  date: moment,
  timestamp: (match, seconds = '', count = '') => quoted(match, seconds + count),
  regexp: (match, source = '', flags = '') => quoted(match, `/${source}/${flags}`),
  minKey: number,
  maxKey: number,
  integer32: number,
  integer64: number,
  double: number,
  decimal128: number,
};
