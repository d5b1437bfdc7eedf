/**
 * The text that a script writes as `'it''s'::text`, `_utf8'a'`, Db2's `G'a'`, PostgreSQL's `E'a\nb'` or Oracle's
 * `q'[it's]'`. In PostgreSQL, a text may go on in the next line, between quotes of its own.
 */
export const readTextLiteral = (code: string): string | undefined => {
  const [, plain] = plainText.exec(code) ?? [];
  if (plain !== undefined) return joinParts(plain, quotedPart).replaceAll("''", "'");
  const [, escaped] = escapedText.exec(code) ?? [];
  return escaped === undefined ? readOracleText(code) : unescape(joinParts(escaped, escapedPart));
};

const joinParts = (parts: string, part: RegExp): string =>
  Array.from(parts.matchAll(part), ([quoted]) => quoted.slice(1, -1)).join('');

const quotedPart = /'[^']*(?:''[^']*)*'/g;
const escapedPart = /'(?:[^'\\]|\\.|'')*'/gs;
const cast = String.raw`(?:::[\w ."]+)?`;
const inLines = ({ source }: RegExp): string => String.raw`(${source}(?:[ \t\f\r]*\n\s*${source})*)`;
const plainText = new RegExp(String.raw`^(?:_\w+|[GgNn])?${inLines(quotedPart)}${cast}$`);
const escapedText = new RegExp(`^E${inLines(escapedPart)}${cast}$`, 'is');

/** The default of a column that isn't a text: without the brackets, USER would be taken for one. */
export const asExpression = (code: string): string => code.replace(/^user$/i, '($&)');

/** In an expression, MySQL's `_utf8mb4'it\\'s'` with standard quotes: `'it''s'`. */
export const withStandardQuotes = (code: string): string =>
  code.replaceAll(
    /(?:(?<![\w$])_\w+\s*)?'((?:[^'\\]|\\.|'')*)'/gs,
    (_, inside: string) => `'${inside.replaceAll(/\\./gs, (pair) => (pair === String.raw`\'` ? "''" : pair))}'`,
  );

const unescape = (text: string): string =>
  text.replaceAll(/\\(.)|''/gs, (_, sign = "'") => controlCharacters.get(sign) ?? sign);

/** The characters that a backslash and a letter stand for. */
export const controlCharacters = new Map(Object.entries({ n: '\n', r: '\r', t: '\t' }));

const readOracleText = (code: string): string | undefined => {
  const [start, opening = ''] = /^N?Q'(\S)/i.exec(code) ?? [];
  const end = `${closings.get(opening) ?? opening}'`;
  return start && code.indexOf(end, start.length) === code.length - end.length
    ? code.slice(start.length, -end.length)
    : undefined;
};

const closings = new Map(Object.entries({ '[': ']', '{': '}', '(': ')', '<': '>' }));

/**
 * MySQL's `b'101'` and `x'05'`, Db2's `BX'05'`, PostgreSQL's `'00000101'::"bit"`, `'\x05'` and `E'\\x05'`: all are `0x05`.
 */
export const readBinaryLiteral = (code: string): string | undefined => {
  const [, bytes] = /^(?:b?x'|'?\\x|e'\\\\x)((?:[\da-f]{2})*)(?:'(?:::bytea)?)?$/i.exec(code) ?? [];
  if (bytes !== undefined) return `0x${bytes}`;
  const [, bits] = /^b?'([01]+)'(?:::"?bit\b.*)?$/i.exec(code) ?? [];
  if (!bits) return undefined;
  const digits = BigInt(`0b${bits}`).toString(16);
  return `0x${digits.padStart(2 * Math.ceil(bits.length / 8), '0')}`;
};
