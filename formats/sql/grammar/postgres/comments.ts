/*
 * Turns COMMENT ON statements into commands that set a description. Columns and constraints have
 * clauses of their own in the statement and are handled first; schemas, tables, views and indexes
 * are found through a shared node for the kind of object. What isn't recognised gives no command.
 */
import type { CommentstmtContext } from '../../../../build/parsers/postgresql/PostgresParser.js';
import type { DdlCommand } from '../../commands/commands.ts';
import { getNameByNamePath, readText, splitNamePath } from '../names.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getNodeText } from '../tokens.ts';
import { readName, readObjectName } from './names.ts';

/** The descriptions of schemas, tables, views, columns, constraints and indexes. Other objects have none in a model. */
export const readComment = (node: CommentstmtContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const described = node.commented_object();
  const text = node.comment_text().string_const();
  // An empty text counts as no description.
  const description = readText(getNodeText(text)) || undefined;
  const path = splitNamePath(getNodeText(described.any_name()));
  if (described.COLUMN()) {
    // The last part is the column and the rest its table: s."T.1".c gives schema s, table T.1 and
    // column c.
    const { parentName: schemaName, name: tableName } = getNameByNamePath(path.slice(0, -1), settings.currentSchema);
    return [{ type: 'modifyColumn', schemaName, tableName, columnName: path.at(-1) ?? '', data: { description } }];
  }
  // The path names the constraint's table here, and the constraint has its own name node.
  // Constraints of domains are left out, as they have no table.
  if (described.CONSTRAINT() && !described.DOMAIN_P()) {
    const { parentName: schemaName, name: tableName } = getNameByNamePath(path, settings.currentSchema);
    const name = readName(described.name()) ?? '';
    return [{ type: 'describeConstraint', schemaName, tableName, name, description: description ?? '' }];
  }
  const member = described.extension_member();
  const schema = member?.object_type_name()?.drop_type_name()?.SCHEMA() && readName(member.name());
  if (schema) return [{ type: 'addSchema', data: { name: schema, data: { description } } }];
  const name = member?.any_name();
  const kind = member?.object_type_any_name();
  // Anything but these three kinds stops here, so a comment on a sequence gives nothing.
  if (!name || !(kind?.TABLE() ?? kind?.VIEW() ?? kind?.INDEX())) return [];
  const { schemaName, name: tableName } = readObjectName(name, settings);
  // For an index, tableName holds the name of the index itself, not of its table.
  if (kind?.INDEX()) return [{ type: 'describeIndex', schemaName, name: tableName, description: description ?? '' }];
  return [{ type: 'updateTable', schemaName, tableName, data: { description } }];
};
