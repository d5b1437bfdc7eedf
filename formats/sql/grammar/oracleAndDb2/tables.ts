/*
 * Turns CREATE TABLE into a command that adds the table, followed by one for each foreign key.
 * Columns and constraints pass through readTableElements, which ALTER TABLE can use as well, and a
 * reader given by the dialect handles each column definition. Constraints written behind a column
 * are sorted there: keys stay with the column, while checks and references move to the table.
 * Options are read into partitioning, blockchain clauses and storage, and whatever none of these
 * readers recognizes stays as text.
 */
import type { ParserRuleContext } from 'antlr4ng';
import type { DdlProperties, ParsedTable, Partitioning } from '../../parsedDdl.ts';
import {
  groupByKind,
  relate,
  type DdlCommand,
  type ForeignKey,
  type ParsedColumn,
  type TableConstraint,
} from '../../commands/commands.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getOriginalText } from '../tokens.ts';
import { readDefaultValue } from './columns.ts';
import { readColumnConstraints, readForeignKey, readTableConstraint } from './constraints.ts';
import { readColumnName, readKeyword, readName, readObjectName, readPathName, readWords } from './names.ts';
import { readPartitioning } from './partitions.ts';
import type { SharedNode } from './sharedNode.ts';

/** Reads a column of one dialect. It is a method, since each dialect has its own nodes. */
export interface ColumnReader {
  /**
   * TypeScript compares the parameters of methods less strictly than those of function properties.
   * That lets a reader that takes the node of just one dialect fit here, which a property with a
   * function type wouldn't allow under strict checks.
   */
  readColumn(node: SharedNode<'Column_definition'>, settings: ScriptSettings): ParsedColumn;
}

/** The table first, then its foreign keys. A parent without a schema is looked for in the table's own. */
export const readTable = (
  node: SharedNode<'Create_table'>,
  settings: ScriptSettings,
  reader: ColumnReader,
): readonly DdlCommand[] => {
  const { schemaName, name: tableName } = readObjectName(node.tableview_name(), settings);
  const table = { schemaName, tableName };
  const relational = node.relational_table();
  const additions = node.object_table()?.object_properties() ?? [];
  // The additions of an object table are used twice: their table constraints are pulled out here,
  // and the entries that name a column are read as columns later.
  const elements = readTableElements(
    {
      properties: relational?.relational_property() ?? [],
      constraints: additions.flatMap((each) => each.out_of_line_constraint() ?? []),
      additions,
    },
    { currentSchema: schemaName },
    reader,
  );
  const asSelect = getOriginalText(node.select_only_statement_end()) || undefined;
  const options = readTableOptions(relational?.relational_table_options() ?? []);
  // The keyword may belong to the table's type or to the statement itself. The second place is
  // tried only if the first has none, and only in a dialect whose node has that method.
  const isImmutable = Boolean(node.table_type()?.IMMUTABLE() ?? ('IMMUTABLE' in node && node.IMMUTABLE()));
  const hasBlockchainClauses = Object.keys(options.blockchain_table_clauses).length > 0;

  // Where `immutable` goes depends on the blockchain clauses: into them if there are any,
  // otherwise onto the table. The changed clauses have to come after the spread options, which
  // contain the same key and would otherwise overwrite the flag.
  return [
    {
      type: 'addTable',
      data: {
        ...table,
        ...readTypeOfRows(node, settings),
        asSelect,
        data: {
          ...readTableType(node.table_type()),
          ...(isImmutable && !hasBlockchainClauses && { immutable: true }),
          ifNotExist: node.if_not_exists() !== null,
          ...groupByKind(elements.constraints),
          selectStatement: asSelect,
          tableProperties: options.textTableOptions,
          ...options,
          ...(isImmutable &&
            hasBlockchainClauses && {
              blockchain_table_clauses: { ...options.blockchain_table_clauses, immutable: true },
            }),
        },
        tableContent: { rows: elements.columns.map(({ row }) => row) },
      },
    },
    ...elements.foreignKeys.map((foreignKey) => relate(table, foreignKey)),
  ];
};

