/** Computes what depends on a target (or on any other record that never changes) once for each. */
export const memoizeByTarget = <Target extends object, Result>(
  compute: (target: Target) => Result,
): ((target: Target) => Result) => {
  const results = new WeakMap<Target, { readonly result: Result }>();
  return (target) => {
    const known = results.get(target);
    if (known) return known.result;

    const result = compute(target);
    results.set(target, { result });
    return result;
  };
};
