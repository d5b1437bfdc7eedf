import { boundedMatch } from '../../../common/boundedMatch.ts';
import { compileAnyExpression } from '../../../common/compileExpression.ts';

/**
 * Whether a value, as text, violates a regular expression of a plugin or a model, which may come from elsewhere.
 * Without an expression, or if the check takes too long, the value counts as correct. An invalid expression is reported
 * where it is defined.
 */
export const breaksExpression = (expression: RegExp | string | undefined, value: unknown): boolean => {
  if (!expression) return false;
  const { source, flags } = typeof expression === 'string' ? { source: expression, flags: '' } : expression;
  return boundedMatch(source, toText(value), flags) === false;
};

export const isExpression = (value: unknown): boolean =>
  toText(value) !== '' && compileAnyExpression(toText(value)) !== undefined;

export const toText = (value: unknown): string => {
  if (value === undefined || value === null) return '';
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
};
