import { boundedMatch } from '../../../common/boundedMatch.ts';
import { compileExpression } from '../../../common/compileExpression.ts';

/**
 * Whether a value, read as text, breaks an expression of a plugin or a model, which may be a stranger's. What there is
 * no expression for is right, and so is what takes too long to tell. One that can't be read is marked where it stands.
 */
export const breaksExpression = (expression: RegExp | string | undefined, value: unknown): boolean => {
  if (!expression) return false;
  const { source, flags } = typeof expression === 'string' ? { source: expression, flags: '' } : expression;
  return boundedMatch(source, toText(value), flags) === false;
};

export const isExpression = (value: unknown): boolean =>
  toText(value) !== '' && compileExpression(toText(value)) !== undefined;

export const toText = (value: unknown): string => {
  if (value === undefined || value === null) return '';
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
};
