import type { DdlProperties } from '../parsedDdl.ts';
import type { Clauses } from './clauses.ts';

/** All in which one dialect differs from the others. To teach it a clause is to add a line to one of its tables. */
export interface DdlDialectConfig {
  readonly text: TextRules;
  /** Whether schemas stand inside of databases. Elsewhere a database is what holds the tables. */
  readonly hasDatabases?: boolean;
  /** Whether a schema that is created or altered becomes the current one. */
  readonly entersSchemas?: boolean;
  /** Whether a name between quotes keeps its letter case, which models note as `isCaseSensitive`. */
  readonly quotesKeepCase?: boolean;
  /** Whether its exports put one pair of quotes around a schema and a name. */
  readonly quotesWholePaths?: boolean;
  /** What the names of tables begin with that last only as long as a session. */
  readonly sessionTableMark?: string;
  /** The words with which an index begins among the columns of a table. */
  readonly indexWords?: readonly string[];
  /** `ALTER TABLE … ADD` changes a column that the table has. */
  readonly hasChangingAdd?: boolean;
  /** A column that is dropped leaves its keys and indexes, which go on without it. */
  readonly shrinksKeys?: boolean;
  /** Whether indexes follow the list of columns. */
  readonly hasTrailingIndexes?: boolean;
  /** Whether the body of a routine follows its options without an AS. */
  readonly hasBareBodies?: boolean;
  /** Types that mean something else here than their name does elsewhere. */
  readonly typeAliases?: Readonly<Record<string, string>>;
  /** By type: the sizes that it has when none are written. */
  readonly defaultSizes?: Readonly<Record<string, DdlProperties>>;
  /** The length that its exports write for a text without any. */
  readonly unlimitedLength?: number;

  /** Between CREATE and the kind of object. */
  readonly modifiers: Clauses;
  readonly column: Clauses;
  readonly table: Clauses;
  /** Of keys and indexes, before and behind their columns. */
  readonly index: Clauses;
  readonly view: Clauses;
  readonly routine: Clauses;
  readonly schema: Clauses;
}

/** How a script falls into statements and tokens. */
export interface TextRules {
  /** The quotes inside of which a backslash takes the next character's meaning away. */
  readonly escapingQuotes?: string;
  /** What begins a comment up to the end of the line, besides two hyphens. */
  readonly lineComment?: '#' | '//';
  /** `5--3` is 8. */
  readonly hasDoubleMinus?: boolean;
  readonly hasNestedComments?: boolean;
  /** Dumps hide statements from old servers in comments that begin with "!" and a version. */
  readonly hasVersionComments?: boolean;
  readonly hasBracketNames?: boolean;
  /** In a text, a backslash and the line break behind it stand for nothing. */
  readonly hasContinuedLines?: boolean;
  readonly hasDollarQuotes?: boolean;
  /** `ARRAY<int>`. */
  readonly hasAngleTypes?: boolean;
  /** A line between statements that chooses what ends them: group 1. */
  readonly delimiter?: RegExp;
  /** A line between statements that is meant for the client. */
  readonly clientLine?: RegExp;
  /** A line that ends whatever stands before it. Where there is one, nothing else ends a routine. */
  readonly batchEnd?: RegExp;
  /** Where semicolons may be left out: the words that begin the next statement. */
  readonly nextStatement?: RegExp;
  /** More of these, which can also go on with a query. */
  readonly nextStatementOrClause?: RegExp;
  /** `@stage/*.csv`, in which nothing begins a comment. */
  readonly hasStagePaths?: boolean;
  /** Takes away what a client draws around the statements that it shows. All else keeps its place. */
  readonly unwrap?: (script: string) => string;
}
