// These replace lodash's functions, which would bring 140 files with them for every command to load.

/** Whether two values of plain data are the same in depth. The order of a record's keys doesn't count. */
export const isEqual = (one: unknown, other: unknown): boolean => {
  if (one === other || Object.is(one, other)) return true;
  if (!isRecordOrList(one) || !isRecordOrList(other) || Array.isArray(one) !== Array.isArray(other)) return false;

  const keys = Object.keys(one);
  return (
    keys.length === Object.keys(other).length &&
    keys.every((key) => Object.hasOwn(other, key) && isEqual(one[key], other[key]))
  );
};

export const isRecordOrList = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null;

export const mapValues = <Given extends object, Result>(
  record: Given | undefined,
  change: (value: Given[keyof Given], key: string) => Result,
): { [Key in keyof Given]: Result } =>
  Object.fromEntries(Object.entries(record ?? {}).map(([key, value]) => [key, change(value as never, key)])) as never;

export const pickBy = <Given extends object>(
  record: Given | undefined,
  passes: (value: unknown) => boolean,
): Partial<Given> =>
  Object.fromEntries(Object.entries(record ?? {}).filter(([, value]) => passes(value))) as Partial<Given>;

/** The same data with other texts, at any depth. Each is told with the key that it stands behind. */
export const mapTexts = <Value>(value: Value, change: (text: string, key: string) => string): Value => {
  const mapBehind = (key: string, entry: unknown): unknown => {
    if (typeof entry === 'string') return change(entry, key);
    if (Array.isArray(entry)) return entry.map((each) => mapBehind(key, each));
    return isRecordOrList(entry) ? mapValues(entry, (each, name) => mapBehind(name, each)) : entry;
  };
  return mapBehind('', value) as Value;
};

/** Plain data as a file holds it: without the keys that have no value. */
export const asInFile = (value: unknown): unknown => {
  if (Array.isArray(value)) return value.map(asInFile);
  return isRecordOrList(value)
    ? mapValues(
        pickBy(value, (each) => each !== undefined),
        asInFile,
      )
    : value;
};

/** Each value once. Two that hold the same, with their keys in the same order, are one. */
export const uniqueByContent = <Value>(values: readonly Value[]): readonly Value[] => [
  ...new Map(values.map((value) => [JSON.stringify(value), value])).values(),
];
