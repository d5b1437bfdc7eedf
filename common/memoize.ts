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

interface Remembered<Arguments, Result> {
  readonly values: Arguments;
  readonly result: Result;
}

/** Keeps the last result of a function, and gives it again as long as every argument is the same object. */
export const rememberLast = <Arguments extends readonly unknown[], Result>(
  compute: (...values: Arguments) => Result,
): ((...values: Arguments) => Result) => {
  let last: Remembered<Arguments, Result> | undefined;

  return (...values) => {
    if (!last || !areSame(last.values, values)) {
      last = { values, result: compute(...values) };
    }

    return last.result;
  };
};

/** `rememberLast` for what takes long: it keeps the result before as well, since an undo goes back to it. */
export const rememberLastTwo = <Arguments extends readonly unknown[], Result>(
  compute: (...values: Arguments) => Result,
): ((...values: Arguments) => Result) => {
  let last: Remembered<Arguments, Result> | undefined;
  let before: typeof last;

  return (...values) => {
    if (last && areSame(last.values, values)) return last.result;

    const known = before && areSame(before.values, values) ? before : undefined;
    before = last;
    last = known ?? { values, result: compute(...values) };
    return last.result;
  };
};

/**
 * `memoize` for what depends on other things as well. Of those, each record remembers the last, but holds none: an item
 * that nobody has looked at since would otherwise keep the whole model as it was then.
 */
export const memoizeWith = <Key extends object, Others extends readonly unknown[], Result>(
  compute: (record: Key, ...others: Others) => Result,
): ((record: Key, ...others: Others) => Result) => {
  const results = new WeakMap<Key, { readonly others: readonly unknown[]; readonly result: Result }>();
  return (record, ...others) => {
    const known = results.get(record);
    if (known && areMeant(known.others, others)) return known.result;

    const result = compute(record, ...others);
    results.set(record, { others: others.map(nameObject), result });
    return result;
  };
};

const names = new WeakMap<object, symbol>();

/** A value, or what stands for an object without holding it. */
const nameObject = (value: unknown): unknown => {
  if ((typeof value !== 'object' && typeof value !== 'function') || value === null) return value;
  const name = names.get(value) ?? Symbol('object');
  names.set(value, name);
  return name;
};

/** Without a function for each value: pictures of thousands of boxes ask this in every frame. */
const areMeant = (known: readonly unknown[], values: readonly unknown[]): boolean => {
  for (let index = 0; index < values.length; index += 1) {
    const one = known[index];
    const other = values[index];
    if (one !== (typeof one === 'symbol' ? names.get(other as object) : other)) return false;
  }
  return true;
};

const areSame = (one: readonly unknown[], other: readonly unknown[]): boolean => {
  for (let index = 0; index < one.length; index += 1) if (one[index] !== other[index]) return false;
  return true;
};
