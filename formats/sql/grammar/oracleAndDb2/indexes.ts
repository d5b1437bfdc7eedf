/*
 * Turns the body of CREATE INDEX into one command that adds the index to its table, or into none
 * if it isn't an index on a table. The columns of the key are read by a function that can also be
 * used alone. It puts plain columns and expressions into one list, in which expressions are
 * marked.
 */
import type { DdlProperties } from '../../parsedDdl.ts';
import type { DdlCommand } from '../../commands/commands.ts';
import { removeQuotes } from '../names.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getOriginalText } from '../tokens.ts';
import { readColumnName, readKeyword, readObjectName } from './names.ts';
import type { SharedNode } from './sharedNode.ts';

/** Reads an index on the columns of one table. Models have no indexes on clusters and joins. */
export const readIndex = (
  node: SharedNode<'Create_index_body'>,
  settings: ScriptSettings,
  attributes: DdlProperties = {},
): readonly DdlCommand[] => {
  const clause = node.table_index_clause();
  if (!clause) return [];
  const { schemaName, name } = readObjectName(clause.tableview_name(), settings);
  const properties = clause
    .index_properties()
    .map((property) => getOriginalText(property))
    .join(' ');
  // The caller's attributes are spread last, so they replace anything read here under the same
  // key. Properties that contain `INDEXTYPE` followed by a space mark the index as a domain index,
  // and their text is kept as well.
  const data = {
    indxType: readKeyword(node.UNIQUE(), node.BITMAP(), node.MULTIVALUE()),
    indxName: readObjectName(node.index_name(), settings).name,
    ifNotExist: node.if_not_exists() !== null,
    schema: schemaName,
    tableName: name,
    indxKey: readIndexColumns(clause.table_index_columns()),
    index_attributes: properties,
    ...(/\bINDEXTYPE\s/i.test(properties) && { index_method: 'domain' }),
    ...attributes,
  };
  // The command is addressed by the table's schema and name. Of the index's own name only the last
  // part is used.
  return [{ type: 'updateEntityGroupItem', groupKeyword: 'Indxs', schemaName, entityName: name, data }];
};

export const readIndexColumns = (node: SharedNode<'Table_index_columns'>): readonly DdlProperties[] => {
  const columns = node.index_column_definition()?.index_single_column_definition() ?? [];
  const expressions = node.functional_index_column_definition()?.index_expression() ?? [];
  return [
    ...columns.map((column) => ({
      name:
        readColumnName(column.column_name()) + ('OVERLAPS' in column && column.OVERLAPS() ? ' WITHOUT OVERLAPS' : ''),
      type: column.DESC() ? 'descending' : 'ascending',
    })),
    ...expressions.map(readIndexExpression),
  ];
};

/** Among expressions, a plain column is written as one too. */
const readIndexExpression = (node: SharedNode<'Index_expression'>): DdlProperties => {
  const text = getOriginalText(node.expression());
  const isDescending = node.DESC() !== null;
  const type = isDescending ? 'descending' : 'ascending';
  // The whole text has to be one name: `name` and `"Last Name"` become columns without quotes,
  // while `UPPER(name)` and `t.name` stay expressions.
  if (/^(?:"[^"]+"|[a-z][\w$#]*)$/i.test(text)) return { name: removeQuotes(text), type };
  // An expression has a type only if DESC is written, whereas a column always has one.
  return { name: text, isExpression: true, ...(isDescending && { type }) };
};
