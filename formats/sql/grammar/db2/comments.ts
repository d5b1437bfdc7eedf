/*
 * Turns comments on columns and on schemas into commands that carry a description for the model.
 */
import type { Comment_on_columnsContext, Comment_on_schemaContext } from '../../../../build/parsers/db2/Db2Parser.js';
import type { DdlCommand } from '../../commands/commands.ts';
import { readColumnName, readName, readObjectName, readQuoted } from '../oracleAndDb2/names.ts';
import type { ScriptSettings } from '../readNode.ts';

/** `COMMENT ON t (a IS '…', b IS '…')` */
export const readColumnComments = (
  node: Comment_on_columnsContext,
  settings: ScriptSettings,
): readonly DdlCommand[] => {
  // The table is named once for the whole list, so its schema and name are repeated in the command
  // of each column.
  const { schemaName, name: tableName } = readObjectName(node.tableview_name(), settings);
  return node.column_comment().map((comment) => ({
    type: 'modifyColumn',
    schemaName,
    tableName,
    columnName: readColumnName(comment.column_name()),
    data: { description: readQuoted(comment.quoted_string()) },
  }));
};

/**
 * Yields addSchema again, but without isCreated, which readSchema sets; folding merges it with the
 * schema of that name.
 */
export const readSchemaComment = (node: Comment_on_schemaContext): readonly DdlCommand[] => {
  const description = readQuoted(node.quoted_string());
  return [{ type: 'addSchema', data: { name: readName(node.schema_name()), data: { description } } }];
};
