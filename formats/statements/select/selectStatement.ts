/** What a SELECT statement reads. */
export interface SelectStatementAst {
  /** Every table or view that columns can come from, those inside of derived tables and WITH clauses included. */
  readonly from: readonly FromItem[];
  readonly selectItems: readonly SelectItem[];
}

/** Names have no quotes. */
export interface FromItem {
  readonly table: string;
  readonly alias?: string;
  readonly schemaName?: string;
  readonly databaseName?: string;
}

export type SelectItem = ColumnItem | ExpressionItem;

export interface ColumnItem {
  /** "*" for all columns, of one table if there is a `tableName`. */
  readonly name: string;
  /** A table of `from`, or its alias. */
  readonly tableName?: string;
  readonly alias?: string;
  /** The columns that are not among all: `* EXCLUDE (a)`. */
  readonly except?: readonly string[];
}

/** An item that is no column of any table. */
interface ExpressionItem {
  readonly expression: string;
  readonly alias?: string;
}

export const isColumn = (item: SelectItem): item is ColumnItem => 'name' in item;

/** More than a database allows. Queries that each take the stars of the one before twice would fill any memory. */
export const mostColumns = 5000;
