import type { Field, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';

/**
 * The statements of one dialect. Each is whole, with its terminator, or empty where the database has no such thing.
 * Their order, and turning those of deactivated items into comments, is the same for all and not a provider's business.
 */
export interface DdlProvider {
  /** Creates the schema's database where it is missing, and enters it. */
  readonly createDatabase: (schema: Schema) => string;
  readonly enterDatabase: (schema: Schema) => string;
  readonly createSchema: (schema: Schema) => string;
  /** Sequences, routines and tags. */
  readonly createSchemaObjects: (schema: Schema) => readonly Statement[];
  /** Where this is empty, columns of the type are written with what it stands for. */
  readonly createUdt: (type: Column, schema: Schema) => string;

  /** With its columns and descriptions, and these constraints. */
  readonly createTable: (table: Table, constraints: readonly Statement[]) => string;
  readonly createKeyConstraint: (key: Key, table: Table) => Constraint;
  readonly createCheckConstraint: (check: Check, table: Table) => Constraint;
  readonly createForeignKeyConstraint: (key: ForeignKey) => Constraint;
  /** One of the three above, for a table that stands already. */
  readonly addConstraint: (constraint: Constraint, table: SchemaObject) => string;
  readonly createIndex: (index: Index, table: Table) => string;

  readonly createView: (view: SqlView) => string;
  readonly createViewIndex: (index: Index, view: SqlView) => string;
}

/** What the model says of an item, by keyword. It may be a stranger's: see `values.ts`. */
export type Properties = Readonly<Record<string, unknown>>;

/** `owner` is the table or schema that the name belongs to: in some dialects it says whether case counts. */
export type Quote = (name: string, owner?: Pick<Named, 'properties'>) => string;

export interface Switched {
  readonly isActivated: boolean;
}

export interface Statement extends Switched {
  readonly statement: string;
}

export interface Constraint extends Statement {
  readonly name: string;
}

export interface Named extends Switched {
  /** As the database knows it, without quotes. */
  readonly name: string;
  readonly properties: Properties;
}

/** A container. What lies in none has a schema without a name. */
export interface Schema extends Named {
  readonly databaseName: string;
}

export interface SchemaObject extends Named {
  readonly id: Id;
  readonly schema: Schema;
  readonly properties: TreeItem;
}

export interface Table extends SchemaObject {
  readonly columns: readonly Column[];
  /** Those that don't stand behind a column. */
  readonly keys: readonly Key[];
  readonly checks: readonly Check[];
  readonly indexes: readonly Index[];
  /** The columns that a property of the table lists. */
  readonly findKeys: (list: unknown) => readonly KeyPart[];
}

/** Also what a user-defined type stands for. */
export interface Column extends Named {
  /** Of a reference, with the content of its definition. */
  readonly properties: Field;
  readonly description: string;
  readonly isRequired: boolean;
  /** What stands behind the column: a key of it alone that has no name and no options. */
  readonly isPrimaryKey: boolean;
  readonly isUnique: boolean;
  readonly userType?: Column | undefined;
}

export interface KeyPart extends Switched {
  readonly name: string;
  /** "descending", or what else the list lets a person say of each column. */
  readonly type?: string | undefined;
}

export interface Key extends Named {
  readonly keyType: 'PRIMARY KEY' | 'UNIQUE';
  readonly parts: readonly KeyPart[];
}

export interface Check extends Named {
  readonly expression: string;
}

export interface ForeignKey extends Named {
  readonly foreignTable: SchemaObject;
  readonly foreignKey: readonly KeyPart[];
  readonly primaryTable: SchemaObject;
  readonly primaryKey: readonly KeyPart[];
}

export interface Index extends Named {
  readonly keys: readonly KeyPart[];
  readonly include: readonly KeyPart[];
  readonly filterExpression: string;
}

export interface SqlView extends SchemaObject {
  /** As a person wrote it. Without one, the query is made of `columns` and `sources`. */
  readonly selectStatement: string;
  readonly columns: readonly ViewColumn[];
  /** The statement calls its columns otherwise than the view does. */
  readonly renamesColumns: boolean;
  readonly sources: readonly ViewSource[];
  /** Their rows follow each other in the view. */
  readonly partitionedTables: readonly SchemaObject[];
  readonly indexes: readonly Index[];
}

export interface ViewColumn extends Switched {
  readonly name: string;
  readonly source?: { readonly table: SchemaObject; readonly name: string } | undefined;
}

export interface ViewSource {
  readonly table: SchemaObject;
  /** What ties it to one of the sources before it. */
  readonly joinedBy?: ForeignKey | undefined;
}
