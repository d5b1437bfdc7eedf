import type { WrittenDialect } from '../../../config/writtenDialect.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import type { Versions } from '../../delta/delta.ts';
import type { ScriptJob } from '../../writing/writer.ts';
import type { NamesOfModel } from './translate.ts';
import type { Speaker } from './vocabulary/findForeign.ts';
import type {
  Quote,
  Switched,
  Statement,
  ObjectStatement,
  Constraint,
  Database,
  Schema,
  SchemaObject,
  Table,
  Column,
  Key,
  Check,
  ForeignKey,
  Index,
  SqlView,
} from './sqlObjects.ts';

/**
 * Everything that is specific to one dialect. The order of statements, and which of them become comments, is the same
 * for all.
 */
export interface DdlProvider extends Hydration, Creation, Alteration {
  readonly commentIfDeactivated: (statement: string, item: Switched) => string;
  readonly quoteName: Quote;
  /** Translates an expression or a query, as a person or another database has written it. */
  readonly translate: (sql: string, names?: NamesOfModel) => string;
  readonly speaker: Speaker;
  /** Empty if a column has none. */
  readonly getDefault: (column: Column) => string;
}

export interface DdlJob extends ScriptJob {
  readonly provider: DdlProvider;
  readonly dialect: WrittenDialect;
  /** Says why the database takes no foreign key for a relationship. Nothing if it does. */
  readonly findKeyFault: (relationship: RelationshipRecord) => string | undefined;
  /** Whether tables are there before the script. Their columns may be in another order than in the model. */
  readonly isUpdate?: boolean;
  /** Whether the database has the functions that an import has left out. Only a new one lacks them. */
  readonly hasFunctions?: boolean;
}

/** Functions that fit the common description of an object to what this database can do. */
interface Hydration {
  readonly hydrateDatabase: (schema: Schema) => Database;
  readonly hydrateSchema: (schema: Schema) => Schema;
  /** References have the content of their definitions here. */
  readonly hydrateJsonSchemaColumn: (field: Field) => Field;
  readonly hydrateColumn: (column: Column) => Column;
  /** Nothing if the database has no use for the index. */
  readonly hydrateIndex: (index: Index, table: SchemaObject) => Index | undefined;
  readonly hydrateTable: (table: Table) => Table;
  readonly hydrateView: (view: SqlView) => SqlView;
  readonly hydrateViewIndex: (index: Index, view: SchemaObject) => Index | undefined;
}

/**
 * Functions that write statements. A statement is complete, with its terminator, or empty if the database has no such
 * thing.
 */
interface Creation {
  /** Creates the database if it is missing, and enters it. */
  readonly createDatabase: (database: Database) => string;
  readonly enterDatabase: (database: Database) => string;
  readonly createSchema: (schema: Schema) => string;
  /** Creates sequences, routines and tags. */
  readonly createSchemaObjects: (schema: Schema) => readonly ObjectStatement[];
  /** If this is empty, columns of the type are written with its underlying type. */
  readonly createUdt: (type: Column, schema: Schema) => string;
  /** Creates a type whose values are rows, for parameters of routines. Empty if the database has no such types. */
  readonly createTableType: (type: Column, columns: readonly Column[], schema: Schema) => string;

  /** Creates a table with its columns and descriptions, and these constraints. */
  readonly createTable: (table: Table, constraints: readonly Statement[]) => string;
  /** Whether that statement has the indexes of the table, too. */
  readonly hasIndexesInside: (table: Table) => boolean;
  readonly convertColumnDefinition: (column: Column, table: Table) => string;
  readonly createKeyConstraint: (key: Key, table: Table) => Constraint;
  readonly createCheckConstraint: (check: Check, table: Table) => Constraint;
  readonly createForeignKeyConstraint: (key: ForeignKey) => Constraint;
  /** Adds a key or a check to an existing table. */
  readonly addConstraint: (constraint: Constraint, table: SchemaObject) => string;
  readonly createForeignKey: (key: ForeignKey) => Statement;
  /** Adds an index to an existing table. */
  readonly createIndex: (index: Index, table: Table) => string;

  readonly createView: (view: SqlView) => string;
  readonly createViewIndex: (index: Index, view: SqlView) => string;
  readonly createDualityView: (view: SqlView) => string;
}

/**
 * Functions that change an existing database. Dropping or altering a container means its schema, since others share its
 * database.
 */
