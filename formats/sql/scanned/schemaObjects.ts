/*
 * Turns the CREATE statements of sequences, types, stages, tags, file formats, tablespaces and
 * users into commands. A reader takes what stands in front of the name, then the name, then the
 * options, mostly by a table that maps key words to clauses; since each step moves the shared
 * cursor, their order is that of the statement. Stages, tags and file formats share one wrapper
 * that puts them into a list of their schema. A type of rows is read with the readers for the
 * elements of a table, whose commands are then folded into its columns.
 */
import { groupByKind } from '../commands/commands.ts';
import { isSameName } from '../commands/namedObjects.ts';
import type { DdlProperties, ParsedRow } from '../parsedDdl.ts';
import { readNumber } from '../../../common/readNumber.ts';
import {
  byOwnName,
  type Clause,
  type Clauses,
  counterClauses,
  flag,
  nothing,
  number,
  readAllClauses,
  readSomeClauses,
  sets,
  text,
} from './clauses.ts';
import type { Cursor } from './cursor.ts';
import { type Element, readColumn, readElement } from './elements.ts';
import { readExistence, readObjectName, type StatementReader } from './reading.ts';

export const readCreateSequence: StatementReader = (cursor, reading, modifiers) => {
  // The spreads run from left to right, and `IF NOT EXISTS` stands before the name, so
  // readExistence has to come first.
  const sequence = { ...modifiers, ...readExistence(cursor), ...readObjectName(cursor, reading) };
  return [
    {
      type: 'addSequence',
      data: { ...sequence, sequenceName: sequence.name, ...readAllClauses(cursor, sequenceClauses) },
    },
  ];
};

/**
 * Entries below the spread replace those of the same key word in counterClauses, so new ones that
 * should win belong below it.
 */
const sequenceClauses: Clauses = {
  WITH: nothing,
  ...counterClauses,
  AS: text('dataType'),
  MINVALUE: number('minValue'),
  MAXVALUE: number('maxValue'),
  'NO MINVALUE': sets({}),
  'NO MAXVALUE': sets({}),
  CYCLE: flag('cycle'),
  'NO CYCLE': sets({ cycle: false }),
  CACHE: number('cacheValue'),
  'NO CACHE': nothing,
  COMMENT: text('comments'),
};

/** `CREATE TYPE phone FROM nvarchar(25) NULL`, or one with the columns of a table. */
export const readCreateType: StatementReader = (cursor, reading) => {
  const { schemaName, name } = readObjectName(cursor, reading);
  // The type poses as a table, so that the readers for columns and constraints can be used as they
  // are.
  const within = { reading, table: { schemaName, tableName: name } };
  if (cursor.takes('AS TABLE')) {
    const elements = cursor.list().map((member) => readElement(member, within));
    return [
      {
        type: 'addUserDefinedType',
        data: { schemaName, name, type: 'table', properties: describeRows(elements, name) },
      },
    ];
  }
  // This word is in the place of a column's name.
  const row = cursor.word === 'FROM' || cursor.word === 'AS' ? readColumn(cursor, within).row : undefined;
  // The row got its name from the key word, so the type's own name is spread behind it to replace
  // it. Without a data type there is no command.
  return row?.type ? [{ type: 'addUserDefinedType', data: { ...row, schemaName, name } }] : [];
};

/**
 * The columns of a type of rows. They note by themselves that they are in a key, since a type has no lists of keys,
 * checks and indexes as a table has. What only such lists could tell is named in `leftOut`.
 */
const describeRows = (elements: readonly Element[], typeName: string): DdlProperties => {
  const commands = elements.flatMap((element) => element.commands);
  const constraints = commands.flatMap((each) => (each.type === 'addTableConstraint' ? [each.data] : []));
  const { primaryKey = [], uniqueKey = [], chkConstr = [] } = groupByKind(constraints);
  const indexes = commands.flatMap((each) => (each.type === 'addTableIndex' ? [each.data] : []));
  const keyColumns = primaryKey.flatMap((key) => key.compositePrimaryKey);
  // A unique key over one column can be a mark on that column. `UNIQUE (a, b)` can't, since
  // neither column is unique by itself, and is reported in `leftOut`.
  const uniqueColumns = uniqueKey.flatMap(({ compositeUniqueKey: names }) => (names.length === 1 ? names : []));
  const longerKeys = uniqueKey.map((key) => key.compositeUniqueKey).filter((names) => names.length > 1);

  const isIn = (names: readonly string[], { name }: ParsedRow) => names.some((each) => isSameName(each, name));
  // Constraints have no row and drop out here.
  const columns = elements.flatMap(({ row }) => row ?? []);
  // Marks on columns can't tell the order of a key. With the columns a, b and `PRIMARY KEY (b,
  // a)`, the first marked column is a but the key begins with b, so the order is reported as left
  // out.
  const hasOtherOrder = columns
    .filter((row) => isIn(keyColumns, row))
    .some(({ name }, place) => !isSameName(name, keyColumns[place]));
  return {
    rows: columns.map((row) => ({
      ...row,
      ...(isIn(keyColumns, row) && { primaryKey: true }),
      ...(isIn(uniqueColumns, row) && { unique: true }),
    })),
    leftOut: [
      ...(hasOtherOrder ? [['column order of a primary key', typeName]] : []),
      ...longerKeys.map((names) => ['unique key', `${typeName} (${names.join(', ')})`]),
      ...chkConstr.map((check) => ['check', check['chkConstrName'] ?? typeName]),
      ...indexes.map((index) => ['index', index['indxName'] ?? typeName]),
    ],
  };
};

