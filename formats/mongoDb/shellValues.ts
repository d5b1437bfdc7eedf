/*
 * Turns plain data into calls of the MongoDB shell's functions, such as ObjectId or Long.
 * `toShellValue` walks the data and meets two spellings of a type: marker strings, and records of
 * extended JSON with one member. Both lead to the table `literals`, except for forms whose content
 * is a record, which have their own table. `toShellDocument` first wraps the texts of symbol
 * fields, which it finds through the model, and then takes the same walk.
 */
import { getDigits } from '../../common/bson/longNumbers.ts';
import { type MarkerKind, markers } from '../../common/bson/markers.ts';
import { breaksNumberMode } from '../../config/values/checks/numbers.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, ownValue } from '../../model/objects.ts';
import { resolveEntity } from '../jsonSchema/findDefinition.ts';
import { createFieldFinder } from '../samples/fieldsOfValues.ts';
import { call, print } from '../writing/javaScript.ts';

/** Data with the shell's own functions in place of marker strings and of extended JSON's forms. */
export const toShellValue = (value: unknown): unknown => {
  if (typeof value === 'string') return value.startsWith('$__') ? readMarked(value) : value;
  if (Array.isArray(value)) return value.map(toShellValue);
  if (!isRecord(value) || Object.getOwnPropertySymbols(value).length > 0) return value;

  const entries = Object.entries(value);
  // An extended JSON form has exactly one member, so { $oid: 'ab', x: 1 } is copied as a usual
  // record. The outer form is tried before its members: in { $date: { $numberLong: '0' } }, the
  // inner record would otherwise become a Long.
  const [key = '', content] = entries.length === 1 ? (entries[0] ?? []) : [];
  const kind = ownValue(extendedKinds, key);
  if (kind && typeof content === 'string') return literals[kind](content);
  const compound = isRecord(content) ? ownValue(compoundLiterals, key)?.(content) : undefined;
  // Content that doesn't fit its form, such as a $timestamp whose "t" is a text, gives undefined
  // above and is copied member by member.
  return compound ?? Object.fromEntries(entries.map(([name, member]) => [name, toShellValue(member)]));
};

/** A symbol has no marker: only its field tells it from a text, which the validator would refuse. */
export const toShellDocument = (document: unknown, entity: TreeItem, model: Model): unknown => {
  const root = resolveEntity(entity, model);
  const withSymbols = (value: unknown, field: TreeItem | undefined): unknown => {
    if (typeof value === 'string') return field?.type === 'symbol' ? call('BSONSymbol', value) : value;
    if (!field?.properties || !(isRecord(value) || Array.isArray(value))) return value;

    const findField = createFieldFinder(field, { model, root });
    return Array.isArray(value)
      ? value.map((item, index) => withSymbols(item, findField(index)))
      : Object.fromEntries(Object.entries(value).map(([name, member]) => [name, withSymbols(member, findField(name))]));
  };
  // Symbols come first, while the values still have the shape by which their fields are found.
  return toShellValue(withSymbols(document, root));
};

const readMarked = (text: string): unknown => {
  const digits = getDigits(text);
  // The digits stay a text in both cases, since a JavaScript number is exact only up to 2^53 - 1.
  if (digits !== undefined) return call(breaksNumberMode(digits, 'integer64') ? 'Decimal128' : 'Long', digits);

  const kind = (Object.keys(markers) as MarkerKind[]).find((each) => text.startsWith(markers[each]));
  return kind ? literals[kind](text.slice(markers[kind].length)) : text;
};

const extendedKinds: Readonly<Record<string, MarkerKind>> = {
  $oid: 'objectId',
  $date: 'date',
  $numberInt: 'integer32',
  $numberLong: 'integer64',
  $numberDouble: 'double',
  $numberDecimal: 'decimal128',
};

/** A server would take these forms for unknown operators. */
const compoundLiterals: Readonly<Record<string, (content: Readonly<Record<string, unknown>>) => unknown>> = {
  $date: ({ $numberLong }) => (typeof $numberLong === 'string' ? call('new Date', Number($numberLong)) : undefined),
  $timestamp: ({ t, i }) => (typeof t === 'number' ? call('Timestamp', t, Number(i)) : undefined),
  $regularExpression: ({ pattern, options = '' }) =>
    typeof pattern === 'string' ? call('BSONRegExp', pattern, options) : undefined,
  // The subtype is hexadecimal here, so '80' is 128. The marker form in `literals` has it in
  // decimal.
  $binary: ({ base64, subType = '0' }) =>
    typeof base64 === 'string' ? call('BinData', Number.parseInt(String(subType), 16), base64) : undefined,
};

const literals: Readonly<Record<MarkerKind, (content: string) => unknown>> = {
  objectId: (content) => call('ObjectId', content),
  date: (content) => call('ISODate', content),
  timestamp: (content) => {
    // '5,2' gives 5 and 2. A part that is absent or no number counts as 0, so empty content
    // becomes 0 and 0.
    const [seconds = 0, count = 0] = content.split(',').map((part) => Number(part) || 0);
    return call('Timestamp', seconds, count);
  },
  regexp: (content) => {
    // The last slash ends the source: '/a/b/gi' gives 'a/b' and 'gi', of which 'i' is kept.
    // Content without slashes is a source without flags.
    const [, source = content, flags = ''] = /^\/(.*)\/([a-z]*)$/s.exec(content) ?? [];
    // The shell refuses the flags that only JavaScript has.
    return call('BSONRegExp', source, flags.replace(/[^imsux]/g, ''));
  },
  binary: (content) => {
    // '4_abcd' gives subtype 4 and the data 'abcd'. Content without such a prefix is all data,
    // with subtype 0.
    const [, subtype = '0', data = content] = /^(\d*)_(.*)$/s.exec(content) ?? [];
    return call('BinData', Number(subtype), data);
  },
  js: (content) => call('Code', content),
  jsScope: (content) => call('Code', content, {}),
  minKey: () => call('MinKey'),
  maxKey: () => call('MaxKey'),
  integer32: (content) => call('Int32', Number(content)),
  // The digits as a text, since a JavaScript number would be rounded.
  integer64: (content) => call('Long', content),
  double: (content) => call('Double', Number(content)),
  decimal128: (content) => call('Decimal128', content),
};

/** `db.orders` would be something else for a collection called "stats" or "version". */
export const printCollection = (name: string): string => print(call('db.getCollection', name));
