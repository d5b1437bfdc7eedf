import { toJsonText, toPlainJson } from '../jsonSchema/texts.ts';

interface JsonStyle {
  readonly isMinified: boolean;
  /** Values that only a database knows are written as its shell writes them. That is no longer JSON. */
  readonly hasLiterals: boolean;
}

export const printJson = (value: unknown, { isMinified, hasLiterals }: JsonStyle): string => {
  if (!hasLiterals) return JSON.stringify(toPlainJson(value), undefined, isMinified ? 0 : 4);

  const text = toJsonText(value);
  return isMinified ? text.replace(/\n *("(?:[^"\\]|\\.)*":)? ?/g, '$1') : text;
};
