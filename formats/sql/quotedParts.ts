import { endOfMatch, endOfQuoted, findEndOfComment } from './lexemes.ts';
import type { TextRules } from './scanned/dialect.ts';
import { dialectTable } from './scanned/dialects/dialectTable.ts';

/** A part of a script that isn't code: a text, a quoted name, a comment, rows of data, or a line that is no SQL. */
export interface QuotedPart {
  readonly start: number;
  /** 0 if it is never closed, except for rows of data. */
  readonly end: number;
  /** What would close it. */
  readonly closing: string;
  /** What the line is, if it has come into the script from outside. */
  readonly foreign?: string;
}

/** Creates a function that finds the next part that isn't code, for a script of a dialect. */
export const createPartFinder = (script: string, typeOfDb: string) => {
  const rules = dialectTable.get(typeOfDb)?.text ?? grammarRules[typeOfDb] ?? {};
  const openings = createOpenings(rules);
  return (from: number): QuotedPart | undefined => {
    openings.lastIndex = from;
    for (let found = openings.exec(script); found; found = openings.exec(script)) {
      const part = readPart(script, found, rules);
      if (part) return part;
    }
    return undefined;
  };
};

/** The code of a script with the names in it, without texts and comments. */
export const withoutQuotedParts = (script: string, typeOfDb: string): string => {
  const findPart = createPartFinder(script, typeOfDb);
  const pieces: string[] = [];
  let at = 0;
  for (let part = findPart(0); part; part = findPart(at)) {
    const end = part.end || script.length;
    const isName = part.closing === '"' || part.closing === '`' || script[part.start] === '[';
    pieces.push(script.slice(at, isName ? end : part.start), isName ? '' : "''");
    at = end;
  }
  return pieces.join('') + script.slice(at);
};

interface QuoteRules extends TextRules {
  /** Oracle's `q'[it's]'`. */
  readonly hasFreeQuotes?: boolean;
  /** Whether lines may begin with a command of the client, whose text needs no quotes. */
  readonly hasRemarks?: boolean;
}

const postgres = { hasDollarQuotes: true, hasNestedComments: true };
const grammarRules: Readonly<Record<string, QuoteRules>> = {
  postgres,
  'yugabytedb-ysql': postgres,
  oracle: { hasFreeQuotes: true, hasRemarks: true },
  db2: { hasNestedComments: true },
};

const createOpenings = ({ lineComment, hasBracketNames, hasDollarQuotes, hasFreeQuotes, hasRemarks }: QuoteRules) =>
  new RegExp(
    [
      String.raw`^(?<fence>[ \t]*\x60{3}\w*[ \t]*\r?$)`,
      String.raw`^(?<merge>(?:<{7}|\|{7}|={7}|>{7})(?:[ \t][^\n]*)?\r?$)`,
      hasRemarks
        ? String.raw`^(?<line>[ \t]*(?:rem|remark|prompt)\b[^\n]*)|(?<java>\bjava\s{1,99}source\s[^]*?\n[ \t]*\/[ \t]*\r?$)`
        : [],
      String.raw`(?<line2>--[^\n]*${lineComment ? String.raw`|(?<!:)${lineComment}[^\n]*` : ''})`,
      hasDollarQuotes
        ? String.raw`(?<rows>\bcopy\s[^;]{1,9999}\sfrom\s+stdin\b[^;]{0,999};)|(?<dollar>\$(?:[a-z_]\w{0,60})?\$)`
        : [],
      hasFreeQuotes ? String.raw`(?<free>(?<!\w)n?q'[^\s])` : [],
      hasBracketNames ? String.raw`(?<bracket>\[[^\]\n]{0,999}\])` : [],
      // Paths of files may have such signs, too: `@stage/*.csv`.
      String.raw`(?<comment>\/\*(?<!(?:@|:\/\/)[^\s;]{0,99}))`,
      String.raw`(?<quote>(?<!\w)e'|['"\x60])`,
    ]
      .flat()
      .join('|'),
    'gim',
  );

const readPart = (script: string, found: RegExpExecArray, rules: QuoteRules): QuotedPart | undefined => {
  const { index: start, 0: text, groups = {} } = found;
  const { fence, merge, rows, dollar, free, comment, quote } = groups;
  const end = start + text.length;
  if (fence !== undefined) return { start, end, closing: '', foreign: '```' };
  if (merge !== undefined) return { start, end, closing: '', foreign: text.slice(0, 7) };
  if (comment) return { start, end: findEndOfComment(script, start, rules.hasNestedComments), closing: '*/' };
  if (dollar) return { start, end: endBehind(script, dollar, end), closing: dollar };
  if (rows) {
    const endOfAll = endOfMatch(endOfRows, script, end);
    return endOfAll ? { start, end: endOfAll, closing: '' } : { start, end, closing: endOfData };
  }
  if (free) {
    const closing = `${closings.get(text.slice(-1)) ?? text.slice(-1)}'`;
    return { start, end: endBehind(script, closing, end), closing };
  }
  if (!quote) return { start, end, closing: '' };
  const mark = quote.slice(-1);
  const backslashEscapes = quote.length > 1 || Boolean(rules.escapingQuotes?.includes(mark));
  return { start, end: endOfQuoted(script, end - 1, { backslashEscapes }), closing: mark };
};

const endBehind = (script: string, mark: string, from: number): number => {
  const found = script.indexOf(mark, from);
  return found < 0 ? 0 : found + mark.length;
};

/** What would close rows of data. Without it, a part has only the statement before them. */
export const endOfData = '\\.';
const endOfRows = /[^]*?\n\\\.(?=\r?\n|\r?$(?![^]))/y;
const closings = new Map(Object.entries({ '[': ']', '{': '}', '(': ')', '<': '>' }));
