import { toJsonText, toPlainJsonText } from '../jsonSchema/texts.ts';

interface JsonStyle {
  readonly isMinified: boolean;
  /** Whether values that only a database has are written as in its shell. The result isn't JSON then. */
  readonly hasLiterals: boolean;
  /** Whether only keys that need quotes get them, as in JavaScript. The result isn't JSON either. */
  readonly hasBareKeys?: boolean;
}

export const printJson = (value: unknown, { isMinified, hasLiterals, hasBareKeys }: JsonStyle): string => {
  // Each member begins in its own line.
  const quoted = hasLiterals ? toJsonText(value) : toPlainJsonText(value);
  const text = hasBareKeys ? quoted.replace(/(\n *)"([a-z_$][\w$]*)":/gi, '$1$2:') : quoted;
  return isMinified ? text.replace(/\n *((?:"(?:[^"\\]|\\.)*"|[\w$]+):)? ?/g, '$1') : text;
};
