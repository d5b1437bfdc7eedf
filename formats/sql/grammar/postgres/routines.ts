/*
 * Turns CREATE FUNCTION and CREATE PROCEDURE into `addFunction` and `addProcedure` commands. Both
 * share the reading of names, arguments and options. Each option yields a small object with the
 * property it sets, and these objects are merged into one. A function takes over the merged object
 * as it is, while a procedure picks language and body from it and stores them under other keys.
 */
import type {
  Common_func_opt_itemContext,
  Create_function_stmtContext,
  Create_procedure_stmtContext,
  Func_arg_with_defaultContext,
  Func_opt_itemContext,
  Func_opt_listContext,
} from '../../../../build/parsers/postgresql/PostgresParser.js';
import type { DdlProperties } from '../../parsedDdl.ts';
import type { DdlCommand } from '../../commands/commands.ts';
import { removeQuotes } from '../names.ts';
import type { ScriptSettings } from '../readNode.ts';
import { readNumber } from '../../../../common/readNumber.ts';
import { getNodeText, getOriginalText, getValueText } from '../tokens.ts';
import { readWords } from './clauses.ts';
import { readName, readObjectName } from './names.ts';

export const readFunction = (node: Create_function_stmtContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const { schemaName, name } = readObjectName(node.func_name(), settings);
  // Where the tree holds no return type, both properties about it are left out. For the text
  // `setof integer` the flag is true and the type is `integer`.
  const returned = node.func_return()?.func_type();
  const type = getValueText(returned);
  const data = {
    name,
    schemaName,
    functionOrReplace: node.opt_or_replace().OR() !== null,
    functionArguments: readArguments(node),
    ...(returned && {
      functionReturnsSetOf: /^setof\b/i.test(type),
      functionReturnType: type.replace(/^setof\s*/i, ''),
    }),
    ...readOptions(node.func_opt_list()),
  };
  return [{ type: 'addFunction', data }];
};

export const readProcedure = (node: Create_procedure_stmtContext, settings: ScriptSettings): readonly DdlCommand[] => {
  const { schemaName, name } = readObjectName(node.func_name(), settings);
  const { functionLanguage, functionBody } = readOptions(node.func_opt_list());
  const data = {
    name,
    schemaName,
    orReplace: node.opt_or_replace().OR() !== null,
    language: functionLanguage,
    inputArgs: readArguments(node),
    body: functionBody,
  };
  return [{ type: 'addProcedure', data }];
};

/**
 * Empty parentheses have no list node, and give an empty array.
 */
const readArguments = (node: Create_function_stmtContext | Create_procedure_stmtContext): readonly DdlProperties[] =>
  node.func_args_with_defaults().func_args_with_defaults_list()?.func_arg_with_default().map(readArgument) ?? [];

/**
 * `IN qty integer DEFAULT 1` gives the mode `IN`, the name `qty`, the type `integer` and the
 * default `1`. A missing default is undefined, not an empty text.
 */
const readArgument = (node: Func_arg_with_defaultContext): DdlProperties => {
  const argument = node.func_arg();
  return {
    argumentMode: readWords(argument.arg_class()),
    argumentName: readName(argument.param_name()),
    argumentType: getValueText(argument.func_type()),
    defaultExpression: getOriginalText(node.a_expr()) || undefined,
  };
};

/** If two options set the same property, the later one counts. */
const readOptions = (node: Func_opt_listContext): DdlProperties =>
  Object.assign({}, ...node.func_opt_item().map(readOption));

const readOption = (node: Func_opt_itemContext): DdlProperties => {
  // The language is put in lower case, so that `PLpgSQL` and `plpgsql` are the same.
  if (node.LANGUAGE()) {
    return { functionLanguage: removeQuotes(getNodeText(node.non_reserved_word_or_string_const())).toLowerCase() };
  }
  if (node.AS()) return { functionBody: removeQuotes(getNodeText(node.func_as())) };
  if (node.WINDOW()) return { functionWindow: true };
  const common = node.common_func_opt_item();
  if (common) return readCommonOption(common);
  // A body in standard SQL has no AS. It is a single RETURN, or a block whose BEGIN belongs to
  // this node itself, so the text of the whole node is the body.
  const body = node.stmt_return() ?? (node.BEGIN_P() && node);
  return body ? { functionBody: getOriginalText(body) } : {};
};

const readCommonOption = (node: Common_func_opt_itemContext): DdlProperties => {
  // The words decide where an option has several spellings: `STRICT`, `CALLED ON NULL INPUT` and
  // `RETURNS NULL ON NULL INPUT` all end up in `functionNullArgs`.
  const words = readWords(node) ?? '';
  if (/^(?:IMMUTABLE|STABLE|VOLATILE)$/.test(words)) return { functionVolatility: words };
  // `LEAKPROOF` gives true, `NOT LEAKPROOF` false.
  if (node.LEAKPROOF()) return { functionLeakProof: node.NOT() === null };
  if (/^(?:CALLED|RETURNS|STRICT)/.test(words)) return { functionNullArgs: words };
  if (node.SECURITY()) return { functionSqlSecurity: node.DEFINER() ? 'DEFINER' : 'INVOKER' };
  if (node.PARALLEL()) return { functionParallel: words.replace('PARALLEL ', '') };
  // Shared by COST and ROWS; the options after them don't use it.
  const number = readNumber(getNodeText(node.numeric_only()));
  if (node.COST()) return { functionExecutionCost: number };
  if (node.ROWS()) return { functionExecutionRows: number };
  if (node.SUPPORT()) return { functionSupportFunction: getNodeText(node.any_name()) };
  return { functionConfigurationParameters: getValueText(node.set_rest_more() ?? node.variable_reset_stmt()) };
};
