import { rememberLastTwo } from '../../../common/memoize.ts';
import { findColumnPlaces } from './columnPlaces.ts';
import { commonWords, reservedWords } from './providers/reservedWords.ts';

/** Texts, quoted names and comments, whose content isn't SQL. */
export const opaque = /'[^']*'|"[^"]*"|\[[^\]]*(?:\]\][^\]]*)*\]|--[^\n]*|\/\*[^]*?(?:\*\/|$)/g;

/** Removes brackets around the whole expression: `(a) AND (b)` has none. */
export const withoutEnclosingBrackets = (expression: string): string => {
  const text = expression.trim();
  if (!text.startsWith('(') || !text.endsWith(')')) return text;

  const inside = text.slice(1, -1);
  return isBalanced(inside.replace(opaque, '')) ? inside.trim() : text;
};

export const isBalanced = (code: string): boolean => {
  let depth = 0;
  for (const sign of code) {
    if (sign === '(') depth += 1;
    if (sign === ')' && --depth < 0) return false;
  }
  return depth === 0;
};

/** Splits a name that a person typed with its schema: `history.orders`, or `[history].[orders]`. */
export const splitPath = (path: string): readonly string[] =>
  (path.match(/\[(?:[^\]]|\]\])+\](?=\.|$)|[^.]+/g) ?? []).map((name) =>
    /^\[.*\]$/s.test(name) ? name.slice(1, -1).replaceAll(']]', ']') : name,
  );

/** Ends a comment in the last line, which would otherwise include the text behind it. */
export const endComment = (sql: string): string =>
  /--|\/\//.test(sql.slice(sql.lastIndexOf('\n') + 1)) ? `${sql}\n` : sql;

export const inBrackets = (expression: string): string => `(${endComment(withoutEnclosingBrackets(expression))})`;

/** In small letters, the names of all columns that an expression uses. */
export const findNames = (sql: string): ReadonlySet<string> => {
  const names = new Set<string>();
  replaceNames(sql, (name) => {
    names.add(name);
    return undefined;
  });
  return names;
};

/** @param getNewName returns the new name for that of a column, in small letters, and its place among the tokens */
export const replaceNames = (sql: string, getNewName: (name: string, place: number) => string | undefined): string => {
  const columns = listColumnPlaces(sql);
  return replaceTokens(sql, (token, place) => (columns.has(place) ? getNewName(toName(token), place) : undefined));
};

/** Where columns can stand among the tokens of an expression or a query. Several steps ask it for the same one. */
export const listColumnPlaces = rememberLastTwo((sql: string): ReadonlySet<number> => {
  const tokens = (sql.match(tokenPattern) ?? []).filter((token) => !isComment(token));
  const columns = findColumnPlaces(tokens);
  const places = new Set<number>();
  let number = 0;
  for (const [place, token] of tokens.entries()) {
    if (isOpaque(token)) continue;
    if (columns.has(place)) places.add(number);
    number += 1;
  }
  return places;
});

