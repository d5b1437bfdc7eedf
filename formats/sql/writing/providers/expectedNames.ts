import type { ExpectedNames, ListedNames, OwnName } from '../provider.ts';
import type { Named, SchemaObject } from '../sqlObjects.ts';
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
  /** The rows by which a list of the database names the index. Nothing if there is no such list. */
  readonly findIndex?: (index: OwnName) => string;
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

/** An expression that counts how many of these names are as expected, and how many there must be. */
export const countExpected = ({ absent, ...expected }: Omit<ExpectedNames, 'message'>, catalogue: Catalogue) => {
  const present = { ...expected.present, indexes: catalogue.findIndex ? expected.present.indexes : [] };
  const [found, refused] = [present, absent].map((names) => joinFilled(countNames(names, catalogue), '\n+ ')) as [
    string,
    string,
  ];
  return {
    found: (found || '0') + when(refused, `\n- (${refused})`),
    total: Object.values(present).flat().length,
  };
};

const countNames = (
  { schemas, tables, columns, constraints, indexes }: ListedNames,
  catalogue: Catalogue,
): readonly string[] => {
  const {
    write,
    read = asItIs,
    schemas: [schemaList, schemaName],
    findIndex,
  } = catalogue;
  const count = (list: string, conditions: readonly string[]): string =>
    when(conditions.length > 0, `(SELECT COUNT(*) FROM ${list} WHERE ${conditions.join('\n OR ')})`);
  const isIn = (table: SchemaObject): string => findRows(table, catalogue);
  return [
    count(
      schemaList,
      schemas.map((schema) => `${read(schemaName)} = ${write(schema.name, schema)}`),
    ),
    count('INFORMATION_SCHEMA.TABLES', tables.map(isIn)),
    count(
      'INFORMATION_SCHEMA.COLUMNS',
      [...Map.groupBy(columns, ({ table }) => table)].map(([table, listed]) => {
        const names = listed.map(({ name }) => write(name, table)).join(', ');
        return `${isIn(table)} AND ${read('COLUMN_NAME')} IN (${names})`;
      }),
    ),
    count(
      'INFORMATION_SCHEMA.TABLE_CONSTRAINTS',
      constraints.map(
        ({ table, name }) =>
          `${isIn(table)} AND ${name ? `${read('CONSTRAINT_NAME')} = ${write(name, table.schema)}` : "CONSTRAINT_TYPE = 'PRIMARY KEY'"}`,
      ),
    ),
    ...(findIndex ? indexes.map((index) => `(SELECT COUNT(*) FROM ${findIndex(index)})`) : []),
  ];
};
