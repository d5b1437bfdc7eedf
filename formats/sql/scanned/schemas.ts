/*
 * Reads the statements that create, change or enter schemas and databases, and keeps track of
 * where the script currently is. That place is held in `reading`, which these functions change as
 * a side effect, so statements must be read in the order of the script. CREATE, the options of
 * ALTER, USE and the search path all lead to one function that names the schema, may enter it and
 * describes it. Databases have a shorter way, which enters their default schema.
 */
import type { DdlProperties } from '../parsedDdl.ts';
import type { DdlCommand } from '../commands/commands.ts';
import { readAllClauses } from './clauses.ts';
import type { Cursor } from './cursor.ts';
import {
  getCaseSensitivity,
  getDatabaseName,
  nameSchema,
  readExistence,
  type Reading,
  readTableName,
  type StatementReader,
} from './reading.ts';

export const readSchema: StatementReader = (cursor, reading, modifiers) =>
  readOptions(cursor, reading, { modifiers, isCreated: true });

/** Options that CREATE and ALTER have in common. */
const readOptions = (
  cursor: Cursor,
  reading: Reading,
  { modifiers, isCreated }: { readonly modifiers: DdlProperties; readonly isCreated: boolean },
): readonly DdlCommand[] => {
  const existence = readExistence(cursor);
  // `CREATE SCHEMA AUTHORIZATION joe` has no name but the owner's, so the word is skipped and the
  // owner is read as the schema's name.
  cursor.takesOne(['IF EXISTS', 'AUTHORIZATION']);
  return describeSchema(cursor, reading, {
    enters: Boolean(reading.dialect.entersSchemas),
    isCreated,
    said: { ...modifiers, ...existence },
  });
};

/** `ALTER SCHEMA crm TRANSFER dbo.people`, `ALTER SCHEMA crm RENAME TO sales`, or the same options as CREATE. */
export const readAlterSchema: StatementReader = (cursor, reading, modifiers) => {
  // Which form this is shows only behind the name. If it holds options, the cursor goes back here
  // and readOptions reads the name once more.
  const start = cursor.at;
  cursor.takes('IF EXISTS');
  // For RENAME TO this is the old name, and for TRANSFER the schema that receives the table.
  const newSchemaName = nameSchema(cursor.path(), reading);
  if (cursor.takes('RENAME TO')) {
    const newName = nameSchema(cursor.path(), reading);
    return newSchemaName && newName ? [{ type: 'renameSchema', name: newSchemaName, newName }] : [];
  }
  if (!cursor.takes('TRANSFER')) {
    cursor.at = start;
    return readOptions(cursor, reading, { modifiers, isCreated: false });
  }
  // In `TRANSFER OBJECT::dbo.people` each colon is a token, so three are skipped. Other classes
  // than OBJECT aren't tables and give no command.
  if (cursor.peek(1)?.word === ':') {
    if (cursor.word !== 'OBJECT') return [];
    cursor.at += 3;
  }
  const table = readTableName(cursor, reading);
  return [{ type: 'renameTable', ...table, newName: table.tableName, newSchemaName }];
};

export const readDatabase: StatementReader = (cursor, reading, modifiers) => {
  // Where a dialect has no databases of its own, DATABASE is read as another word for SCHEMA.
  if (!reading.dialect.hasDatabases) return readSchema(cursor, reading, modifiers);
  readExistence(cursor);
  return reading.dialect.entersSchemas ? enterDatabase(cursor.name(), reading) : [];
};

export const readUse: StatementReader = (cursor, reading) => {
  // In `USE sales` and `USE sales.crm` the first word is a name already, as nothing or a sign
  // follows it. In `USE ROLE admin` it is a kind, and one that changes neither schema nor
  // database.
  const kind = cursor.peek(1)?.kind === 'sign' || cursor.peek(1) === undefined ? undefined : cursor.word;
  if (kind !== undefined && kind !== 'SCHEMA' && kind !== 'DATABASE') return [];
  if (kind) cursor.skip();
  // The kind is skipped by now, so `peek(1)` looks behind the name: the dot in `sales.crm` shows
  // that a schema is meant.
  const isSchema = !reading.dialect.hasDatabases || kind === 'SCHEMA' || cursor.peek(1)?.word === '.';
  return isSchema ? describeSchema(cursor, reading, { enters: true, said: {} }) : enterDatabase(cursor.name(), reading);
};

/** `SET search_path TO sales, public`, `SET SCHEMA 'sales'`. */
export const readSearchPath: StatementReader = (cursor, reading) => {
  cursor.takesOne(['TO', '=']);
  // `"$user"` and DEFAULT name no certain schema. From `"$user", public` only public remains, and
  // if nothing remains the path is reset.
  const schemas = cursor.members().filter((member) => !/^(?:default|\$(?:user)?)$/i.test(member.peek()?.value ?? ''));
  const schemaNames = schemas.map((member) => member.peek()?.value ?? '');
  const [first] = schemas;
  if (!first) return resetSearchPath(cursor, reading, {});
  // Only the first schema is entered, but the command keeps all that remain, in their order.
  return [...describeSchema(first, reading, { enters: true, said: {} }), { type: 'setSearchPath', schemaNames }];
};

export const resetSearchPath: StatementReader = (_, reading) => {
  reading.currentSchema = reading.defaultSchemaName;
  return [{ type: 'setSearchPath', schemaNames: [] }];
};

const enterDatabase = (database: string | undefined, reading: Reading): readonly DdlCommand[] => {
  reading.currentDatabase = database;
  // The schema entered before belonged to the previous database, so the default one takes its
  // place.
  reading.currentSchema = reading.defaultSchemaName;
  const name = nameSchema([reading.currentSchema], reading) ?? '';
  return [{ type: 'addSchema', data: { name, data: { databaseName: getDatabaseName(database) } } }];
};

const describeSchema = (
  cursor: Cursor,
  reading: Reading,
  { enters, isCreated, said }: { readonly enters: boolean; readonly isCreated?: boolean; readonly said: object },
): readonly DdlCommand[] => {
  const path = cursor.path();
  const name = nameSchema(path, reading);
  // Returns before `reading` is touched, so a statement without a usable name leaves the current
  // place as it was.
  if (!name) return [];
  // `db.crm` names its database itself. A plain `crm` stays in the current one.
  const database = path.at(-2) ?? reading.currentDatabase;
  if (enters) Object.assign(reading, { currentSchema: path.at(-1), currentDatabase: database });
  const databaseName = getDatabaseName(database);

  const sensitivity = getCaseSensitivity(cursor, reading);
  // Tags are taken out of the options, because each becomes a command of its own behind the one
  // that adds the schema.
  const { schemaTags, ...options } = readAllClauses(cursor, reading.dialect.schema);
  const tags = Array.isArray(schemaTags) ? schemaTags : [];
  return [
    {
      type: 'addSchema',
      data: { name, isCreated, data: { ...said, ...sensitivity, ...(databaseName && { databaseName }), ...options } },
    },
    ...tags.map((data): DdlCommand => ({
      type: 'updateBucketGroupItem',
      groupKeyword: 'schemaTags',
      schemaName: name,
      data,
    })),
  ];
};
