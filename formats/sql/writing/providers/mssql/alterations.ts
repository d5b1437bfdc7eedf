import { findFreeName } from '../../../../delta/madeUpNames.ts';
import { getText } from '../../../../../config/texts/getText.ts';
import { textOrEmpty } from '../../../../../model/objects.ts';
import type { Versions } from '../../../../delta/delta.ts';
import { nameFully } from '../../order.ts';
import {
  type Change,
  type ColumnDifference,
  type DdlProvider,
  type Difference,
  type ExistingConstraint,
} from '../../provider.ts';
import type { Column, Index, Schema, SchemaObject, SqlView, Table } from '../../sqlObjects.ts';
import { canConvertSilently } from '../../../../../modelling/columnTypes/narrowing.ts';
import { joinFilled, oneOf, trimmedText, when } from '../../values.ts';
import { changesOf, compareColumns, differ, refuseChanges, hasCertainName, isSameWithoutCase } from '../common.ts';
import { isInTheWay } from './cascades.ts';
import { isInMemory } from './indexes.ts';
import {
  convertColumnDefinition,
  createType,
  getDefaultConstraintName,
  getDefaultValue,
  getPeriodColumns,
  getType,
  writeMask,
  writePersisted,
  writeSparse,
} from './columns.ts';
import {
  describe,
  redescribe,
  findObject,
  defaultSchemaName,
  isDefaultSchema,
  quote,
  standard,
  writeBatches,
} from './spelling.ts';
import { quoteText } from './texts.ts';
import { refuseLostValues } from './refusals.ts';
import { createDefaultConstraint } from './tables.ts';
import { writeWhole } from './wholeBatch.ts';
import { getIdentity } from '../standard.ts';

const dropDatabase = (schema: Schema): readonly Change[] =>
  changesOf([schema], inBatches([`DROP SCHEMA ${quote(schema.name)}`]), { losesData: true });

/** A schema can't be renamed, so all its objects move to a new one. */
const alterDatabase = ({ old, new: schema, isRenamed }: Difference<Schema>): readonly Change[] => {
  const statements = [
    when(isRenamed && !isDefaultSchema(schema), `CREATE SCHEMA ${quote(schema.name)}`),
    when(isRenamed, transferObjects(old, schema)),
    when(isRenamed && !isDefaultSchema(old), `DROP SCHEMA ${quote(old.name)}`),
    ...(isRenamed
      ? describe(schema.description, schema).map(({ statement }) => statement)
      : [redescribe({ old: old.description, new: schema.description }, schema)]),
  ];
  return [...warnOfLostRights(isRenamed, old.name), ...changesOf([schema], inBatches(statements))];
};

/** Warns that moved objects lose their rights, which the server doesn't say. */
const warnOfLostRights = (isMoved: boolean, names: string): readonly Change[] =>
  changesOf([{ isActivated: false }], [when(isMoved, getText('SCRIPTS___MOVED_WITHOUT_RIGHTS', { names }))]);

const transferObjects = (from: Schema, to: Schema): string => {
  const collect = (prefix: string, rows: string): string =>
    `SELECT @statements += ${quoteText(`ALTER SCHEMA ${quote(to.name)} TRANSFER ${prefix}${quote(from.name)}.`)}` +
    ` + QUOTENAME(name) + N';'\nFROM ${rows} AND schema_id = SCHEMA_ID(${quoteText(from.name)});`;
  return [
    "DECLARE @statements NVARCHAR(MAX) = N'';",
    collect('', 'sys.objects WHERE parent_object_id = 0 AND is_ms_shipped = 0'),
    collect('TYPE::', 'sys.types WHERE is_user_defined = 1'),
    collect('XML SCHEMA COLLECTION::', 'sys.xml_schema_collections WHERE name IS NOT NULL'),
    'EXEC(@statements)',
  ].join('\n');
};

/**
 * A named default is part of the column's definition here, since existing rows need it at once.
 * @param existing finds the column if the table may have it already
 */
