interface Versions {
  readonly old: string;
  readonly new: string;
}

/**
 * Whether the new type may not hold every value of the old one. Databases cut or round such values, or stop. Changes
 * that aren't known to be safe count as unsafe.
 * @param plainLength the length of a `VARCHAR` without one
 */
export const holdsLess = (types: Versions, plainLength = Infinity): boolean => {
  const old = readType(types.old, plainLength);
  const type = readType(types.new, plainLength);
  if (!old || !type) return types.old !== types.new;

  if (type.kind === 'text') {
    if (old.kind === 'bytes' || old.kind === 'float') return true;
    const needed = old.kind === 'number' ? old.whole + old.scale + 2 : old.kind === 'text' ? old.length : 34;
    return needed > type.length || (old.kind === 'text' && old.isWide && !type.isWide);
  }
  if (old.kind === 'bytes' && type.kind === 'bytes') return old.length > type.length;
  if (type.kind === 'float') {
    if (old.kind === 'number') return old.whole + old.scale > (type.bits > 24 ? 15 : 7);
    return old.kind !== 'float' || old.bits > type.bits;
  }
  if (old.kind === 'number' && type.kind === 'number') return old.whole > type.whole || old.scale > type.scale;
  if (old.kind === 'moment' && type.kind === 'moment') return old.rank > type.rank || old.digits > type.digits;
  return true;
};

/** Whether both are texts, numbers with the same number of decimals, or something else of one kind. */
export const areAlike = (types: Versions): boolean => {
  const old = readType(types.old);
  const type = readType(types.new);
  // Types that aren't known may only differ in their size.
  if (!old || !type) return types.old.replace(/\(.*/, '') === types.new.replace(/\(.*/, '');
  if (old.kind === 'number' && type.kind === 'number') return old.scale === type.scale;
  if (old.kind === 'moment' && type.kind === 'moment') return old.rank === type.rank;
  return old.kind === type.kind;
};

/** What the values of a type are: texts, numbers, … */
export const getKindOfValues = (type: string): string => readType(type)?.kind ?? type.replace(/\(.*/, '');

/** The number of digits before and behind the decimal point of an exact number. */
export const countDigits = (type: string): readonly [whole: number, scale: number] => {
  const known = readType(type);
  return known?.kind === 'number' ? [known.whole, known.scale] : [0, 0];
};

/** Whether SQL Server converts values of the old type to the new one by itself. */
export const canConvertSilently = (types: Versions): boolean => {
  const old = readType(types.old);
  const type = readType(types.new);
  // An id can only be converted from and to texts and bytes.
  if (types.old !== types.new && [types.old, types.new].includes('UNIQUEIDENTIFIER')) {
    return ['text', 'bytes', undefined].includes((old ?? type)?.kind);
  }
  if (!old || !type || old.kind === type.kind) return true;
  const isNumber = type.kind === 'number' || type.kind === 'float';
  // These two types are older than the others, and count as numbers of days.
  const isDayCount = /^(?:SMALL)?DATETIME$/.test(types.new);
  if (old.kind === 'moment') return type.kind === 'text';
  if (type.kind === 'moment') return old.kind === 'text' || isDayCount;
  return (
    !(old.kind === 'text' && type.kind === 'bytes') && !(old.kind === 'bytes' && isNumber && type.kind === 'float')
  );
};

type SqlType =
  | { readonly kind: 'text'; readonly length: number; readonly isWide: boolean }
  | { readonly kind: 'bytes'; readonly length: number }
  | { readonly kind: 'float'; readonly bits: number }
  /** The number of digits before and behind the decimal point. */
  | { readonly kind: 'number'; readonly whole: number; readonly scale: number }
  | { readonly kind: 'moment'; readonly rank: number; readonly digits: number };

/** Reads a type as a provider writes it: `DECIMAL(9,2)`. Nothing if too little is known about it. */
const readType = (written: string, plainLength = Infinity): SqlType | undefined => {
  const [, name = '', size, scale] = /^([A-Z_0-9 ]+)(?:\((\d+|MAX)(?:,\s*(\d+))?\))?$/.exec(written) ?? [];
  const longest = /^N?TEXT$/.test(name) ? Infinity : /^N?CHAR$/.test(name) ? 1 : plainLength;
  const length = size === 'MAX' ? Infinity : size === undefined ? longest : Number(size);
  if (/^(?:N?(?:VAR)?CHAR|N?TEXT|STRING)$/.test(name)) return { kind: 'text', length, isWide: name.startsWith('N') };
  if (/^(?:VAR)?BINARY$/.test(name)) return { kind: 'bytes', length };
  if (/^(?:REAL|FLOAT4)$/.test(name)) return { kind: 'float', bits: 24 };
  if (/^(?:FLOAT8?|DOUBLE(?: PRECISION)?)$/.test(name)) return { kind: 'float', bits: size ? length : 53 };

  const exact = /^(?:DECIMAL|NUMERIC|NUMBER)$/.test(name) && size !== undefined;
  if (exact) return { kind: 'number', whole: length - Number(scale ?? 0), scale: Number(scale ?? 0) };
  if (name === 'MONEY') return { kind: 'number', whole: 15, scale: 4 };
  const digits = wholeNumbers.get(name);
  if (digits !== undefined) return { kind: 'number', whole: digits, scale: 0 };

  const rank = moments.findIndex((names) => names.includes(name));
  const known = size === undefined ? [0, 0, 3][rank] : length;
  return rank < 0 ? undefined : { kind: 'moment', rank, digits: known ?? 7 };
};

const wholeNumbers = new Map([
  ['BIT', 1],
  ['TINYINT', 3],
  ['SMALLINT', 5],
  ['INT', 10],
  ['INTEGER', 10],
  ['BIGINT', 19],
]);

/** Each type holds everything that those before it do. */
const moments: readonly (readonly string[])[] = [
  ['DATE'],
  ['SMALLDATETIME'],
  ['DATETIME'],
  ['DATETIME2', 'TIMESTAMP', 'TIMESTAMP_NTZ'],
  ['DATETIMEOFFSET', 'TIMESTAMPTZ', 'TIMESTAMP_TZ'],
];
