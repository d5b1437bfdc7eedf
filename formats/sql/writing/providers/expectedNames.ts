import type { ExpectedNames, Named, SchemaObject } from '../provider.ts';
import { joinFilled, when } from '../values.ts';

export interface Catalogue {
  /** Writes the name as a text, with the case that the database stores. */
  readonly write: (name: string, owner: Pick<Named, 'properties'>) => string;
  /** Reads a column with names in that case, where settings of the database may have kept another one. */
  readonly read?: (column: string) => string;
  /** The schema of objects that the script names without one. */
  readonly currentSchema: string;
  /** The database's list of all schemas, and the column with their names. */
  readonly schemas: readonly [list: string, name: string];
}

/** The condition by which the database's lists name this table. */
export const findRows = (
  { name, schema, properties }: SchemaObject,
  { write, read = asItIs, currentSchema }: Omit<Catalogue, 'schemas'>,
): string => {
  const isInSchema = schema.name
    ? `${read('TABLE_SCHEMA')} = ${write(schema.name, schema)}`
    : `TABLE_SCHEMA = ${currentSchema}`;
  return `${isInSchema} AND ${read('TABLE_NAME')} = ${write(name, { properties })}`;
};

const asItIs = (column: string): string => column;

/** An expression that counts how many of these names exist, and how many there must be. */
export const countExpected = ({ schemas, tables, columns }: ExpectedNames, catalogue: Catalogue) => {
  const {
    write,
    read = asItIs,
    schemas: [schemaList, schemaName],
  } = catalogue;
  const isIn = (table: SchemaObject): string => findRows(table, catalogue);
  const count = (list: string, conditions: readonly string[]): string =>
    when(conditions.length > 0, `(SELECT COUNT(*) FROM ${list} WHERE ${conditions.join('\n OR ')})`);
  const listColumns = (table: SchemaObject, names: readonly string[]): string =>
    `${isIn(table)} AND ${read('COLUMN_NAME')} IN (${names.map((name) => write(name, table)).join(', ')})`;
  const { ordered = [], plain = [] } = Object.groupBy(columns, ({ follower }) => (follower ? 'ordered' : 'plain'));
  const counts = [
    count(
      schemaList,
      schemas.map((schema) => `${read(schemaName)} = ${write(schema.name, schema)}`),
    ),
    count('INFORMATION_SCHEMA.TABLES', tables.map(isIn)),
    count('INFORMATION_SCHEMA.COLUMNS', [
      ...[...Map.groupBy(plain, ({ table }) => table)].map(([table, listed]) =>
        listColumns(
          table,
          listed.map(({ name }) => name),
        ),
      ),
      ...ordered.map(({ table, name, follower = '' }) => {
        const condition = listColumns(table, [follower]);
        const place = `(SELECT ORDINAL_POSITION FROM INFORMATION_SCHEMA.COLUMNS WHERE ${condition})`;
        return `${listColumns(table, [name])} AND ORDINAL_POSITION < ${place}`;
      }),
    ]),
  ];
  return { found: joinFilled(counts, '\n+ '), total: schemas.length + tables.length + columns.length };
};
