/*
 * Reads CREATE TABLE with the reader shared with Oracle, then adds to the table what is particular
 * to Db2: the LIKE clause and the properties of auxiliary tables.
 */
import type {
  Create_tableContext,
  Like_tableContext,
  Stores_column_clauseContext,
} from '../../../../build/parsers/db2/Db2Parser.js';
import type { DdlProperties, LikeClause } from '../../parsedDdl.ts';
import type { DdlCommand } from '../../commands/commands.ts';
import { readTable as readSharedTable } from '../oracleAndDb2/tables.ts';
import { readColumnName, readKeyword, readObjectName, readWords } from '../oracleAndDb2/names.ts';
import type { ScriptSettings } from '../readNode.ts';
import { readColumn } from './columns.ts';

export const readTable = (node: Create_tableContext, settings: ScriptSettings): readonly DdlCommand[] =>
  readSharedTable(node, settings, { readColumn }).map((command) => {
    // The shared reader also returns relationships, which pass through unchanged.
    if (command.type !== 'addTable') return command;
    const { data: table } = command;
    const like = node.relational_table()?.like_table();
    // The base table is read with the schema of this table as the current one.
    const data = { ...table.data, ...readAuxiliaryTable(node, { currentSchema: table.schemaName }) };
    return { ...command, data: { ...table, ...(like && { likes: [readLike(like, settings)] }), data } };
  });

const readLike = (node: Like_tableContext, settings: ScriptSettings): LikeClause => {
  const { schemaName, name } = readObjectName(node.tableview_name(), settings);
  // Without written options the text is just INCLUDING COLUMN DEFAULTS; written ones follow it in
  // their order.
  const written = node.like_table_options().map(readWords);
  // Unlike the rest, defaults are copied unless it says otherwise.
  return { schemaName, tableName: name, options: ['INCLUDING COLUMN DEFAULTS', ...written].join(' '), place: 0 };
};

/** An auxiliary table holds the large objects of one column of another table. */
const readAuxiliaryTable = (node: Create_tableContext, settings: ScriptSettings): DdlProperties => {
  const options = node.relational_table()?.relational_table_options() ?? [];
  // Only the first STORES clause counts. Without one, at most the auxiliary flag is set.
  const [stored] = options.flatMap((option) => option.auxiliary_table_option()?.stores_column_clause() ?? []);
  return {
    ...((node.table_type()?.AUXILIARY() ?? node.table_type()?.AUX()) && { auxiliary: true }),
    ...(stored && readStoredColumn(stored, settings)),
  };
};

/**
 * STORES s.t APPEND YES COLUMN c gives the base table ['s', 't'], append 'yes' and the column c
 * with s and t as its container and entity. Without APPEND that property is absent.
 */
const readStoredColumn = (node: Stores_column_clauseContext, settings: ScriptSettings): DdlProperties => {
  const { schemaName, name } = readObjectName(node.stores_clause().tableview_name(), settings);
  const append = node.append_clause();
  const column = readColumnName(node.column_clause().column_name());
  return {
    auxiliaryBaseTable: [schemaName, name],
    ...(append && { auxiliaryAppend: readKeyword(append.YES(), append.NO()) }),
    auxiliaryBaseColumn: [{ name: column, containerName: schemaName, entityName: name }],
  };
};
