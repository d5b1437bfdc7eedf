import { toJsonText, toPlainJsonText } from '../jsonSchema/texts.ts';

interface JsonStyle {
  readonly isMinified: boolean;
  /** Values that only a database knows are written as its shell writes them. That is no longer JSON. */
  readonly hasLiterals: boolean;
  /** As in JavaScript: quotes only around the keys that need them. That isn't JSON either. */
  readonly hasBareKeys?: boolean;
}

export const printJson = (value: unknown, { isMinified, hasLiterals, hasBareKeys }: JsonStyle): string => {
  // Each member has a line of its own, and starts it.
  const quoted = hasLiterals ? toJsonText(value) : toPlainJsonText(value);
  const text = hasBareKeys ? quoted.replace(/(\n *)"([a-z_$][\w$]*)":/gi, '$1$2:') : quoted;
  return isMinified ? text.replace(/\n *((?:"(?:[^"\\]|\\.)*"|[\w$]+):)? ?/g, '$1') : text;
};
