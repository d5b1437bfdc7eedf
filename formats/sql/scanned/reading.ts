import { hasTemplate } from '../lexemes.ts';
import { withStandardQuotes } from '../textLiterals.ts';
import type { DdlProperties } from '../parsedDdl.ts';
import type { DdlCommand, InTable } from '../commands/commands.ts';
import { isSameName, type ObjectName } from '../commands/namedObjects.ts';
import type { Skip } from '../commands/skippedStatements.ts';
import type { Cursor } from './cursor.ts';
import type { DdlDialectConfig } from './dialect.ts';

/** The state of reading one script. */
export interface Reading {
  readonly dialect: DdlDialectConfig;
  readonly defaultSchemaName: string | undefined;
  currentSchema: string | undefined;
  currentDatabase: string | undefined;
  /** The sign that ends the current statement, if it isn't the semicolon. */
  delimiter: string | undefined;
  /** The database in which each schema first got an object, by the schema's name in lower case. */
  readonly databases: Map<string, string>;
  /** The tables that were created before the script named any database, with their schemas, in lower case. */
  readonly tablesOutside: Set<string>;
  /** The schemas of those that a database has as well. */
  readonly schemasOutside: Set<string>;
  /** The texts of variables and procedures, by their names in capitals. */
  readonly texts: Map<string, string>;
  /** Reads statements that a script passes to the database as a text. */
  readonly readQuotedScript: (script: string) => readonly DdlCommand[];
  /** Parts of the current statement that mean nothing for a model, beside others that do. */
  readonly skippedParts: Parameters<Skip>[];
}

/** Reads the text behind the kind of object. Returns no commands if the statement means nothing for a model. */
export type StatementReader = (cursor: Cursor, reading: Reading, modifiers: DdlProperties) => readonly DdlCommand[];

export const readObjectName = (cursor: Cursor, reading: Reading): ObjectName => {
  // IDENTIFIER('sales.orders')
  const isComputed =
    cursor.word === 'IDENTIFIER' && cursor.peek(1)?.items?.length !== undefined && reading.dialect.quotesKeepCase;
  if (isComputed) cursor.skip();
  const path = isComputed ? (cursor.group()?.expression() ?? '').split('.') : cursor.path();
  return locate(reading.dialect.quotesWholePaths ? path.flatMap((part) => part.split('.')) : path, reading);
};

export const readTableName = (cursor: Cursor, reading: Reading): InTable => {
  const { schemaName, name } = readObjectName(cursor, reading);
  return { schemaName, tableName: name };
};

export const locate = (path: readonly string[], reading: Reading): ObjectName => {
  const database = path.at(-3) || reading.currentDatabase;
  const schema = path.at(-2) || reading.currentSchema;
  // Only objects assign a schema to a database: exports begin in the server's own database, and create nothing there.
  if (database && schema && !reading.databases.has(schema.toLowerCase())) {
    reading.databases.set(schema.toLowerCase(), database);
  }
  return { schemaName: nameSchema([database, schema], reading), name: path.at(-1) ?? '' };
};

/**
 * A model has one level of containers. Schemas with the same name in further databases get the database's name, too.
 */
export const nameSchema = (path: readonly (string | undefined)[], reading: Reading): string | undefined => {
  const name = path.at(-1);
  const database = path.at(-2) || reading.currentDatabase;
  if (!name || !database || !reading.dialect.hasDatabases) return name;
  const first = reading.databases.get(name.toLowerCase()) ?? database;
  return isSameName(first, database) ? name : `${database}.${name}`;
};

/** Whether the next object is in a database that the script names. */
export const isInDatabase = (cursor: Cursor, { currentDatabase }: Reading): boolean =>
  currentDatabase !== undefined || (cursor.peek(1)?.word === '.' && cursor.peek(3)?.word === '.');

/**
 * Scripts often name their database only after the first tables, and mean the same one. If they create a table both
 * before and in it, these are two tables.
 */
export const noteTable = (
  { schemaName = '', tableName }: InTable,
  { hasDatabase, reading }: { readonly hasDatabase: boolean; readonly reading: Reading },
): void => {
  const schema = schemaName.toLowerCase();
  const key = JSON.stringify([schema, tableName.toLowerCase()]);
  if (!hasDatabase) reading.tablesOutside.add(key);
  else if (reading.dialect.hasDatabases && reading.tablesOutside.has(key)) reading.schemasOutside.add(schema);
};

/** Exports may only say with an object's name in which database its schema is. */
export const placeSchema = (name: string | undefined, { databases, dialect }: Reading): readonly DdlCommand[] => {
  const databaseName = dialect.hasDatabases && name ? getDatabaseName(databases.get(name.toLowerCase())) : undefined;
  return name && databaseName ? [{ type: 'addSchema', data: { name, data: { databaseName } } }] : [];
};

/** In `USE $(name)`, only a tool knows the name. A script for the model would create a database with this very name. */
export const getDatabaseName = (database: string | undefined): string | undefined =>
  database && hasTemplate(database) ? undefined : database;

/** The mark for names in quotes, of the name that was read last. */
export const getCaseSensitivity = (cursor: Cursor, { dialect }: Reading): DdlProperties | undefined =>
  dialect.quotesKeepCase && cursor.peek(-1)?.kind === 'name' ? { isCaseSensitive: true } : undefined;

/** A schema that is only named with its objects may be in quotes, too. */
export const markQuotedSchema = (
  cursor: Cursor,
  name: string | undefined,
  { dialect }: Reading,
): readonly DdlCommand[] =>
  dialect.quotesKeepCase && name && cursor.peek(-2)?.word === '.' && cursor.peek(-3)?.kind === 'name'
    ? [{ type: 'addSchema', data: { name, data: { isCaseSensitive: true } } }]
    : [];

export const readExistence = (cursor: Cursor): DdlProperties | undefined =>
  cursor.takes('IF NOT EXISTS') ? { ifNotExist: true } : undefined;

/** An expression or a query in standard SQL, if texts of this dialect have their own marks. */
export const toStandardSql = (code: string, { dialect }: Reading): string =>
  dialect.text.escapingQuotes?.includes("'") ? withStandardQuotes(code) : code;
