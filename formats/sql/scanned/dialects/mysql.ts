/*
 * Extends the standard dialect with the words that MySQL's DDL adds to modifiers, columns, tables,
 * indexes and schemas. Each keyword leads to a reader that takes what follows from the cursor and
 * returns properties, while clauses without meaning for the result go through `harmless` or
 * `nothing`. PARTITION BY is handed over to readPartitioning. Defaults that aren't plain text and
 * computed expressions pass through withStandardQuotes on their way out.
 */
import {
  byOwnName,
  capitals,
  type Clause,
  type Clauses,
  columnDefault,
  flag,
  harmless,
  ignored,
  nothing,
  number,
  sets,
  text,
} from '../clauses.ts';
import type { DdlDialectConfig } from '../dialect.ts';
import { withStandardQuotes } from '../../textLiterals.ts';
import { readPartitioning } from './mysqlPartitions.ts';
import { standard } from './standard.ts';

/** `root`@`localhost` has no blank in it. */
const definer: Clause = (cursor) => {
  cursor.takes('=');
  const from = cursor.at;
  // Tokens are taken as long as each begins where the one before ended. `root`@`localhost` covers
  // the offsets 0–6, 6–7 and 7–18, so a next word at 19 stops it. Without `cursor.at > from`, the
  // blank behind `=` would stop it before the first token.
  cursor.textUntil(() => cursor.at > from && cursor.peek()?.start !== cursor.peek(-1)?.end);
  return { definer: cursor.textSince(from) };
};

const characters: Clauses = {
  'CHARACTER SET': text('characterSet'),
  CHARSET: text('characterSet'),
  COLLATE: text('collation'),
};

/** How the rows of a table are stored. */
const optionsOfStorage =
  'AUTOEXTEND_SIZE|CHECKSUM|CONNECTION|DATA DIRECTORY|INDEX DIRECTORY|DELAY_KEY_WRITE|ENGINE_ATTRIBUTE|INSERT_METHOD|' +
  'PACK_KEYS|PASSWORD|SECONDARY_ENGINE|SECONDARY_ENGINE_ATTRIBUTE|STATS_AUTO_RECALC|STATS_PERSISTENT|' +
  'STATS_SAMPLE_PAGES|STORAGE|UNION|PAGE_CHECKSUM|PAGE_COMPRESSED|PAGE_COMPRESSION_LEVEL|ENCRYPTED|ENCRYPTION_KEY_ID|' +
  'TRANSACTIONAL|SEQUENCE';

/**
 * `FULLTEXT KEY k (a)` among a table's columns is recognised through indexWords. FULLTEXT is then
 * read as a modifier, which sets both indexType and indxType, before KEY is taken. UNIQUE isn't in
 * indexWords, because such a line is read as a constraint.
 */
export const mysql: DdlDialectConfig = {
  ...standard,
  text: {
    escapingQuotes: `'"`,
    lineComment: '#',
    hasDoubleMinus: true,
    hasVersionComments: true,
    delimiter: /delimiter[ \t]+(\S{1,16})/iy,
  },
  indexWords: ['KEY', 'INDEX', 'FULLTEXT', 'SPATIAL'],
  hasBareBodies: true,
  shrinksKeys: true,
  // The last two are only types of casts.
  typeAliases: { real: 'double', int1: 'tinyint', int3: 'mediumint', signed: 'bigint', unsigned: 'bigint' },
  modifiers: {
    ...standard.modifiers,
    DEFINER: definer,
    ALGORITHM: capitals('algorithm'),
    'SQL SECURITY': capitals('SQL_SECURITY'),
    AGGREGATE: flag('aggregate'),
    FULLTEXT: sets({ indexType: 'FULLTEXT', indxType: 'FullText' }),
    SPATIAL: sets({ indexType: 'SPATIAL', indxType: 'Spatial' }),
    UNIQUE: sets({ indexType: 'UNIQUE', unique: true }),
    UNDO: flag('UNDO'),
    ONLINE: nothing,
    IGNORE: nothing,
  },
  column: {
    ...standard.column,
    ...characters,
    ...harmless('VIRTUAL|VISIBLE|BINARY|ASCII|UNICODE|BYTE|COMPRESSED|NOT SECONDARY|VALUE'),
    ...harmless('COLUMN_FORMAT|STORAGE|SRID|REF_SYSTEM_ID|ENGINE_ATTRIBUTE|SECONDARY_ENGINE_ATTRIBUTE', ignored),
    DEFAULT: (cursor) => {
      // This must be looked up before columnDefault moves the cursor past the value.
      const isText = cursor.peek()?.kind === 'text';
      const said = columnDefault(cursor);
      return isText ? said : { default: withStandardQuotes(String(said['default'])) };
    },
    // MySQL also accepts double quotes around text, where standard SQL has them around names, so
    // `concat(a, "x")` can't be passed on as it is written.
    AS: (cursor) => ({ expression: withStandardQuotes(cursor.expression()) }),
    UNSIGNED: sets({ signed: false }),
    SIGNED: sets({ signed: true }),
    ZEROFILL: flag('zerofill'),
    AUTO_INCREMENT: flag('autoincrement'),
    'ON UPDATE': (cursor) => ({ onUpdate: cursor.expression() }),
    INVISIBLE: flag('invisible'),
    STORED: flag('persisted'),
    PERSISTENT: flag('persisted'),
    FIRST: sets({ placeAfter: '' }),
    AFTER: text('placeAfter'),
  },
  table: {
    ...standard.table,
    ...characters,
    ...harmless('DEFAULT|START TRANSACTION'),
    ...harmless(optionsOfStorage, ignored),
    TYPE: text('ENGINE'),
    ...byOwnName(text, 'ENGINE ROW_FORMAT TABLESPACE COMPRESSION ENCRYPTION'),
    ...byOwnName(number, 'AUTO_INCREMENT KEY_BLOCK_SIZE AVG_ROW_LENGTH MAX_ROWS MIN_ROWS'),
    'PARTITION BY': readPartitioning,
    'WITH SYSTEM VERSIONING': flag('systemVersioning'),
    IGNORE: flag('selectIgnore'),
    REPLACE: flag('selectReplace'),
  },
  index: {
    ...standard.index,
    ...harmless('IGNORED|NOT IGNORED'),
    ...harmless('CLUSTERING|ENGINE_ATTRIBUTE|SECONDARY_ENGINE_ATTRIBUTE', ignored),
    USING: text('indexCategory'),
    COMMENT: text('indexComment'),
    KEY_BLOCK_SIZE: text('indxKeyBlockSize'),
    'WITH PARSER': text('indxParser'),
    VISIBLE: sets({ indxVisibility: 'VISIBLE' }),
    INVISIBLE: sets({ indxVisibility: 'INVISIBLE' }),
    ALGORITHM: capitals('indexAlgorithm'),
    LOCK: capitals('indexLock'),
    // `WAIT 5` gives 'Wait' with the value 5. NOWAIT writes the same property without a value.
    WAIT: (cursor) => ({ waitNoWait: 'Wait', waitValue: cursor.number() }),
    NOWAIT: sets({ waitNoWait: 'NoWait' }),
  },
  schema: { ...standard.schema, ...characters, DEFAULT: nothing, ...harmless('ENCRYPTION|READ ONLY', ignored) },
};