interface Alteration {
  /** Nothing for a schema that every database has. */
  readonly hydrateDropDatabase: (schema: Schema) => Schema | undefined;
  readonly dropDatabase: (schema: Schema) => readonly Change[];
  readonly hydrateAlterDatabase: (schemas: Versions<Schema>) => Difference<Schema>;
  readonly alterDatabase: (difference: Difference<Schema>) => readonly Change[];
  /** If not, all objects of a schema are moved to a new one, and lose their rights. */
  readonly canRenameSchemas: boolean;
  readonly addColumn: (column: Column, table: Table) => readonly Change[];
  /** Adds a column unless the table has one of this name. */
  readonly addMissingColumn: (column: Column, table: Table) => readonly Change[];
  readonly hydrateAlterColumn: (columns: Versions<Column>, table: SchemaObject) => ColumnDifference;
  readonly alterColumn: (difference: ColumnDifference, table: Table) => readonly Change[];
  readonly dropColumn: (column: Column, table: Table) => readonly Change[];
  /**
   * Makes an ordinary column of a computed one, with the values that it shows. It keeps its name, and a second run keeps
   * what people have entered since.
   */
  readonly storeValues: (columns: Versions<Column>, table: Table) => readonly Change[];

  readonly dropTable: (table: Table) => readonly Change[];
  /** The table with the old rows of a table. It has no name here if the server generated one. */
  readonly findHistory: (table: Table) => HistoryTable | undefined;
  /** Gives an existing table the period that a history needs. */
  readonly addPeriod: (tables: Versions<Table>) => readonly Change[];
  /** Makes ordinary columns of those with the period. If they are to be deleted, that comes first: nobody fills them. */
  readonly dropPeriod: (tables: Versions<Table>) => readonly Change[];
  /** Switches the history on, or off without one, either for good or only for a change of the table. */
  readonly switchHistory: (
    table: Table,
    history: HistoryTable | undefined,
    duration: 'for good' | 'for now',
  ) => readonly Change[];
  /** Gives rows without a value the future default of the column. Empty if it has none. */
  readonly fillHistory: (column: Column, history: HistoryTable) => readonly Change[];
  /** Adds a computed column of the table to the history, with its values. */
  readonly addToHistory: (column: Column, table: Table, history: HistoryTable) => readonly Change[];
  /** Whether a table can be moved to another schema. */
  readonly canMoveTable: (entity: TreeItem) => boolean;
  /** Whether the database refuses all changes of the table inside of a transaction. */
  readonly changesAlone: (table: SchemaObject) => boolean;
  /** Makes a table anew with these columns and the rows that it has. */
  readonly remakeTable: (table: Table) => readonly Change[];
  /** Changes the name, the schema, the description, and other properties that the database can change. */
  readonly alterTable: (tables: Versions<Table>) => readonly Change[];
  /** Changes the options of a table once it has its columns. */
  readonly alterOptions: (tables: Versions<Table>) => readonly Change[];
  /** The keywords of the options that statements change in an existing table. */
  readonly listAlterableOptions: (tables: Versions<Table>) => readonly string[];
  /** The keywords of options that a table keeps for good, and that decide how its keys and indexes are written. */
  readonly fixedOptions: readonly string[];
  /** The keywords of what `alterColumn` changes, beside what all databases change in a column. */
  readonly alterableOptionsOfColumns: readonly string[];
  /** Adds a key or a check unless the table has it. One without a name is found by its columns. */
  readonly addMissingKey: (
    key: Constraint,
    place: Pick<ExistingConstraint, 'kind' | 'columns'>,
    table: Table,
  ) => string;
  readonly dropConstraint: (constraint: ExistingConstraint, table: SchemaObject) => readonly Change[];
  /**
   * Whether the name is of the kind that the server makes up for a constraint without one. It stays when the table or a
   * column is renamed, and in some databases it differs in each copy.
   */
  readonly isGeneratedName: (constraint: Pick<ExistingConstraint, 'kind' | 'name'>) => boolean;
  /** Drops a foreign key if the table has one of this name. */
  readonly dropPossibleKey: (name: string, table: SchemaObject) => readonly Change[];
  readonly dropIndex: (index: Index, table: SchemaObject) => readonly Change[];
  readonly dropView: (view: SqlView) => readonly Change[];
  /**
   * Changes a view where it stands, so that it keeps its rights, triggers and policies. Nothing if the database can only
   * make it anew.
   * @param needsQuery whether more changes than its description and who may see it
   */
  readonly alterView: (views: Versions<SqlView>, needsQuery: boolean) => string | undefined;
  /** What can't change in the tables of a view as long as the view exists. */
  readonly holdsSources: (view: SqlView) => 'nothing' | 'columns' | 'columns and names';
  readonly dropUdt: (type: Column, schema: Schema) => readonly Change[];
  /** Whether names of keys, checks and defaults are unique within a schema, and not only in their table. */
  readonly sharesNames: boolean;
  /** Renames a default so that another one can have its name. Empty if defaults have none. */
  readonly renameConstraint: (names: Versions<string>, owner: Pick<SchemaObject, 'schema'>) => readonly Change[];
  /** Whether the database refuses one of the others as long as this foreign key exists. */
  readonly isInTheWay: (key: RelationshipRecord, others: readonly RelationshipRecord[]) => boolean;
  /** Whether a column that numbers itself can be added to a table that has rows. */
  readonly canNumberRows: boolean;
  /** Whether existing columns of the table can be made required. */
  readonly canRequireValues: (table: Table) => boolean;
  /** Stops the script if rows lack a value. Empty if the database refuses them, and takes everything back. */
  readonly refuseRows: (rows: RefusedRows) => readonly Change[];
  /** Stops the script if it has run before. Empty where that fails by itself, and changes nothing. */
  readonly refuseSecondRun: (sign: Sign, message: string) => readonly Change[];
  /** Whether the database refuses rows that break a key, a check or a foreign key. */
  readonly enforcesKeys: boolean;
  /**
   * Stops the script if values have no place in the new type of a column, where the server would lose them without a word.
   */
  readonly refuseLostValues: (columns: Versions<Column>, table: Table) => readonly Change[];
  /** Sets what the script needs, since some clients begin with other settings. */
  readonly beginScript: string;
  /**
   * Writes statements of which none runs after one that fails. All are taken back then, if the database can do that with
   * such statements.
   */
  readonly keepTogether: (statements: readonly WrittenChange[]) => readonly string[];
  /** Whether `keepTogether` takes back what was done before an error. */
  readonly undoesFailures: boolean;
  /** If not, a person runs the statements for each database in another connection. */
  readonly canChangeDatabase: boolean;
  /** The length of a text whose type doesn't give one. */
  readonly plainLength: number;
  /** Whether keys, checks and indexes must be removed while one of their columns changes its type. */
  readonly holdsColumns: 'always' | 'unless a text gets longer' | 'never';
  /** Whether an existing column can get the new type, if its values allow that. */
  readonly canConvert: (types: Versions<string>) => boolean;
}

