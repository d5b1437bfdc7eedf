/*
 * Defines Snowflake's DDL on top of the standard dialect, with readers for clauses that need more
 * than a keyword and a value: target lag, collation, clustering keys, policies and tags. Each
 * reader consumes its part of the cursor and returns properties for the object being described.
 * Several are shared by columns, tables, views and schemas, and differ at most in the property
 * they fill. Options about loading and running are recognised but ignored.
 */
import {
  capitals,
  type Clause,
  type Clauses,
  counter,
  flag,
  harmless,
  ignored,
  names,
  nothing,
  number,
  pairs,
  text,
  toggle,
} from '../clauses.ts';
import type { DdlDialectConfig } from '../dialect.ts';
import { standard } from './standard.ts';

/** "1 day 12 hours", converted to the largest unit that fits. */
const targetLag: Clause = (cursor) => {
  const lag = (cursor.value() ?? '').slice(0, 200).toLowerCase();
  if (lag === 'downstream') return { targetLagDownstream: true };
  // Each unit adds its share, and a missing one adds 0: '120 minutes' is 120 * 60 = 7200 seconds.
  // The plural needs no pattern of its own, since the match may end before the `s`.
  const seconds = units.reduce(
    (sum, [unit, size]) => sum + size * Number(new RegExp(`(\\d+)\\s*${unit}`).exec(lag)?.[1] ?? 0),
    0,
  );
  // The first unit that isn't larger than the sum wins, so 7200 seconds become 2 with 'hours'. A
  // sum of 0 fits no unit and gives an empty object.
  const [unit, size] = units.find(([, each]) => seconds >= each) ?? [];
  return size ? { targetLagAmount: Math.round(seconds / size), targetLagTimeSpan: `${unit}s` } : {};
};

/**
 * The order from large to small matters, because the search for the unit to show stops at the
 * first that fits. The names are singular, as an `s` is added to the result.
 */
const units = [
  ['day', 86_400],
  ['hour', 3600],
  ['minute', 60],
  ['second', 1],
] as const;

/** `'en-ci-trim'`: all parts that aren't known belong to the locale. */
const collation: Clause = (cursor) => {
  // 'en-ci-trim' splits into three parts: `ci` becomes caseSensitivity, `trim` becomes
  // spaceTrimming, and `en` remains as the locale. Parts are compared in lower case but returned
  // as written.
  const parts = (cursor.value() ?? '').split('-');
  const known = Object.entries(collationParts).map(([keyword, values]) => [
    keyword,
    parts.find((part) => values.includes(part.toLowerCase())),
  ]);
  const locale = parts.filter((part) => !Object.values(collationParts).flat().includes(part.toLowerCase())).join('-');
  // Kinds of specifiers that the text doesn't mention are undefined and are left out, while
  // `locale` is set even if it is empty.
  return { collate: true, locale, ...Object.fromEntries(known.filter(([, part]) => part)) };
};

/**
 * The values must be in lower case, since parts are lowered before the lookup. A part listed here
 * can't become part of the locale.
 */
const collationParts: Readonly<Record<string, readonly string[]>> = {
  caseSensitivity: ['cs', 'ci'],
  accentSensitivity: ['as', 'ai'],
  punctuationSensitivity: ['ps', 'pi'],
  firstLetterPreference: ['fl', 'fu'],
  caseConversion: ['upper', 'lower'],
  spaceTrimming: ['trim', 'ltrim', 'rtrim'],
};

const tags = (keyword: string): Clause => pairs(keyword, ['tagName', 'tagValue']);

const clusterBy: Clause = (cursor) => {
  cursor.takes('LINEAR');
  // `CLUSTER BY a` without brackets gives the same shape as a list with one member.
  if (!cursor.peek()?.items) return { clusteringKey: [{ clusteringKey: [cursor.name()] }] };
  // A member with a second token is an expression, and a single token is a column: `(a,
  // to_date(b))` gives a clusteringKey for `a` and an expression for `to_date(b)`.
  const keys = cursor
    .list()
    .map((member) => (member.peek(1) ? { expression: member.rest() } : { clusteringKey: [member.name()] }));
  return { clusteringKey: keys };
};

/** `WITH ROW ACCESS POLICY p ON (a)`: the brackets aren't a list of columns. */
const policy =
  (keyword: string): Clause =>
  (cursor) => {
    const name = cursor.path().join('.');
    // The columns that the policy is applied to are consumed and dropped, and only its name is
    // kept, with its schema if given: `s.p ON (a)` gives `s.p`.
    if (cursor.takesOne(['ON', 'USING'])) cursor.group();
    return { [keyword]: name };
  };

const governance: Clauses = {
  'ROW ACCESS POLICY': policy('rowAccessPolicy'),
  'MASKING POLICY': policy('maskingPolicy'),
  'WITH MASKING POLICY': policy('maskingPolicy'),
};

