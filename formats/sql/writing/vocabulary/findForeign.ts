import { constructs } from './constructs.ts';
import { functionsOf } from './functions.ts';

/** Those that scripts are written in. Synapse speaks that of SQL Server. */
export type WrittenDialect = 'mssql' | 'snowflake' | 'redshift';

export interface Speaker {
  readonly key: WrittenDialect;
  /** What this database takes for a text, a name or a comment. */
  readonly quotedParts: RegExp;
}

/**
 * What an expression or a query says that other databases know and this one doesn't, and that would cost all it stands
 * in. What none of them knows is a function that a person has made.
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
  return constructs.find(({ pattern, lackedBy }) => lackedBy.includes(key) && pattern.test(code))?.name;
};

const hide = (part: string): string => (part.startsWith("'") ? "'0'" : /^[-/]/.test(part) ? ' ' : '"0"');

/** One with an owner is a person's own. `days (first, last) AS (SELECT …)` is a query with a name. */
const call = /(?<![\w.$@#:"]|\{fn )([a-z_]\w*) ?\((?![^()]*\) as \()/gi;

const known = new Set(Object.values(functionsOf).flatMap((names) => [...names]));
