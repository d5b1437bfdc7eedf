/*
 * Tells the shared DDL reader how T-SQL differs from the standard dialect, as one configuration
 * object. Its tables map the keywords of a clause to a reader, which takes tokens from a cursor
 * and returns properties of the column, table, index or view being read. A reader moves the cursor
 * as it goes, so its calls must follow the order of the SQL text. Where tables are spread
 * together, the later entry for a keyword replaces the earlier one.
 */
import {
  byOwnName,
  type Clause,
  type Clauses,
  flag,
  harmless,
  ignored,
  inBrackets,
  names,
  nothing,
  number,
  sets,
  text,
  toggle,
} from '../clauses.ts';
import type { DdlDialectConfig } from '../dialect.ts';
import { standard } from './standard.ts';

/**
 * These words stand before INDEX in `CREATE UNIQUE CLUSTERED INDEX` and behind the name in `a int
 * INDEX i NONCLUSTERED`, so this table is spread into both the modifiers and the clauses of an
 * index.
 */
const kindsOfIndex: Clauses = {
  CLUSTERED: sets({ clusteredIndx: true }),
  NONCLUSTERED: sets({ clusteredIndx: false }),
  COLUMNSTORE: sets({ indxType: 'Columnstore' }),
  UNIQUE: flag('unique'),
};

const compression: Clause = (cursor) => {
  const said = text('DATA_COMPRESSION')(cursor);
  // In `DATA_COMPRESSION = PAGE ON PARTITIONS (1 TO 3)` the range is consumed and dropped. Left on
  // the cursor, it would be taken for the next option.
  if (cursor.takes('ON PARTITIONS')) cursor.group();
  return said;
};

const indexOptions: Clauses = {
  ...harmless(
    'SORT_IN_TEMPDB|DROP_EXISTING|ONLINE|MAXDOP|RESUMABLE|MAX_DURATION|BUCKET_COUNT|GRIDS|CELLS_PER_OBJECT',
    ignored,
  ),
  ...byOwnName(
    toggle,
    'PAD_INDEX IGNORE_DUP_KEY STATISTICS_NORECOMPUTE STATISTICS_INCREMENTAL ALLOW_ROW_LOCKS ALLOW_PAGE_LOCKS OPTIMIZE_FOR_SEQUENTIAL_KEY',
  ),
  ...byOwnName(number, 'FILLFACTOR COMPRESSION_DELAY'),
  DATA_COMPRESSION: compression,
  BOUNDING_BOX: (cursor) => {
    cursor.takes('=');
    // The corners may be given without their names.
    const corners = cursor.list().map((corner, place) => {
      // A name wins over the position, so `(0, 0, 500, 200)` and `(XMIN = 0, YMIN = 0, XMAX = 500,
      // YMAX = 200)` give the same box. In the first form, 500 is at index 2 and becomes XMAX.
      const name = corner.takesOne(cornerNames) ?? cornerNames[place];
      return [name, number('value')(corner)['value']];
    });
    return { boundingBox: Object.fromEntries(corners) };
  },
};

const cornerNames = ['XMIN', 'YMIN', 'XMAX', 'YMAX'];

const systemVersioning: Clause = (cursor) => {
  const isOn = cursor.value()?.toUpperCase() === 'ON';
  // The brackets stand behind ON, so they are read after it: `ON (HISTORY_TABLE = dbo.H)` sets
  // both flags to true and historyTable to `dbo.H`. Any value but ON, or none, makes both flags
  // false.
  return { systemVersioning: isOn, temporal: isOn, ...historyOptions(cursor) };
};

const historyOptions = inBrackets({
  HISTORY_TABLE: (cursor) => {
    cursor.takes('=');
    return { historyTable: cursor.path().join('.') };
  },
  DATA_CONSISTENCY_CHECK: toggle('dataConsistencyCheck'),
  HISTORY_RETENTION_PERIOD: (cursor) => {
    cursor.takes('=');
    // A period such as `6 MONTHS` has more than one word, so the text runs up to the comma before
    // the next option.
    return { historyRetention: cursor.textUntil(({ word }) => word === ',') };
  },
});

const ledgerOptions = inBrackets({
  LEDGER_VIEW: (cursor) => {
    cursor.takes('=');
    return { ledger_view: cursor.path().join('.'), ...columnsOfLedgerView(cursor) };
  },
  APPEND_ONLY: toggle('append_only'),
});

const columnsOfLedgerView = inBrackets({
  TRANSACTION_ID_COLUMN_NAME: text('transaction_id_column_name'),
  SEQUENCE_NUMBER_COLUMN_NAME: text('sequence_number_column_name'),
  OPERATION_TYPE_COLUMN_NAME: text('operation_type_id_column_name'),
  OPERATION_TYPE_DESC_COLUMN_NAME: text('operation_type_desc_column_name'),
});

/**
 * The condition needs no brackets around it, so only the next clause shows where it ends: `WHERE a
 * > 0 WITH (…)` gives `a > 0`.
 */
