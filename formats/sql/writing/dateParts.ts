/**
 * The places of words that name a part of a date, and never a column: `datepart(year, sold)`, `extract(year FROM sold)`,
 * `INTERVAL 1 DAY`.
 */
export const findDateParts = (tokens: readonly string[]): ReadonlySet<number> =>
  new Set(
    tokens.flatMap((token, place) => {
      if (!/^\p{L}/u.test(token)) return [];
      const [owner = '', before = ''] = tokens.slice(Math.max(0, place - 2), place);
      const isFirst = before === '(' && withPart.test(owner) && !isDifferenceOfTwo(tokens, place);
      return isFirst || (/^interval$/i.test(owner) && /^\d/.test(before)) ? place : [];
    }),
  );

const withPart =
  /^(?:extract|date_?(?:part|trunc)|datename|datediff(?:_big)?|dateadd|date_bucket|time(?:stamp)?(?:add|diff))$/i;

/** In MySQL and Hive, `datediff(shipped, ordered)` has two columns. */
const isDifferenceOfTwo = (tokens: readonly string[], first: number): boolean => {
  if (!/diff/i.test(tokens[first - 2] ?? '')) return false;
  let depth = 0;
  let operands = 1;
  for (let place = first; place < tokens.length && depth >= 0; place += 1) {
    const token = tokens[place];
    if (token === '(') depth += 1;
    else if (token === ')') depth -= 1;
    else if (token === ',' && depth === 0) operands += 1;
  }
  return operands < 3;
};
