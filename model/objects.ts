import { isRecordOrList } from '../common/records.ts';

/** The value of a property that only a target or a plugin declares. The code's own ones are members of the types. */
export const getProperty = (item: object | undefined, keyword: string): unknown =>
  (item as Readonly<Record<string, unknown>> | undefined)?.[keyword];

/** The keys that no object of the type lacks. */
type RequiredKey<Value> = keyof {
  [Key in keyof Value as string extends Key ? never : object extends Pick<Value, Key> ? never : Key]: never;
};
type Without<Value, Key> = { [Other in keyof Value as Other extends Key ? never : Other]: Value[Other] };
/** Keys that are only known when the code runs pass for optional ones. */
type OptionalOnly<Value, Key> = string extends Key ? unknown : Key & RequiredKey<Value> extends never ? unknown : never;

/** The object without these keys, and so of the same type if they are optional. The same object when it has none of them. */
export function omit<Value extends object, const Key extends string = string>(
  object: Value,
  keys: readonly Key[] & OptionalOnly<Value, Key>,
): Value;
export function omit<Value extends object, const Key extends string>(
  object: Value,
  keys: readonly Key[],
): Without<Value, Key>;
export function omit(object: object, keys: readonly string[]): object {
  if (!keys.some((key) => Object.hasOwn(object, key))) return object;

  // A copy of all, less a few, is much cheaper than picking the many.
  const copy = { ...object };
  for (const key of keys) Reflect.deleteProperty(copy, key);

  return copy;
}

/** Sets a value in a record that is still being made. Without a value, the key is removed. */
export const setOrRemove = (record: Record<string, unknown>, key: string, value: unknown): void => {
  if (value === undefined) Reflect.deleteProperty(record, key);
  else record[key] = value;
};

/** The object with these values in place of its own. The same object when it has them already. */
export const withChanges = <Value extends object>(object: Value, changes: Partial<Value> = {}): Value => {
  let changed: Value | undefined;
  for (const key of Object.keys(changes) as (keyof Value)[]) {
    if (object[key] === changes[key]) continue;
    changed ??= { ...object };
    changed[key] = changes[key] as Value[keyof Value];
  }

  return changed ?? object;
};

/** An object of only these keys, as far as the given one has them. */
export const pick = (object: object, keys: readonly string[]): Record<string, unknown> => {
  const picked: Record<string, unknown> = {};
  for (const key of keys) if (Object.hasOwn(object, key)) picked[key] = Reflect.get(object, key);

  return picked;
};

/** With the keys that another one has in its order, and then the others: a file shows a change where a value differs. */
export const inOrderOf = <Value extends object>(known: object, object: Value): Value => ({
  ...pick(object, Object.keys(known)),
  ...object,
});

/**
 * The object with the value at the end of the keys, which are taken as they are: one may contain a dot. Copies only the
 * records and lists on the way, makes missing ones, and gives the same object when the value stands there already.
 */
export const setByKeys = <Value extends object>(object: Value, keys: readonly string[], value: unknown): Value => {
  const [key, ...rest] = keys;
  if (key === undefined) return object;

  const present: unknown = Object.hasOwn(object, key) ? Reflect.get(object, key) : undefined;
  const changed = rest.length === 0 ? value : setByKeys(isRecordOrList(present) ? present : {}, rest, value);
  if (changed === present && Object.hasOwn(object, key)) return object;

  if (Array.isArray(object)) return object.with(Number(key), changed) as unknown as Value;

  return { ...object, [key]: changed };
};

/** One record of several: later ones win, records inside are merged too, and what has no value counts for nothing. */
export const mergeDeep = (...records: readonly (object | undefined)[]): Readonly<Record<string, unknown>> => {
  const merged: Record<string, unknown> = {};
  for (const [key, value] of records.flatMap((record) => Object.entries(record ?? {}))) {
    const present = merged[key];
    if (value !== undefined) merged[key] = isRecord(present) && isRecord(value) ? mergeDeep(present, value) : value;
  }

  return merged;
};

/** The record's own value. People choose the keys: "constructor" must not find what every record inherits. */
export const ownValue = <Value>(record: Readonly<Record<string, Value>>, key: string): Value | undefined =>
  Object.hasOwn(record, key) ? record[key] : undefined;

/** The value if it is a text, and nothing otherwise. */
export const textOf = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined);

/** The value if it is a text, and an empty one otherwise. */
export const textOrEmpty = (value: unknown): string => textOf(value) ?? '';

/** The value if it is a record, and an empty one otherwise. */
export const recordOrEmpty = (value: unknown): Readonly<Record<string, unknown>> => (isRecord(value) ? value : {});

/** The value if it is a list, and an empty one otherwise. */
export const listOrEmpty = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

/** Whether it is a list of nothing but texts. */
export const isTextList = (value: unknown): value is readonly string[] =>
  Array.isArray(value) && value.every((element) => typeof element === 'string');

/** Whether it is a record, and neither a list nor a scalar. */
export const isRecord = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Whether nothing was entered: an empty text, list or record. `false`, 0 and null are values. */
export const isBlank = (value: unknown): boolean =>
  value === undefined || value === '' || (isRecordOrList(value) && Object.keys(value).length === 0);

/**
 * Drops every key whose value fails the test, at any depth, also in records inside of lists.
 * The keys to keep take their value as it is.
 */
export const deepPickBy = (
  value: unknown,
  passes: (value: unknown, key: string) => boolean,
  keysToKeep: readonly string[] = [],
): unknown => {
  if (Array.isArray(value)) return value.map((element) => deepPickBy(element, passes, keysToKeep));
  if (!isRecord(value)) return value;

  const picked: Record<string, unknown> = {};
  for (const [key, member] of Object.entries(value)) {
    if (keysToKeep.includes(key)) picked[key] = member;
    else if (passes(member, key)) picked[key] = deepPickBy(member, passes, keysToKeep);
  }

  return picked;
};

/** The rows of a group. A block, which is stored by itself, counts as one. */
export const listRows = (rows: unknown): readonly Readonly<Record<string, unknown>>[] => [rows].flat().filter(isRecord);

export const getFirstRow = (rows: unknown): Readonly<Record<string, unknown>> => listRows(rows)[0] ?? {};