/** @param getText returns what stands instead of a token, by its place among them: the name of a column or a table */
export const replaceTokens = (sql: string, getText: (token: string, place: number) => string | undefined): string => {
  let place = -1;
  return sql.replace(tokenPattern, (token: string, ...groups: readonly unknown[]) => {
    if (isOpaque(token)) return token;
    place += 1;
    const start = Number(groups.find((each) => typeof each === 'number'));
    // The name of a function or a type: `year(x)`, `date '2020-01-01'`, `x::date`. But `x(+)` is a column in an outer
    // join.
    const isOther = /^\s*(?:'|\((?!\+\)))/.test(sql.slice(start + token.length)) || sql.startsWith('::', start - 2);
    // A column with the name of a keyword must be in quotes: `ORDER BY "order"`.
    if (isOther || commonWords.has(token.toUpperCase())) return token;
    const name = getText(token, place) ?? token;
    // Brackets tell for which database a query was written, so they stay.
    return token.startsWith('[') && /^\w+$/.test(name) ? `[${name}]` : name;
  });
};

/** The name in the quotes that the expression's dialect uses. */
export const quoteLike = (expression: string, name: string): string => {
  if (/^[a-z_]\w*$/i.test(name) && !reservedWords.has(name.toUpperCase())) return name;
  if (squareName.test(expression) && !mayHaveLists(expression)) return `[${name.replaceAll(']', ']]')}]`;
  const quote = expression.includes('`') ? '`' : '"';
  return quote + name.replaceAll(quote, quote + quote) + quote;
};

const squareName = /(?<![\w\])"])\[[\p{L}_@#]/u;

/**
 * Whether `[a]` may be a list with one column, and not a name: in a query that has such brackets nowhere around the name
 * of a table or of a shown column, nor around a reserved word, or what it compares, computes with or sorts by. A view shows
 * no list by itself.
 */
export const mayHaveLists = (sql: string): boolean =>
  sql.includes('[') && /\bselect\b/i.test(sql) && !namesInBrackets.some((sign) => sign.test(sql));

const namesInBrackets: readonly RegExp[] = [
  /(?:\b(?:from|join|as|by)\s*|\.)\[/i,
  /(?<![\w\])"])\[\w+\]\s*(?:[-+*/%<>=]|(?:not\s+)?(?:like|between|in)\b|is\b)|[-+*/%<>]\s*\[[a-z_]/i,
  /\bselect\s(?:(?:(?!\b(?:from|select)\b)[^()])*,)?\s*\[[a-z_][\w ]*\]\s*(?:[,=]|from\b)/i,
  /(?<![\w\])"])\[[a-z_][\w ]*\]\s*from\b/i,
  /\[(?:by|column|default|for|group|order|primary|table|to|unique|with)\]/i,
];

const tokenPattern = new RegExp(String.raw`(?:"[^"]*")+|\x60[^\x60]*\x60|${opaque.source}|[\p{L}\p{N}_$#@]+|\S`, 'gu');

/**
 * The text without differences in spelling: in the case and square brackets of names, and in blanks. In double quotes,
 * case may matter.
 */
export const withoutSpelling = (sql: string): string =>
  (sql.match(tokenPattern) ?? [])
    .map((token) => (isOpaque(token) || token.startsWith('"') ? token : toName(token)))
    .join(' ');

export const splitIntoTokens = (sql: string): readonly string[] =>
  (sql.match(tokenPattern) ?? []).filter((token) => !isOpaque(token));

export interface PlacedToken {
  readonly token: string;
  readonly start: number;
  readonly end: number;
}

/** Everything but comments and blanks, with its place in the text. */
export const locateTokens = (sql: string): readonly PlacedToken[] =>
  [...sql.matchAll(tokenPattern)].flatMap(({ 0: token, index: start }) =>
    isComment(token) ? [] : { token, start, end: start + token.length },
  );

/** Writes other texts in some places of a query, of which none overlap. */
export const replaceParts = (
  sql: string,
  changes: readonly (Pick<PlacedToken, 'start' | 'end'> & { readonly text: string })[],
): string =>
  changes
    .toSorted((one, other) => other.start - one.start)
    .reduce((written, { start, end, text }) => written.slice(0, start) + text + written.slice(end), sql);

/** A text or a comment. */
const isOpaque = (token: string): boolean => token.startsWith("'") || isComment(token);

const isComment = (token: string): boolean => /^(?:--|\/\*)/.test(token);

export const toName = (token = ''): string => unquote(token).toLowerCase();

/** The name without quotes, in its own case. */
export const unquote = (token: string): string => {
  const closing = token[0] === '[' ? ']' : /^["`]/.exec(token)?.[0];
  return closing ? token.slice(1, -1).replaceAll(closing + closing, closing) : token;
};
