/*
 * Maps the names of XML Schema's own types, without a prefix, to field drafts. `ofKind` turns each
 * list of names into entries for the Map, with limits or children where the kind alone would lose
 * them.
 */
import type { FieldDraft } from '../drafts/draft.ts';
import type { ValueKind } from '../drafts/valueKinds.ts';

/**
 * `ofKind('int16', 'byte short')` gives two entries, both with the kind int16. The names of one
 * call share the nested objects in `rest`. Unsigned types may need a wider kind: unsignedShort
 * reaches 65535, which doesn't fit into 16 signed bits, so it is an int32.
 */
const ofKind = (kind: ValueKind, names: string, rest?: Partial<FieldDraft>): (readonly [string, FieldDraft])[] =>
  names.split(' ').map((name) => [name, { kind, ...rest }]);

/** The types that XML Schema has itself. */
export const builtInTypes: ReadonlyMap<string, FieldDraft> = new Map([
  ...ofKind('any', 'anyType'),
  ...ofKind('string', 'string normalizedString token language Name NCName QName NMTOKEN ID IDREF ENTITY NOTATION'),
  ...ofKind('string', 'anySimpleType anyAtomicType anyURI gYear gYearMonth gMonth gMonthDay gDay'),
  ...ofKind('array', 'IDREFS NMTOKENS ENTITIES', { children: [{ kind: 'string' }] }),
  ...ofKind('boolean', 'boolean'),
  ...ofKind('int16', 'byte short'),
  ...ofKind('int16', 'unsignedByte', { values: { minimum: 0 } }),
  ...ofKind('int32', 'int'),
  ...ofKind('int32', 'unsignedShort', { values: { minimum: 0 } }),
  ...ofKind('int64', 'long integer'),
  ...ofKind('int64', 'unsignedInt unsignedLong nonNegativeInteger', { values: { minimum: 0 } }),
  ...ofKind('int64', 'positiveInteger', { values: { minimum: 1 } }),
  ...ofKind('int64', 'nonPositiveInteger', { values: { maximum: 0 } }),
  ...ofKind('int64', 'negativeInteger', { values: { maximum: -1 } }),
  ...ofKind('float', 'float'),
  ...ofKind('double', 'double'),
  ...ofKind('decimal', 'decimal'),
  ...ofKind('date', 'date'),
  ...ofKind('time', 'time'),
  ...ofKind('dateTime', 'dateTime dateTimeStamp'),
  ...ofKind('duration', 'duration dayTimeDuration yearMonthDuration'),
  ...ofKind('binary', 'base64Binary hexBinary'),
]);