const addColumn = (column: Column, table: Table, existing = ''): readonly Change[] => {
  if (column.isFilled) return addPeriodColumn(column, table);
  const name = getDefaultConstraintName(column);
  const value = getDefaultValue(column);
  const definition =
    convertColumnDefinition(column, table) + when(name && value, ` CONSTRAINT ${quote(name)} DEFAULT ${value}`);
  const add = `ALTER TABLE ${standard.getFullName(table)} ADD ${definition}`;
  const description = describeColumn(column, table);
  const others = description ? [{ statement: description, isActivated: true }] : [];
  return changesOf(
    [table, column],
    [
      ...inBatches([ensureType(column, table)]),
      ...(existing ? [writeBatches(add, others, existing)] : inBatches([add, description])),
    ],
  );
};

/** A column that gets the time of each change, once the table has both. Until then, it needs a value that allows that. */
const addPeriodColumn = (column: Column, table: Table): readonly Change[] => {
  const tableName = standard.getFullName(table);
  const type = getType(column, table.schema);
  const [, digits = 7] = /\((\d)\)$/.exec(type) ?? [];
  const end = `9999-12-31 23:59:59${when(Number(digits), `.${'9'.repeat(Number(digits))}`)}`;
  const isStart = getPeriodColumns(table)[0]?.name === column.name;
  const value = isStart ? 'DATEADD(SECOND, -1, SYSUTCDATETIME())' : `'${end}'`;
  const statements = [
    `ALTER TABLE ${tableName} ADD ${quote(column.name)} ${type} NOT NULL DEFAULT ${value}`,
    dropDefault(column, tableName),
    describeColumn(column, table),
  ];
  return changesOf([table, column], inBatches(statements));
};

const addMissingColumn = (column: Column, table: Table): readonly Change[] =>
  addColumn(
    column,
    table,
    `${findObject(standard.getFullName(table), 'columns')} AND name = ${quoteText(column.name)}`,
  );

/**
 * Creates the type if the table's schema lacks it. Most databases have all types in the default schema, and the model
 * has them in that of each table.
 */
const ensureType = ({ userType }: Column, table: Table): string => {
  const schema = userType?.schema ?? table.schema;
  if (!userType || isDefaultSchema(schema)) return '';
  const name = standard.getFullName({ name: userType.name, schema });
  return `IF TYPE_ID(${quoteText(name)}) IS NULL ${createType(userType, schema)}`;
};

/** A default depends on its column's type, so it is dropped while that changes. */
const alterColumn = (difference: ColumnDifference, table: Table): readonly Change[] => {
  const { old, new: column, types, defaults, isRenamed } = difference;
  const tableName = standard.getFullName(table);
  const names = { old: getDefaultConstraintName(old), new: getDefaultConstraintName(column) };
  // If the new default has no name, any name is fine.
  const isNamedAnew = names.new !== '' && !isSameWithoutCase(names.old, names.new);
  const isDefaultMadeAnew = differ(defaults) || differ(types) || isNamedAnew;
  const renaming = [`${tableName}.${quote(old.name)}`, column.name, 'COLUMN'].map(quoteText).join(', ');
  // A computed column has the type of its expression, which can't be altered.
  const hasOwnType = trimmedText(column.properties.expression) === '';
  // A column that numbers itself does so for good, and the server refuses a default for it, and what is no whole number.
  const takesDefault = getIdentity(old.properties.identity) === '';
  const isRefused = !takesDefault && differ(types) && !wholeNumber.test(types.new);
  const isMadeAnew = hasOwnType && !isRefused && (differ(types) || old.isRequired !== column.isRequired);
  const options = changeOptions(difference, table);
  const others = [
    when(isRenamed, `EXEC sp_rename ${renaming}`),
    ...options.old,
    when(isMadeAnew && !differ(types), ensureType(column, table)),
    when(isMadeAnew, changeType(difference, table)),
    ...options.new,
    ...(isMadeAnew ? [] : changeMask(difference, table)),
    when(isDefaultMadeAnew && takesDefault && defaults.new, createDefaultConstraint(column, table)),
    redescribeTable({ old: old.description, new: column.description }, table, column.name),
  ];
  const dropping = when(isDefaultMadeAnew && defaults.old, dropDefault(old, tableName));
  return [
    ...changesOf([table, column], inBatches([dropping]), { isDrop: !defaults.new }),
    ...changesOf([table, column], inBatches(others)),
    ...refuseChanges(when(isRefused, `${nameFully(table)}: ${convertColumnDefinition(column, table)}`)),
  ];
};

