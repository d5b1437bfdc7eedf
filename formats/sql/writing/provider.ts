import type { Field, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import type { Versions } from '../../delta/delta.ts';
import type { ScriptJob } from '../../writing/writer.ts';
import type { NamesOfModel } from './translate.ts';
import type { Speaker } from './vocabulary/findForeign.ts';

/** One dialect. The order of its statements, and which of them become comments, is the same for all. */
export interface DdlProvider extends Hydration, Creation, Alteration {
  readonly commentIfDeactivated: (statement: string, item: Switched) => string;
  readonly quoteName: Quote;
  /** An expression or a query, as a person or another database has written it. */
  readonly translate: (sql: string, names?: NamesOfModel) => string;
  readonly speaker: Speaker;
  /** Empty where a column has none. */
  readonly getDefault: (column: Column) => string;
}

export interface DdlJob extends ScriptJob {
  readonly provider: DdlProvider;
}

/** Each takes what is described alike for all dialects, and fits it to what this database can do. */
interface Hydration {
  readonly hydrateDatabase: (schema: Schema) => Database;
  readonly hydrateSchema: (schema: Schema) => Schema;
  /** A reference has the content of its definition by then. */
  readonly hydrateJsonSchemaColumn: (field: Field) => Field;
  readonly hydrateColumn: (column: Column) => Column;
  /** Nothing for one that the database has no use for. */
  readonly hydrateIndex: (index: Index, table: SchemaObject) => Index | undefined;
  readonly hydrateTable: (table: Table) => Table;
  readonly hydrateView: (view: SqlView) => SqlView;
  readonly hydrateViewIndex: (index: Index, view: SchemaObject) => Index | undefined;
}

/** A statement is whole, with its terminator, or empty where the database has no such thing. */
interface Creation {
  /** Where it is missing. It is entered, too. */
  readonly createDatabase: (database: Database) => string;
  readonly enterDatabase: (database: Database) => string;
  readonly createSchema: (schema: Schema) => string;
  /** Sequences, routines and tags. */
  readonly createSchemaObjects: (schema: Schema) => readonly ObjectStatement[];
  /** Where this is empty, columns of the type are written with what it stands for. */
  readonly createUdt: (type: Column, schema: Schema) => string;
  /** A type whose values are rows, for parameters of routines. Empty where the database has none. */
  readonly createTableType: (type: Column, columns: readonly Column[], schema: Schema) => string;

  /** With its columns and descriptions, and these constraints. */
  readonly createTable: (table: Table, constraints: readonly Statement[]) => string;
  readonly convertColumnDefinition: (column: Column, table: Table) => string;
  readonly createKeyConstraint: (key: Key, table: Table) => Constraint;
  readonly createCheckConstraint: (check: Check, table: Table) => Constraint;
  readonly createForeignKeyConstraint: (key: ForeignKey) => Constraint;
  /** A key or a check, for a table that stands already. */
  readonly addConstraint: (constraint: Constraint, table: SchemaObject) => string;
  readonly createForeignKey: (key: ForeignKey) => Statement;
  readonly createIndex: (index: Index, table: Table) => string;

  readonly createView: (view: SqlView) => string;
  readonly createViewIndex: (index: Index, view: SqlView) => string;
  readonly createDualityView: (view: SqlView) => string;
}

/** What changes a database that stands. To drop or alter a container is to do so to its schema: others share its database. */
interface Alteration {
  /** Nothing for a schema that every database has. */
  readonly hydrateDropDatabase: (schema: Schema) => Schema | undefined;
  readonly dropDatabase: (schema: Schema) => readonly Change[];
  readonly hydrateAlterDatabase: (schemas: Versions<Schema>) => Difference<Schema>;
  readonly alterDatabase: (difference: Difference<Schema>) => readonly Change[];
  /** Otherwise all that is in one moves to another, and loses its rights. */
  readonly canRenameSchemas: boolean;
  readonly addColumn: (column: Column, table: Table) => readonly Change[];
  readonly hydrateAlterColumn: (columns: Versions<Column>, table: SchemaObject) => ColumnDifference;
  readonly alterColumn: (difference: ColumnDifference, table: Table) => readonly Change[];
  readonly dropColumn: (column: Column, table: Table) => readonly Change[];

  readonly dropTable: (table: Table) => readonly Change[];
  /** Where a table keeps the rows that it had before. Without a name where the server has made one up. */
  readonly findHistory: (table: Table) => HistoryTable | undefined;
  /** On with a history, off without. */
  readonly switchHistory: (table: Table, history: HistoryTable | undefined) => readonly Change[];
  /** Gives rows without a value the default that the column is to have. Empty if it has none. */
  readonly fillHistory: (column: Column, history: HistoryTable) => readonly Change[];
  /** A computed column of the table, with its values. */
  readonly addToHistory: (column: Column, table: Table, history: HistoryTable) => readonly Change[];
  /** To another schema. */
  readonly canMoveTables: boolean;
  /** Its name, its schema, its description, and whatever else the database can change of one that stands. */
  readonly alterTable: (tables: Versions<Table>) => readonly Change[];
  readonly dropConstraint: (constraint: StandingConstraint, table: SchemaObject) => readonly Change[];
  readonly dropIndex: (index: Index, table: SchemaObject) => readonly Change[];
  readonly dropView: (view: SqlView) => readonly Change[];
  /** What can't change in the tables that a view reads, as long as it stands. */
  readonly holdsSources: (view: SqlView) => 'nothing' | 'columns' | 'columns and names';
  readonly dropUdt: (type: Column, schema: Schema) => readonly Change[];
  /** Keys, checks and defaults give up their names. Empty where each table has names of its own for them. */
  readonly renameConstraint: (names: Versions<string>, owner: Pick<SchemaObject, 'schema'>) => readonly Change[];
  /** Whether the database refuses one of the others as long as this foreign key stands. */
  readonly isInTheWay: (key: RelationshipRecord, others: readonly RelationshipRecord[]) => boolean;
  /** Whether a column that counts can be added to a table that has rows. */
  readonly canNumberRows: boolean;
  /** Whether a column can be made one that must be filled. */
  readonly canRequireValues: boolean;
  /** Stops a script that has changed nothing yet, unless all of these are there. */
  readonly refuseOtherDatabase: (expected: ExpectedNames) => readonly Change[];
  /** The same for rows that lack a value. */
  readonly refuseRows: (rows: RefusedRows) => readonly Change[];
  /** The same for rows that don't fit something new. Empty where they needn't, or do for sure. */
  readonly refuseMisfits: (misfits: Misfits) => readonly Change[] | typeof onlyLate;
  /** Some clients begin with settings under which parts of the script fail. */
  readonly beginAlteration: string;
  /** Clients that go on after an error have skipped all up to here. */
  readonly endRefusal: readonly Change[];
  /** How long a text may be whose type doesn't say. */
  readonly plainLength: number;
  /** Keys, checks and indexes must be away while a column of theirs changes its type. */
  readonly holdsColumns: boolean;
  /** Whether a column that stands can get the new type, if its values allow that. */
  readonly canConvert: (types: Versions<string>) => boolean;
  readonly isDropInStatements: (changes: readonly Change[]) => boolean;
}

export interface Change extends Statement {
  /** Something that a person made is gone afterwards. */
  readonly isDrop?: boolean | undefined;
  /** Rows or their values are gone, too. */
  readonly losesData?: boolean | undefined;
  /** It fails if rows don't fulfil that. */
  readonly demand?: Demand | undefined;
  /** The schema, table or column that it drops or gives another name. */
  readonly expects?: Id | undefined;
}

export type HistoryTable = Pick<SchemaObject, 'name' | 'schema'>;

/** What a database has that a script was written for. */
export interface ExpectedNames {
  readonly schemas: readonly Schema[];
  readonly tables: readonly SchemaObject[];
  readonly columns: readonly ExpectedColumn[];
  readonly message: string;
}

export interface ExpectedColumn {
  readonly table: SchemaObject;
  readonly name: string;
  /** A column that stands somewhere behind it. */
  readonly follower?: string | undefined;
}

/** By the names that columns are to have. */
export type Demand =
  | { readonly kind: 'type'; readonly tableId: Id; readonly name: string }
  | {
      readonly kind: 'key';
      readonly tableId: Id;
      readonly name: string;
      readonly columns: readonly string[];
      /** It is only about rows that fulfil this. */
      readonly filter?: string | undefined;
    }
  | { readonly kind: 'check'; readonly tableId: Id; readonly name: string; readonly expression: string }
  | { readonly kind: 'foreign key'; readonly key: ForeignKey };

export interface RefusedRows {
  readonly table: Table;
  /** Only rows without a value here. All rows if there is none. */
  readonly column: Column | undefined;
  /** As it is to be. */
  readonly wanted: Column;
  /** What the person reads who runs the script. */
  readonly message: string;
}

/** No query finds such rows beforehand: the change itself fails on them. */
export const onlyLate = 'only late';

/** What breaks a new type, key, check or foreign key. */
export type Misfits = { readonly table: Table; readonly message: string } & (
  | { readonly kind: 'type'; readonly values: readonly RowValue[] }
  | {
      readonly kind: 'key';
      readonly values: readonly RowValue[];
      /** Only these rows. The values are those of all columns that it names. */
      readonly filter?: { readonly expression: string; readonly values: readonly RowValue[] } | undefined;
    }
  | { readonly kind: 'check'; readonly expression: string; readonly values: readonly RowValue[] }
  | {
      readonly kind: 'foreign key';
      readonly values: readonly RowValue[];
      /** Nothing for one that is only created. */
      readonly parent: { readonly table: Table; readonly values: readonly RowValue[] } | undefined;
    }
);

/** What the rows that are there have in a column. */
export interface RowValue {
  /** As it stands. Nothing for a new one. */
  readonly old: Column | undefined;
  readonly new: Column;
}

/** A constraint of a table that stands, as it can be found there. */
export interface StandingConstraint extends Switched {
  readonly kind: Key['keyType'] | 'CHECK' | 'FOREIGN KEY';
  /** Empty where the database has made one up. */
  readonly name: string;
  readonly columns: readonly string[];
}

export interface Difference<Item> extends Versions<Item> {
  readonly isRenamed: boolean;
  readonly isDescribedAnew: boolean;
}

/** As the dialect writes them: two types of the model may be one here. */
export interface ColumnDifference extends Difference<Column> {
  readonly types: Versions<string>;
  readonly defaults: Versions<string>;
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

export interface ObjectStatement extends Statement {
  /** The same under another name. */
  readonly id: Id;
  /** With its kind: `SEQUENCE sales.numbers`. */
  readonly name: string;
  readonly fullName: string;
  /** What the model says of it. */
  readonly row: Properties;
  /** Changes one that stands, of which the old model says that. Where it is missing, the statement itself replaces it. */
  readonly alter?: ((before: Properties) => string) | undefined;
  /** Makes it of one that has another name, and leaves nothing but perhaps that. */
  readonly succeed?: ((oldName: string) => string) | undefined;
  readonly leavesPredecessor?: boolean | undefined;
  readonly drop: string;
  /** It has counted up to a number that no script knows. */
  readonly isCounter?: boolean;
  /** SQL in it that the database checks at once: what that reads must stand before it. */
  readonly query?: string;
}

export interface Constraint extends Statement {
  readonly name: string;
}

export interface Named extends Switched {
  /** As the database knows it, without quotes. */
  readonly name: string;
  readonly properties: Properties;
}

export type Database = Named;

/** A container. What lies in none has a schema without a name. */
export interface Schema extends Named {
  readonly description: string;
  readonly databaseName: string;
}

export interface SchemaObject extends Named {
  readonly id: Id;
  readonly schema: Schema;
  readonly properties: TreeItem;
  /** From a column down to the field, also inside of a definition, which each reference has the content of. */
  readonly findWay: (fieldId: Id) => readonly Field[];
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
  /** What the database lacks of it, which is why it is off. */
  readonly foreign?: string | undefined;
}

export interface ForeignKey extends Named {
  readonly properties: RelationshipRecord;
  /** All of the model: some databases let a change reach a table in one way only. */
  readonly others: readonly RelationshipRecord[];
  readonly foreignTable: SchemaObject;
  readonly foreignKey: readonly KeyPart[];
  readonly primaryTable: SchemaObject;
  readonly primaryKey: readonly KeyPart[];
}

export interface Index extends Named {
  readonly keys: readonly KeyPart[];
  readonly include: readonly KeyPart[];
  readonly filterExpression: string;
  /** What the database lacks of that, which is why the index is off. */
  readonly foreign?: string | undefined;
}

export interface SqlView extends SchemaObject {
  /** As a person wrote it. Without one, the query is made of `columns` and `sources`. */
  readonly selectStatement: string;
  /** What the database lacks of that, which is why the view is off. */
  readonly foreign?: string | undefined;
  /** Another view that is off for such a reason, without which this one can't be. */
  readonly refusedSource?: string | undefined;
  readonly columns: readonly ViewColumn[];
  /** The statement calls its columns otherwise than the view does. */
  readonly renamesColumns: boolean;
  readonly sources: readonly ViewSource[];
  /** Their rows follow each other in the view. */
  readonly partitionedTables: readonly SchemaObject[];
  readonly indexes: readonly Index[];
}

export interface ViewColumn extends Switched {
  readonly id: Id;
  readonly name: string;
  readonly description: string;
  readonly source?: { readonly table: SchemaObject; readonly name: string } | undefined;
}

export interface ViewSource {
  readonly table: SchemaObject;
  /** What ties it to one of the sources before it. */
  readonly joinedBy?: ForeignKey | undefined;
}
