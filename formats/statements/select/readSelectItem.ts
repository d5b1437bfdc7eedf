import type { ParserRuleContext, ParseTree } from 'antlr4ng';
import {
  BoolPriContext,
  FunctionCallContext,
  ExprListWithParenthesesContext,
  QualifiedIdentifierContext,
  type SelectItemContext,
  SimpleExprContext,
  type StarChangeContext,
} from '../../../build/parsers/select/SQLSelectParser.js';
import { sourceOf } from '../parsing.ts';
import { nameOf, namesOf } from './names.ts';
import { isColumn, type SelectItem, typeOfCast } from './selectStatement.ts';
import { without } from './sources.ts';

/**
 * Reads a select item. It is still a column in parentheses, with a cast or a collation, or if only a part of its value
 * is read.
 */
export const readSelectItem = (item: SelectItemContext): SelectItem => {
  const { expression, ...alias } = splitOffName(item);
  const column = expression && columnOf(expression);
  const text = sourceOf(expression ?? item);
  const [, castTo] = typeBehind.exec(text) ?? [];
  if (column) return { ...readColumn(column), ...alias, ...(castTo && { castTo }) };
  return item.MULT_OPERATOR() ? { name: '*' } : { expression: text, ...alias };
};

const typeBehind = new RegExp(String.raw`::\s*(${typeOfCast.source})[\s)]*$`, 'i');

/** A star without some columns, and with other names for some. */
export const changeStar = (item: SelectItem, changes: readonly StarChangeContext[]): readonly SelectItem[] => {
  if (!isColumn(item) || changes.length === 0) return [item];
  const excluded = changes.flatMap(
    (change) => change.identifierListWithParentheses()?.identifierList().identifier() ?? change.identifier() ?? [],
  );
  const renamed = changes.flatMap((change) => change.renamedColumn()).map((column) => column.identifier().map(nameOf));
  const except = [...excluded.map(nameOf), ...renamed.flatMap(([name = '']) => name)];
  return [...without([item], except), ...renamed.map(([name = '', alias = name]) => ({ ...item, name, alias }))];
};

interface NamedValue {
  readonly expression: ParserRuleContext | null;
  readonly alias?: string;
}

/** Splits off the name in `a AS b`, SQL Server's `b = a`, and Teradata's `a (TITLE 'A', NAMED b)`. */
const splitOffName = (item: SelectItemContext): NamedValue => {
  const aliasName = item.selectAlias()?.identifier() ?? item.selectAlias()?.clauseWord();
  const whole = item.expr();
  const core = whole && coreOf(whole);
  if (core instanceof FunctionCallContext && attributes.test(sourceOf(core.callArguments() ?? core))) {
    const alias = aliasName ? nameOf(aliasName) : /[(,]\s*NAMED\s+"?([^\s",)]+)/i.exec(sourceOf(core))?.[1];
    return { expression: core.qualifiedIdentifier(), ...(alias && { alias }) };
  }
  if (aliasName) return { expression: whole, alias: nameOf(aliasName) };

  if (!(core instanceof BoolPriContext) || core.compOp()?.getText() !== '=') return { expression: whole };
  const left = coreOf(core.boolPri() ?? core);
  const [alias, ...more] = left instanceof QualifiedIdentifierContext ? namesOf(left) : [];
  return alias && more.length === 0 ? { expression: core.predicate(), alias } : { expression: whole };
};

const attributes = /^\(\s*(?:NAMED\s+["\w]|(?:TITLE|FORMAT)\s*')/i;

/** The node inside of all nodes that only wrap it. */
const coreOf = (node: ParseTree): ParseTree => {
  const onlyChild = node.getChildCount() === 1 ? node.getChild(0) : undefined;
  return onlyChild && !(node instanceof QualifiedIdentifierContext) ? coreOf(onlyChild) : node;
};

const columnOf = (node: ParseTree): QualifiedIdentifierContext | undefined => {
  // 'AWS' could also be a name, since MySQL allows quoted texts as aliases.
  if (node instanceof QualifiedIdentifierContext) return node.getText().startsWith("'") ? undefined : node;
  if (node instanceof ExprListWithParenthesesContext) {
    const [only, ...others] = node.exprList()?.expr() ?? [];
    return only && others.length === 0 ? columnOf(only) : undefined;
  }
  const onlyChild = node.getChildCount() === 1 ? node.getChild(0) : undefined;
  const inner = node instanceof SimpleExprContext ? (onlyChild ?? valueBehind(node)) : onlyChild;
  return inner ? columnOf(inner) : undefined;
};

/** `v:path[0]`, `(c).part`, `c::text`, `c COLLATE x`. */
const valueBehind = (node: SimpleExprContext): ParseTree | null | undefined => {
  if (node.fieldStep().length > 0) return node.exprListWithParentheses();
  return node.CAST_COLON_SYMBOL() || node.COLLATE_SYMBOL() || node.pathStep().length > 0
    ? node.simpleExpr(0)
    : undefined;
};

const readColumn = (column: QualifiedIdentifierContext): SelectItem => {
  const names = namesOf(column);
  if (column.MULT_OPERATOR()) names.push('*');
  const [tableName, name = ''] = [names.at(-2), names.at(-1)];
  return { name, ...(tableName !== undefined && { tableName }) };
};