const filter: Clause = (cursor) => ({
  indxFilterExpression: cursor.textUntil(({ word }) => word === 'WITH' || word === 'ON'),
});

/** `ON [PRIMARY]` is where rows are anyway. Behind a partition scheme stands its column. */
const place: Clause = (cursor) => {
  const name = cursor.name() ?? '';
  // The brackets are consumed, but their column isn't returned: `ON ps (d)` gives only the
  // partitionScheme `ps`.
  if (cursor.group()) return { partitionScheme: name };
  return /^(?:primary|default)$/i.test(name) ? {} : { filegroup: name };
};

const places: Clauses = { ON: place, ...harmless('TEXTIMAGE_ON|FILESTREAM_ON', ignored) };

/**
 * The patterns in `text` are sticky and match only where the scanner stands. `GO 5` ends a batch,
 * but `goto` doesn't, because a line end, the end of the text or `--` must follow. `table` doesn't
 * spread the standard one, unlike column, index and view, so it holds just the clauses listed
 * here.
 */
export const mssql: DdlDialectConfig = {
  ...standard,
  text: {
    hasNestedComments: true,
    hasBracketNames: true,
    hasContinuedLines: true,
    clientLine: /:[a-z][^\n]*/iy,
    batchEnd: /go(?:[ \t]{1,20}\d{1,9})?[ \t;]{0,200}(?=\r?\n|\r?$|--)/iy,
    nextStatement: new RegExp(
      String.raw`(?:create|insert|exec|execute|print|use|grant|declare)\s|exec(?:ute)?\(|` +
        String.raw`(?:alter|drop)\s{1,200}(?:table|view|index|schema|database|proc|function|trigger)|` +
        // "IF NOT EXISTS (SELECT …" begins a statement, but the clause of a CREATE TABLE doesn't.
        String.raw`if\s{0,200}(?:\(|not\s{1,200}(?!exists\s{1,200}[^(\s])|exists\s{0,200}\(|object_id|@)|set\s{1,200}(?:ansi_|quoted_|identity_|nocount)`,
      'iy',
    ),
    nextStatementOrClause: /(?:select|begin|end|else|commit|truncate|(?<!\bon\s{1,20})(?:update|delete))(?![\w$#@])/iy,
  },
  hasDatabases: true,
  hasSelectInto: true,
  indexWords: ['INDEX'],
  sessionTableMark: '#',
  // SQL Server's TIMESTAMP has nothing to do with time.
  typeAliases: { timestamp: 'rowversion', integer: 'int' },
  defaultSizes: {
    ...standard.defaultSizes,
    varchar: { length: 1 },
    nvarchar: { length: 1 },
    varbinary: { length: 1 },
    sysname: { length: 128 },
    rowversion: { length: 8 },
  },
  modifiers: {
    ...standard.modifiers,
    ...kindsOfIndex,
    FULLTEXT: sets({ indxType: 'FullText' }),
    SPATIAL: sets({ indxType: 'Spatial' }),
  },
  column: {
    ...standard.column,
    ...places,
    SPARSE: flag('sparse'),
    ROWGUIDCOL: flag('rowguidcol'),
    HIDDEN: flag('isHidden'),
    PERSISTED: flag('persisted'),
    'ENCRYPTED WITH': (cursor) => ({ encryptedWith: cursor.group()?.rest() }),
    'MASKED WITH': inBrackets({ FUNCTION: text('maskedWithFunction') }),
  },
  table: {
    WITH: inBrackets({
      MEMORY_OPTIMIZED: toggle('memory_optimized'),
      DURABILITY: text('durability'),
      SYSTEM_VERSIONING: systemVersioning,
      // The switch comes before its brackets, and spreads run from left to right: `LEDGER = ON
      // (APPEND_ONLY = ON)` sets `ledger` first, then `append_only`.
      LEDGER: (cursor) => ({ ...toggle('ledger')(cursor), ...ledgerOptions(cursor) }),
      DISTRIBUTION: (cursor) => {
        cursor.takes('=');
        return { distribution: cursor.textUntil(({ word }) => word === ',') };
      },
      DATA_COMPRESSION: compression,
      'CLUSTERED COLUMNSTORE INDEX': flag('isColumnstore'),
    }),
    'AS NODE': flag('asNode'),
    'AS EDGE': flag('asEdge'),
    ...places,
  },
  index: {
    ...standard.index,
    ...places,
    ...kindsOfIndex,
    // Of indexes on XML and for full texts.
    ...harmless('FOR PATH|FOR PROPERTY|FOR VALUE'),
    ...harmless('KEY INDEX|USING XML INDEX', ignored),
    HASH: nothing,
    USING: text('using'),
    INCLUDE: names('indxInclude'),
    WHERE: filter,
    WITH: inBrackets(indexOptions),
    'WITH FILLFACTOR': number('FILLFACTOR'),
    'NOT ENFORCED': sets({ constrEnforcement: 'NOT ENFORCED' }),
  },
  view: {
    ...standard.view,
    ...byOwnName(flag, 'SCHEMABINDING ENCRYPTION VIEW_METADATA'),
  },
};
