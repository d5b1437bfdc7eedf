/*
 * Turns the ways to create a table into an `addTable` command: a list of columns, a foreign table,
 * a partition, a table of a type, and a query. Except for queries, the options are read from the
 * statement and the columns and constraints from its elements. Checks that stand with a column are
 * moved to the table, and foreign keys become commands of their own behind it, because they relate
 * two tables. Names without a schema get the current one from the settings, except for the parent
 * of a partition.
 */
import type { ParserRuleContext } from 'antlr4ng';
import type {
  ColumnDefContext,
  Create_partition_of_parent_table_stmtContext,
  Create_regular_table_stmtContext,
  Create_table_as_stmtContext,
  Create_table_of_type_stmtContext,
  CreateforeigntablestmtContext,
  On_commit_optionContext,
  Opt_inheritContext,
  Opt_partition_specContext,
  Opt_table_storage_parametersContext,
  Opt_tablespaceContext,
  OpttypedtableelementlistContext,
  Select_stmtContext,
  Table_access_method_clauseContext,
  Table_constraintContext,
  Table_like_clauseContext,
} from '../../../../build/parsers/postgresql/PostgresParser.js';
import type { DdlProperties, LikeClause, TableProperties } from '../../parsedDdl.ts';
import {
  groupByKind,
  relate,
  type DdlCommand,
  type InTable,
  type ParsedColumn,
  type TableConstraint,
} from '../../commands/commands.ts';
import type { ObjectName } from '../../commands/namedObjects.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getNodeText, getOriginalText } from '../tokens.ts';
import { readParameters, readPersistence, readWords } from './clauses.ts';
import { readColumn, readInheritedColumn } from './columns.ts';
import { readForeignKey, readTableConstraint } from './constraints.ts';
import { readTableIndex } from './indexes.ts';
import { readColumnNames, readName, readObjectName } from './names.ts';

export const readTable = (node: Create_regular_table_stmtContext, settings: ScriptSettings): readonly DdlCommand[] =>
  describeTable(node, { name: node.table_name(), options: readTableOptions(node), settings });

/** The rows of the table are on another server. */
export const readForeignTable = (
  node: CreateforeigntablestmtContext,
  settings: ScriptSettings,
): readonly DdlCommand[] => {
  // `CREATE FOREIGN TABLE a PARTITION OF b` has two names, the table first and then its parent.
  // Without the second name it is a table with its own columns.
  const [name, parent] = node.qualified_name();
  if (!name) return [];
  const options = { foreign: true, ifNotExists: node.IF_P() !== null };
  return parent
    ? describePartitionOf(node, { name, parent, options, settings })
    : describeTable(node, { name, options, settings });
};

/**
 * What describeTable and describePartitionOf need besides the statement. The name is still a node
 * here, since these functions apply the current schema to it.
 */
interface TableHead {
  readonly name: ParserRuleContext;
  readonly options: TableProperties;
  readonly settings: ScriptSettings;
}

/** The table first, then its foreign keys: those of the table, then those of its columns. */
const describeTable = (
  node: Create_regular_table_stmtContext | CreateforeigntablestmtContext,
  { name: path, options, settings }: TableHead,
): readonly DdlCommand[] => {
  const { schemaName, name } = readObjectName(path, settings);
  const elements = node.table_element_list()?.table_element() ?? [];
  // Besides filtering, isKey reports the misspelt key through `skip`. It runs before readColumn,
  // so that such an element doesn't become a column.
  const definitions = elements.flatMap((element) => element.columnDef() ?? []).filter((each) => !isKey(each, settings));
  const columns = definitions.map((definition) => readColumn(definition, settings));
  const tableConstraints = elements.flatMap((element) => element.table_constraint() ?? []);
  const likes = elements.flatMap((element, index) => {
    const like = element.table_like_clause();
    // Counts the column definitions before the LIKE: in `(a int, LIKE b, c int)` the place is 1,
    // behind `a` and before `c`. Constraints before it don't count.
    const place = elements.slice(0, index).filter((before) => before.columnDef()).length;
    return like ? { ...readLike(like, settings), place } : [];
  });
  const indexes = elements.flatMap((element) => element.table_index() ?? []);

  // Parents are read with the table's own schema as the current one: for `app.child` with
  // `INHERITS (base)` the parent is `base` in `app`, whatever schema the settings name.
  return [
    {
      type: 'addTable',
      data: {
        schemaName,
        tableName: name,
        ...(likes.length > 0 && { likes }),
        data: {
          inherits: readParents(node.opt_inherit(), { ...settings, currentSchema: schemaName }),
          ...options,
          ...readConstraints(tableConstraints, columns),
        },
        tableContent: { rows: columns.map(({ row }) => row) },
      },
    },
    ...readForeignKeys({ schemaName, tableName: name }, { tableConstraints, columns, settings }),
    ...indexes.map((index) => readTableIndex(index, { schemaName, tableName: name })),
  ];
};

