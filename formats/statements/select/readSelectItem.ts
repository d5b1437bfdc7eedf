import type { ParseTree } from 'antlr4ng';
import {
  ExprListWithParenthesesContext,
  QualifiedIdentifierContext,
  type SelectItemContext,
  SimpleExprContext,
} from '../../../build/parsers/select/SQLSelectParser.js';
import { sourceOf } from '../parsing.ts';
import { nameOf, namesOf } from './names.ts';
import type { SelectItem } from './selectStatement.ts';

/** A column keeps being one in parentheses, under a cast or a collation, and when only a part of its value is read. */
export const readSelectItem = (item: SelectItemContext): SelectItem => {
  const expression = item.expr();
  const aliasName = item.selectAlias()?.identifier() ?? item.selectAlias()?.clauseWord();
  const alias = aliasName ? { alias: nameOf(aliasName) } : {};
  const column = expression && columnOf(expression);
  if (column) return { ...readColumn(column), ...alias };
  const text = sourceOf(expression ?? item);
  // `a, *` is an error, but what it means is no question.
  return text.startsWith('*') ? { name: '*' } : { expression: text, ...alias };
};

const columnOf = (node: ParseTree): QualifiedIdentifierContext | undefined => {
  // 'AWS' could be a name too, as MySQL has it in an alias.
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
