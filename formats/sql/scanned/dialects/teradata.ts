/*
 * Describes Teradata's DDL as changes to the standard dialect, with many multi-word phrases as
 * keywords. Its own readers handle the order of index rows, defaults that name the current moment,
 * and compressed values, while storage options are recognised without being kept. As elsewhere, a
 * reader takes tokens from the cursor and returns properties.
 */
import {
  capitals,
  type Clause,
  columnDefault,
  flag,
  harmless,
  ignored,
  names,
  nothing,
  number,
  sets,
  text,
} from '../clauses.ts';
import type { DdlDialectConfig } from '../dialect.ts';
import { standard } from './standard.ts';

/**
 * `ORDER BY HASH (a)` gives orderBy 'HASH' and the columns as orderKeys. A plain `ORDER BY (a)` is
 * registered with 'VALUES' too.
 */
const orderBy =
  (kind: string): Clause =>
  (cursor) => ({ orderBy: kind, ...names('orderKeys')(cursor) });

/** `DEFAULT DATE` and `DEFAULT TIME` are the current ones. `DATE '2020-01-01'` is a literal. */
const defaultOrMoment: Clause = (cursor) => {
  // The token behind DATE has to be checked before DATE is taken. If it is text, nothing is
  // consumed, and columnDefault reads the literal from its beginning.
  const moment = cursor.peek(1)?.kind === 'text' ? undefined : cursor.takesOne(['DATE', 'TIME']);
  return moment ? { default: `CURRENT_${moment}` } : columnDefault(cursor);
};

/** `COMPRESS`, `COMPRESS 0`, `COMPRESS ('a', 'b')`. */
const compressedValues: Clause = (cursor) => {
  // A word other than NULL begins the next clause, as in `COMPRESS NOT NULL`, and must stay on the
  // cursor. A number, a text or brackets are consumed as the compressed values.
  if (!cursor.takes('NULL') && cursor.peek()?.kind !== 'word') cursor.value();
  return {};
};

/**
 * This list is also inserted into a longer one for schemas, so it must stay a single string with
 * `|` between the phrases and none at its ends.
 */
const optionsOfStorage =
  'NO JOURNAL|BEFORE JOURNAL|AFTER JOURNAL|NO BEFORE JOURNAL|NO AFTER JOURNAL|DUAL BEFORE JOURNAL|DUAL AFTER JOURNAL|' +
  'DUAL JOURNAL|LOCAL AFTER JOURNAL|NOT LOCAL AFTER JOURNAL|DEFAULT MERGEBLOCKRATIO|NO MERGEBLOCKRATIO|PERCENT|BYTES|' +
  'KBYTES|DEFAULT FREESPACE|DEFAULT DATABLOCKSIZE|LOG|NO LOG|AND STATISTICS|AND STATS|AND NO STATISTICS|AND NO STATS|WITH STATISTICS';

/**
 * Indexes stand behind the brackets with the columns here, as in `UNIQUE PRIMARY INDEX i (a)`,
 * which hasTrailingIndexes announces. A client line begins with a dot and a letter and runs to the
 * end of its line.
 */
export const teradata: DdlDialectConfig = {
  ...standard,
  text: { clientLine: /\.[a-z][^\n]*/iy },
  hasTrailingIndexes: true,
  hasChangingAdd: true,
  hasBareBodies: true,
  modifiers: {
    ...standard.modifiers,
    SET: sets({ SET_MULTISET: 'SET' }),
    MULTISET: sets({ SET_MULTISET: 'MULTISET' }),
    VOLATILE: flag('temporary'),
  },
  column: {
    ...standard.column,
    DEFAULT: defaultOrMoment,
    'CHARACTER SET': capitals('characterSet'),
    CASESPECIFIC: sets({ caseSpecific: true }),
    'NOT CASESPECIFIC': sets({ caseSpecific: false }),
    UPPERCASE: flag('uppercase'),
    'INLINE LENGTH': number('inlineLength'),
    'STORAGE FORMAT': capitals('storageFormat'),
    TITLE: text('title'),
    FORMAT: text('dataFormat'),
    ...harmless('NO COMPRESS|NOT UPPERCASE'),
    COMPRESS: compressedValues,
    'AS VALIDTIME': nothing,
    'AS TRANSACTIONTIME': nothing,
    'WITH DEFAULT': nothing,
  },
  table: {
    ...standard.table,
    ...harmless(optionsOfStorage),
    ...harmless('CHECKSUM|DATABLOCKSIZE|FREESPACE|MERGEBLOCKRATIO|BLOCKCOMPRESSION|WITH JOURNAL TABLE', ignored),
    FALLBACK: flag('FALLBACK'),
    'NO FALLBACK': sets({ FALLBACK: false }),
    'NO PRIMARY INDEX': nothing,
    // The name is read only behind `=`. Otherwise the property is undefined and no further token
    // is taken.
    MAP: (cursor) => ({ MAP: cursor.takes('=') ? cursor.name() : undefined }),
    'PARTITION BY': (cursor) => ({ partitioning: [{ partitioning_expression: cursor.expression() }] }),
  },
  index: {
    ...standard.index,
    ALL: flag('all'),
    'ORDER BY VALUES': orderBy('VALUES'),
    'ORDER BY HASH': orderBy('HASH'),
    'ORDER BY': orderBy('VALUES'),
    'WITH LOAD IDENTITY': sets({ loadIdentity: 'WITH LOAD IDENTITY' }),
    'WITH NO LOAD IDENTITY': sets({ loadIdentity: 'WITH NO LOAD IDENTITY' }),
  },
  // How much room a database has, and which other one has given it.
  schema: {
    ...standard.schema,
    ...harmless(`AS|FALLBACK|NO FALLBACK|${optionsOfStorage}`),
    ...harmless('FROM|PERMANENT|PERM|SPOOL|TEMPORARY|ACCOUNT|DEFAULT JOURNAL TABLE', ignored),
  },
  routine: {
    ...standard.routine,
    SPECIFIC: ignored,
    'DYNAMIC RESULT SETS': ignored,
    'COLLATION INVOKER': nothing,
    'INLINE TYPE': ignored,
  },
};
