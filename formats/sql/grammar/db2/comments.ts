import type { Comment_on_columnsContext } from '../../../../build/parsers/db2/Db2Parser.js';
import type { DdlCommand } from '../../commands/commands.ts';
import { readColumnName, readQuoted, readObjectName } from '../oracleAndDb2/names.ts';
import type { ScriptSettings } from '../readNode.ts';

/** `COMMENT ON t (a IS '…', b IS '…')` */
export const readColumnComments = (
  node: Comment_on_columnsContext,
  settings: ScriptSettings,
): readonly DdlCommand[] => {
  const { schemaName, name: tableName } = readObjectName(node.tableview_name(), settings);
  return node.column_comment().map((comment) => ({
    type: 'modifyColumn',
    schemaName,
    tableName,
    columnName: readColumnName(comment.column_name()),
    data: { description: readQuoted(comment.quoted_string()) },
  }));
};
