import type { ParserRuleContext } from 'antlr4ng';
import type {
  Column_listContext,
  Opt_column_listContext,
  Relation_exprContext,
} from '../../../../build/parsers/postgresql/PostgresParser.js';
import type { ObjectName } from '../../commands/namedObjects.ts';
import { getNameByNamePath, removeQuotes, splitNamePath } from '../names.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getNodeText } from '../tokens.ts';

/** The schema and the own name of an object, without quotes. */
export const readObjectName = (node: ParserRuleContext, { currentSchema }: ScriptSettings): ObjectName => {
  const { parentName, name } = getNameByNamePath(splitNamePath(getNodeText(node)), currentSchema);
  return { schemaName: parentName, name };
};

export const readTableName = (node: Relation_exprContext, settings: ScriptSettings): ObjectName =>
  readObjectName(node.qualified_name(), settings);

export const readName = (node: ParserRuleContext | null | undefined): string | undefined =>
  removeQuotes(getNodeText(node)) || undefined;

/** The period of a foreign key isn't compared like a column, so it keeps its word, and isn't found as one. */
export const readColumnNames = (
  node: Column_listContext | Opt_column_listContext | null | undefined,
): readonly string[] => {
  const list = node && 'column_list' in node ? node.column_list() : node;
  const names = list?.columnElem().map((column) => removeQuotes(getNodeText(column))) ?? [];
  return list?.PERIOD().length ? names.with(-1, `PERIOD ${names.at(-1)}`) : names;
};
