import { type DateWriter, withPlainTime, writeDatesBy } from './dateFormats.ts';
import { getValue, readSelectList } from '../views/selectList.ts';
import { mayHaveLists, replaceParts } from './expressions.ts';
import { type ColumnKinds, joinAsTexts } from './joinedTexts.ts';
import { type JsonReader, readJsonBy } from './jsonPaths.ts';
import type { Quote } from './sqlObjects.ts';
import { argument, type Wording } from './samples.ts';
import { writeTruthValues } from './truthValues.ts';
import type { Speaker } from './vocabulary/findForeign.ts';

export interface Dialect extends Speaker {
  readonly wordings: readonly Wording[];
  readonly quoteName: Quote;
  /** Whether names may be in square brackets. In other dialects, such names come from another database. */
  readonly hasSquareBrackets: boolean;
  /** Whether `[a]` may be a list with one column. */
  readonly hasLists: boolean;
  /** Whether `"a"` and `a` are different names. */
  readonly quotesKeepCase?: boolean;
  /** Texts with a meaning for functions or operators, which the wordings have to see. */
  readonly spokenTexts: RegExp;
  /** Whether a query can't show `a > 1`. */
  readonly lacksTruthValues?: boolean;
  /** Whether a plus joins texts, and adds up everything else. */
  readonly joinsByPlus?: boolean;
  readonly dateWriter: DateWriter;
  readonly jsonReader: JsonReader;
}

export interface NamesOfModel extends ColumnKinds {
  /** In small letters, the columns that have the name of a function without brackets. */
  readonly columns: ReadonlySet<string>;
  /** Tables and columns that the script names without quotes. */
  readonly unquoted: ReadonlySet<string>;
  /** In small letters, the functions of the model. */
  readonly functions: ReadonlySet<string>;
}

const noNames: NamesOfModel = {
  columns: new Set(),
  unquoted: new Set(),
  functions: new Set(),
  texts: new Set(),
  dates: new Set(),
  values: new Set(),
};

/**
 * Translates checks, defaults and queries from the dumps of other databases. It covers what such dumps have in every
 * second table, and isn't a complete translator of SQL. The source of a text isn't known, and a person's own SQL must
 * not change, so only parts are replaced that this database would refuse.
 */