/** Reads an object that belongs to one of a schema's lists. */
const inList =
  (groupKeyword: string, read: (cursor: Cursor) => DdlProperties): StatementReader =>
  (cursor, reading, modifiers) => {
    const existence = readExistence(cursor);
    const { schemaName, name } = readObjectName(cursor, reading);
    // `read` runs last, when the cursor is behind the name, and what it returns wins over
    // modifiers of the same key.
    return [
      {
        type: 'updateBucketGroupItem',
        groupKeyword,
        schemaName,
        data: { name, ...modifiers, ...existence, ...read(cursor) },
      },
    ];
  };

/**
 * `inList` is called while the module loads and has to stand above this line. The table of clauses
 * may stand below, as it is used only when a statement is read.
 */
export const readCreateStage = inList('stages', (cursor) => readSomeClauses(cursor, stageClauses));

/** Models are shared and checked in, so keys and tokens are left out. */
const withoutSecrets =
  (keyword: string): Clause =>
  (cursor) => {
    cursor.takes('=');
    const inside = cursor.group();
    // Only the options in this list reach the model: `(AWS_KEY_ID = 'x' AWS_ROLE = 'r')` becomes
    // `AWS_ROLE = 'r'`. Adding a word here puts its value into shared models.
    const options = inside ? readSomeClauses(inside, byOwnName(text, 'TYPE KMS_KEY_ID AWS_ROLE')) : {};
    return {
      [keyword]: Object.entries(options)
        .map(([name, value]) => `${name} = '${String(value)}'`)
        .join(' '),
    };
  };

const stageClauses: Clauses = {
  URL: text('url'),
  STORAGE_INTEGRATION: text('storageIntegration'),
  CREDENTIALS: withoutSecrets('credentials'),
  ENCRYPTION: withoutSecrets('encryption'),
  COMMENT: text('comments'),
};

export const readCreateTag = inList('tags', (cursor) => readSomeClauses(cursor, tagClauses));

const tagClauses: Clauses = {
  ALLOWED_VALUES: (cursor) => {
    // The values stand without brackets, so the list ends at the first value that no comma
    // follows, and the next clause can be read.
    const allowedValues = [cursor.name()];
    while (cursor.takes(',')) allowedValues.push(cursor.name());
    return { allowedValues };
  },
  COMMENT: text('description'),
};

export const readCreateFileFormat = inList('fileFormats', (cursor) => {
  // Options are collected under their own words, without a list of known ones. A word that no
  // equals sign follows is skipped.
  const options: Record<string, unknown> = {};
  while (!cursor.isDone) {
    const { word } = cursor;
    cursor.skip();
    if (cursor.takes('=')) options[word] = readFormatOption(word, cursor);
  }
  // TYPE and COMMENT have places of their own, so they are taken out of the other options. A
  // format without a TYPE counts as CSV.
  const { TYPE: type = 'CSV', COMMENT: comments, ...formatTypeOptions } = options;
  return { type, formatTypeOptions, comments };
});

const readFormatOption = (name: string, cursor: Cursor): unknown => {
  if (name === 'NULL_IF') return cursor.list().map((member) => ({ NULL_IF_item: member.name() }));
  // Has to be asked before `value()` moves on. It tells the word TRUE, which becomes a boolean,
  // from the quoted 'true', which stays a text.
  const isWord = cursor.peek()?.kind === 'word';
  const value = cursor.value() ?? '';
  // A value that isn't a number becomes an empty text.
  if (name === 'SKIP_HEADER') return readNumber(value) ?? '';
  if (name === 'TYPE' || name === 'COMPRESSION' || name === 'BINARY_FORMAT') return value.toUpperCase();
  return isWord && /^(?:true|false)$/i.test(value) ? value.toLowerCase() === 'true' : value;
};

export const readCreateTablespace: StatementReader = (cursor, _, modifiers) => [
  { type: 'addTablespace', data: { name: cursor.name(), ...modifiers, ...readSomeClauses(cursor, tablespaceClauses) } },
];

/**
 * Values are compared in lower case, and unknown ones become an empty text. The Map finds only the
 * given keys, whereas a plain object would also find inherited ones such as `constructor`.
 */
const oneOf = (keyword: string, values: Readonly<Record<string, string>>): Clause =>
  text(keyword, (value) => new Map(Object.entries(values)).get(value.toLowerCase()) ?? '');

const tablespaceClauses: Clauses = {
  ...byOwnName(text, 'DATAFILE AUTOEXTEND_SIZE FILE_BLOCK_SIZE EXTENT_SIZE INITIAL_SIZE'),
  'LOGFILE GROUP': text('LOGFILE_GROUP'),
  ENGINE: oneOf('ENGINE', { innodb: 'InnoDB', ndb: 'NDB' }),
  ENCRYPTION: oneOf('ENCRYPTION', { y: 'Yes', n: 'No' }),
};

/** Only the name is read: the rest is about how the user logs in. */
export const readCreateUser: StatementReader = (cursor) => {
  // Called only to move the cursor past `IF NOT EXISTS`, which would otherwise be read as the
  // name.
  readExistence(cursor);
  return [{ type: 'addUser', data: { name: cursor.name() } }];
};
