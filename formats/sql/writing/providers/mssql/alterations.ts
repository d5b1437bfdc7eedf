import type { Change, Column, ColumnDifference, DdlProvider, Difference, Schema, Table } from '../../provider.ts';
import { when } from '../../values.ts';
import { changesOf, compareColumns, differ } from '../common.ts';
import { convertColumnDefinition, getDefaultConstraintName, getDefaultValue, getType } from './columns.ts';
import { changeDescription, isDefaultSchema, quote, quoteText, standard, writeBatches } from './spelling.ts';
import { createDefaultConstraint } from './tables.ts';

const dropDatabase = (schema: Schema): readonly Change[] =>
  changesOf([schema], inBatches([`DROP SCHEMA IF EXISTS ${quote(schema.name)}`]), { isDrop: true });

/** A schema can't be renamed: all that is in it moves to a new one. */
const alterDatabase = ({ old, new: schema, isRenamed }: Difference<Schema>): readonly Change[] => {
  const descriptions = { old: when(!isRenamed, old.description), new: schema.description };
  const statements = [
    when(isRenamed && !isDefaultSchema(schema), `CREATE SCHEMA ${quote(schema.name)}`),
    when(isRenamed, transferObjects(old, schema)),
    when(isRenamed && !isDefaultSchema(old), `DROP SCHEMA ${quote(old.name)}`),
    when(differ(descriptions), changeDescription(descriptions, schema)),
  ];
  return changesOf([schema], inBatches(statements));
};

const transferObjects = (from: Schema, to: Schema): string => {
  const collect = (prefix: string, rows: string): string =>
    `SELECT @statements += ${quoteText(`ALTER SCHEMA ${quote(to.name)} TRANSFER ${prefix}${quote(from.name)}.`)}` +
    ` + QUOTENAME(name) + N';'\nFROM ${rows} AND schema_id = SCHEMA_ID(${quoteText(from.name)});`;
  return [
    "DECLARE @statements NVARCHAR(MAX) = N'';",
    collect('', 'sys.objects WHERE parent_object_id = 0 AND is_ms_shipped = 0'),
    collect('TYPE::', 'sys.types WHERE is_user_defined = 1'),
    'EXEC(@statements)',
  ].join('\n');
};

/** A named default stands behind the column here: the rows that are there need it at once. */
const addColumn = (column: Column, table: Table): readonly Change[] => {
  const [name, value] = [getDefaultConstraintName(column), getDefaultValue(column)];
  const definition =
    convertColumnDefinition(column, table) + when(name && value, ` CONSTRAINT ${quote(name)} DEFAULT ${value}`);
  const statements = [`ALTER TABLE ${standard.getFullName(table)} ADD ${definition}`, redescribe('', column, table)];
  return changesOf([table, column], inBatches(statements));
};

/** A default holds on to its column's type, so it leaves while that changes. */
const alterColumn = (difference: ColumnDifference, table: Table): readonly Change[] => {
  const { old, new: column, types, defaults, isRenamed } = difference;
  const tableName = standard.getFullName(table);
  const isDefaultMadeAnew =
    differ(defaults) || differ(types) || getDefaultConstraintName(old) !== getDefaultConstraintName(column);
  const renaming = [`${tableName}.${quote(old.name)}`, column.name, 'COLUMN'].map(quoteText).join(', ');
  const definition = `${quote(column.name)} ${types.new}${when(column.isRequired, ' NOT')} NULL`;
  const others = [
    when(isRenamed, `EXEC sp_rename ${renaming}`),
    when(differ(types) || old.isRequired !== column.isRequired, `ALTER TABLE ${tableName} ALTER COLUMN ${definition}`),
    when(isDefaultMadeAnew && defaults.new, createDefaultConstraint(column, table)),
    redescribe(old.description, column, table),
  ];
  const dropping = when(isDefaultMadeAnew && defaults.old, dropDefault(old, tableName));
  return [
    ...changesOf([table, column], inBatches([dropping]), { isDrop: !defaults.new }),
    ...changesOf([table, column], inBatches(others)),
  ];
};

/** Where the model has no name for it, the server made one up. */
const dropDefault = (column: Column, tableName: string): string => {
  const [name, statement] = [getDefaultConstraintName(column), `ALTER TABLE ${tableName} DROP CONSTRAINT `];
  if (name) return statement + quote(name);

  return (
    `DECLARE @statement NVARCHAR(MAX) = (SELECT ${quoteText(statement)} + QUOTENAME(name)\n` +
    `FROM sys.default_constraints WHERE parent_object_id = OBJECT_ID(${quoteText(tableName)})` +
    ` AND COL_NAME(parent_object_id, parent_column_id) = ${quoteText(column.name)});\nEXEC(@statement)`
  );
};

const redescribe = (old: string, { name, description }: Column, table: Table): string =>
  when(
    old !== description,
    changeDescription({ old, new: description }, table.schema, ['TABLE', table.name, 'COLUMN', name]),
  );

const inBatches = (statements: readonly string[]): readonly string[] =>
  statements.map((statement) => statement && writeBatches(statement));

export const alterations = {
  hydrateDropDatabase: (schema) => (isDefaultSchema(schema) ? undefined : schema),
  dropDatabase,
  alterDatabase,
  addColumn,
  hydrateAlterColumn: (columns, { schema }) =>
    compareColumns(columns, { getType: (column) => getType(column, schema), getDefault: getDefaultValue }),
  alterColumn,
} satisfies Partial<DdlProvider>;
