/*
 * Finds the reader for a statement by its first words and returns the commands that the reader
 * makes. Tables map phrases to readers and are nested: the verb is taken first, then the
 * modifiers, then the kind of object, so a reader starts with the cursor behind the words that
 * chose it. Phrases that no table holds give no commands, and the statement is passed over. What a
 * statement leaves for later ones, such as the value of a variable, is kept in `reading`.
 */
import type { DdlCommand } from '../commands/commands.ts';
import { readAlterTable, renameTable } from './alterTable.ts';
import { readLeadingClauses } from './clauses.ts';
import { readComment } from './comments.ts';
import type { Cursor } from './cursor.ts';
import { readCreateIndex } from './indexes.ts';
import { readProcedureCall } from './procedureCalls.ts';
import { type Reading, readTableName, type StatementReader } from './reading.ts';
import { readCall, readCreateFunction, readCreateProcedure, readImmediately } from './routines.ts';
import {
  readCreateFileFormat,
  readCreateSequence,
  readCreateStage,
  readCreateTablespace,
  readCreateTag,
  readCreateType,
  readCreateUser,
} from './schemaObjects.ts';
import { readAlterSchema, readDatabase, readSchema, readSearchPath, readUse, resetSearchPath } from './schemas.ts';
import { readCreateTable, readTargetOfQuery } from './tables.ts';
import { readAlterView, readCreateView } from './views.ts';

/** The commands of a statement. Its first words choose the reader. */
export const readStatement = (cursor: Cursor, reading: Reading): readonly DdlCommand[] => byVerb(cursor, reading, {});

const choose = (readers: Readonly<Record<string, StatementReader>>): StatementReader => {
  // The phrases keep the order in which a table lists them. The tables put a longer phrase before
  // a shorter one that begins it, as with DATABASE ROLE and DATABASE, and new entries should do
  // the same.
  const phrases = Object.keys(readers);
  // When no phrase fits, the empty key finds no reader, and the result is an empty list and not an
  // error.
  return (cursor, reading, modifiers) => readers[cursor.takesOne(phrases) ?? '']?.(cursor, reading, modifiers) ?? [];
};

/**
 * Reads the words between the verb and the kind of object. Those found in the script win over the
 * given ones.
 */
const behindModifiers =
  (read: StatementReader, given = {}): StatementReader =>
  (cursor, reading) =>
    read(cursor, reading, { ...given, ...readLeadingClauses(cursor, reading.dialect.modifiers) });

const readXmlIndex: StatementReader = (cursor, reading) => readCreateIndex(cursor, reading, { indxType: 'XML' });

/**
 * DATABASE ROLE has an entry that does nothing, since DATABASE alone would take ROLE for the name
 * of a database.
 */
const create = choose({
  TABLE: readCreateTable,
  VIEW: readCreateView,
  INDEX: readCreateIndex,
  'XML INDEX': readXmlIndex,
  'PRIMARY XML INDEX': readXmlIndex,
  FUNCTION: readCreateFunction,
  PROCEDURE: readCreateProcedure,
  PROC: readCreateProcedure,
  SCHEMA: readSchema,
  'DATABASE ROLE': () => [],
  DATABASE: readDatabase,
  SEQUENCE: readCreateSequence,
  TYPE: readCreateType,
  STAGE: readCreateStage,
  TAG: readCreateTag,
  'FILE FORMAT': readCreateFileFormat,
  TABLESPACE: readCreateTablespace,
  USER: readCreateUser,
});

const alter = choose({
  TABLE: readAlterTable,
  VIEW: readAlterView,
  SCHEMA: readAlterSchema,
  // An ALTER with a body replaces the whole routine and is read like a CREATE. One without BEGIN
  // or RETURN, such as `ALTER FUNCTION f OWNER TO joe`, only changes a property and gives no
  // command.
  FUNCTION: (cursor, reading, modifiers) => (isWhole(cursor) ? readCreateFunction(cursor, reading, modifiers) : []),
  PROCEDURE: (cursor, reading, modifiers) => (isWhole(cursor) ? readCreateProcedure(cursor, reading, modifiers) : []),
});

/** Scripts that may run again first create an empty routine, and then alter it. */
const isWhole = ({ tokens }: Cursor): boolean => tokens.some(({ word }) => word === 'BEGIN' || word === 'RETURN');

const dropTables: StatementReader = (cursor, reading) => {
  cursor.takes('IF EXISTS');
  // `DROP TABLE a, b` gives one command for each name.
  return cursor.members().map((member) => ({ type: 'removeTableOrView', ...readTableName(member, reading) }));
};

const dropIndex: StatementReader = (cursor, reading) => {
  cursor.takes('IF EXISTS');
  const name = cursor.name() ?? '';
  // An index is removed from its table, so without ON there is no table to name and no command.
  return cursor.takes('ON')
    ? [{ type: 'removeConstraint', ...readTableName(cursor, reading), name, only: 'index' }]
    : [];
};

const renameTables: StatementReader = (cursor, reading) =>
  cursor.members().flatMap((member) => {
    const table = readTableName(member, reading);
    // In `RENAME TABLE a TO b, c TO d` each member has its own pair of names. One without TO or AS
    // is passed over.
    return member.takesOne(['TO', 'AS']) ? renameTable(member, { table, reading }) : [];
  });

/** `SET @description = N'…'`, for the procedure that is called next. */
const readVariable: StatementReader = (cursor, { texts }) => {
  const { word } = cursor;
  cursor.skip();
  // Only a quoted text is noted. Numbers and other expressions leave an earlier value in place.
  const value = cursor.takes('=') && cursor.peek()?.kind === 'text' ? cursor.name() : undefined;
  if (word.startsWith('@') && value !== undefined) texts.set(word, value);
  return [];
};

/**
 * The tables and wrappers used here are evaluated while the module loads, so they have to stand
 * above. readStatement may stand before this, because it looks up `byVerb` only when it is called.
 */
const byVerb = choose({
  CREATE: behindModifiers(create),
  CT: readCreateTable,
  REPLACE: behindModifiers(create, { orReplace: true }),
  ALTER: behindModifiers(alter),
  DROP: behindModifiers(
    choose({ TABLE: dropTables, VIEW: dropTables, 'MATERIALIZED VIEW': dropTables, INDEX: dropIndex }),
  ),
  'RENAME TABLE': renameTables,
  SELECT: readTargetOfQuery,
  WITH: readTargetOfQuery,
  COMMENT: readComment,
  USE: readUse,
  DATABASE: readUse,
  'SET SEARCH_PATH': readSearchPath,
  'SET LOCAL SEARCH_PATH': readSearchPath,
  'SET SESSION SEARCH_PATH': readSearchPath,
  'SET SCHEMA': readSearchPath,
  'RESET SEARCH_PATH': resetSearchPath,
  'RESET ALL': resetSearchPath,
  SET: readVariable,
  CALL: readCall,
  EXEC: readProcedureCall,
  'EXECUTE IMMEDIATE': readImmediately,
  EXECUTE: readProcedureCall,
});
