import type { ParserRuleContext, TerminalNode } from 'antlr4ng';
import { getNameByNamePath, readText, removeQuotes } from '../names.ts';
import type { ObjectName } from '../../commands/namedObjects.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getNodeText, getTokenTexts } from '../tokens.ts';

interface NameOfTwoParts {
  readonly identifier: () => ParserRuleContext | null;
  readonly id_expression: () => ParserRuleContext | null;
}

/** A column may be written with its table and schema. */
interface ColumnName {
  readonly identifier: () => ParserRuleContext;
  readonly id_expression: () => ParserRuleContext[];
}

interface ColumnList {
  readonly column_list: () => { readonly column_name: () => ColumnName[] };
  readonly id_expression?: () => ParserRuleContext | null;
}

/** The schema and the own name of an object, without quotes. */
export const readObjectName = (node: NameOfTwoParts, { currentSchema }: ScriptSettings): ObjectName => {
  const first = readName(node.identifier());
  const second = node.id_expression();
  return second ? { schemaName: first, name: readName(second) } : { schemaName: currentSchema, name: first };
};

/** The same for objects whose names are lists of parts. */
export const readPathName = (
  node: { readonly id_expression: () => ParserRuleContext[] },
  { currentSchema }: ScriptSettings,
): ObjectName => {
  const { parentName, name } = getNameByNamePath(node.id_expression().map(readName), currentSchema);
  return { schemaName: parentName, name };
};

export const readName = (node: ParserRuleContext | null | undefined): string => removeQuotes(getNodeText(node));

export const readQuoted = (node: ParserRuleContext | null | undefined): string => readText(getNodeText(node));

export const readColumnPath = (node: ColumnName): readonly string[] =>
  [node.identifier(), ...node.id_expression()].map(readName);

export const readColumnName = (node: ColumnName): string => readColumnPath(node).at(-1) ?? '';

/** A period at the end, as in `(id, business_time WITHOUT OVERLAPS)`, isn't a column, and keeps its words. */
export const readColumnNames = (node: ColumnList | null | undefined): readonly string[] => {
  const period = node?.id_expression?.();
  return [
    ...(node?.column_list().column_name().map(readColumnName) ?? []),
    ...(period ? [`${readName(period)} WITHOUT OVERLAPS`] : []),
  ];
};

/** The words of a clause, as the documentation writes them: `SET NULL`. */
export const readWords = (node: ParserRuleContext | null | undefined): string =>
  getTokenTexts(node).join(' ').toUpperCase();

/** The first of these keywords that is written: `EDITIONABLE` is "editionable". */
export const readKeyword = (...tokens: readonly (TerminalNode | null)[]): string =>
  tokens
    .find((token) => token !== null)
    ?.getText()
    .toLowerCase() ?? '';