/** `CREATE TABLE t OF a_type`: the columns are those of the type. */
const readTypeOfRows = (node: SharedNode<'Create_table'>, settings: ScriptSettings): Pick<ParsedTable, 'likes'> => {
  const type = node.object_table()?.type_name();
  if (!type) return {};
  const { schemaName, name } = readPathName(type, settings);
  return { likes: [{ schemaName, tableName: name, place: 0 }] };
};

interface TableElementNodes {
  readonly properties: readonly SharedNode<'Relational_property'>[];
  /** The constraints that ALTER TABLE has beside its columns. */
  readonly constraints?: readonly SharedNode<'Out_of_line_constraint'>[];
  /** What a table says about the columns of its type. */
  readonly additions?: readonly SharedNode<'Object_properties'>[];
}

/**
 * Each foreign key here is complete with its child columns, unlike the references within the
 * columns.
 */
interface TableElements {
  readonly columns: readonly ParsedColumn[];
  readonly constraints: readonly TableConstraint[];
  readonly foreignKeys: readonly ForeignKey[];
}

/**
 * Reads columns and constraints, wherever they are written. Constraints of columns that concern the table are among the
 * latter.
 */
export const readTableElements = (
  { properties, constraints = [], additions = [] }: TableElementNodes,
  settings: ScriptSettings,
  reader: ColumnReader,
): TableElements => {
  const definitions = properties.flatMap((node) => node.column_definition() ?? []);
  // Columns with a definition come first, then those that an object table takes from its type.
  // Additions without a column name give undefined and drop out.
  const columns = [
    ...definitions.map((definition) => reader.readColumn(definition, settings)),
    ...additions.flatMap((addition) => readInheritedColumn(addition, settings) ?? []),
  ];
  const outOfLine = [...properties.flatMap((node) => node.out_of_line_constraint() ?? []), ...constraints];
  // For `dept_id NUMBER CHECK (dept_id > 0) REFERENCES dept`, the check becomes a constraint of
  // the table, and the reference a foreign key with the child fields `['dept_id']`. Constraints
  // outside of columns go through both readers, and the one that doesn't apply adds nothing.
  return {
    columns,
    constraints: [
      ...outOfLine.flatMap((constraint) => readTableConstraint(constraint) ?? []),
      ...columns.flatMap(({ checks }) => checks.map((data): TableConstraint => ({ kind: 'chkConstr', data }))),
    ],
    foreignKeys: [
      ...columns.flatMap(({ row, references }) => references.map((each) => ({ ...each, childFields: [row.name] }))),
      ...outOfLine.flatMap((constraint) => readForeignKey(constraint, settings) ?? []),
    ],
  };
};

/** The type comes from the attribute of that name. */
const readInheritedColumn = (
  node: SharedNode<'Object_properties'>,
  settings: ScriptSettings,
): ParsedColumn | undefined => {
  const column = node.column_name();
  // An addition without a column is a constraint of the table, which readTable has already
  // collected.
  if (!column) return undefined;
  const { properties, ...others } = readColumnConstraints(node.inline_constraint(), settings);
  const value = node.default_clause()?.expression();
  // Db2's `REF IS id USER GENERATED` is one more column, by which others refer to the rows.
  const isReference = readWords(node).startsWith('REF IS ');
  // Later spreads win, so a reference column replaces the empty type, and properties from the
  // constraints are applied last.
  const row = {
    name: readColumnName(column),
    type: '',
    ...(isReference && { type: 'varbinary', length: 16, quorvelanTypeData: { type: 'binary' } }),
    ...(value && { default: readDefaultValue(value) }),
    ...properties,
  };
  return { row, ...others };
};

/**
 * Flags are present only if their keyword is written, so an ordinary table gets no properties at
 * all. A temporary table counts as global unless it is private.
 */
