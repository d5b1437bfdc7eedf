import type { CommentstmtContext } from '../../../../build/parsers/postgresql/PostgresParser.js';
import type { DdlCommand } from '../../commands/commands.ts';
import { readTextLiteral } from '../../textLiterals.ts';
import { getNameByNamePath, splitNamePath } from '../names.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getNodeText } from '../tokens.ts';
import { readName, readObjectName } from './names.ts';

/** The descriptions of tables, views and columns. Other objects have none in a model. */
export const readComment = (node: CommentstmtContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const described = node.commented_object();
  const text = node.comment_text().string_const();
  const data = { description: readTextLiteral(getNodeText(text)) ?? readName(text) };
  if (described.COLUMN()) {
    const path = splitNamePath(getNodeText(described.any_name()));
    const { parentName: schemaName, name: tableName } = getNameByNamePath(path.slice(0, -1), settings.currentSchema);
    return [{ type: 'modifyColumn', schemaName, tableName, columnName: path.at(-1) ?? '', data }];
  }
  const member = described.extension_member();
  const name = member?.any_name();
  const kind = member?.object_type_any_name();
  if (!name || !(kind?.TABLE() ?? kind?.VIEW())) return [];
  const { schemaName, name: tableName } = readObjectName(name, settings);
  return [{ type: 'updateTable', schemaName, tableName, data }];
};
