/*
 * Turns COMMENT ON statements into commands that set the description of a table or a column. Each
 * reader resolves the written name against the current schema, reads the quoted text and returns
 * exactly one command.
 */
import type { DdlCommand } from '../../commands/commands.ts';
import { getNameByNamePath } from '../names.ts';
import type { ScriptSettings } from '../readNode.ts';
import { readColumnPath, readQuoted, readObjectName } from './names.ts';
import type { SharedNode } from './sharedNode.ts';

export const readTableComment = (
  node: SharedNode<'Comment_on_table_or_view'>,
  settings: ScriptSettings,
): readonly DdlCommand[] => {
  const { schemaName, name } = readObjectName(node.tableview_name(), settings);
  return [
    { type: 'updateTable', schemaName, tableName: name, data: { description: readQuoted(node.quoted_string()) } },
  ];
};

export const readColumnComment = (
  node: SharedNode<'Comment_on_column'>,
  { currentSchema }: ScriptSettings,
): readonly DdlCommand[] => {
  const path = readColumnPath(node.column_name());
  // `hr.emp.id` splits into the table path `hr`, `emp` and the column `id`. For `emp.id` the
  // current schema is handed over as well.
  const table = getNameByNamePath(path.slice(0, -1), currentSchema);
  const data = { description: readQuoted(node.quoted_string()) };
  return [
    { type: 'modifyColumn', schemaName: table.parentName, tableName: table.name, columnName: path.at(-1) ?? '', data },
  ];
};
