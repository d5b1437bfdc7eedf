import { isRecord } from '../../../model/objects.ts';
import { readNumber } from '../../../common/readNumber.ts';
import { withPlainTime } from './dateFormats.ts';
import { inBrackets, isBalanced, opaque, withoutEnclosingBrackets } from './expressions.ts';

export interface Literals {
  readonly quoteText: (text: string) => string;
  /** For dialects in which a text isn't a valid value for a column of bytes. */
  readonly quoteBytes?: (text: string) => string;
  readonly truthValues: readonly [no: string, yes: string];
  readonly translate: (sql: string) => string;
}

/**
 * Writes a default. The property holds values and expressions alike: everything that doesn't look like an expression is
 * a value.
 * @param family that of the column's type, as returned by `getFamily`
 */
export const writeDefault = (value: unknown, family: string, literals: Literals): string => {
  const { truthValues, translate } = literals;
  const quoteText = (family === 'binary' && literals.quoteBytes) || literals.quoteText;
  if (value === undefined || value === '') return '';
  if (value === null) return 'NULL';
  if (isRecord(value) || Array.isArray(value)) return quoteText(JSON.stringify(value));

  const text = family === 'moment' ? withPlainTime(String(value)) : String(value);
  // SQL Server shows `((0))`. In a text, brackets are part of the value.
  const bare = family === 'string' ? text : withoutAllBrackets(text);
  const isTruth = typeof value === 'boolean' || family === 'boolean';
  if (isTruth && /^(?:true|false|0|1)$/i.test(bare)) return truthValues[/^[t1]/i.test(bare) ? 1 : 0];
  if (family === 'moment' && readNumber(bare) === 0) return quoteText('1900-01-01');
  // This value only exists in PostgreSQL. Without quotes, it is recognized as such later.
  if (family === 'moment' && /^'?-?infinity'?$/i.test(bare)) return bare.replaceAll("'", '');
  if (typeof value === 'number' || (family === 'numeric' && readNumber(bare) !== undefined)) return bare;
  if (bytes.test(bare) && family === 'numeric') return String(BigInt(bare === '0x' ? 0 : bare));
  if (bytes.test(bare) && (family === 'binary' || family === 'id')) return bare;
  if (quotedText.test(text)) return quoteText(text.slice(text.indexOf("'") + 1, -1).replaceAll("''", "'"));
  if (isExpression(text.trim(), family)) return translate(inOneLine(text.trim()));
  return isCompound(text, family) ? inBrackets(translate(inOneLine(text))) : quoteText(text);
};

const bytes = /^0x[\da-f]*$/i;

const withoutAllBrackets = (text: string): string => {
  const inside = text.length < 400 ? withoutEnclosingBrackets(text) : text;
  return inside === text ? text : withoutAllBrackets(inside);
};

/** Clients have their own commands at the beginning of lines. */
const inOneLine = (sql: string): string =>
  sql.replace(new RegExp(String.raw`(${opaque.source})|[\r\n]\s*`, 'g'), (_, quoted?: string) => quoted ?? ' ');

const quotedText = /^N?'[^'\\]*(?:''[^'\\]*)*'$/;

/** A text as it must be entered in that property: with quotes, if it would be taken for something else. */
export const asDefault = (text: string): string =>
  text === '' || quotedText.test(text) || isExpression(text.trim(), 'string') || isCompound(text, 'string')
    ? `'${text.replaceAll("'", "''")}'`
    : text;

/** The SQL with each text and quoted name replaced by one sign. Nothing if a statement may be hidden in them. */
const getCode = (text: string): string | undefined => {
  // Searching for the end of each bracket takes quadratic time.
  if (text.length > 20_000) return undefined;
  const code = text.replace(opaque, (found) => {
    // Square brackets are quotes in one dialect only. In the others, their content counts.
    if (/^[-/]|^\[.*[^\w\s[\]]/s.test(found)) return ';';
    return found.startsWith("'") ? '¤' : 'x';
  });
  return hiding.test(code) || text.includes('\\') ? undefined : code.replaceAll(/\bN¤/gi, '¤');
};

/** A single quote without its partner, or signs that begin a text or a comment in one dialect only: `$$`, `//`. */
const hiding = /[;'"[]|\$[^\s$]*\$|\/\//;

/** SQL Server shows `(getdate())` and `(N'a')`. */
const isExpression = (text: string, family: string): boolean => {
  const inside = withoutEnclosingBrackets(text);
  return (
    isLoneExpression(text, family) ||
    (inside !== text && (quotedText.test(inside) || isLoneExpression(inside, 'string')))
  );
};

const isLoneExpression = (text: string, family: string): boolean => {
  const code = getCode(text);
  if (code === undefined) return false;

  // A single call or pair of brackets, with nothing behind it but a cast.
  const uncast = code.replace(cast, '');
  const isCast = uncast !== code;
  const [, name, inside = ')'] = /^((?:\w+::)?[\w.]*)\((.*)\)$/s.exec(uncast) ?? [];
  const isCall = isBalanced(inside) && (Boolean(name) || family !== 'string' || isCast);
  return isCall || (isCast && uncast === '¤') || withoutArguments.test(uncast);
};

/** PostgreSQL writes `(now())::timestamp without time zone`. */
const cast = /(?:::\w+(?:\(\d+\))?(?: varying| precision| with(?:out)? time zone)?(?:\(\d+\))?)+$/i;

const constants =
  'CURRENT[ _](?:DATE|TIME|TIMESTAMP|USER)|LOCALTIME(?:STAMP)?|(?:SESSION|SYSTEM)_USER|SYSDATE|SYSTIMESTAMP';
const withoutArguments = new RegExp(
  String.raw`^(?:NULL|\(USER\)|${constants}|(?:DATE|TIMESTAMP) ?¤|NEXT VALUE FOR [\w.]+|[\w.]+\.NEXTVAL)$`,
  'i',
);

/** `GETDATE() + 1`, `now() AT TIME ZONE 'utc'`, `CASE WHEN … END`. In brackets, nothing in it can end the statement. */
const isCompound = (text: string, family: string): boolean => {
  // Nobody writes such a long expression, and the search below would be slow.
  if (text.length > 4000) return false;
  const code = getCode(withoutEnclosingBrackets(text));
  if (code === undefined || !isBalanced(code)) return false;

  let flat = code;
  let nested = '';
  while (nested !== flat) {
    nested = flat;
    flat = flat.replaceAll(/([\w.]*)\([^()]*\)/g, (_, name: string) => (name ? '¤' : '0'));
  }
  return (
    /^CASE\s.*\bWHEN\s.*\sTHEN\s.*\sEND$/is.test(flat) ||
    (joinedValues.test(flat) && (family === 'numeric' || hasValue.test(flat)))
  );
};

const value = String.raw`(?:INTERVAL\s+)?(?:¤+|-?\d+(?:\.\d+)?|${constants})(?:\s+(?:YEAR|MONTH|DAY|HOUR|MINUTE|SECOND))?(?:::\w+)*`;
const joinedValues = new RegExp(String.raw`^${value}(?:\s*(?:\|\||[-+*/%]|AT\s+TIME\s+ZONE)\s*${value})+$`, 'i');
/** In a text, numbers alone could be a phone number. */
const hasValue = new RegExp(`¤|${constants}`, 'i');