/** How the rows are loaded and kept. */
const optionsOfRunning =
  'INITIALIZATION_WAREHOUSE|ENABLE_SCHEMA_EVOLUTION|MAX_DATA_EXTENSION_TIME_IN_DAYS|DEFAULT_DDL_COLLATION|' +
  'STAGE_FILE_FORMAT|STAGE_COPY_OPTIONS|FILE_FORMAT|REFRESH_ON_CREATE|AUTO_REFRESH|PATTERN|AWS_SNS_TOPIC|INTEGRATION|' +
  'PARTITION_TYPE|TABLE_FORMAT|CATALOG_TABLE_NAME|CATALOG_NAMESPACE|CATALOG_SYNC|METADATA_FILE_PATH|' +
  'STORAGE_SERIALIZATION_POLICY|REPLACE_INVALID_CHARACTERS|SCHEDULER';

/**
 * `text` replaces the standard settings as a whole, so a setting needed here has to be listed.
 * CHANGE_TRACKING is kept for tables but ignored for views. The timestamp aliases bring the
 * spellings with and without an underscore to one type name.
 */
export const snowflake: DdlDialectConfig = {
  ...standard,
  text: {
    escapingQuotes: "'",
    lineComment: '//',
    hasDollarQuotes: true,
    hasStagePaths: true,
    clientLine: /![a-z][^\n]*/iy,
  },
  hasDatabases: true,
  entersSchemas: true,
  quotesKeepCase: true,
  indexWords: ['INDEX'],
  typeAliases: {
    text: 'varchar',
    string: 'varchar',
    timestampntz: 'timestamp_ntz',
    timestampltz: 'timestamp_ltz',
    timestamptz: 'timestamp_tz',
  },
  unlimitedLength: 16_777_216,
  modifiers: {
    ...standard.modifiers,
    VOLATILE: flag('temporary'),
    TRANSIENT: flag('transient'),
    DYNAMIC: flag('dynamic'),
    ICEBERG: flag('iceberg'),
    HYBRID: flag('hybrid'),
    SECURE: flag('secure'),
    AGGREGATE: flag('aggregate'),
    EVENT: nothing,
  },
  column: {
    ...standard.column,
    ...governance,
    ...harmless('ORDER|NOORDER|WITH'),
    AUTOINCREMENT: counter('autoincrement'),
    COLLATE: collation,
    TAG: tags('columnTags'),
    'WITH TAG': tags('columnTags'),
  },
  table: {
    ...standard.table,
    ...governance,
    ...harmless('COPY TAGS|REQUIRE USER'),
    ...harmless(optionsOfRunning, ignored),
    AT: ignored,
    BEFORE: ignored,
    'CLUSTER BY': clusterBy,
    TARGET_LAG: targetLag,
    WAREHOUSE: text('warehouse'),
    REFRESH_MODE: capitals('refreshMode'),
    INITIALIZE: capitals('initialize'),
    EXTERNAL_VOLUME: text('externalVolume'),
    CATALOG: text('catalog'),
    LOCATION: text('location'),
    'PARTITION BY': names('partitioningKey'),
    BASE_LOCATION: text('baseLocation'),
    DATA_RETENTION_TIME_IN_DAYS: number('DATA_RETENTION_TIME_IN_DAYS'),
    CHANGE_TRACKING: toggle('changeTracking'),
    'COPY GRANTS': flag('copyGrants'),
    TAG: tags('tableTags'),
    'USING TEMPLATE': ignored,
  },
  index: { ...standard.index, INCLUDE: names('indxInclude') },
  view: {
    ...standard.view,
    ...governance,
    ...harmless('CHANGE_TRACKING', ignored),
    'COPY GRANTS': flag('copyGrants'),
    'CLUSTER BY': clusterBy,
    TAG: tags('viewTags'),
  },
  routine: {
    ...standard.routine,
    'NOT NULL': flag('notNull'),
    HANDLER: text('handler'),
    RUNTIME_VERSION: text('runtimeVersion'),
    PACKAGES: names('packages'),
    ...harmless('STRICT|MEMOIZABLE|COPY GRANTS'),
    ...harmless('IMPORTS|TARGET_PATH|SECRETS|EXTERNAL_ACCESS_INTEGRATIONS|API_INTEGRATION|HEADERS', ignored),
    ...harmless('CONTEXT_HEADERS|MAX_BATCH_ROWS|COMPRESSION|REQUEST_TRANSLATOR|RESPONSE_TRANSLATOR', ignored),
  },
  schema: {
    ...standard.schema,
    'WITH MANAGED ACCESS': flag('managedAccess'),
    DATA_RETENTION_TIME_IN_DAYS: number('DATA_RETENTION_TIME_IN_DAYS'),
    'WITH TAG': tags('schemaTags'),
    'SET TAG': tags('schemaTags'),
  },
};
