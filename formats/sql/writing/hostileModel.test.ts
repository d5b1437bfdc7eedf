/*
 * Fills a model with a text that tries to get out of each kind of quote and comment, writes the
 * script for it, and checks that the text has nowhere become code. Small helpers build columns,
 * indexes, tables and views around that text, and createModel links them by plain ids. The test
 * then blanks comments, quoted names and texts with findCode, and searches what remains for the
 * word BREAK.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../../model/model.ts';
import { writeDdl } from '../../../testing/exampleDdl.ts';

/** It tries to end each kind of quote and comment, and then says its word. */
const bad = ["'", '"', ']', '*/', '\\', "\\'", '$$', ')', '\n', '\r', '\\\n', '/*', '--']
  .map((end) => `x${end} BREAK `)
  .join('');

/**
 * `allBad('name value')` gives `{ name: bad, value: bad }`. It splits at line breaks too, so a
 * list may go on in the next line.
 */
const allBad = (keywords: string) => Object.fromEntries(keywords.split(/\s+/).map((keyword) => [keyword, bad]));
const keys = (...ids: readonly string[]) => ids.map((keyId) => ({ keyId, type: bad }));
/**
 * Ids stay plain, since keys, relationships and views find their targets by them.
 */
const named = (id: string, more: object = {}) => ({ id, name: bad + id, description: bad, ...more });

const column = (id: string, more: object = {}) =>
  named(id, {
    type: 'string',
    childType: 'varchar',
    ...allBad('length precision scale default maskedWithFunction encoding XMLconstraint xml_schema_collection'),
    identity: allBad('identitySeed identityIncrement'),
    encryption: allBad('COLUMN_ENCRYPTION_KEY ENCRYPTION_TYPE ENCRYPTION_ALGORITHM'),
    ...more,
  });

const index = (indxType: string) => ({
  ...allBad('indxName FILLFACTOR DATA_COMPRESSION COMPRESSION_DELAY MAXDOP CELLS_PER_OBJECT using'),
  indxType,
  indxKey: keys('a', 'off'),
  indxInclude: keys('b', 'off'),
  grids: allBad('LEVEL_1'),
  boundingBox: allBad('XMIN'),
});

/**
 * The check ends in a line comment, which would swallow a comma or bracket written behind it on
 * the same line. One clustering key has only a deactivated column, so nothing active is left in
 * its list.
 */
const table = (id: string, more: object) => ({
  ...named(id),
  ...allBad(`durability historyTable ledger_view transaction_id_column_name indexing distribution DISTSTYLE sortStyle
    DATA_RETENTION_TIME_IN_DAYS`),
  collectionName: bad + id,
  bucketId: 's',
  properties: [
    column('a', { defaultConstraintName: bad, unique: true, uniqueKeyOptions: [allBad('constraintName')] }),
    column('b', { childType: 'xml' }),
    column('c', { childType: bad }),
    column('d', { type: 'reference', ref: 'type', refType: 'model', $ref: '#model/definitions/type' }),
    column('off', { isActivated: false }),
  ],
  primaryKey: [{ constraintName: bad, compositePrimaryKey: keys('a', 'off') }],
  chkConstr: [{ chkConstrName: bad, constrExpression: '1 = 1 -- always' }],
  Indxs: ['Index', 'Columnstore', 'Spatial', bad].map(index),
  periodForSystemTime: [{ startTime: keys('a'), endTime: keys('b') }],
  clusteringKey: [{ clusteringKey: keys('a') }, { clusteringKey: keys('off') }],
  distKey: keys('a'),
  sortKey: keys('b', 'off'),
  ...more,
});

const shown = ['a', 'off'].map((id) =>
  named(id, { type: 'reference', refType: 'collectionReference', refIdPath: ['t', id] }),
);
const routine = { ...allBad('name language volatility'), body: 'SELECT 1', result: 'int' };

/**
 * Table `gone` is deactivated and stands first and last in the partitioned view, so separators
 * have to be right beside comments at both ends. One relationship leads from `u` to itself.
 */
const createModel = (ifNotExist: boolean) => ({
  id: 'model',
  appTarget: 'PLAINSQL',
  modelName: bad,
  definitions: { id: 'definitions', properties: [column('type')] },
  buckets: [
    named('s', {
      ...allBad('databaseName authorizationUsername'),
      ifNotExist,
      sequences: [allBad('name dataType start increment minValue')],
      tags: [{ ...allBad('name description'), allowedValues: [allBad('value')] }],
      UDFs: [routine],
      Procedures: [routine],
    }),
  ],
  collections: [
    table('t', { ifNotExist, temporal: true, ledger: true, hybrid: true }),
    table('u', { ifNotExist, memory_optimized: true, systemVersioning: true, isCaseSensitive: true }),
    table('gone', { isActivated: false }),
  ],
  relationships: ['t', 'u', 'gone'].map((parent) =>
    named(parent, {
      ...allBad('relationshipOnDelete relationshipOnUpdate'),
      parentCollection: parent,
      parentField: [
        [parent, 'a'],
        [parent, 'off'],
      ],
      childCollection: 'u',
      childField: [
        ['u', 'b'],
        ['u', 'off'],
      ],
    }),
  ),
  views: [
    { viewOn: 't', Indxs: [index('Index')] },
    { selectStatement: 'SELECT 1, 2 -- two' },
    { partitioned: true, partitionedTables: ['gone', 't', 'u', 'gone'].map((id) => ({ table: id })) },
  ].map((more, place) =>
    named(`v${place}`, { bucketId: 's', ifNotExist, viewAttrbute: bad, properties: shown, ...more }),
  ),
});

const comments = String.raw`--[^\r\n]*|/\*(?:(?!/\*)[^])*?\*/`;
/**
 * A doubled `]]` or `''` belongs to the name or text. The first group tells a text that EXEC runs
 * from others, as findCode has to look into it.
 */
const inTransactSql = new RegExp(String.raw`${comments}|\[(?:[^\]]|\]\])*\]|(EXEC\(N)?'((?:[^']|'')*)'`, 'g');
/**
 * A backslash takes the next sign with it, so `'a\'b'` is one text. `'a''b'` matches as two texts
 * side by side, which blanks it as well.
 */
const inWarehouses = new RegExp(String.raw`${comments}|"[^"]*"|'(?:[^'\\]|\\[^])*'`, 'g');

/** What the database would take for words, also in the texts that it is told to run. */
const findCode = (sql: string, format: string): string =>
  ['snowflake', 'redshift'].includes(format)
    ? sql.replace(inWarehouses, ' ')
    : sql.replace(inTransactSql, (_, isRun?: string, text: string = '') =>
        isRun ? findCode(text.replace(/\\\r?\n/g, '').replaceAll("''", "'"), format) : ' ',
      );

test.each(['mssql', 'snowflake', 'redshift', 'synapse'])(
  '%s: nothing but SQL that a person wrote can run',
  async (format) => {
    for (const ifNotExist of [false, true]) {
      const code = findCode(await writeDdl(createModel(ifNotExist) as unknown as Model, { format }), format);
      // Tables `t` and `u` and three views make five, while `gone` is a comment. The count also
      // fails if findCode blanks real statements, which would hide a BREAK among them.
      expect(code.match(/CREATE (?:HYBRID )?TABLE|(?<!ON) VIEW /g)).toHaveLength(5);
      expect(code).not.toMatch(/BREAK|['"[\]]|undefined|NaN/i);
    }
  },
);