export interface Change extends Statement {
  /**
   * Why the database can't make this change, so that it is a comment for a person. Whoever asked for the script is
   * warned of it. Mere notes and what is deactivated have no such reason.
   */
  readonly leftOut?: string | undefined;
  /** What whoever asked for the script has to know of a comment that says it already. */
  readonly warning?: string | undefined;
  /** Whether a person has to make it by hand, and may need for that what the script is to delete. */
  readonly needsValues?: boolean;
  /** Whether the change drops something that a person has made. */
  readonly isDrop?: boolean | undefined;
  /** Whether rows or values are lost, too. */
  readonly losesData?: boolean | undefined;
  /** Whether the change begins in any database, and goes on in that of its schema. */
  readonly entersDatabase?: boolean;
  /** What a comment says instead where the same script also deletes. Without this, it is true in any case. */
  readonly afterDeletions?: Pick<Change, 'statement' | 'warning'> | undefined;
  /** Whether the table has to be made anew for the change, which has no statement of its own. */
  readonly needsNewTable?: boolean;
  /** Whether it has several statements, of which none may run without the others. */
  readonly isWhole?: boolean;
  /** Whether it is a comment for a person who has run the rest. It may have a transaction of its own. */
  readonly comesLast?: boolean;
  /** Whether the database refuses the change inside of a transaction. */
  readonly runsAlone?: boolean | undefined;
  /** Whether rows may refuse it that a person has to change first, so that the rest must not wait for it. */
  readonly followsCommit?: boolean | undefined;
}

/** The text of a change, which may be a comment. */
export interface WrittenChange extends Pick<Change, 'runsAlone' | 'isWhole' | 'followsCommit'> {
  readonly statement: string;
}

export type HistoryTable = Pick<SchemaObject, 'name' | 'schema'>;

/** A name that tells whether a script has run: that of a schema, a table or a column. */
export interface Sign {
  readonly schema: Schema;
  readonly table?: SchemaObject;
  readonly column?: string;
  /** Whether it is only there after the script, and not only before. */
  readonly isNew?: boolean;
}

export interface ExistingForeignKey {
  /** Without columns if only its name is known. */
  readonly constraint: ExistingConstraint;
  readonly table: SchemaObject;
  readonly parentId: Id;
}

export interface RefusedRows {
  readonly table: Table;
  /** Only rows without a value in this column. If it is missing, all rows. */
  readonly column: Column | undefined;
  /** The message for the person who runs the script. */
  readonly message: string;
}

/** An existing constraint, with what is needed to find it. */
export interface ExistingConstraint extends Switched {
  readonly kind: Key['keyType'] | 'CHECK' | 'FOREIGN KEY';
  /** Empty if the database generated one. */
  readonly name: string;
  /** Those that the database has in it: the switched-off ones aren't. */
  readonly columns: readonly string[];
}

export interface Difference<Item> extends Versions<Item> {
  readonly isRenamed: boolean;
  readonly isDescribedAnew: boolean;
}

/** The types as the dialect writes them: two types of the model may be the same here. */
export interface ColumnDifference extends Difference<Column> {
  readonly types: Versions<string>;
  readonly defaults: Versions<string>;
}