const wholeNumber = /^(?:(?:BIG|SMALL|TINY)?INT|(?:DECIMAL|NUMERIC)\(\d+(?:,\s*0)?\))$/;

/**
 * Keeps the collation of a text. It would get that of the database, in which different letters of its key might be the
 * same.
 */
const changeType = ({ old, new: column, types }: ColumnDifference, table: Table): string => {
  const tableName = standard.getFullName(table);
  const start = `ALTER TABLE ${tableName} ALTER COLUMN ${quote(column.name)} ${types.new}`;
  const end = `${when(writeMask(old), writeMask(column))}${when(column.isRequired, ' NOT')} NULL${when(writeSparse(old, table), writeSparse(column, table))}`;
  if (!isText.test(types.new)) return start + end;

  const collation = trimmedText(column.properties.collation);
  if (ownCollation.test(collation)) return `${start} COLLATE ${collation}${end}`;
  // The server only knows collations of texts. The underlying type of a user-defined one isn't known here.
  if (!isText.test(types.old) && !types.old.startsWith('[')) return start + end;
  const row = `object_id = OBJECT_ID(${quoteText(tableName)}) AND name = ${quoteText(column.name)}`;
  return (
    `DECLARE @collation NVARCHAR(200) = ISNULL((SELECT N' COLLATE ' + collation_name FROM sys.columns WHERE ${row}), N'');\n` +
    `EXEC(${quoteText(start)} + @collation + ${quoteText(end)})`
  );
};

/** Masks and storage that the column gains or loses. What it keeps stands in each statement with its type. */
const changeOptions = ({ old, new: column }: ColumnDifference, table: Table): Versions<readonly string[]> => {
  const alter = `ALTER TABLE ${standard.getFullName(table)} ALTER COLUMN ${quote(column.name)}`;
  const options = [writeMask, writeSparse, writePersisted].map((write) => ({
    before: write(old, table),
    now: write(column, table),
  }));
  return {
    old: options.map(({ before, now }) => when(before && !now, `${alter} DROP${/^ \w+/.exec(before)?.[0]}`)),
    new: options.map(({ before, now }) => when(now && !before, `${alter} ADD${now}`)),
  };
};

const changeMask = ({ old, new: column }: ColumnDifference, table: Table): readonly string[] => {
  const [before, mask] = [old, column].map(writeMask);
  const alter = `ALTER TABLE ${standard.getFullName(table)} ALTER COLUMN ${quote(column.name)}`;
  return before && mask && before !== mask ? [`${alter} DROP MASKED`, `${alter} ADD${mask}`] : [];
};

const isText = /^N?(?:(?:VAR)?CHAR|TEXT)\b/;

/** A collation of SQL Server. No other database writes them like this. */
const ownCollation = /^\w+_(?:C[IS]_A[IS]|BIN2?)(?:_\w+)?$/;

/** A default depends on its column, so it is dropped first. If the old column is computed, nothing is lost. */
const dropColumn = (column: Column, table: Table): readonly Change[] => {
  const tableName = standard.getFullName(table);
  const statements = [
    when(getDefaultValue(column), dropDefault(column, tableName)),
    `ALTER TABLE ${tableName} DROP COLUMN ${quote(column.name)}`,
  ];
  const isComputed = trimmedText(column.properties.expression) !== '';
  return changesOf([table, column], inBatches(statements), { isDrop: true, losesData: !isComputed });
};

