import { ownValue } from '../../model/objects.ts';
import { sharedTexts } from './shared.ts';
import type { couchbaseTexts } from './targets/couchbase.ts';
import type { dynamoDbTexts } from './targets/dynamoDb.ts';
import type { jsonTexts } from './targets/json.ts';
import type { mongoDbTexts } from './targets/mongoDb.ts';
import { polyglotTexts } from './targets/polyglot.ts';

/** The application's own text of a key, its placeholders filled. */
export const getText = <Key extends TextKey>(key: Key, ...[values]: ValuesFor<Key>): string =>
  findText(undefined, key, values) ?? '';

/** The text of a key in the target's own words, where it has some; empty where only other targets have it. */
export const getTargetText = <Key extends TextKey>(
  target: Wording | undefined,
  key: Key,
  ...[values]: ValuesFor<Key>
): string => findText(target, key, values) ?? '';

/** The text of a key that comes from data, such as a plugin's menu or an error's code; nothing for an unknown key. */
export const findText = (target: Wording | undefined, key: string, values: TextValues = {}): string | undefined => {
  const text = findWritten(target, key);
  return text?.includes('${') ? fill(text, (name) => valueOf(values, name) ?? findWritten(target, name)) : text;
};

/** Of several keys for one thing, the first that has a text. The polyglot words, which only fill gaps, come last. */
export const chooseKey = (target: Wording | undefined, keys: readonly TextKey[]): TextKey | undefined =>
  keys.find((key) => Object.hasOwn(target?.enDbJson ?? {}, key) || Object.hasOwn(sharedTexts, key)) ??
  keys.find((key) => Object.hasOwn(polyglotTexts, key));

/** The name under which a target shows a type of JSON values, such as "jsonString". */
export const findTypeName = (target: Wording | undefined, type: string): string | undefined =>
  [target?.enDbJson?.TYPE, typeNames].find((names) => names && Object.hasOwn(names, type))?.[type];

/** What this module reads of a target's configuration. */
export interface Wording {
  readonly enDbJson?: TargetTexts;
}

/** The texts that a target words in its own way, and those that only it has. */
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
 * A text names its placeholders in its type, so a call that leaves one out, or misspells it, doesn't compile.
 * Where the text is only known at run time, any values may be given.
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

/** The polyglot words come last: they fill the gaps that a plugin's own texts leave. */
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

/** A placeholder that nothing fills stays as it is written. */
const fill = (text: string, find: (name: string) => string | undefined): string =>
  text.replace(/\$\{(\w+)\}/g, (placeholder, name: string) => find(name) ?? placeholder);
