/** Computes what depends on one record alone (an item, a list, a target) once for each: none changes in place. */
export const memoize = <Key extends object, Result>(compute: (record: Key) => Result): ((record: Key) => Result) => {
  const results = new WeakMap<Key, { readonly result: Result }>();
  return (record) => {
    const known = results.get(record);
    if (known) return known.result;

    const result = compute(record);
    results.set(record, { result });
    return result;
  };
};

/** Keeps the last result of a function, and gives it again as long as every argument is the same object. */
export const rememberLast = <Arguments extends readonly unknown[], Result>(
  compute: (...values: Arguments) => Result,
): ((...values: Arguments) => Result) => {
  let last: { readonly values: Arguments; readonly result: Result } | undefined;

  return (...values) => {
    if (!last || last.values.some((value, index) => value !== values[index])) {
      last = { values, result: compute(...values) };
    }

    return last.result;
  };
};
