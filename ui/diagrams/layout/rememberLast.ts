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
