import { boundedMatch } from '../../../common/boundedMatch.ts';
import { compileExpression } from '../../../common/compileExpression.ts';
import { isFilledText } from './propertyCheck.ts';

/** Whether a value, read as text, breaks an expression. What there is no expression for is right. */
export const breaksExpression = (expression: RegExp | string | undefined, value: unknown): boolean => {
  const compiled = typeof expression === 'string' ? compile(expression) : expression;
  if (!compiled) return false;
  // An expression with the flag g would go on where its last match ended.
  compiled.lastIndex = 0;
  return !compiled.test(toText(value));
};

/** The same for an expression of a model, which may be a stranger's. What takes too long to tell is right. */
export const breaksPattern = (pattern: string, value: unknown): boolean =>
  boundedMatch(pattern, toText(value)) === false;

export const isExpression = (value: unknown): boolean => compile(toText(value)) !== undefined;

/** An expression that can't be read is marked where it was entered. It says nothing about other values. */
const compile = (expression: string): RegExp | undefined =>
  isFilledText(expression) ? compileExpression(expression) : undefined;

const toText = (value: unknown): string => {
  if (value === undefined || value === null) return '';
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
};
