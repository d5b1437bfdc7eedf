/*
 * Turns CREATE FUNCTION into one addFunction command, mostly from the original text of its parts.
 */
import type { Create_function_bodyContext } from '../../../../build/parsers/db2/Db2Parser.js';
import type { DdlCommand } from '../../commands/commands.ts';
import { readKeyword, readObjectName } from '../oracleAndDb2/names.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getOriginalText } from '../tokens.ts';

export const readFunction = (node: Create_function_bodyContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const call = node.call_spec();
  const parameters = node.function_parameters()?.function_parameter() ?? [];
  // Without a call to Java or C the language is sql. Without parameters, functionArguments is an
  // empty text.
  const data = {
    ...readObjectName(node.function_name(), settings),
    functionLanguage: call ? readKeyword(call.JAVA(), call.c_spec()?.C_LETTER() ?? null) : 'sql',
    functionArguments: parameters.map((parameter) => getOriginalText(parameter)).join(', '),
    functionDescription: '',
    functionReturnType: getOriginalText(node.function_return()?.type_spec() ?? node.type_spec()),
    functionBody: node.ROUTINE_DEFINITION()?.getText() ?? readReturnStatement(node),
  };
  return [{ type: 'addFunction', data }];
};

/** A function may consist of one statement: `RETURN a + 1`. */
const readReturnStatement = (node: Create_function_bodyContext): string => {
  // The blank demanded behind return skips RETURNS, so "RETURNS INTEGER RETURN x + 1;" gives
  // "RETURN x + 1". The final anchor carries the match to the last semicolon, which is left out.
  // Without a match the body is empty.
  const [, statement = ''] = /\b(return\s[^]*?)\s*;$/i.exec(getOriginalText(node)) ?? [];
  return statement;
};
