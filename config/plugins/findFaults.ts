import { distance } from 'fastest-levenshtein';
import type { JSONPath } from 'jsonc-parser';
import { isRecord } from '../../model/objects.ts';

/** A part of a plugin's file: its name for a person, and the path of keys to it. */
export interface Place {
  readonly name: string;
  readonly at: JSONPath;
}

export interface Fault {
  readonly message: string;
  readonly at: JSONPath;
  /** Set if the plugin works nevertheless, though not as its author expects. It may have done so for years. */
  readonly isHarmless?: true;
}

/** A fault that doesn't keep the plugin from being used. */
export const tell = (message: string, at: JSONPath): Fault => ({ message, at, isHarmless: true });

export const findFaults = (value: unknown, shape: Shape, { name, at }: Place): readonly Fault[] => {
  if (!isRecord(value)) return [{ message: `${name} must be an object.`, at }];

  return Object.entries(shape).flatMap(([kind, keys]) =>
    keys
      .filter((key) => value[key] !== undefined && !kinds[kind as Kind](value[key]))
      .map((key) => ({ message: `${name}: "${key}" must be ${kind}.`, at: [...at, key] })),
  );
};

/** Finds words that have no meaning for the application. It ignores them, so nobody would notice. */
export const findUnknown = (
  value: unknown,
  known: Readonly<Record<string, readonly string[]>>,
  { name, at }: Place,
): readonly Fault[] =>
  Object.entries(known).flatMap(([key, words]) => {
    const word = isRecord(value) && value[key];
    if (!word || typeof word !== 'string' || words.includes(word)) return [];
    return { message: `${name}: "${key}" is unknown: "${word}".`, at: [...at, key], isHarmless: true };
  });

/**
 * Finds keys that resemble a known one which is missing beside them. All other unknown keys may belong to the plugin's own
 * code, or to another version of the application.
 */
export const findMistyped = (value: unknown, known: readonly string[], at: JSONPath): readonly Fault[] => {
  const keys = isRecord(value) ? Object.keys(value) : [];
  const present = new Set(keys);
  const missing = known.filter((key) => !present.has(key));
  const names = new Set(known);
  return keys
    .filter((key) => !names.has(key))
    .flatMap((key) => {
      const [meant] = missing
        .filter((other) => Math.abs(other.length - key.length) <= slips)
        .map((other) => ({ other, count: distance(key.toLowerCase(), other.toLowerCase()) }))
        .filter(({ count }) => count <= slips && 2 * count <= key.length)
        .toSorted((left, right) => left.count - right.count);
      return meant ? [tell(`"${key}" is unknown. Do you mean "${meant.other}"?`, [...at, key])] : [];
    });
};

/** Each key has to be here, or it might count as a misspelt one. */
export type KeysOf<Settings> = Readonly<Record<keyof Settings, true>>;

/** Two letters in the wrong order are two slips. In a short key, so many would make any other of it. */
const slips = 2;

/** Whether a pattern can be used. A wrong one would accept everything, or nothing. */
export const isPattern = (pattern: unknown): boolean => {
  try {
    return typeof pattern === 'string' && Boolean(new RegExp(pattern));
  } catch {
    return false;
  }
};

/** All parts of a file that may have one object or a list, maybe of lists, each with the path of keys to it. */
export const listParts = (value: unknown, at: JSONPath = [], depth = 1): readonly Part[] =>
  Array.isArray(value) && depth > 0
    ? value.flatMap((each, index) => listParts(each, [...at, index], depth - 1))
    : [{ value, at }];

export interface Part {
  readonly value: unknown;
  readonly at: JSONPath;
}

export const kinds = {
  'a text': (value: unknown) => typeof value === 'string',
  'a list': (value: unknown) => Array.isArray(value) && !value.includes(null),
  'a list of objects': (value: unknown) => Array.isArray(value) && value.every(isRecord),
  'an object': isRecord,
  'an object of objects': (value: unknown) => isRecord(value) && Object.values(value).every(isRecord),
  'an object or a list of them': (value: unknown) => [value].flat().every(isRecord),
  'a text, or an object with a "key"': (value: unknown) =>
    typeof value === 'string' || (isRecord(value) && typeof value['key'] === 'string'),
  'a text, or an object of them': (value: unknown) =>
    typeof value === 'string' || (isRecord(value) && Object.values(value).every(isTooltip)),
  'a condition': (value: unknown): boolean => isCondition(value),
};

type Kind = keyof typeof kinds;
export type Shape = Readonly<Partial<Record<Kind, readonly string[]>>>;

/** Whether it is one text, or several with conditions. */
const isTooltip = (text: unknown): boolean =>
  typeof text === 'string' ||
  (Array.isArray(text) && text.every((each) => isRecord(each) && typeof each['tooltip'] === 'string'));

/**
 * Whether the value is a valid condition. Anything else would fail when an item is checked. An empty record has no
 * effect.
 */
const isCondition = (value: unknown): boolean => {
  if (Array.isArray(value)) return value.every(isCondition);
  if (!isRecord(value)) return false;
  if (Object.keys(value).length === 0 || 'env' in value) return true;
  if ('jsonSchemaSpec' in value) return Array.isArray(value['jsonSchemaSpec']);
  return 'values' in value && 'type' in value ? isCondition(value['values']) : typeof value['key'] === 'string';
};
