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
