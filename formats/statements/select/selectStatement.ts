/** The tables and columns of a SELECT statement. */
export interface SelectStatementAst {
  /** All tables and views that columns can come from, including those in derived tables and WITH clauses. */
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
  /** The name of a table in `from`, or its alias. */
  readonly tableName?: string;
  readonly alias?: string;
  /** Columns that a star leaves out: `* EXCLUDE (a)`. */
  readonly except?: readonly string[];
  /** The type that its values get: `a::text`. */
  readonly castTo?: string;
  /** Whether a star shows columns of the same name only once, since they are what joins the tables. */
  readonly isMerged?: boolean;
}

/** An item that isn't a column of any table. */
interface ExpressionItem {
  readonly expression: string;
  readonly alias?: string;
}

export const isColumn = (item: SelectItem): item is ColumnItem => 'name' in item;

/** The type that a value gets, with its sizes: `numeric(9, 2)`, `timestamp(3) with time zone`. */
export const typeOfCast = /[a-z]\w*(?: varying| precision)?(?:\s*\([\w\s,]*\))?(?: with(?:out)? time zone)?/i;

/**
 * More columns than a database allows. If each query uses the stars of the one before twice, they would fill any
 * memory.
 */
export const mostColumns = 5000;
