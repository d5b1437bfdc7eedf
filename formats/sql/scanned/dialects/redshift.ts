/*
 * Adapts the standard dialect to Amazon Redshift, mainly with the clauses for distribution and
 * sorting that tables and views share. Clauses about files come from the Hive dialect. Readers
 * take their words from the cursor and return properties, and a default is examined once more
 * because it may hide an identity.
 */
import {
  capitals,
  type Clause,
  type Clauses,
  columnDefault,
  flag,
  harmless,
  ignored,
  names,
  nothing,
  sets,
  text,
  toggle,
} from '../clauses.ts';
import type { DdlDialectConfig } from '../dialect.ts';
import { fileClauses } from './hive.ts';
import { standard } from './standard.ts';

/**
 * `COMPOUND SORTKEY (a, b)` is read as two clauses, the first giving sortStyle and the second
 * sortKey. Behind a single column, DISTKEY and SORTKEY have no list, so the column table replaces
 * them with flags.
 */
const distribution: Clauses = {
  DISTSTYLE: capitals('DISTSTYLE'),
  DISTKEY: names('distKey'),
  SORTKEY: names('sortKey'),
  'SORTKEY AUTO': nothing,
  COMPOUND: sets({ sortStyle: 'COMPOUND' }),
  INTERLEAVED: sets({ sortStyle: 'INTERLEAVED' }),
  BACKUP: toggle('BACKUP'),
};

/** Exports write an identity as the default that the catalog keeps for it: `"identity"(108, 0, '1,1'::text)`. */
const defaultOrIdentity: Clause = (cursor) => {
  const said = columnDefault(cursor);
  const [, start, step] = /^"?(?:default_)?identity"?\([^']*'(-?\d+),(-?\d+)'/.exec(String(said['default'])) ?? [];
  // `start` is still a string here, so an identity that starts at '0' counts as found. `'1,1'`
  // gives start_num 1 and step_num 1, and other defaults are returned unchanged.
  return start ? { identity: { start_num: Number(start), step_num: Number(step) } } : said;
};

/** `CREATE EXTERNAL SCHEMA s FROM DATA CATALOG DATABASE 'd' IAM_ROLE '…'`. */
const placeOfTables: Clause = (cursor) => {
  // Taking everything up to the end keeps words such as DATABASE from being read as clauses of the
  // schema.
  cursor.rest();
  return {};
};

export const redshift: DdlDialectConfig = {
  ...standard,
  text: {
    escapingQuotes: "'",
    hasDollarQuotes: true,
    hasNestedComments: true,
    hasAngleTypes: true,
    clientLine: /\\[a-z][^\n]*/iy,
  },
  hasDatabases: true,
  hasSelectInto: true,
  typeAliases: { text: 'varchar', bpchar: 'char', int2: 'smallint', int4: 'integer', int8: 'bigint' },
  defaultSizes: { ...standard.defaultSizes, bpchar: { length: 256 }, varchar: { length: 256 } },
  column: {
    ...standard.column,
    DEFAULT: defaultOrIdentity,
    ENCODE: text('encoding'),
    DISTKEY: flag('distKey'),
    SORTKEY: flag('compoundSortKey'),
  },
  table: {
    ...standard.table,
    ...distribution,
    ...fileClauses,
    ...harmless('ENCODE|TABLE PROPERTIES', ignored),
  },
  view: {
    ...standard.view,
    ...distribution,
    'AUTO REFRESH': toggle('autoRefresh'),
    'WITH NO SCHEMA BINDING': flag('withNoSchema'),
  },
  routine: { ...standard.routine, SECURITY: text('securityMode'), ...harmless('NONATOMIC') },
  schema: {
    ...standard.schema,
    AUTHORIZATION: text('authorizationUsername'),
    ...harmless('MB|GB|TB|UNLIMITED'),
    QUOTA: ignored,
    FROM: placeOfTables,
  },
};
