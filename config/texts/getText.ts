import { ownValue } from '../../model/objects.ts';
import { sharedTexts } from './shared.ts';
import type { couchbaseTexts } from './targets/couchbase.ts';
import type { dynamoDbTexts } from './targets/dynamoDb.ts';
import type { jsonTexts } from './targets/json.ts';
import type { mongoDbTexts } from './targets/mongoDb.ts';
import { polyglotTexts } from './targets/polyglot.ts';

/** The application's own text for a key, with its placeholders filled. */
export const getText = <Key extends TextKey>(key: Key, ...[values]: ValuesFor<Key>): string =>
  findText(undefined, key, values) ?? '';

/** The text for a key in the target's own words, if it has some. Empty if only other targets have it. */
export const getTargetText = <Key extends TextKey>(
  target: Wording | undefined,
  key: Key,
  ...[values]: ValuesFor<Key>
): string => findText(target, key, values) ?? '';

/** The text for a key from data, such as a plugin's menu or an error's code. Nothing for an unknown key. */
export const findText = (target: Wording | undefined, key: string, values: TextValues = {}): string | undefined => {
  const text = findWritten(target, key);
  return text?.includes('${') ? inNumber(fill(text, (name) => valueOf(values, name) ?? findWritten(target, name))) : text;
};

/** Makes "1 file" of "1 file(s)", and "2 files" of "2 file(s)". */
export const inNumber = (text: string): string =>
  text.replace(/\b(\d+)((?: [\p{L}-]+)+)\(s\)/gu, (_, count: string, words: string) =>
    `${count}${words}${count === '1' ? '' : 's'}`,
  );

/** The first of several keys for which there is a text. The polyglot words come last, since they only fill gaps. */
export const chooseKey = (target: Wording | undefined, keys: readonly TextKey[]): TextKey | undefined =>
  keys.find((key) => Object.hasOwn(target?.enDbJson ?? {}, key) || Object.hasOwn(sharedTexts, key)) ??
  keys.find((key) => Object.hasOwn(polyglotTexts, key));

/** The target's name for a type of JSON values, such as "jsonString". */
export const findTypeName = (target: Wording | undefined, type: string): string | undefined =>
  [target?.enDbJson?.TYPE, typeNames].find((names) => names && Object.hasOwn(names, type))?.[type];

/** The part of a target's configuration that is needed for texts. */
export interface Wording {
  readonly enDbJson?: TargetTexts;
}

/** Texts for which the target has its own words, and texts that only this target has. */
export interface TargetTexts {
  readonly TYPE?: Readonly<Record<string, string>>;
  readonly [key: string]: string | Readonly<Record<string, string>> | undefined;
}

type TextValue = string | number | readonly string[];
export type TextValues = Readonly<Record<string, TextValue>>;

type SharedTexts = typeof sharedTexts;
type TargetTextKey =
  | keyof typeof couchbaseTexts
  | keyof typeof dynamoDbTexts
  | keyof typeof jsonTexts
  | keyof typeof mongoDbTexts;
export type TextKey = keyof SharedTexts | Exclude<TargetTextKey, 'TYPE'>;

/**
 * The placeholders are part of a text's type, so a call with a missing or misspelt one doesn't compile. If the text is
 * only known at run time, any values are allowed.
 */
type ValuesFor<Key extends TextKey> = string extends PlaceholdersOf<Key>
  ? [values?: TextValues]
  : [PlaceholdersOf<Key>] extends [never]
    ? []
    : [values: TextValues & Readonly<Record<PlaceholdersOf<Key>, TextValue>>];
type PlaceholdersOf<Key> = Key extends keyof SharedTexts ? Exclude<PlaceholdersIn<SharedTexts[Key]>, TextKey> : never;
type PlaceholdersIn<Text extends string> = string extends Text
  ? string
  : Text extends `${string}\${${infer Name}}${infer Rest}`
    ? Name | PlaceholdersIn<Rest>
    : never;

const typeNames: Readonly<Record<string, string>> = {
  jsonString: 'string',
  jsonNumber: 'number',
  jsonObject: 'object',
  jsonArray: 'array',
  jsonBoolean: 'boolean',
  jsonNull: 'null',
};

/** The polyglot words come last, to fill gaps in a plugin's own texts. */
const findWritten = (target: Wording | undefined, key: string): string | undefined => {
  const tables: readonly (TargetTexts | undefined)[] = [target?.enDbJson, sharedTexts, polyglotTexts];
  for (const texts of tables) {
    const text = texts && ownValue(texts, key);
    if (typeof text === 'string') return text;
  }
  return undefined;
};

const valueOf = (values: TextValues, name: string): string | undefined =>
  Object.hasOwn(values, name) ? [values[name]].flat().join(', ') : undefined;

/** A placeholder without a value stays as it is written. */
const fill = (text: string, find: (name: string) => string | undefined): string =>
  text.replace(/\$\{(\w+)\}/g, (placeholder, name: string) => find(name) ?? placeholder);