/** To the grammar, `FORIEGN KEY (a)` is a column of a type with a parameter. */
const isKey = (node: ColumnDefContext, { skip }: ScriptSettings): boolean => {
  // `FORIEGN` is taken as the name of the column, so the text of its type starts with `KEY (`.
  // Without a `skip` function or the tokens at both ends nothing can be reported, and the element
  // stays a column.
  const { start, stop } = node;
  if (!skip || !start || !stop || !/^key\s*\(/i.test(getOriginalText(node.typename()))) return false;
  // `stop.stop` is the offset of the last character itself, so 1 is added to get the offset behind
  // it.
  skip(start.start, 'clause', stop.stop + 1);
  return true;
};

/** Keys and checks of a table, and the checks that stand with its columns. */
const readConstraints = (
  tableConstraints: readonly Table_constraintContext[],
  columns: readonly ParsedColumn[],
): TableProperties => {
  // Constraints for which readTableConstraint yields nothing are left out here. Foreign keys are
  // collected by readForeignKeys.
  const constraints = tableConstraints.flatMap((constraint) => readTableConstraint(constraint) ?? []);
  const checks = columns
    .flatMap((column) => column.checks)
    .map((data): TableConstraint => ({ kind: 'chkConstr', data }));
  // The constraints of the table come before the checks of its columns. `hasExclusions` is present
  // if at least one constraint is an EXCLUDE, and is absent otherwise, not false.
  return {
    ...groupByKind([...constraints, ...checks]),
    ...(tableConstraints.some((each) => each.constraint_element().EXCLUDE()) && { hasExclusions: true }),
  };
};

/**
 * The parts of a table that foreign keys come from, with the settings for reading the names in
 * them.
 */
interface Elements {
  readonly tableConstraints: readonly Table_constraintContext[];
  readonly columns: readonly ParsedColumn[];
  readonly settings: ScriptSettings;
}

/**
 * A reference that stands with a column doesn't repeat that column, so it is added here: `a int
 * REFERENCES b` gets `a` as its one child field. After that both sorts have the same shape, and
 * `relate` can tie them to the table.
 */
const readForeignKeys = (table: InTable, { tableConstraints, columns, settings }: Elements): readonly DdlCommand[] =>
  [
    ...tableConstraints.flatMap((constraint) => readForeignKey(constraint, settings) ?? []),
    ...columns.flatMap(({ row, references }) => references.map((each) => ({ ...each, childFields: [row.name] }))),
  ].map((foreignKey) => relate(table, foreignKey));

export const readPartition = (
  node: Create_partition_of_parent_table_stmtContext,
  settings: ScriptSettings,
): readonly DdlCommand[] =>
  describePartitionOf(node, {
    name: node.table_name(),
    parent: node.parent_table_name(),
    options: readTableOptions(node),
    settings,
  });

/** A partition has the columns of its parent. It may add to them, and have its own keys and checks. */
const describePartitionOf = (
  node: Create_partition_of_parent_table_stmtContext | CreateforeigntablestmtContext,
  { name: path, parent, options, settings }: TableHead & { readonly parent: ParserRuleContext },
): readonly DdlCommand[] => {
  const { schemaName, name } = readObjectName(path, settings);
  const { tableConstraints, columns } = readAdditions(node.opttypedtableelementlist(), settings);
  // The parent is read with empty settings, so the current schema isn't filled in for a parent
  // that is written without one. The bounds stay text, such as `FOR VALUES FROM (1) TO (10)`.
  const data = {
    ...options,
    ...readConstraints(tableConstraints, columns),
    ...describePartition(readObjectName(parent, {}), getOriginalText(node.partitionboundspec())),
  };
  const tableContent = { rows: columns.map(({ row }) => row) };
  return [
    { type: 'addTable', data: { schemaName, tableName: name, data, tableContent } },
    ...readForeignKeys({ schemaName, tableName: name }, { tableConstraints, columns, settings }),
  ];
};

/** The columns are those of the type. As with a partition, the table may say more about them. */
export const readTableOfType = (
  node: Create_table_of_type_stmtContext,
  settings: ScriptSettings,
): readonly DdlCommand[] => {
  const { schemaName, name } = readObjectName(node.table_name(), settings);
  const type = readObjectName(node.any_name(), settings);
  const { tableConstraints, columns } = readAdditions(node.opttypedtableelementlist(), settings);
  // The type is described like a LIKE clause at place 0, which means that no column definition
  // stands before its columns.
  const likes = [{ schemaName: type.schemaName, tableName: type.name, place: 0 }];
  const data = { ...readTableOptions(node), ...readConstraints(tableConstraints, columns) };
  const tableContent = { rows: columns.map(({ row }) => row) };
  return [
    { type: 'addTable', data: { schemaName, tableName: name, likes, data, tableContent } },
    ...readForeignKeys({ schemaName, tableName: name }, { tableConstraints, columns, settings }),
  ];
};

/** What a table says about columns that it gets from elsewhere, and its own keys and checks. */
const readAdditions = (node: OpttypedtableelementlistContext | null, settings: ScriptSettings) => {
  // The list in parentheses is optional. Without it, there are neither constraints nor columns to
  // add.
  const elements = node?.typedtableelementlist()?.typedtableelement() ?? [];
  return {
    tableConstraints: elements.flatMap((element) => element.table_constraint() ?? []),
    columns: elements.flatMap((element) => {
      // These columns are written without a type, as in `a WITH OPTIONS NOT NULL`, so
      // readInheritedColumn takes the place of readColumn.
      const options = element.columnOptions();
      return options ? readInheritedColumn(options, settings) : [];
    }),
  };
};

export const describePartition = (parent: ObjectName, partitionBounds: string): DdlProperties => ({
  partitionOfParentTableData: { parentTableSchemaName: parent.schemaName, parentTableName: parent.name },
  partitionBounds,
});

export const readTableOfQuery = (
  node: Create_table_as_stmtContext,
  settings: ScriptSettings,
): readonly DdlCommand[] => {
  const target = node.create_as_target();
  const { schemaName, name } = readObjectName(target.qualified_name(), settings);
  // The text of the query goes into the command twice: as `asSelect` beside the name, and as
  // `selectStatement` in the data.
  const asSelect = getOriginalText(node.select_stmt());
  const data = {
    ...readPersistence(node.opt_temp()),
    selectStatement: asSelect,
    usingMethod: readName(target.table_access_method_clause().name()),
    on_commit: readOnCommit(target.on_commit_option()),
    table_tablespace_name: readName(target.opt_tablespace().name()),
  };
  // The list gives names but no types: `CREATE TABLE t (a, b) AS` leads to two rows with an empty
  // type. Without a list there are no rows.
  const rows = readColumnNames(target.opt_column_list()).map((column) => ({ name: column, type: '' }));
  return [{ type: 'addTable', data: { schemaName, tableName: name, asSelect, data, tableContent: { rows } } }];
};

/** `SELECT a INTO t FROM b` creates the table `t`. */
export const readTargetOfQuery = (node: Select_stmtContext, settings: ScriptSettings): readonly DdlCommand[] => {
  // Looks at the first simple select, which in a UNION is the one that can name the new table. It
  // may hold several INTO clauses, and those without a table as target are passed over.
  const clauses = node.select_clause().simple_select(0)?.into_clause() ?? [];
  const clause = clauses.find((each) => each.opttempTableName());
  const target = clause?.opttempTableName();
  if (!clause || !target) return [];
  const { schemaName, name } = readObjectName(target.qualified_name(), settings);
  const query = getOriginalText(node);
  const into = getOriginalText(clause);
  // Offsets in the script are made relative to the query. In `SELECT a INTO t FROM b` the clause
  // starts at 9 and is 6 long, so the parts are `SELECT a ` and, from 15 on and trimmed, `FROM b`.
  // Without the trimming two spaces would remain. The cut relies on both texts being spaced as in
  // the script.
  const place = (clause.start?.start ?? 0) - (node.start?.start ?? 0);
  const asSelect = query.slice(0, place) + query.slice(place + into.length).trimStart();
  // Words such as TEMP stand inside the target, as in `INTO TEMP t`, so the persistence is read
  // from there.
  const data = { ...readPersistence(target), selectStatement: asSelect };
  return [{ type: 'addTable', data: { schemaName, tableName: name, asSelect, data, tableContent: { rows: [] } } }];
};

/**
 * The clauses that a plain table, a partition and a table of a type have in common. A foreign
 * table sets its few options itself.
 */
const readTableOptions = (
  node:
    | Create_regular_table_stmtContext
    | Create_partition_of_parent_table_stmtContext
    | Create_table_of_type_stmtContext,
): TableProperties => ({
  ...readPersistence(node.opt_temp()),
  ifNotExists: node.IF_P() !== null,
  partitioning: readPartitioning(node.opt_partition_spec()),
  usingMethod: readAccessMethod(node.table_access_method_clause()),
  storage_parameter: readStorageParameters(node.opt_table_storage_parameters()),
  on_commit: readOnCommit(node.on_commit_option()),
  table_tablespace_name: readTablespace(node.opt_tablespace()),
});

const readPartitioning = (node: Opt_partition_specContext): TableProperties['partitioning'] => {
  const specification = node.partition_spec();
  // Undefined tells a table without PARTITION BY from a partitioned one, which gets a list with
  // one entry.
  if (!specification) return undefined;
  const elements = specification.part_params().part_elem();
  // For `RANGE (a, lower(b))` the key is `a` and the expressions are `lower(b)`. They are kept in
  // two lists, so their order relative to each other is lost.
  const expressions = elements.filter((element) => !element.colid()).map((element) => getOriginalText(element));
  return [
    {
      partitionMethod: getNodeText(specification.colid()).toUpperCase(),
      partitionKey: elements.flatMap((element) => readName(element.colid()) ?? []),
      ...(expressions.length > 0 && { partitionExpressions: expressions }),
    },
  ];
};

export const readAccessMethod = (node: Table_access_method_clauseContext): string | undefined => readName(node.name());
export const readTablespace = (node: Opt_tablespaceContext): string | undefined => readName(node.name());

/**
 * `ON COMMIT DROP` gives `DROP`. Without the clause the result is what the server does by default,
 * so a table that spells out the default reads the same.
 */
const readOnCommit = (node: On_commit_optionContext): string =>
  readWords(node)?.replace('ON COMMIT ', '') ?? 'PRESERVE ROWS';

/**
 * `WITHOUT OIDS` holds no parameters in parentheses, so it is written as the parameter `oids` with
 * the value false.
 */
const readStorageParameters = (node: Opt_table_storage_parametersContext): DdlProperties | undefined =>
  node.OIDS() ? { oids: false } : readParameters(node.reloptions());

/**
 * Without INHERITS the list is empty, not undefined.
 */
const readParents = (node: Opt_inheritContext | null, settings: ScriptSettings): readonly ObjectName[] =>
  node
    ?.qualified_name_list()
    ?.qualified_name()
    .map((parent) => readObjectName(parent, settings)) ?? [];

/**
 * The place is left out of the result because it depends on the elements before this one, which
 * describeTable knows.
 */
const readLike = (node: Table_like_clauseContext, settings: ScriptSettings): Omit<LikeClause, 'place'> => {
  const { schemaName, name } = readObjectName(node.qualified_name(), settings);
  return { schemaName, tableName: name, options: readWords(node.tablelikeoptionlist()) };
};
