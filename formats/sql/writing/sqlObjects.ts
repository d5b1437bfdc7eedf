import type { Field, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';

/** The model's values of an item, by keyword. They may come from anywhere, so see `values.ts`. */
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
  /** The same id under another name. */
  readonly id: Id;
  /** The name with the kind of object: `SEQUENCE sales.numbers`. */
  readonly name: string;
  readonly fullName: string;
  /** The model's values of the object. */
  readonly row: Properties;
  /** Changes an existing object, given its old values. Without it, the statement itself replaces the object. */
  readonly alter?: ((before: Properties) => string) | undefined;
  /** Creates the object from an existing one with another name, of which at most the name remains. */
  readonly succeed?: ((oldName: string) => string) | undefined;
  readonly leavesPredecessor?: boolean | undefined;
  readonly drop: string;
  /** Whether the object counts, so that its current number is only in the database. */
  readonly isCounter?: boolean;
  /** SQL in the statement that the database checks at once: everything that it reads must exist before. */
  readonly query?: string;
}

export interface Constraint extends Statement {
  readonly name: string;
}

export interface Named extends Switched {
  /** The name in the database, without quotes. */
  readonly name: string;
  readonly properties: Properties;
}

export type Database = Named;

/** A container. Objects without one have a schema without a name. */
export interface Schema extends Named {
  readonly description: string;
  readonly databaseName: string;
}

export interface SchemaObject extends Named {
  readonly id: Id;
  readonly schema: Schema;
  readonly properties: TreeItem;
  /** The fields on the way from a column to a field, including those in definitions. */
  readonly findWay: (key: Properties) => readonly Field[];
}

export interface Table extends SchemaObject {
  readonly columns: readonly Column[];
  /** Keys that aren't part of a column's definition. */
  readonly keys: readonly Key[];
  readonly checks: readonly Check[];
  readonly indexes: readonly Index[];
  /** In small letters, names that a statement can't make up for the table or a column, beside those of its columns. */
  readonly takenNames?: readonly string[];
  /** Whether keys use the column, before or after an update. */
  readonly isUsedByKey?: (column: Column) => boolean;
  /** Finds the columns that a property of the table lists. */
  readonly findKeys: (list: unknown) => readonly KeyPart[];
}

/** A column, or the underlying type of a user-defined type. */
export interface Column extends Named {
  /** For a reference, with the content of its definition. */
  readonly properties: Field;
  readonly description: string;
  readonly isRequired: boolean;
  /**
   * Whether the column's definition includes the primary key. Such a key has only this column, no name and no options.
   */
  readonly isPrimaryKey: boolean;
  readonly isUnique: boolean;
  /** Whether the database itself gives rows their values. */
  readonly isFilled?: boolean;
  /** What the database lacks of its expression. The column is made without that, so no row has a value. */
  readonly foreign?: string | undefined;
  readonly userType?: UserType | undefined;
}

/** A type with a name of its own. */
export interface UserType extends Column {
  /** The schema that a script has named for it. Nothing if each schema has the types that its tables use. */
  readonly schema: Schema | undefined;
}

export interface KeyPart extends Switched, Pick<Column, 'foreign'> {
  readonly name: string;
  /** "descending", or another choice that the list offers for each column. */
  readonly type?: string | undefined;
}

export interface Key extends Named {
  readonly keyType: 'PRIMARY KEY' | 'UNIQUE';
  /** A column that the key has lost, for which it is deactivated. */
  readonly lost?: string | undefined;
  /** What the database lacks of the expression of a column, for which the key is deactivated. */
  readonly foreign?: string | undefined;
  readonly parts: readonly KeyPart[];
}

export interface Check extends Named {
  readonly expression: string;
  /** Parts that the database doesn't know, for which the constraint is deactivated. */
  readonly foreign?: string | undefined;
}

export interface ForeignKey extends Named {
  readonly properties: RelationshipRecord;
  /** Why the database doesn't take the key, for which it is deactivated. */
  readonly fault?: string | undefined;
  /** What the database lacks, for which the key is a comment. */
  readonly foreign?: string | undefined;
  /** All relationships of the model: in some databases, a change may only reach a table in one way. */
  readonly others: readonly RelationshipRecord[];
  readonly foreignTable: SchemaObject;
  readonly foreignKey: readonly KeyPart[];
  readonly primaryTable: SchemaObject;
  readonly primaryKey: readonly KeyPart[];
}

export interface Index extends Named {
  /** A column that the index has lost, for which it is deactivated. */
  readonly lost?: string | undefined;
  readonly keys: readonly KeyPart[];
  readonly include: readonly KeyPart[];
  readonly filterExpression: string;
  /** Parts that the database doesn't know, for which the index is deactivated. */
  readonly foreign?: string | undefined;
}

export interface SqlView extends SchemaObject {
  /** A person's own query. Without one, the query is made from `columns` and `sources`. */
  readonly selectStatement: string;
  /** Parts that the database doesn't know, for which the view is deactivated. */
  readonly foreign?: string | undefined;
  /** The columns that may hold other values than in the database for which the query was written. */
  readonly otherMeanings?: readonly string[];
  /** What its query needs and what a person has deactivated. */
  readonly switchedOff?: readonly string[];
  /** Names in its query of what is gone, for which the view is deactivated. */
  readonly lostNames?: readonly string[];
  /** Another view that is deactivated for such a reason, and that this one needs. */
  readonly refusedSource?: string | undefined;
  /** In the order in which the query has them. */
  readonly columns: readonly ViewColumn[];
  /** Whether the statement names the columns: always if they have other names than in the query. */
  readonly listsColumns: 'always' | 'for notes' | 'never';
  readonly sources: readonly ViewSource[];
  /** Tables whose rows are combined in the view. */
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
  /** The foreign key that joins it to an earlier source. */
  readonly joinedBy?: ForeignKey | undefined;
  /** Whether rows without one of this table's stay. */
  readonly isOptional?: boolean;
  /** Whether another foreign key joins the same tables. */
  readonly isDoubtful?: boolean;
}
