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

/** `memoize` for texts or numbers of which there are only a few, such as colours: none is ever forgotten. */
export const memoizeFew = <Key, Result>(compute: (key: Key) => Result): ((key: Key) => Result) => {
  const results = new Map<Key, Result>();
  return (key) => {
    const known = results.get(key);
    if (known !== undefined) return known;

    const result = compute(key);
    results.set(key, result);
    return result;
  };
};

/** Keeps the last result of a function, and gives it again as long as every argument is the same object. */
export const rememberLast = <Arguments extends readonly unknown[], Result>(
  compute: (...values: Arguments) => Result,
): ((...values: Arguments) => Result) => {
  let last: { readonly values: Arguments; readonly result: Result } | undefined;

  return (...values) => {
    if (!last || !areSame(last.values, values)) {
      last = { values, result: compute(...values) };
    }

    return last.result;
  };
};

/** `memoize` for what depends on other things as well. Of those, each record remembers the last. */
export const memoizeWith = <Key extends object, Others extends readonly unknown[], Result>(
  compute: (record: Key, ...others: Others) => Result,
): ((record: Key, ...others: Others) => Result) => {
  const results = new WeakMap<Key, { readonly others: Others; readonly result: Result }>();
  return (record, ...others) => {
    const known = results.get(record);
    if (known && areSame(known.others, others)) return known.result;

    const result = compute(record, ...others);
    results.set(record, { others, result });
    return result;
  };
};

/** Without a function for each value: pictures of thousands of boxes ask this in every frame. */
const areSame = (one: readonly unknown[], other: readonly unknown[]): boolean => {
  for (let index = 0; index < one.length; index += 1) if (one[index] !== other[index]) return false;
  return true;
};
