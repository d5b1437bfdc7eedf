import type { DdlProperties } from '../parsedDdl.ts';
import type { Clauses } from './clauses.ts';

/** Everything in which one dialect differs from the others. A new clause is a line in one of these tables. */
export interface DdlDialectConfig {
  readonly text: TextRules;
  /** Whether databases contain schemas. Elsewhere a database contains the tables itself. */
  readonly hasDatabases?: boolean;
  /** Whether a schema that is created or altered becomes the current one. */
  readonly entersSchemas?: boolean;
  /** Whether a quoted name keeps its case, which models mark by `isCaseSensitive`. */
  readonly quotesKeepCase?: boolean;
  /** Whether its exports put one pair of quotes around a schema and a name. */
  readonly quotesWholePaths?: boolean;
  /** The prefix of tables that only exist during a session. */
  readonly sessionTableMark?: string;
  /** Whether `SELECT … INTO` creates a table, and doesn't fill a variable. */
  readonly hasSelectInto?: boolean;
  /** The words with which an index begins among the columns of a table. */
  readonly indexWords?: readonly string[];
  /** `ALTER TABLE … ADD` changes a column that the table has. */
  readonly hasChangingAdd?: boolean;
  /** Whether the keys and indexes of a dropped column stay, with their other columns. */
  readonly shrinksKeys?: boolean;
  /** Whether indexes may come behind the list of columns. */
  readonly hasTrailingIndexes?: boolean;
  /** Whether the body of a routine comes behind its options without an AS. */
  readonly hasBareBodies?: boolean;
  /** Types whose name has another meaning here than elsewhere. */
  readonly typeAliases?: Readonly<Record<string, string>>;
  /** The sizes that types have if none are written. */
  readonly defaultSizes?: Readonly<Record<string, DdlProperties>>;
  /** The length that its exports write for a text without any. */
  readonly unlimitedLength?: number;

  /** Clauses between CREATE and the kind of object. */
  readonly modifiers: Clauses;
  readonly column: Clauses;
  readonly table: Clauses;
  /** Clauses of keys and indexes, before and behind their columns. */
  readonly index: Clauses;
  readonly view: Clauses;
  readonly routine: Clauses;
  readonly schema: Clauses;
}

/** How a script is divided into statements and tokens. */
export interface TextRules {
  /** The quotes inside of which a backslash escapes the next character. */
  readonly escapingQuotes?: string;
  /** The start of comments up to the end of the line, in addition to two hyphens. */
  readonly lineComment?: '#' | '//';
  /** `5--3` is 8. */
  readonly hasDoubleMinus?: boolean;
  readonly hasNestedComments?: boolean;
  /** Dumps hide statements from old servers in comments that begin with "!" and a version. */
  readonly hasVersionComments?: boolean;
  readonly hasBracketNames?: boolean;
  /** Whether a backslash at the end of a line continues a text in the next one. */
  readonly hasContinuedLines?: boolean;
  readonly hasDollarQuotes?: boolean;
  /** `ARRAY<int>`. */
  readonly hasAngleTypes?: boolean;
  /** A line between statements that chooses the sign for their end, in group 1. */
  readonly delimiter?: RegExp;
  /** A line between statements that is meant for the client. */
  readonly clientLine?: RegExp;
  /** A line that ends everything before it. In dialects with such a line, nothing else ends a routine. */
  readonly batchEnd?: RegExp;
  /** For dialects in which semicolons may be left out: the words that begin the next statement. */
  readonly nextStatement?: RegExp;
  /** More such words, which can also continue a query. */
  readonly nextStatementOrClause?: RegExp;
  /** Whether there are paths such as `@stage/*.csv`, in which nothing begins a comment. */
  readonly hasStagePaths?: boolean;
  /** Removes what a client draws around the statements that it shows. Everything else keeps its place. */
  readonly unwrap?: (script: string) => string;
}