const storeValues: DdlProvider['storeValues'] = ({ old, new: column }, table) => {
  const name = standard.getFullName(table);
  const [from, interim] = [old.name, findFreeName(`stored_${old.name}`, table.takenNames)];
  const definition = `${quote(interim)} ${getType(column, table.schema)} NULL`;
  const statements = [
    `ALTER TABLE ${name} ADD ${definition}`,
    `UPDATE ${name} SET ${quote(interim)} = ${quote(from)}`,
    `ALTER TABLE ${name} DROP COLUMN ${quote(from)}`,
    `EXEC sp_rename ${[`${name}.${quote(interim)}`, from, 'COLUMN'].map(quoteText).join(', ')}`,
  ];
  return changesOf([table, old], inBatches(statements));
};

/** Ends a table's history first, since the table couldn't be dropped otherwise. */
const dropTable = (table: Table): readonly Change[] => {
  const name = standard.getFullName(table);
  const { temporal, systemVersioning } = table.properties;
  const statements = [
    when(temporal || systemVersioning, `ALTER TABLE ${name} SET (SYSTEM_VERSIONING = OFF)`),
    `DROP TABLE ${name}`,
  ];
  return changesOf([table], inBatches(statements), { losesData: true });
};

type Rename = (fullName: string, newName: string) => string;

const renameObject: Rename = (fullName, newName) => `EXEC sp_rename ${[fullName, newName].map(quoteText).join(', ')}`;

/** Moving and renaming are two steps. In between, either schema may already have a table of the same name. */
export const alterTable = ({ old, new: table }: Versions<Table>, write: Rename = renameObject): readonly Change[] => {
  const [from, to] = [old, table].map(({ schema }) => quote(schema.name || defaultSchemaName));
  const texts = { old: textOrEmpty(old.properties.description), new: textOrEmpty(table.properties.description) };
  const isRenamed = old.name !== table.name;
  const name = from !== to && isRenamed ? `moving_${table.name}` : old.name;
  const rename = (object: Pick<Table, 'name' | 'schema'>, newName: string): string =>
    write(standard.getFullName(object), newName);
  const statements = [
    when(name !== old.name, rename(old, name)),
    when(from !== to, `ALTER SCHEMA ${to} TRANSFER ${from}.${quote(name)}`),
    when(isRenamed, rename({ name, schema: table.schema }, table.name)),
    redescribeTable(texts, table),
  ];
  const names = joinFilled([old.schema.name, old.name], '.');
  return [...warnOfLostRights(from !== to, names), ...changesOf([table], inBatches(statements))];
};

const isGeneratedName: DdlProvider['isGeneratedName'] = ({ name }) =>
  /^(?:PK|UQ|FK|CK)__.+__(?:[\dA-F]{8}){1,2}$/.test(name);

const dropConstraint = (constraint: ExistingConstraint, table: SchemaObject): readonly Change[] => {
  const statement = `ALTER TABLE ${standard.getFullName(table)} DROP CONSTRAINT `;
  const isCertain = hasCertainName(constraint, isGeneratedName);
  const whole = isCertain ? statement + quote(constraint.name) : dropNameless(constraint, table, statement);
  return changesOf([table, constraint], inBatches([whole]), { isDrop: true });
};

const dropPossibleKey: DdlProvider['dropPossibleKey'] = (name, table) =>
  changesOf(
    [table],
    inBatches([`ALTER TABLE ${standard.getFullName(table)} DROP CONSTRAINT IF EXISTS ${quote(name)}`]),
    { isDrop: true },
  );

/**
 * Drops a constraint with a generated name, which is found by its columns. Checks on the same columns can't be told
 * apart, so all of them are dropped.
 */
