import { type DateWriter, writeDatesBy } from './dateFormats.ts';
import { type JsonReader, readJsonBy } from './jsonPaths.ts';
import type { Quote } from './provider.ts';
import type { Wording } from './samples.ts';
import type { Speaker } from './vocabulary/findForeign.ts';

export interface Dialect extends Speaker {
  readonly wordings: readonly Wording[];
  readonly quoteName: Quote;
  /** Names in square brackets are those of another database. */
  readonly hasSquareBrackets: boolean;
  /** `"a"` is another name than `a`. */
  readonly quotesKeepCase?: boolean;
  /** Texts that tell what a function is to do: they aren't hidden from the wordings. */
  readonly spokenTexts: RegExp;
  readonly dateWriter: DateWriter;
  readonly jsonReader: JsonReader;
}

export interface NamesOfModel {
  /** In small letters, the columns that are called like functions without brackets. */
  readonly columns: ReadonlySet<string>;
  /** Tables and their columns that the script names without quotes. */
  readonly unquoted: ReadonlySet<string>;
  /** In small letters, those that a person has made. */
  readonly functions: ReadonlySet<string>;
}

const noNames: NamesOfModel = { columns: new Set(), unquoted: new Set(), functions: new Set() };

/**
 * Models are read from the dump of one database and written for another, with checks, defaults and queries that the
 * first one has printed. This covers what such dumps have in every second table, and is no translator of SQL. Nobody
 * knows where a text is from, and a person's own must come out as it is: so it changes only what this database refuses.
 */
export const translate = (given: string, dialect: Dialect, { columns, unquoted }: NamesOfModel = noNames): string => {
  const { wordings, quoteName, quotedParts, hasSquareBrackets, quotesKeepCase, spokenTexts } = dialect;
  const sql = readJsonBy(dialect.jsonReader, writeDatesBy(dialect.dateWriter, given));
  // A lone name in brackets may be a list of one column.
  const hasLists = hasSquareBrackets || (/\bselect\b/i.test(sql) && !/(?:\b(?:from|join)\s*|\.)\[/i.test(sql));
  const quoted: string[] = [];
  const aliases = new Set(quotesKeepCase ? sql.match(/(?<=\bas\s)"[^"]*"/gi) : []);
  const write = (part: string, place: number): string => {
    const next = sql[place + part.length];
    const name = part.slice(1, -1);
    if (part.startsWith('`')) return quoteName(name.replaceAll('``', '`'));
    // Behind an owner, it is the name of a column whatever it is: `pivoted.[2002]`.
    const isOwned = sql[place - 1] === '.' && part.startsWith('[');
    if (isOwned || (!hasLists && squareName.test(part))) return quoteName(name.replaceAll(']]', ']'));
    if (!part.startsWith('"')) return part;
    if ((quotesKeepCase || hasSquareBrackets) && printedFunction.test(name) && next === '(') return name;
    // Some clients begin with a setting that makes texts of such names.
    if (hasSquareBrackets) return quoteName(name.replaceAll('""', '"'));
    // Quotes would ask for a letter case that the tables of the script don't have.
    return quotesKeepCase && unquoted.has(name) && !aliases.has(part) ? quoteName(name) : part;
  };
  const code = sql.replace(quotedParts, (part, place: number) => {
    if (spokenTexts.test(part)) return part;
    // SQL Server shows its types like names: `CONVERT([varchar](8), day, 112)`.
    if (!hasSquareBrackets && /^\[n?(?:var)?char\]$/i.test(part)) return part.slice(1, -1);
    const number = quoted.push(write(part, place)) - 1;
    return part.startsWith("'") ? `'${number}'` : `"${number}"`;
  });
  const named =
    columns.size === 0
      ? code
      : code.replace(/(?<![\w"'])[a-z_]+(?![\w(])/gi, (word) =>
          columns.has(word.toLowerCase()) ? `"${quoted.push(word) - 1}"` : word,
        );
  return wordings
    .reduce(reword, named)
    .replace(/'(\d+)'|"(\d+)"/g, (_, text: string, name: string) => quoted[Number(text ?? name)] ?? '');
};

const reword = (text: string, [from, to, unless]: Wording): string => {
  if (unless?.test(text)) return text;
  let old = text;
  let changed = text.replace(from, to);
  // Calls stand in calls: `nvl2(a, nvl2(b, 1, 2), 3)`.
  for (let depth = 0; depth < 20 && changed !== old && nests.test(to); depth += 1) {
    [old, changed] = [changed, changed.replace(from, to)];
  }
  return changed;
};

const nests = /\$<(?:a|rest)>/;

/**
 * PostgreSQL prints these with quotes, in which others don't know them. So it does with `position`, whose values stand
 * the other way round elsewhere.
 */
const printedFunction = /^(?:left|right|substring)$/;

const plainText = /'[^']*(?:''[^']*)*'/;
/** `'it\'s'` */
const escapedText = /'[^'\\]*(?:(?:\\[^]|'')[^'\\]*)*(?:'|$)/;
const others = /"[^"]*(?:""[^"]*)*"|`[^`]*(?:``[^`]*)*`|--[^\n]*|\/\*[^]*?(?:\*\/|$)/;
/** Nothing of PostgreSQL's `ARRAY[1]` and `text[]`. */
const squareNames = /(?<!ARRAY|array)\[[^\][]+(?:\]\][^\][]*)*\]/;
/** Behind a name, square brackets hold a place in a list. */
const squareNamesOrLists = /(?<![\w\])"])\[[^\][]*(?:\]\][^\][]*)*\]/;

export const plainQuotes = new RegExp(`${plainText.source}|${others.source}|${squareNames.source}`, 'g');
export const escapedQuotes = new RegExp(
  String.raw`${escapedText.source}|\$\$[^]*?(?:\$\$|$)|\/\/[^\n]*|${others.source}|${squareNamesOrLists.source}`,
  'g',
);

const squareName = /^\[[\p{L}_@#][^,'"]*\]$/u;
