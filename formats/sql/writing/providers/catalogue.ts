import type { Sign } from '../provider.ts';
import type { Named, SchemaObject } from '../sqlObjects.ts';

/** How a database lists its names. */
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

/** The rows of the database's lists that have this name. */
export const findSign = ({ schema, table, column }: Sign, catalogue: Catalogue): string => {
  const { write, read = asItIs, schemas } = catalogue;
  if (!table) return `${schemas[0]} WHERE ${read(schemas[1])} = ${write(schema.name, schema)}`;
  return column === undefined
    ? `INFORMATION_SCHEMA.TABLES WHERE ${findRows(table, catalogue)}`
    : `INFORMATION_SCHEMA.COLUMNS WHERE ${findRows(table, catalogue)} AND ${read('COLUMN_NAME')} = ${write(column, table)}`;
};