const dropNameless = (constraint: ExistingConstraint, table: SchemaObject, statement: string): string => {
  const { kind, name } = constraint;
  const preferred = when(name, ` ORDER BY IIF(k.name = ${quoteText(name)}, 0, 1)`);
  const found = `${quoteText(statement)} + QUOTENAME(k.name)`;
  const opening =
    kind === 'CHECK'
      ? `DECLARE @statement NVARCHAR(MAX) = N'';\nSELECT @statement += ${found} + N';'`
      : `DECLARE @statement NVARCHAR(MAX) = (SELECT TOP 1 ${found}`;
  return [
    opening,
    `FROM sys.${namelessOnes[kind].rows} k WHERE ${matchColumns(constraint, table)}${preferred}${when(kind !== 'CHECK', ')')};`,
    'EXEC(@statement)',
  ].join('\n');
};

/** The condition by which a row `k` of the server's lists is a constraint of this table on these columns. */
const matchColumns = ({ kind, columns }: Pick<ExistingConstraint, 'kind' | 'columns'>, table: SchemaObject): string => {
  const { column, members, condition } = namelessOnes[kind];
  return `${isOfTable(table)}${condition}\nAND ${countColumns(columns, column, members)}`;
};

const findTable = (table: SchemaObject): string => `OBJECT_ID(${quoteText(standard.getFullName(table))})`;

const isOfTable = (table: SchemaObject): string => `k.parent_object_id = ${findTable(table)}`;

const countColumns = (columns: readonly string[], column: string, members: string): string =>
  columns.length === 0
    ? `NOT EXISTS (SELECT * FROM sys.${members})`
    : `${columns.length} = (SELECT SUM(IIF(${column} IN (${columns.map(quoteText).join(', ')}), 1, -1)) FROM sys.${members})`;

const keyRows = {
  rows: 'key_constraints',
  column: 'COL_NAME(c.object_id, c.column_id)',
  members: 'index_columns c WHERE c.object_id = k.parent_object_id AND c.index_id = k.unique_index_id',
};

const namelessOnes = {
  'PRIMARY KEY': { ...keyRows, condition: " AND k.type = N'PK'" },
  UNIQUE: { ...keyRows, condition: " AND k.type = N'UQ'" },
  'FOREIGN KEY': {
    rows: 'foreign_keys',
    column: 'COL_NAME(c.parent_object_id, c.parent_column_id)',
    members: 'foreign_key_columns c WHERE c.constraint_object_id = k.object_id',
    condition: '',
  },
  CHECK: {
    rows: 'check_constraints',
    column: 'c.name',
    members: 'columns c WHERE c.object_id = k.parent_object_id AND CHARINDEX(QUOTENAME(c.name), k.definition) > 0',
    condition: ' AND k.is_system_named = 1',
  },
} satisfies Record<ExistingConstraint['kind'], object>;

const dropIndex = (index: Index, owner: SchemaObject): readonly Change[] => {
  const [name, ownerName] = [quote(index.name), standard.getFullName(owner)];
  const statement = isInMemory(owner)
    ? `ALTER TABLE ${ownerName} DROP INDEX ${name}`
    : `DROP INDEX IF EXISTS ${name} ON ${ownerName}`;
  return changesOf([owner, index], inBatches([statement]), { isDrop: true });
};

const renameConstraint = (
  { old, new: name }: Versions<string>,
  { schema }: Pick<SchemaObject, 'schema'>,
): readonly Change[] => {
  const names = [standard.getFullName({ name: old, schema }), name, 'OBJECT'];
  return changesOf([], inBatches([`EXEC sp_rename ${names.map(quoteText).join(', ')}`]));
};

const dropView = (view: SqlView): readonly Change[] =>
  changesOf([view], inBatches([`DROP VIEW IF EXISTS ${standard.getFullName(view)}`]), { isDrop: true });

const dropUdt = (type: Column, schema: Schema): readonly Change[] =>
  changesOf([schema, type], inBatches([`DROP TYPE IF EXISTS ${standard.getFullName({ name: type.name, schema })}`]), {
    isDrop: true,
  });

