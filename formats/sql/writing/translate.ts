import type { Quote } from './provider.ts';

/** What SQL of other databases says, and how this one says it. Each text, and each name in quotes, is a number in quotes meanwhile. */
export type Wordings = readonly (readonly [RegExp, string])[];

export interface Dialect {
  readonly wordings: Wordings;
  readonly quoteName: Quote;
  /** Names in square brackets are those of another database. */
  readonly hasSquareBrackets: boolean;
}

/**
 * Models are read from the dump of one database and written for another, with checks, defaults and queries that the
 * first one has printed. This covers what such dumps have in every second table, and is no translator of SQL.
 */
export const translate = (sql: string, { wordings, quoteName, hasSquareBrackets }: Dialect): string => {
  // A lone name in brackets may be a list of one column.
  const hasLists = hasSquareBrackets || (/\bselect\b/i.test(sql) && !/(?:\b(?:from|join)\s*|\.)\[/i.test(sql));
  const quoted: string[] = [];
  const code = sql.replace(quotedParts, (part) => {
    if (part.startsWith('`')) quoted.push(quoteName(part.slice(1, -1).replaceAll('``', '`')));
    else if (!hasLists && squareName.test(part)) quoted.push(quoteName(part.slice(1, -1).replaceAll(']]', ']')));
    else quoted.push(part);
    return part.startsWith("'") ? `'${quoted.length - 1}'` : `"${quoted.length - 1}"`;
  });
  return wordings
    .reduce((text, [from, to]) => text.replace(from, to), code)
    .replace(/'(\d+)'|"(\d+)"/g, (_, text: string, name: string) => quoted[Number(text ?? name)] ?? '');
};

/** PostgreSQL says `'now'` to call the time. Behind a name, square brackets hold a place in a list. */
const quotedParts =
  /'(?!now')[^']*(?:''[^']*)*'|"[^"]*(?:""[^"]*)*"|`[^`]*(?:``[^`]*)*`|(?<![\w\])"])\[[^\][]*(?:\]\][^\][]*)*\]|--[^\n]*|\/\*[^]*?(?:\*\/|$)/g;

const squareName = /^\[[\p{L}_@#][^,'"]*\]$/u;
