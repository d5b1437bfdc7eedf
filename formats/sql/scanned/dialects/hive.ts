/*
 * Describes how Hive's DDL is divided into statements and which clauses set which properties, on
 * top of the standard tables. The clauses for files are shared by tables and views. Their order
 * doesn't matter where phrases begin alike, because the longer one is tried first: STORED AS
 * INPUTFORMAT before STORED AS. The frame of a client is replaced by as many spaces, so `+-----+`
 * leaves seven and later tokens keep their positions.
 */
import { type Clauses, flag, harmless, ignored, names, nothing, number, pairs, sets, text } from '../clauses.ts';
import type { DdlDialectConfig } from '../dialect.ts';
import { standard } from './standard.ts';

/** Clauses of a table whose rows are in files. */
export const fileClauses: Clauses = {
  'ROW FORMAT DELIMITED': sets({ rowFormat: 'delimited' }),
  'ROW FORMAT SERDE': (cursor) => ({ rowFormat: 'SerDe', serDeLibrary: cursor.name() }),
  'FIELDS TERMINATED BY': text('fieldsTerminatedBy'),
  'ESCAPED BY': text('fieldsescapedBy'),
  'COLLECTION ITEMS TERMINATED BY': text('collectionItemsTerminatedBy'),
  'MAP KEYS TERMINATED BY': text('mapKeysTerminatedBy'),
  'LINES TERMINATED BY': text('linesTerminatedBy'),
  'NULL DEFINED AS': text('nullDefinedAs'),
  'WITH SERDEPROPERTIES': pairs('serDeProperties', ['serDeKey', 'serDeValue']),
  'STORED AS': text('storedAsTable'),
  USING: text('storedAsTable'),
  OPTIONS: ignored,
  'STORED AS INPUTFORMAT': text('inputFormatClassname'),
  OUTPUTFORMAT: text('outputFormatClassname'),
  LOCATION: text('location'),
};

/** The command line shows the result of SHOW CREATE TABLE in a frame. */
const removeFrame = (script: string): string =>
  /^\|[ ]+createtab_stmt/m.test(script)
    ? script.replaceAll(/^\+-+\+|^\|(?:[ ]+createtab_stmt)?|\|(?=\r?$)/gm, (frame) => ' '.repeat(frame.length))
    : script;

/**
 * Entries behind a spread replace those with the same phrase. `CLUSTERED BY (a) INTO 4 BUCKETS` is
 * read by three clauses: the first gives the key ['a'], INTO takes the 4 as numBuckets, and
 * BUCKETS gives nothing but must be listed, or it would be reported as unread. In nextStatement,
 * the look behind keeps the CREATE of SHOW CREATE TABLE from beginning a statement, and ALTER only
 * counts before TABLE.
 */
export const hive: DdlDialectConfig = {
  ...standard,
  text: {
    escapingQuotes: `'"`,
    hasAngleTypes: true,
    // SHOW CREATE TABLE writes no semicolon.
    nextStatement: /(?<!\bshow\s{1,20})(?:create|alter(?=\s{1,20}table\b))\s/iy,
    unwrap: removeFrame,
  },
  quotesWholePaths: true,
  modifiers: { ...standard.modifiers, TRANSACTIONAL: flag('transactional'), MANAGED: nothing },
  table: {
    ...standard.table,
    ...fileClauses,
    'CLUSTERED BY': names('compositeClusteringKey'),
    'SORTED BY': names('sortedByKey'),
    INTO: number('numBuckets'),
    BUCKETS: nothing,
    'SKEWED BY': names('skewedby'),
    ON: text('skewedOn'),
    'STORED AS DIRECTORIES': flag('skewStoredAsDir'),
    TBLPROPERTIES: pairs('tableProperties', ['tablePropKey', 'tablePropValue']),
  },
  view: {
    ...standard.view,
    ...fileClauses,
    TBLPROPERTIES: pairs('tableProperties', ['tablePropKey', 'tablePropValue']),
    ...harmless('ENABLE REWRITE|DISABLE REWRITE'),
    'PARTITIONED ON': names('partitionedOn'),
  },
  schema: { ...standard.schema, ...harmless('LOCATION|MANAGEDLOCATION|WITH DBPROPERTIES', ignored) },
};