export const translate = (given: string, dialect: Dialect, names: NamesOfModel = noNames): string => {
  const { columns, unquoted } = names;
  const { wordings, quoteName, quotedParts, hasSquareBrackets, quotesKeepCase, spokenTexts } = dialect;
  const named = hasSquareBrackets || !given.includes(']') ? given : nameBehind(given);
  const sql = readJsonBy(dialect.jsonReader, writeDatesBy(dialect.dateWriter, named));
  const keepsBrackets = hasSquareBrackets || (dialect.hasLists && mayHaveLists(sql));
  const quoted: string[] = [];
  const aliases = new Set(quotesKeepCase ? sql.match(/(?<=\bas\s)"[^"]*"/gi) : []);
  const write = (part: string, place: number): string => {
    const next = sql[place + part.length];
    const name = part.slice(1, -1);
    if (part.startsWith('`')) return quoteName(name.replaceAll('``', '`'));
    // Behind an owner, everything in brackets is a column: `pivoted.[2002]`.
    const isOwned = sql[place - 1] === '.' && part.startsWith('[');
    if (isOwned || (!keepsBrackets && squareName.test(part))) return quoteName(name.replaceAll(']]', ']'));
    if (!part.startsWith('"')) return withPlainTime(part);
    if ((quotesKeepCase || hasSquareBrackets) && printedFunction.test(name) && next === '(') return name;
    // Some clients begin with a setting by which double quotes mean texts.
    if (hasSquareBrackets) return quoteName(name.replaceAll('""', '"'));
    // In quotes, the name would need the exact case, which the tables of the script don't have.
    return quotesKeepCase && unquoted.has(name) && !aliases.has(part) ? quoteName(name) : part;
  };
  const code = sql.replace(quotedParts, (part, place: number) => {
    if (spokenTexts.test(part)) return part;
    // SQL Server shows its types in brackets: `CONVERT([varchar](8), day, 112)`.
    if (!hasSquareBrackets && /^\[n?(?:var)?char\]$/i.test(part)) return part.slice(1, -1);
    const number = quoted.push(write(part, place)) - 1;
    return part.startsWith("'") ? `'${number}'` : `"${number}"`;
  });
  const shown = dialect.lacksTruthValues ? writeTruthValues(code) : code;
  const withColumns =
    columns.size === 0
      ? shown
      : shown.replace(/(?<![\w"'])[a-z_]+(?![\w(])/gi, (word) =>
          columns.has(word.toLowerCase()) ? `"${quoted.push(word) - 1}"` : word,
        );
  // Db2's word for `||`.
  const withSigns = withColumns.replace(joinWord, ' || ');
  // What joins with `||` hasn't been written for SQL Server.
  const isOfDb2 = withSigns !== withColumns || (dialect.joinsByPlus && withColumns.includes('||'));
  const joined = isOfDb2 ? withSigns.replace(textFunction, '($1)::varchar') : withSigns;
  const readName = (name: string): string =>
    name.startsWith('"') ? (quoted[Number(name.slice(1, -1))]?.replaceAll(/^["`[]|["`\]]$/g, '') ?? '') : name;
  return wordings
    .reduce(reword, dialect.joinsByPlus ? joinAsTexts(joined, names, readName) : joined)
    .replace(/'(\d+)'|"(\d+)"/g, (_, text: string, name: string) => quoted[Number(text ?? name)] ?? '');
};

/** In SQL Server, the name of a shown column may stand before it: `SELECT [sum] = a + b`. */
const nameBehind = (sql: string): string => {
  const { items = [] } = mayHaveLists(sql) ? {} : (readSelectList(sql) ?? {});
  const changes = items.flatMap((item) => {
    const { start, end, label, name = '' } = item;
    return label?.start === start ? [{ start, end, text: `${getValue(sql, item)} AS ${name}` }] : [];
  });
  return replaceParts(sql, changes);
};

const reword = (text: string, [from, to, unless]: Wording): string => {
  if (unless?.test(text)) return text;
  let old = text;
  let changed = text.replace(from, to);
  // Calls may be nested: `nvl2(a, nvl2(b, 1, 2), 3)`.
  for (let depth = 0; depth < 20 && changed !== old && nests.test(to); depth += 1) {
    [old, changed] = [changed, changed.replace(from, to)];
  }
  return changed;
};

/** Not the function, nor a name behind AS. */
const joinWord = /(?<=[\w"')])(?<!\b(?:as|by|select|distinct))\s+concat\s+(?=['"\w])(?!from\b)/gi;

/** Db2's casts to a text: `CHAR(id)`. Elsewhere, `CHAR(10)` is a line break, and `VARCHAR(10)` a type. */
const textFunction = new RegExp(String.raw`(?<![\w.:"'])(?:var)?char\((?!\d|max\b)(${argument})\)`, 'gi');

const nests = /\$<(?:a|rest)>/;

/**
 * PostgreSQL prints these functions in quotes, which others don't understand. The same goes for `position`, but its
 * arguments have another order elsewhere.
 */
const printedFunction = /^(?:left|right|substring)$/;

const plainText = /'[^']*(?:''[^']*)*'/;
/** `'it\'s'` */
const escapedText = /'[^'\\]*(?:(?:\\[^]|'')[^'\\]*)*(?:'|$)/;
const others = /"[^"]*(?:""[^"]*)*"|`[^`]*(?:``[^`]*)*`|--[^\n]*|\/\*[^]*?(?:\*\/|$)/;
/** Square brackets around a name, but not those of PostgreSQL's `ARRAY[1]` and `text[]`. */
const squareNames = /(?<!ARRAY|array)\[[^\][]+(?:\]\][^\][]*)*\]/;
/** Behind a name, square brackets hold an index. */
const squareNamesOrLists = /(?<![\w\])"])\[[^\][]*(?:\]\][^\][]*)*\]/;

export const plainQuotes = new RegExp(`${plainText.source}|${others.source}|${squareNames.source}`, 'g');
export const escapedQuotes = new RegExp(
  String.raw`${escapedText.source}|\$\$[^]*?(?:\$\$|$)|\/\/[^\n]*|${others.source}|${squareNamesOrLists.source}`,
  'g',
);

const squareName = /^\[[\p{L}_@#][^,'"]*\]$/u;
