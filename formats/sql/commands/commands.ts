import type {
  DdlProperties,
  DdlWarning,
  ParsedIndex,
  ParsedRow,
  ParsedSchema,
  ParsedSchemaObject,
  ParsedTable,
  ParsedView,
  PrimaryKey,
  TableProperties,
  UniqueKey,
} from '../parsedDdl.ts';
import type { ObjectName } from './namedObjects.ts';

/** What a statement does to the model. The readers of all dialects write these commands, in the script's order. */
export type DdlCommand =
  | { readonly type: 'addSchema'; readonly data: ParsedSchema }
  | { readonly type: 'renameSchema'; readonly name: string; readonly newName: string }
  /** The schemas in which objects without one are looked for, after the first of them, which the names carry. */
  | { readonly type: 'setSearchPath'; readonly schemaNames: readonly string[] }
  | { readonly type: 'addTable'; readonly data: ParsedTable }
  | ({ readonly type: 'removeTableOrView' } & InTable)
  | ({
      readonly type: 'renameTable';
      readonly newName: string;
      /** When left out, the table stays in its schema. */
      readonly newSchemaName?: string | undefined;
      /** The column that is meant if there is no such table: `t.a` may be both. */
      readonly orColumn?: (InTable & { readonly columnName: string }) | undefined;
    } & InTable)
  | ({ readonly type: 'updateTable'; readonly data: DdlProperties } & InTable)
  | ({ readonly type: 'addTableConstraint'; readonly data: TableConstraint } & InTable)
  | ({
      readonly type: 'removeConstraint';
      readonly name: string;
      /** A foreign key and its index may share their name. */
      readonly only?: 'foreign key' | 'index' | undefined;
    } & InTable)
  | ({ readonly type: 'renameConstraint'; readonly name: string; readonly newName: string } & InTable)
  | ({ readonly type: 'describeConstraint'; readonly name: string; readonly description: string } & InTable)
  | ({ readonly type: 'enforceConstraints'; readonly names: readonly string[]; readonly isEnforced: boolean } & InTable)
  | ({ readonly type: 'removeIndex' } & ObjectName)
  | ({ readonly type: 'renameIndex'; readonly newName: string } & ObjectName)
  | ({ readonly type: 'describeIndex'; readonly description: string } & ObjectName)
  | ({ readonly type: 'removePrimaryKey' } & InTable)
  | ({ readonly type: 'removeUniqueKey'; readonly columns: readonly string[] } & InTable)
  | ({ readonly type: 'removeTrigger'; readonly name: string } & InTable)
  | ({ readonly type: 'replaceColumn'; readonly columnName: string; readonly data: ParsedRow } & InTable)
  /** Replaces all columns, except those that tell the table's partitions apart. */
  | ({ readonly type: 'replaceColumns'; readonly data: readonly ParsedRow[] } & InTable)
  | ({ readonly type: 'renameColumn'; readonly columnName: string; readonly newName: string } & InTable)
  | ({ readonly type: 'addColumn'; readonly data: ParsedRow; readonly isBeforePartitions?: boolean } & InTable)
  | ({ readonly type: 'modifyColumn'; readonly columnName: string; readonly data: DdlProperties } & InTable)
  | ({
      readonly type: 'removeColumn';
      readonly columnName: string;
      /** Whether the column's keys and indexes stay, with their other columns. */
      readonly shrinksKeys?: boolean | undefined;
    } & InTable)
  | { readonly type: 'addRelationship'; readonly data: DdlRelationship }
  | ({ readonly type: 'addTableIndex' } & ParsedIndex)
  | { readonly type: 'addView'; readonly data: ParsedView }
  | ({ readonly type: 'renameView'; readonly viewName: string; readonly newName: string } & Pick<InTable, 'schemaName'>)
  | ({ readonly type: 'updateEntityGroupItem'; readonly entityName: string } & GroupItem)
  | ({ readonly type: 'updateBucketGroupItem' } & GroupItem)
  | { readonly type: 'addSequence'; readonly data: ParsedSchemaObject }
  | ({ readonly type: 'updateSequence'; readonly sequenceName: string; readonly data: DdlProperties } & Pick<
      InTable,
      'schemaName'
    >)
  | { readonly type: 'addFunction'; readonly data: ParsedSchemaObject }
  | { readonly type: 'addProcedure'; readonly data: ParsedSchemaObject }
  | { readonly type: 'addUserDefinedType'; readonly data: DdlProperties }
  | ({ readonly type: 'removeUserDefinedType' } & ObjectName)
  | ({ readonly type: 'renameUserDefinedType'; readonly newName: string } & ObjectName)
  | ({ readonly type: 'renameEnumValue'; readonly value: string; readonly newValue: string } & ObjectName)
  | ({
      readonly type: 'addEnumValue';
      readonly value: string;
      /** The value that the new one comes before. When left out, the new one is the last. */
      readonly before?: string | undefined;
      readonly after?: string | undefined;
    } & ObjectName)
  | { readonly type: 'addTablespace'; readonly data: DdlProperties }
  | { readonly type: 'warn'; readonly data: DdlWarning }
  | { readonly type: 'addUser'; readonly data: DdlProperties };

export interface InTable {
  readonly schemaName?: string | undefined;
  readonly tableName: string;
}

/** One more item for a list among the properties of a table, a view or a schema. */
export interface GroupItem {
  readonly groupKeyword: string;
  readonly schemaName?: string | undefined;
  readonly data: DdlProperties;
}

/** Added to the list of the table's properties that is named after its kind. */
export type TableConstraint =
  | { readonly kind: 'primaryKey'; readonly data: PrimaryKey }
  | { readonly kind: 'uniqueKey'; readonly data: UniqueKey }
  | { readonly kind: 'chkConstr'; readonly data: DdlProperties };

/** A foreign key as written in its clause. */
export interface DdlReference {
  readonly name?: string | undefined;
  readonly parentDbName?: string | undefined;
  readonly parentTableName: string;
  /** Nothing if the clause refers to the parent's primary key. */
  readonly parentFields: readonly string[] | null;
  readonly relationshipInfo?: DdlProperties | undefined;
  readonly description?: string | undefined;
}

export interface ForeignKey extends DdlReference {
  readonly childFields: readonly string[];
}

export interface DdlRelationship extends ForeignKey {
  readonly childDbName?: string | undefined;
  readonly childTableName: string;
}

export interface ColumnType extends DdlProperties {
  /**
   * The type as the script writes it, until `convertRowTypesToQuorvelanSupported` replaces it by the name that models
   * use.
   */
  readonly type: string;
}

/** A column's definition, and what it adds to its table. */
export interface ParsedColumn {
  readonly row: ParsedRow;
  readonly references: readonly DdlReference[];
  readonly checks: readonly DdlProperties[];
}

export const relate = ({ schemaName, tableName }: InTable, foreignKey: ForeignKey): DdlCommand => ({
  type: 'addRelationship',
  data: { ...foreignKey, childDbName: schemaName, childTableName: tableName },
});

/** The keys and checks of a new table, as its properties. */
export const groupByKind = (constraints: readonly TableConstraint[]): TableProperties => ({
  primaryKey: constraints.flatMap((each) => (each.kind === 'primaryKey' ? [each.data] : [])),
  uniqueKey: constraints.flatMap((each) => (each.kind === 'uniqueKey' ? [each.data] : [])),
  chkConstr: constraints.flatMap((each) => (each.kind === 'chkConstr' ? [each.data] : [])),
});
