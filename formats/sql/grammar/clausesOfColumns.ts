import { nameInSource } from '../lexemes.ts';
import { describeSqlType } from '../sqlTypes.ts';

export interface Range {
  readonly from: number;
  readonly to: number;
}

/**
 * Finds the clause of a column in which reading failed, or all up to the next comma if that is a constraint of the table
 * or has no name. Nothing if the type of a column is wrong.
 */
export const findClauseOfColumn = (
  statement: string,
  { firstColumn, failedAt }: { readonly firstColumn: number; readonly failedAt: number },
): Range | undefined => {
  const { marks, isInBrackets } = listMarks(statement, { firstColumn, failedAt });
  const isBorder = ({ text }: Mark) => /^(?:[,)]|add$)/i.test(text);
  const before = marks.findLast((mark) => isBorder(mark) && mark.at < failedAt);
  const next = marks.find((mark) => isBorder(mark) && mark.at >= failedAt);
  if (!next) return undefined;
  const from = before ? before.at + before.text.length : firstColumn;
  const isNameless = !statement.slice(from, failedAt).trim();
  if (isNameless || constraint.test(statement.slice(from, next.at))) {
    // Behind a comma, ALTER TABLE may go on with any other change, which is no clause of a column.
    const isAlone = statement.charAt(firstColumn - 1) !== '(';
    if (isAlone && (isNameless || (!before && next.text === ','))) return undefined;
    if (before) return { from: before.at, to: next.at };
    return { from, to: next.text === ')' ? next.at : next.at + next.text.length };
  }
  // A word that nobody knows begins a clause of its own.
  const isUnknown = !isInBrackets && /\w/.test(statement.charAt(failedAt));
  const clauses = marks.filter(({ at }) => at >= from && at < next.at).map(({ at }) => at);
  const known = isUnknown ? undefined : clauses.findLast((at) => at <= failedAt);
  // NOT NUL
  const [not = ''] = /\bnot\s+$/i.exec(statement.slice(from, failedAt)) ?? [];
  const start = known ?? (isInBrackets ? 0 : failedAt - not.length);
  if (start <= from || start >= next.at) return undefined;
  // Behind a forgotten comma stands another column, with clauses of its own.
  const [, type = ''] = columnWithType.exec(statement.slice(failedAt, next.at)) ?? [];
  const isColumn = describeSqlType(type.toLowerCase()) !== undefined;
  return { from: start, to: (isColumn ? undefined : clauses.find((at) => at > failedAt)) ?? next.at };
};

const columnWithType = new RegExp(String.raw`^${nameInSource}\s+(\w+)`);

interface Mark {
  readonly text: string;
  readonly at: number;
}

/** The borders between columns and the beginnings of their clauses, without everything in further brackets. */
const listMarks = (
  statement: string,
  { firstColumn, failedAt }: { readonly firstColumn: number; readonly failedAt: number },
) => {
  const marks: Mark[] = [];
  let depth = 0;
  let isInBrackets = false;
  for (const { 0: text, index } of statement.slice(firstColumn).matchAll(marksInColumns)) {
    const at = firstColumn + index;
    if (at < failedAt) isInBrackets = depth + Number(text === '(') - Number(text === ')') > 0;
    if (depth === 0 && /^[,)a-z]/i.test(text)) marks.push({ text, at });
    if (text === '(') depth += 1;
    if (text === ')') depth -= 1;
    if (depth < 0) return { marks, isInBrackets };
  }
  // ALTER TABLE needs no brackets around its columns.
  marks.push({ text: ')', at: statement.length });
  return { marks, isInBrackets };
};

const marksInColumns =
  /'[^']*'|"[^"]*"|--.*|\/\*[^]*?\*\/|[()]|,(?:\s*add\b)?|\b(?:add|constraint|not\s+null|default|with\s+default|primary|unique|references|check|generated)\b/gi;
/** One whose first word is misspelt has brackets where a column has its type: UNIQE (a), FORIEGN KEY (a). */
const constraint = /^\s*(?:(?:constraint|primary\s+key|foreign\s+key|unique|check|exclude)\b|\w+(?:\s+key)?\s*\()/i;
