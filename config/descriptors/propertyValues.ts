import { isRecord } from '../../model/objects.ts';

export type PropertyRecord = Readonly<Record<string, unknown>>;

/** What a dotted path leads to in an item: one value (perhaps undefined), or with a `*` one for each element there. */
export const valuesAtPath = (item: unknown, path: string): readonly unknown[] => {
  // Most conditions name one key, and are asked of every field.
  if (path !== '*' && !path.includes('.')) return [propertyOf(item, path)];

  let values: readonly unknown[] = [item];
  for (const key of path.split('.')) {
    values = key === '*' ? values.flatMap(elementsOf) : values.map((value) => propertyOf(value, key));
  }
  return values;
};

/** A list that isn't there counts as one absent element, so that tests for absence hold. */
const elementsOf = (value: unknown): readonly unknown[] => {
  if (Array.isArray(value)) return value;
  return isRecord(value) ? Object.values(value) : [undefined];
};

const propertyOf = (value: unknown, key: string): unknown =>
  typeof value === 'object' && value !== null && Object.hasOwn(value, key) ? Reflect.get(value, key) : undefined;
