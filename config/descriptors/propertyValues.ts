import { isRecord } from '../../model/objects.ts';

export type PropertyRecord = Readonly<Record<string, unknown>>;

/** The values of an item at a dotted path: a single one (maybe undefined), or with a `*` one for each element. */
export const valuesAtPath = (item: unknown, path: string): readonly unknown[] => {
  // This is faster for conditions with a plain key, which are most, and are checked for every field.
  if (path !== '*' && !path.includes('.')) return [propertyOf(item, path)];

  let values: readonly unknown[] = [item];
  for (const key of path.split('.')) {
    values = key === '*' ? values.flatMap(elementsOf) : values.map((value) => propertyOf(value, key));
  }
  return values;
};

/** A missing list counts as one missing element, so that tests for absence hold. */
const elementsOf = (value: unknown): readonly unknown[] => {
  if (Array.isArray(value)) return value;
  return isRecord(value) ? Object.values(value) : [undefined];
};

const propertyOf = (value: unknown, key: string): unknown =>
  typeof value === 'object' && value !== null && Object.hasOwn(value, key) ? Reflect.get(value, key) : undefined;
