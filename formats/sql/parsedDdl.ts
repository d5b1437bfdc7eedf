import type { Place } from '../reading/readFailure.ts';
import type { ObjectName } from './commands/namedObjects.ts';

export interface DdlRequest {
  readonly ddl: string;
  /** The key of the dialect: "postgres", "mysql", … */
  readonly typeOfDb: string;
  /** The schema of objects that are named without one. */
  readonly defaultSchemaName?: string | undefined;
  /** The target of the model that is built. */
  readonly appTarget?: string | undefined;
  /** Others are read with it: one that holds nothing but what can't be read is left out, and not refused. */
  readonly hasOthers?: boolean;
}

/** What an error tells about the place where a script can't be read. */
export interface DdlParsingErrorDetails {
  readonly line: number;
  readonly column: number;
  readonly notParsedText: string;
  readonly antlrMessage: string;
}

/** Values under the keywords of the model's properties. */
export type DdlProperties = Readonly<Record<string, unknown>>;

/** What a script defines, before it is fitted to a target. */
export interface ParsedDdl {
  readonly tableList: readonly ParsedTable[];
  readonly views: readonly ParsedView[];
  readonly relationships: readonly DdlRelationshipData[];
  readonly schemas: readonly ParsedSchema[];
  readonly indexes: readonly ParsedIndex[];
  readonly functions: readonly ParsedSchemaObject[];
  readonly procedures: readonly ParsedSchemaObject[];
  readonly sequences: readonly ParsedSchemaObject[];
  readonly userDefinedTypes: readonly DdlProperties[];
  readonly tablespaces: readonly DdlProperties[];
  readonly users: readonly DdlProperties[];
  readonly warnings: readonly DdlWarning[];
}

/** Something in a script that has no effect on what is made of it. */
export interface DdlWarning {
  readonly message: string;
  readonly place?: Place;
  /** What was left out, in the singular, and how many of it. */
  readonly skipped?: string;
  readonly count?: number;
  /** Where the import brings this table after all, there is nothing to warn of. */
  readonly missingEntity?: string;
}

export interface ParsedTable {
  /** A new one when left out. */
  readonly id?: string | undefined;
  readonly schemaName?: string | undefined;
  readonly tableName: string;
  /** What stands earlier in the script calls it by these. */
  readonly formerNames?: readonly ObjectName[] | undefined;
  /** The query of a table that is made of one. */
  readonly asSelect?: string | undefined;
  readonly likes?: readonly LikeClause[] | undefined;
  readonly data: TableProperties;
  readonly tableContent: { readonly rows: readonly ParsedRow[] };
}

/** The table that this one takes columns over from: INCLUDING and EXCLUDING say what else. */
export interface LikeClause {
  readonly schemaName?: string | undefined;
  readonly tableName: string;
  readonly options?: string | undefined;
  /** How many columns of its own the table names before. */
  readonly place: number;
}

/** Keys and partitions name their columns as the rows do. */
export interface TableProperties extends DdlProperties {
  readonly partitioning?: readonly Partitioning[] | undefined;
  readonly primaryKey?: readonly PrimaryKey[] | undefined;
  readonly uniqueKey?: readonly UniqueKey[] | undefined;
  readonly chkConstr?: readonly DdlProperties[] | undefined;
}

export interface Partitioning extends DdlProperties {
  readonly partitionKey?: readonly string[] | undefined;
}

export interface KeyOptions extends DdlProperties {
  /** Those of its columns that are sorted downwards. */
  readonly descending?: readonly string[] | undefined;
}

export interface PrimaryKey extends KeyOptions {
  readonly compositePrimaryKey: readonly string[];
}

export interface UniqueKey extends KeyOptions {
  readonly compositeUniqueKey: readonly string[];
}

/** A column: its name, its type as the dialect calls it, and its properties. */
export interface ParsedRow extends DdlProperties {
  /** A new one when left out. */
  readonly id?: string | undefined;
  readonly name: string;
  readonly type: string;
  /** Keys and indexes that are older than a renaming still call it so. */
  readonly formerNames?: readonly string[] | undefined;
  /** What the type is in general, for targets that don't know its name. */
  readonly quorvelanTypeData?: TypeData | undefined;
  /** The target's type, where it is known already. */
  readonly targetType?: TargetType | undefined;
}

export interface TargetType {
  readonly type: string;
  /** What says more than the type's name: a mode, a format. */
  readonly values: DdlProperties;
}

export interface TypeData {
  readonly type: string;
  readonly descriptor?: DdlProperties | undefined;
}

export interface ParsedView {
  /** A new one when left out. */
  readonly id?: string | undefined;
  readonly schemaName?: string | undefined;
  readonly name: string;
  readonly asSelect: string;
  readonly aliases: readonly string[];
  /** By the names of its columns, in lower case. */
  readonly columnDescriptions?: Readonly<Record<string, unknown>> | undefined;
  readonly viewContent?: { readonly rows: readonly ParsedRow[] } | undefined;
  readonly data: DdlProperties;
}

export interface ParsedSchema {
  readonly name: string;
  /** Not only mentioned: it is there without tables, too. */
  readonly isCreated?: boolean | undefined;
  readonly data: DdlProperties;
}

export interface ParsedIndex {
  readonly schemaName?: string | undefined;
  readonly tableName: string;
  readonly data: DdlProperties;
}

export interface ParsedSchemaObject extends DdlProperties {
  readonly schemaName?: string | undefined;
}

/** A foreign key. Its ends are names; the ids are found when the model is built. */
export interface DdlRelationshipData {
  readonly id: string;
  readonly relationshipType: 'Foreign Key';
  readonly name: { readonly constraintName?: string | undefined };
  readonly description: string;
  readonly comments: string;
  readonly dbName?: string | undefined;
  readonly parentCollectionName: string;
  readonly parentCollection: string;
  readonly parentField: readonly string[];
  readonly parentFieldNames: readonly string[];
  readonly parentCardinality: string;
  /** Absent when it is the default schema. */
  readonly childDbName?: string | undefined;
  readonly childCollectionName: string;
  readonly childCollection: string;
  readonly childField: readonly string[];
  readonly childFieldNames: readonly string[];
  readonly childCardinality: string;
  readonly relationshipInfo?: DdlProperties | undefined;
}