const readTableType = (node: SharedNode<'Table_type'> | null): DdlProperties => ({
  ...(node?.TEMPORARY() && { temporary: true, temporaryType: node.PRIVATE() ? 'private' : 'global' }),
  ...(node?.SHARDED() && { sharded: true }),
  ...(node?.DUPLICATED() && { duplicated: true }),
  ...(node?.BLOCKCHAIN() && { blockchain: true }),
});

const readTableOptions = (nodes: readonly SharedNode<'Relational_table_options'>[]) => {
  const blockchain = nodes.flatMap((node) => node.blockchain_table_clause() ?? [])[0];
  // Decides which options are left out of the remaining text. A partitioning clause counts only if
  // it could be read: if readPartitioning returns undefined, the clause stays in the text and
  // isn't lost.
  const isRead = (node: SharedNode<'Relational_table_options'>): boolean =>
    Boolean(node.blockchain_table_clause() ?? node.physical_properties()) || readPartitions(node).length > 0;
  return {
    partitioning: nodes.flatMap(readPartitions),
    blockchain_table_clauses: {
      ...(blockchain && {
        blockchain_table_retention_clause: getOriginalText(blockchain.blockchain_drop_table_clause()),
        blockchain_row_retention_clause: getOriginalText(blockchain.blockchain_row_retention_clause()),
        blockchain_hash_and_data_format_clause: getOriginalText(blockchain.blockchain_hash_and_data_format_clause()),
      }),
    },
    textTableOptions: joinTexts(nodes.filter((node) => !isRead(node))),
    ...readStorage(nodes),
  };
};

/**
 * Gives a list of one or none, which can be flattened into the partitioning of the table and also
 * shows isRead whether the clause was understood.
 */
const readPartitions = (node: SharedNode<'Relational_table_options'>): readonly Partitioning[] => {
  const clauses = node.table_partitioning_clauses();
  const partitioning = clauses && readPartitioning(clauses);
  return partitioning ? [partitioning] : [];
};

const readStorage = (nodes: readonly SharedNode<'Relational_table_options'>[]): DdlProperties => {
  const physical = nodes.flatMap((node) => node.physical_properties() ?? []);
  // Only options in which readPlace finds nothing are kept as text, so none is stored twice.
  // `TABLESPACE users` sets the tablespace, and `PCTFREE 10` goes into the segment attributes.
  const attributes = joinTexts(physical.filter((node) => Object.keys(readPlace(node)).length === 0));
  const storage = {
    ...Object.assign({}, ...physical.map(readPlace)),
    ...(attributes && { segment_attributes: attributes }),
    ...(nodes.some((node) => node.ARCHIVAL()) && { row_archival: true }),
  };
  // Without any setting the key itself is missing, so spreading the result adds no empty storage
  // to the table.
  return Object.keys(storage).length > 0 ? { storage } : {};
};

/** Where and how the rows are stored. All other options of a segment are kept as text. */
const readPlace = (node: SharedNode<'Physical_properties'>): DdlProperties => {
  const tablespace = node.segment_attributes_clause()?.tablespace();
  // A tablespace ends the reading of this node, so the organization and the external table are
  // looked for only in nodes without one.
  if (tablespace) return { tablespace: readName(tablespace) };
  // `ORGANIZATION INDEX` gives "index". Without the first keyword the value is null and the
  // property is left out.
  const organization = node.ORGANIZATION() && readKeyword(node.HEAP(), node.INDEX(), node.EXTERNAL());
  const externalTable = getOriginalText(node.external_table_clause());
  return { ...(organization && { organization }), ...(externalTable && { external_table: externalTable }) };
};

/**
 * An empty list gives an empty string, which readStorage relies on to leave out the attributes.
 */
const joinTexts = (nodes: readonly ParserRuleContext[]): string => nodes.map((node) => getOriginalText(node)).join(' ');
