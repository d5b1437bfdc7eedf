import { hasTemplate } from '../lexemes.ts';
import { withStandardQuotes } from '../textLiterals.ts';
import type { DdlProperties } from '../parsedDdl.ts';
import type { DdlCommand, InTable } from '../commands/commands.ts';
import { isSameName, type ObjectName } from '../commands/namedObjects.ts';
import type { Cursor } from './cursor.ts';
import type { DdlDialectConfig } from './dialect.ts';

/** One script while it is read. */
export interface Reading {
  readonly dialect: DdlDialectConfig;
  readonly defaultSchemaName: string | undefined;
  currentSchema: string | undefined;
  currentDatabase: string | undefined;
  /** The one that ends the present statement, where it isn't the semicolon. */
  delimiter: string | undefined;
  /** By the names of schemas in lower case: the database in which each was first given an object. */
  readonly databases: Map<string, string>;
  /** The texts of variables and procedures, by their names in capitals. */
  readonly texts: Map<string, string>;
  /** Of the statements that a script hands to the database as a text. */
  readonly readQuotedScript: (script: string) => readonly DdlCommand[];
}

/** Reads what follows the kind of object. No commands say that the statement means nothing for a model. */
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
  // Only an object takes the schema's name for its database: exports begin in the server's own, and put nothing there.
  if (database && schema && !reading.databases.has(schema.toLowerCase())) {
    reading.databases.set(schema.toLowerCase(), database);
  }
  return { schemaName: nameSchema([database, schema], reading), name: path.at(-1) ?? '' };
};

/** A model has one level of containers. Namesakes in further databases are told apart by the database's name. */
export const nameSchema = (path: readonly (string | undefined)[], reading: Reading): string | undefined => {
  const name = path.at(-1);
  const database = path.at(-2) || reading.currentDatabase;
  if (!name || !database || !reading.dialect.hasDatabases) return name;
  const first = reading.databases.get(name.toLowerCase()) ?? database;
  return isSameName(first, database) ? name : `${database}.${name}`;
};

/** Whether an object that is named next lies in a database that the script names. */
export const isInDatabase = (cursor: Cursor, { currentDatabase }: Reading): boolean =>
  currentDatabase !== undefined || (cursor.peek(1)?.word === '.' && cursor.peek(3)?.word === '.');

/** Exports may say only with an object's name in which database its schema is. */
export const placeSchema = (name: string | undefined, { databases, dialect }: Reading): readonly DdlCommand[] => {
  const databaseName = dialect.hasDatabases && name ? getDatabaseName(databases.get(name.toLowerCase())) : undefined;
  return name && databaseName ? [{ type: 'addSchema', data: { name, data: { databaseName } } }] : [];
};

/** `USE $(name)`: only a tool knows which database that is. A script for the model would create one that is called so. */
export const getDatabaseName = (database: string | undefined): string | undefined =>
  database && hasTemplate(database) ? undefined : database;

/** Of the name that was read last. */
export const getCaseSensitivity = (cursor: Cursor, { dialect }: Reading): DdlProperties | undefined =>
  dialect.quotesKeepCase && cursor.peek(-1)?.kind === 'name' ? { isCaseSensitive: true } : undefined;

export const readExistence = (cursor: Cursor): DdlProperties | undefined =>
  cursor.takes('IF NOT EXISTS') ? { ifNotExist: true } : undefined;

/** An expression or a query as every database reads it, where texts of this one have marks of their own. */
export const toStandardSql = (code: string, { dialect }: Reading): string =>
  dialect.text.escapingQuotes?.includes("'") ? withStandardQuotes(code) : code;
