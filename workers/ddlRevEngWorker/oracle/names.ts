import type { ParserRuleContext, TerminalNode } from 'antlr4ng';
import type {
  Column_nameContext,
  Id_expressionContext,
  IdentifierContext,
  Paren_column_listContext,
} from '../../../build/parsers/oracle/OracleParser.js';
import { getNameByNamePath, removeQuotes } from '../names.ts';
import type { ObjectName } from '../namedObjects.ts';
import { getNodeText, getTokenTexts } from '../tokens.ts';

/** What the readers of all statements need to know of the script around them. */
export interface ScriptSettings {
  /** The schema of objects that are named without one. */
  readonly currentSchema?: string | undefined;
}

interface NameOfTwoParts {
  readonly identifier: () => IdentifierContext | null;
  readonly id_expression: () => Id_expressionContext | null;
}

/** The schema and the own name of an object, without quotes. */
export const readObjectName = (node: NameOfTwoParts, { currentSchema }: ScriptSettings): ObjectName => {
  const first = readName(node.identifier());
  const second = node.id_expression();
  return second ? { schemaName: first, name: readName(second) } : { schemaName: currentSchema, name: first };
};

/** As before, of the objects whose names are lists of parts. */
export const readPathName = (
  node: { readonly id_expression: () => Id_expressionContext[] },
  { currentSchema }: ScriptSettings,
): ObjectName => {
  const { parentName, name } = getNameByNamePath(node.id_expression().map(readName), currentSchema);
  return { schemaName: parentName, name };
};

export const readName = (node: ParserRuleContext | null | undefined): string => removeQuotes(getNodeText(node));

/** A column may be written with its table and schema. */
export const readColumnPath = (node: Column_nameContext): readonly string[] =>
  [node.identifier(), ...node.id_expression()].map(readName);

export const readColumnName = (node: Column_nameContext): string => readColumnPath(node).at(-1) ?? '';

export const readColumnNames = (node: Paren_column_listContext | null | undefined): readonly string[] =>
  node?.column_list().column_name().map(readColumnName) ?? [];

/** The words of a clause, as the documentation writes them: `SET NULL`. */
export const readWords = (node: ParserRuleContext | null | undefined): string =>
  getTokenTexts(node).join(' ').toUpperCase();

/** The first of these keywords that is written: `EDITIONABLE` is "editionable". */
export const readKeyword = (...tokens: readonly (TerminalNode | null)[]): string =>
  tokens.find((token) => token !== null)?.getText().toLowerCase() ?? '';