/** If the model has no name for the default, the server generated one. */
const dropDefault = (column: Column, tableName: string): string => {
  const name = getDefaultConstraintName(column);
  return name ? `ALTER TABLE ${tableName} DROP CONSTRAINT ${quote(name)}` : dropAnyDefault(column, tableName);
};

/** Drops the default whatever its name is. */
const dropAnyDefault = (column: Column, tableName: string): string =>
  `DECLARE @statement NVARCHAR(MAX) = (SELECT ${quoteText(`ALTER TABLE ${tableName} DROP CONSTRAINT `)} + QUOTENAME(name)\n` +
  `FROM ${findDefault(column, tableName)});\nEXEC(@statement)`;

const findDefault = ({ name }: Column, tableName: string): string =>
  `sys.default_constraints WHERE parent_object_id = OBJECT_ID(${quoteText(tableName)})` +
  ` AND COL_NAME(parent_object_id, parent_column_id) = ${quoteText(name)}`;

const describeColumn = ({ description, name }: Column, table: Table): string =>
  describe(description, table.schema, ['TABLE', table.name, 'COLUMN', name])
    .map(({ statement }) => statement)
    .join('');

const redescribeTable = (texts: Versions<string>, table: Table, column?: string): string =>
  redescribe(texts, table.schema, ['TABLE', table.name, ...(column === undefined ? [] : ['COLUMN', column])]);

const spelling = (schema: Schema) => ({
  getType: (column: Column) => getType(column, schema),
  getDefault: getDefaultValue,
});

const inBatches = (statements: readonly string[]): readonly string[] =>
  statements.map((statement) => statement && writeBatches(statement));

/** Whether the view is bound to its tables, which then can't change. */
export const isBound = ({ properties: { viewAttrbute, materialized } }: Pick<SchemaObject, 'properties'>): boolean =>
  Boolean(materialized) || oneOf(viewAttrbute, ['SCHEMABINDING']) !== '';

/** Tables in the server's memory can't change in a transaction, so each of their statements has a batch of its own. */
const keepTogether: DdlProvider['keepTogether'] = (statements) => {
  const { alone = [], others = [] } = Object.groupBy(statements, ({ runsAlone }) => (runsAlone ? 'alone' : 'others'));
  return [...alone.map(({ statement }) => statement), ...(others.length > 0 ? [writeWhole(others)] : [])];
};

export const alterations = {
  hydrateDropDatabase: (schema) => (isDefaultSchema(schema) ? undefined : schema),
  dropDatabase,
  alterDatabase,
  addColumn: (column, table) => addColumn(column, table),
  addMissingColumn,
  hydrateAlterColumn: (columns, { schema }) => compareColumns(columns, spelling(schema)),
  alterColumn,
  dropColumn,
  storeValues,
  dropTable,
  changesAlone: isInMemory,
  alterTable: (tables) => alterTable(tables),
  addMissingKey: (key, place, table) =>
    writeBatches(
      standard.addConstraint(key, table),
      [],
      `sys.${namelessOnes[place.kind].rows} k WHERE ${matchColumns(place, table)}`,
    ),
  dropConstraint,
  isGeneratedName,
  dropPossibleKey,
  dropIndex,
  dropView,
  dropUdt,
  renameConstraint,
  sharesNames: true,
  isInTheWay,
  canConvert: canConvertSilently,
  canRenameSchemas: false,
  enforcesKeys: true,
  refuseLostValues,
  // Without this setting, no index can have a filter or be on a view, and no table can change that has such a one.
  beginScript: writeBatches('SET QUOTED_IDENTIFIER ON'),
  undoesFailures: true,
  keepTogether,
  canChangeDatabase: true,
  plainLength: 1,
  holdsColumns: 'unless a text gets longer',
  holdsSources: (view) => (isBound(view) ? 'columns and names' : 'nothing'),
} satisfies Partial<DdlProvider>;
