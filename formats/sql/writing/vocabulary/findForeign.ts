import type { WrittenDialect } from '../../../../config/writtenDialect.ts';
import { constructs } from './constructs.ts';
import { functionsOf } from './functions.ts';

/** The dialects with a vocabulary of their own. Synapse uses that of SQL Server. */
export type SpokenDialect = Exclude<WrittenDialect, 'synapse'>;

export interface Speaker {
  readonly key: SpokenDialect;
  /** Texts, names and comments of this database. */
  readonly quotedParts: RegExp;
}

/**
 * Finds parts of an expression or a query that other databases know and this one doesn't, and for which the whole
 * statement would be refused. Functions that none of them knows are a person's own.
 */
export const findForeign = (
  sql: string,
  { key, quotedParts }: Speaker,
  ownFunctions: ReadonlySet<string> = new Set(),
): string | undefined => {
  const code = sql.replace(quotedParts, hide).replaceAll(/\s+/g, ' ');
  for (const [, name = ''] of code.matchAll(call)) {
    const word = name.toLowerCase();
    if (known.has(word) && !functionsOf[key].has(word) && !ownFunctions.has(word)) return name;
  }
  return constructs.find(({ pattern, lackedBy }) => lackedBy[key] && pattern.test(code))?.name;
};

/**
 * Finds a call of a function that the database lacks, since nothing has created it there.
 * @param lost their names with the schema, in small letters
 */
export const findLostFunction = (
  sql: string,
  { key, quotedParts }: Speaker,
  lost: readonly string[],
): string | undefined => {
  if (lost.length === 0) return undefined;
  const code = sql.replace(quotedParts, (part) => (/^["`[]/.test(part) ? part.slice(1, -1) : hide(part)));
  for (const [, owner, name = ''] of code.matchAll(/(?:([\w$]+) ?\. ?)?([a-z_][\w$]*) ?\(/gi)) {
    const word = name.toLowerCase();
    if (owner && lost.includes(`${owner}.${name}`.toLowerCase())) return `${owner}.${name}`;
    if (!owner && !functionsOf[key].has(word) && lost.some((each) => each.endsWith(`.${word}`))) return name;
  }
  return undefined;
};

const hide = (part: string): string => (part.startsWith("'") ? "'0'" : /^[-/]/.test(part) ? ' ' : '"0"');

/** A function with an owner is a person's own. `days (first, last) AS (SELECT …)` is a query with a name. */
const call = /(?<![\w.$@#:"]|\{fn )([a-z_]\w*) ?\((?![^()]*\) as \()/gi;

const known = new Set(Object.values(functionsOf).flatMap((names) => [...names]));
