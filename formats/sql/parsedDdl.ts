import type { Place } from '../reading/readFailure.ts';
import type { Renamed } from '../reading/reader.ts';
import type { ObjectName } from './commands/namedObjects.ts';

export interface DdlRequest {
  readonly ddl: string;
  /** The key of the dialect: "postgres", "mysql", … */
  readonly typeOfDb: string;
  /** The schema of objects that are named without one. */
  readonly defaultSchemaName?: string | undefined;
  /** The target of the model that is built. */
  readonly appTarget?: string | undefined;
  /**
   * Whether other scripts are read with it. Then a script with nothing that can be read is left out instead of refused.
   */
  readonly hasOthers?: boolean;
}

/** The place where a script can't be read, as errors report it. */
export interface DdlParsingErrorDetails {
  readonly line: number;
  readonly column: number;
  readonly notParsedText: string;
  readonly antlrMessage: string;
}

/** Values under the keywords of the model's properties. */
export type DdlProperties = Readonly<Record<string, unknown>>;

/** Everything that a script defines, before it is fitted to a target. */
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

/** A part of a script that is missing in the result. */
export interface DdlWarning {
  readonly message: string;
  readonly place?: Place;
  /** The kind of what was left out, in the singular, and how many there were. */
  readonly skipped?: string;
  readonly count?: number;
  /** If the import brings this table after all, the warning is dropped. */
  readonly missingEntity?: string;
  /** Whether the script ends in the middle of a statement. */
  readonly breaksOff?: boolean;
}

export interface ParsedTable {
  /** A new one when left out. */
  readonly id?: string | undefined;
  readonly schemaName?: string | undefined;
  readonly tableName: string;
  /** Names that earlier statements of the script use. */
  readonly formerNames?: readonly ObjectName[] | undefined;
  /** Columns that the script renames, and that people have moved to other tables of the model. */
  readonly renamedElsewhere?: readonly Renamed[];
  /** The same for those that it drops. They stay there. */
  readonly droppedElsewhere?: readonly string[];
  /** The query of a table that is made of one. */
  readonly asSelect?: string | undefined;
  readonly likes?: readonly LikeClause[] | undefined;
  /** The table that this one is a partition of. */
  readonly partitioned?: ParsedTable | undefined;
  readonly data: TableProperties;
  readonly tableContent: { readonly rows: readonly ParsedRow[] };
}

/** The table whose columns are copied. INCLUDING and EXCLUDING say what else is copied. */
export interface LikeClause {
  readonly schemaName?: string | undefined;
  readonly tableName: string;
  readonly options?: string | undefined;
  /** The number of the table's own columns before this clause. */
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
  /** The columns that are sorted downwards. */
  readonly descending?: readonly string[] | undefined;
}

export interface PrimaryKey extends KeyOptions {
  readonly compositePrimaryKey: readonly string[];
}

export interface UniqueKey extends KeyOptions {
  readonly compositeUniqueKey: readonly string[];
}

/** A column: its name, its type in the dialect, and its properties. */
export interface ParsedRow extends DdlProperties {
  /** A new one when left out. */
  readonly id?: string | undefined;
  readonly name: string;
  readonly type: string;
  /** Names that keys and indexes from before a renaming still use. */
  readonly formerNames?: readonly string[] | undefined;
  /** A general description of the type, for targets that don't know its name. */
  readonly quorvelanTypeData?: TypeData | undefined;
  /** The target's type, where it is known already. */
  readonly targetType?: TargetType | undefined;
  readonly ofQuery?: ColumnsOfQuery | undefined;
}

/** Queries are read when the model is built. Until then, their columns are rows without a type. */
export interface ColumnsOfQuery {
  readonly query: string;
  /** One column, by its place or its name in the query. When left out, the row is for all columns without an own one. */
  readonly column?: number | string | undefined;
  /** Columns that were dropped. */
  readonly except?: readonly string[] | undefined;
  /** The number of columns that the table lists itself. */
  readonly listed?: number | undefined;
}

export interface TargetType {
  readonly type: string;
  /** Values that describe the type more closely than its name: a mode, a format. */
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
  /** Those of them that are in quotes, where these matter. */
  readonly quotedAliases?: readonly string[] | undefined;
  /** Descriptions of the columns, by their names in lower case. */
  readonly columnDescriptions?: Readonly<Record<string, unknown>> | undefined;
  readonly viewContent?: { readonly rows: readonly ParsedRow[] } | undefined;
  readonly data: DdlProperties;
}

export interface ParsedSchema {
  readonly name: string;
  /** Whether the schema is created, and not only mentioned. Then it is there without tables, too. */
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

/** A foreign key. Its ends are names, and their ids are found when the model is built. */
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
