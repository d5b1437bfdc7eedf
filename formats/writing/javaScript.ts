import { getDigits } from '../../common/bson/longNumbers.ts';
import { isRecord } from '../../model/objects.ts';
import { commentLines } from './comments.ts';

// Values as they are printed in a script. Symbols mark code and deactivated values, so no model's file can contain such
// marks.
const codeKey = Symbol('code');
const offKey = Symbol('off');

interface Code {
  readonly [codeKey]: string;
}

interface Off {
  readonly [offKey]: unknown;
}

/** Code that is printed as it is. It may only contain texts of a model that were printed before. */
export const code = (text: string): Code => ({ [codeKey]: text });

/** `name(…)`, as a value or as a statement. */
export const call = (name: string, ...parameters: readonly unknown[]): Code =>
  code(`${name}(${parameters.map((parameter) => print(parameter)).join(', ')})`);

export const statement = (name: string, ...parameters: readonly unknown[]): string =>
  `${print(call(name, ...parameters))};`;

/** The value as a member that is printed as a comment if it is deactivated. */
export const offWhen = (isDeactivated: boolean, value: unknown): unknown =>
  isDeactivated && value !== undefined && !isOff(value) ? { [offKey]: value } : value;

export const isOff = (value: unknown): value is Off => isRecord(value) && offKey in value;

/** For lists and records that must not be empty: nothing without members, and deactivated if all of them are. */
export const unlessEmpty = (members: readonly unknown[] | ReadonlyMap<string, unknown>): unknown => {
  const values = [...members.values()];
  return values.length === 0 ? undefined : offWhen(values.every(isOff), members);
};

/**
 * Prints JSON with an indent of 4. A Map is a record that keeps the order of its keys, even if they are numbers. The
 * commas are also right without the comments.
 */
export const print = (value: unknown, isInComment = false): string => {
  if (value === null || typeof value !== 'object') return printPlain(value);
  if (codeKey in value) return String(value[codeKey]);
  if (isOff(value)) return print(value[offKey], isInComment);
  if (Array.isArray(value)) {
    return printMembers(
      value.map((item) => ['', item]),
      '[]',
      isInComment,
    );
  }

  const entries: readonly Member[] = value instanceof Map ? [...value] : Object.entries(value);
  const given = entries.filter(([, member]) => member !== undefined);
  return printMembers(
    given.map(([key, member]) => [printKey(key), member]),
    '{}',
    isInComment,
  );
};

/** A shell that reads line by line also ends a line at these two characters. */
const printPlain = (value: unknown): string =>
  getDigits(value) ??
  (JSON.stringify(value) ?? 'null').replace(/[\u2028\u2029]/g, (end) => `\\u${end.charCodeAt(0).toString(16)}`);

type Member = readonly [start: string, value: unknown];

const printMembers = (members: readonly Member[], [open, close]: string, isInComment: boolean): string => {
  if (members.length === 0) return `${open}${close}`;

  const isCommented = (value: unknown): boolean => !isInComment && isOff(value);
  const last = members.findLastIndex(([, value]) => !isCommented(value));
  const lines = members.map(([start, value], index) =>
    isCommented(value)
      ? commentLines(`${start}${print(value, true)},`)
      : `${start}${print(value, isInComment)}${index < last ? ',' : ''}`,
  );
  return `${open}\n${indent(lines.join('\n'))}\n${close}`;
};

/** Without brackets, this key would set the record's prototype. */
const printKey = (key: string): string => (key === '__proto__' ? '["__proto__"]: ' : `${printPlain(key)}: `);

export const indent = (text: string): string => `    ${text.replace(/\n(?!\n)/g, '\n    ')}`;

/** Joins statements with blank lines. Those of a deactivated item are comments. */
export const joinStatements = (statements: readonly (string | false | undefined)[], isActivated = true): string => {
  const text = statements.filter(Boolean).join('\n\n');
  return isActivated ? text : commentLines(text);
};
