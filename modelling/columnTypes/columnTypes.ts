import type { Field } from '../../model/field.ts';
import { ownValue, textOf, textOrEmpty } from '../../model/objects.ts';
import { numberOf } from '../../common/readNumber.ts';

/** The types of a database, in small letters. */
export interface TypeTable {
  readonly plain: ReadonlySet<string>;
  readonly withLength: ReadonlySet<string>;
  readonly withScale: ReadonlySet<string>;
  /** Types with a number of digits: of a second's fraction, or of a floating number. */
  readonly withPrecision: ReadonlySet<string>;
  /** The types of `withLength` that allow MAX. */
  readonly withMaximum: ReadonlySet<string>;
  /** The types of `withLength` that hold a single character if nothing says how many. They get the greatest length. */
  readonly withShortDefault: ReadonlySet<string>;
  /** The precision of a number that only has a scale. */
  readonly defaultPrecision: number;
  /** The greatest length, or number of digits. Longer values get MAX, or no length if that is the same. */
  readonly limits: Readonly<Record<string, number>>;
  /** Types that replace others whose maximum length is too short. */
  readonly longer: Readonly<Record<string, string>>;
  /** Types that replace those of other databases, and general ones. */
  readonly substitutes: Readonly<Record<string, string>>;
}

export const setOf = (list: string): ReadonlySet<string> => new Set(list.split(/,\s+/));

/**
 * The possible names of a field's type: targets store it in one of three places. If there is another one, the family
 * isn't used, since it would hide an unknown type.
 */
export const getTypeNames = ({ mode, childType, type }: Field): readonly string[] => {
  const names = [mode, childType].flatMap((name) => textOf(name) || []);
  return names.length > 0 ? names : [textOrEmpty(type)];
};

/** The first of these types that the database has, or has a replacement for, with its sizes. */
export const decorateType = (names: readonly string[], field: Field, types: TypeTable): string | undefined => {
  for (const name of names) {
    const substitute = ownValue(types.substitutes, name.toLowerCase());
    const known = substitute ?? name.toLowerCase();
    const type = isTooLong(known, field, types) ? (ownValue(types.longer, known) ?? known) : known;
    const sizes = getSizes(type, field, types);
    if (sizes) return `${type.toUpperCase()}(${sizes})`;
    if (sizes === '' || substitute) return type.toUpperCase();
  }
  return undefined;
};

/** The kind of a type's values. It decides whether `0` is a number, a day or a text. */
export const getFamily = (type: string, field: Field): string =>
  families.find(([pattern]) => pattern.test(type))?.[1] ?? field.type;

const families: readonly (readonly [RegExp, string])[] = [
  [/^(?:SMALLDATE|DATE|TIMESTAMP)/, 'moment'],
  [/^(?:BIT|BOOL)/, 'boolean'],
  [/^(?:(?:VAR)?BINARY|VARBYTE|IMAGE)/, 'binary'],
  [/^UNIQUEIDENTIFIER$/, 'id'],
  [/INT(?:EGER)?$|^(?:NUM|DEC|FLOAT|DOUBLE|REAL|(?:SMALL)?MONEY)/, 'numeric'],
  [/CHAR|TEXT|STRING/, 'string'],
];

const getLength = (field: Field): number => numberOf(field.length) || numberOf(field.maxLength) || 0;

const isTooLong = (type: string, field: Field, { limits, withLength }: TypeTable): boolean =>
  withLength.has(type) && getLength(field) > (ownValue(limits, type) ?? Infinity);

/** Nothing for an unknown type. */
const getSizes = (type: string, field: Field, types: TypeTable): string | undefined => {
  if (types.withLength.has(type)) {
    if (field.hasMaxLength || isTooLong(type, field, types)) return types.withMaximum.has(type) ? 'MAX' : '';
    return String(getLength(field) || (types.withShortDefault.has(type) && ownValue(types.limits, type)) || '');
  }
  if (types.withScale.has(type)) {
    const scale = numberOf(field.scale);
    const precision = numberOf(field.precision) || (scale && types.defaultPrecision);
    if (!precision) return '';
    const most = ownValue(types.limits, type) ?? Infinity;
    // Digits before the decimal point are more important than those behind it, but some of the latter are kept.
    const kept = scale && precision > most ? Math.min(scale, Math.max(most - (precision - scale), 10)) : scale;
    return `${Math.min(precision, most)}${kept === undefined ? '' : `,${kept}`}`;
  }
  if (types.withPrecision.has(type)) {
    const precision = numberOf(field.timePrecision) ?? numberOf(field.precision) ?? numberOf(field.fractSecPrecision);
    return precision === undefined ? '' : String(Math.min(precision, ownValue(types.limits, type) ?? Infinity));
  }
  return types.plain.has(type) ? '' : undefined;
};
