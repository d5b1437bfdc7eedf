/*
 * Classifies sample values by kind and keeps the part of each that can serve as a sample. Plain
 * numbers are sorted by size, while objects of Extended JSON and marker strings are looked up in
 * two tables at the end. Both tables hold functions of the same Read type, so one reader can serve
 * both notations. An input that isn't recognised gives undefined, which leaves the caller free to
 * treat it as an ordinary value.
 */
import { getDigits, markLongNumber } from '../../common/bson/longNumbers.ts';
import { toRegexLiteral } from '../../common/bson/regexLiteral.ts';
import { markers } from '../../common/bson/markers.ts';
import { breaksNumberMode } from '../../config/values/checks/numbers.ts';
import { isRecord } from '../../model/objects.ts';
import type { ValueKind } from './valueKinds.ts';

/** A value of a known type, with the part of it that can be kept as a sample. */
export interface TypedValue {
  readonly kind: ValueKind;
  readonly sample?: unknown;
  /** The number of bytes of a binary. */
  readonly length?: number;
}

export const readNumber = (sample: number): TypedValue => {
  // NaN and the infinities aren't integers either, so they end up here as doubles.
  if (!Number.isInteger(sample) || Math.abs(sample) > 2 ** 63) return { kind: 'double', sample };

  // The upper bound is exclusive: 2147483647 is an int32, 2147483648 an int64.
  return { kind: sample >= -(2 ** 31) && sample < 2 ** 31 ? 'int32' : 'int64', sample };
};

/** The value that an object of Extended JSON stands for: `{ "$oid": "…" }`. Nothing for a document. */
export const readExtendedJson = (value: Readonly<Record<string, unknown>>): TypedValue | undefined => {
  for (const key in value) {
    if (!key.startsWith('$')) return undefined;

    // An unknown key with "$" doesn't end the search. In { "$options": "i", "$regex": "a" } the
    // first key has no reader, so the loop goes on to "$regex".
    const read = wrappers.get(key);
    // Two keys are the limit because "$regex" and "$code" may have a companion, "$options" or
    // "$scope". A larger object is taken for a document.
    if (read) return Object.keys(value).length <= 2 ? read(value[key], value) : undefined;
  }
  return undefined;
};

/** The value that a marker stands for. Literals of the shell leave one: `ObjectId("…")`. */
export const readMarker = (text: string): TypedValue | undefined => {
  // Digits are tried before the markers and stay text in the sample, since a JavaScript number
  // would round long ones.
  const digits = getDigits(text);
  if (digits !== undefined)
    return { kind: breaksNumberMode(digits, 'integer64') ? 'decimal' : 'int64', sample: digits };

  // The first marker that fits wins, so a marker that begins another one would have to stand after
  // it in markedKinds.
  const found = text.startsWith('$__') ? markedKinds.find(([marker]) => text.startsWith(marker)) : undefined;

  return found?.[1](text.slice(found[0].length));
};

/**
 * The content is what stands under the key or after the marker. Only readExtendedJson passes the
 * whole object.
 */
type Read = (content: unknown, whole?: Readonly<Record<string, unknown>>) => TypedValue | undefined;

const ofText =
  (kind: ValueKind): Read =>
  (content) =>
    typeof content === 'string' ? { kind, sample: content } : undefined;

/**
 * A long number stays as it was given, anything else goes through Number, so that "Infinity"
 * becomes the number Infinity.
 */
const ofNumber =
  (kind: ValueKind): Read =>
  (content) =>
    isRecord(content) ? undefined : { kind, sample: markLongNumber(content) ? content : Number(content) };

const without =
  (kind: ValueKind): Read =>
  () => ({ kind });

/**
 * The base64 text may stand directly under "$binary" or one level deeper, under "base64".
 */
const readBinary: Read = (content) => {
  const base64 = isRecord(content) ? content['base64'] : content;
  return typeof base64 === 'string' ? { kind: 'binary', sample: base64, length: countBytes(base64) } : undefined;
};

/**
 * Four characters carry three bytes, and the padding carries none: "aGk=" leaves 3 characters, 3 *
 * 3 / 4 = 2.25, so 2 bytes.
 */
const countBytes = (base64: string): number => Math.floor((base64.replace(/=+$/, '').length * 3) / 4);

const toMomentText = (moment: unknown): string | undefined => {
  // Numbers and texts made only of digits count milliseconds since 1970: "0" gives
  // "1970-01-01T00:00:00.000Z". Other texts are kept unparsed.
  const isCount = typeof moment === 'number' || (typeof moment === 'string' && /^-?\d+$/.test(moment));

  // toJSON gives null for a moment outside the range of Date, which becomes a missing sample.
  return isCount ? (new Date(Number(moment)).toJSON() ?? undefined) : String(moment);
};

const readDate: Read = (content) => {
  const moment = isRecord(content) ? content['$numberLong'] : content;

  return moment === undefined ? undefined : { kind: 'dateTime', sample: toMomentText(moment) };
};

const readTimestamp: Read = (content) => {
  // An object has its seconds in "t". In a text, parseInt reads the leading digits and ignores
  // what follows them.
  const seconds = isRecord(content) ? Number(content['t']) : Number.parseInt(String(content));

  return { kind: 'timestamp', sample: toMomentText(seconds * 1000) };
};

/** Without options, the pattern alone is enough, unless it looks like one with slashes around it. */
const readRegex = (pattern: unknown, options: unknown): TypedValue | undefined => {
  if (typeof pattern !== 'string') return undefined;
  const isPlain = !options && !pattern.startsWith('/');
  return { kind: 'regex', sample: isPlain ? pattern : toRegexLiteral(pattern, String(options ?? '')) };
};

/**
 * Filled while the module loads, so the readers it names have to be defined above it. The
 * functions that search it run later and may stand before it.
 */
const wrappers: ReadonlyMap<string, Read> = new Map<string, Read>([
  ['$oid', ofText('objectId')],
  ['$date', readDate],
  ['$numberInt', ofNumber('int32')],
  ['$numberLong', ofNumber('int64')],
  ['$numberDouble', ofNumber('double')],
  ['$numberDecimal', ofNumber('decimal')],
  ['$binary', readBinary],
  ['$uuid', () => ({ kind: 'binary', length: 16 })],
  ['$timestamp', readTimestamp],
  [
    '$regularExpression',
    (content) => (isRecord(content) ? readRegex(content['pattern'], content['options']) : undefined),
  ],
  ['$regex', (content, whole) => readRegex(content, whole?.['$options'])],
  ['$code', (content, whole) => ofText(whole?.['$scope'] ? 'codeWithScope' : 'code')(content)],
  ['$symbol', ofText('symbol')],
  ['$minKey', without('minKey')],
  ['$maxKey', without('maxKey')],
  ['$undefined', without('null')],
]);

/**
 * Each reader gets the text behind the marker, without the whole object. Hence a regex is taken as
 * the literal it already is.
 */
const markedKinds: readonly (readonly [string, Read])[] = [
  [markers.objectId, ofText('objectId')],
  [markers.date, readDate],
  [markers.timestamp, readTimestamp],
  [markers.regexp, ofText('regex')],
  // The subtype stands in front: "0_aGk=".
  [markers.binary, (text) => ({ kind: 'binary', length: countBytes(String(text).replace(/^\d*_/, '')) })],
  [markers.integer32, ofNumber('int32')],
  [markers.integer64, ofNumber('int64')],
  [markers.double, ofNumber('double')],
  [markers.decimal128, ofNumber('decimal')],
];
