/*
 * Turns a parsed function into one `addFunction` command, with its arguments, return type and body
 * as text.
 */
import type { Create_function_bodyContext } from '../../../../build/parsers/oracle/OracleParser.js';
import type { DdlCommand } from '../../commands/commands.ts';
import { readKeyword, readObjectName } from '../oracleAndDb2/names.ts';
import type { ScriptSettings } from '../readNode.ts';
import { getOriginalText } from '../tokens.ts';

export const readFunction = (node: Create_function_bodyContext, settings: ScriptSettings): readonly DdlCommand[] => {
  // A call specification names code in another language. Without one the language is `sql`. Its
  // text serves as the body only if there is no `ROUTINE_DEFINITION` token.
  const call = node.call_spec();
  const data = {
    ...readObjectName(node.function_name(), settings),
    functionLanguage: call ? readKeyword(call.JAVA(), call.c_spec()?.C_LETTER() ?? null) : 'sql',
    functionArguments: (node.parameters()?.parameter() ?? []).map((parameter) => getOriginalText(parameter)).join(', '),
    functionDescription: '',
    functionReturnType: getOriginalText(node.function_return().type_spec()),
    functionBody: node.ROUTINE_DEFINITION()?.getText() ?? getOriginalText(call),
  };
  return [{ type: 'addFunction', data }];
};
