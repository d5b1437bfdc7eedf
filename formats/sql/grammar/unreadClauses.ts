import type { DdlCommand } from '../commands/commands.ts';
import { DdlParsingError } from '../ddlParsingError.ts';
import { findClauseOfColumn, type Range } from './clausesOfColumns.ts';
import { endOfMatch, nameInSource } from '../lexemes.ts';

interface ShortenedStatement {
  readonly commands: readonly DdlCommand[];
  /** The clauses that were left out. */
  readonly leftOut: readonly Range[];
}

/**
 * Reads the definition of a table, of further columns or of an index without the clauses that can't be read, since
 * databases have more clauses than a grammar. Nothing if that doesn't help.
 */
export const readWithoutUnreadClauses = (
  whole: string,
  read: (statement: string) => readonly DdlCommand[],
): ShortenedStatement | undefined => {
  const firstColumn = endOfMatch(head, whole, 0);
  if (!firstColumn) return undefined;
  const endOfColumns = findEndOfClause(whole, firstColumn) + 1;
  // Without a part of its condition, an index would hold other rows.
  if (/\bwhere\b/i.test(whole.slice(endOfColumns))) return undefined;
  const leftOut: Range[] = [];
  for (let rest = whole; ;) {
    const { commands, failedAt = 0 } = tryToRead(rest, read);
    if (commands) return commands.length > 0 ? { commands, leftOut } : undefined;
    const strayComma = rest[failedAt] === ')' ? commaAtEnd.exec(rest.slice(0, failedAt)) : undefined;
    if (strayComma) {
      rest = `${rest.slice(0, strayComma.index)} ${rest.slice(strayComma.index + 1)}`;
      continue;
    }
    if (otherThanClause.test(rest.slice(failedAt)) || leftOut.length > mostClauses) return undefined;
    const unread =
      failedAt < endOfColumns
        ? findClauseOfColumn(rest, { firstColumn, failedAt })
        : findClauseBehindColumns(rest, { endOfColumns, failedAt });
    if (!unread) return undefined;
    const { from, to } = unread;
    leftOut.push({ from: endOfMatch(beforeClause, rest, from), to });
    rest = rest.slice(0, from) + ' '.repeat(to - from) + rest.slice(to);
  }
};

const findClauseBehindColumns = (
  statement: string,
  { endOfColumns, failedAt }: { readonly endOfColumns: number; readonly failedAt: number },
): Range | undefined => {
  if (!statement.slice(endOfColumns).trim()) return undefined;
  const to = findEndOfClause(statement, failedAt);
  // If there is nothing left to leave out, an earlier clause lacks its end.
  return statement.slice(failedAt, to).trim() ? { from: failedAt, to } : { from: endOfColumns, to: statement.length };
};

const tryToRead = (
  statement: string,
  read: (statement: string) => readonly DdlCommand[],
): { readonly commands?: readonly DdlCommand[]; readonly failedAt?: number } => {
  try {
    return { commands: read(`${statement}\n;`) };
  } catch (error) {
    if (!(error instanceof DdlParsingError)) throw error;
    const linesBefore = statement.split('\n').slice(0, error.line - 1);
    return { failedAt: linesBefore.join('\n').length + Math.min(linesBefore.length, 1) + error.column };
  }
};

/** A clause ends at the bracket that closes around it, at the partitions, which are worth reading, or at the end. */
const findEndOfClause = (statement: string, start: number): number => {
  let depth = 0;
  for (const { 0: mark, index } of statement.slice(start).matchAll(marks)) {
    if (mark === '(') depth += 1;
    else if (mark === ')') depth -= 1;
    const isEnd = depth < 0 || (depth === 0 && index > 0 && /^partition/i.test(mark));
    if (isEnd) return start + index;
  }
  return statement.length;
};

const path = String.raw`${nameInSource}(?:\s{0,99}\.\s{0,99}${nameInSource}){0,2}`;
/** The text up to the first column. */
const head = new RegExp(
  String.raw`alter\s{1,99}table\s{1,99}(?:if\s{1,99}exists\s{1,99})?(?:only\s{1,99})?${path}\s{1,99}add(?:\s*\(|\b)|` +
    String.raw`create\s{1,99}(?:[a-z]+\s{1,99}){0,4}?(?:` +
    String.raw`table\s{1,99}(?:if\s{1,99}not\s{1,99}exists\s{1,99})?${path}|` +
    String.raw`index\s{1,99}(?:[a-z]+\s{1,99}){0,4}?(?:${path}\s{1,99})?on\s{1,99}${path}(?:\s{1,99}using\s{1,99}\w+)?)\s*\(`,
  'iy',
);
/**
 * The start of the next statement, or the mark of a script for another database: there, a key could look like a column,
 * and columns stand behind PARTITIONED BY.
 */
const otherThanClause = new RegExp(
  String.raw`^(?:\[|(?:create|alter|engine|go|comment|auto_increment|charset|default\s+char\w*|character|collate|` +
    String.raw`partitioned|primary\s+index)(?!\w))`,
  'i',
);
const marks = /'[^']*'|"[^"]*"|--.*|\/\*[^]*?\*\/|[()]|\bpartition\s+by\b/gi;
const beforeClause = /[\s,]*(?:add\s+)?/iy;
/** Some databases allow a comma behind the last column, and people forget one there. */
const commaAtEnd = /,(?:\s|--.*\n|\/\*[^]*?\*\/)*$/;
const mostClauses = 30;
