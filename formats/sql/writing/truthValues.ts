import { locateTokens, type PlacedToken, replaceParts } from './expressions.ts';

/**
 * Writes the conditions that a query shows or counts as numbers, for a database that has no truth values: `a > 1 AS large`,
 * `sum(a > 1)`.
 */
export const writeTruthValues = (sql: string): string => {
  if (!/\sas\b/i.test(sql)) return sql;
  const tokens = locateTokens(sql);
  const read = (start: number, end: number): string =>
    tokens
      .slice(start, end)
      .map(({ token }) => token)
      .join('');
  /** Where what is shown begins, for each pair of brackets around the place. */
  const beginnings = [0];
  const changes = tokens.flatMap(({ token }, place) => {
    const start = beginnings.at(-1) ?? 0;
    const opening = read(start - 2, start);
    // There, a condition that nobody can answer counts like a false one.
    const isCounted =
      token === ')'
        ? /^(?:sum|max)\($/i.test(opening)
        : /^(?:coalesce|ifnull)\(,(?:false|0)\)$/i.test(opening + read(place, place + 3));
    const isShown = /^as$/i.test(token);
    if (token === '(') beginnings.push(place + 1);
    if (token === ')') beginnings.pop();
    if (/^(?:select|distinct|all|,)$/i.test(token)) beginnings[beginnings.length - 1] = place + 1;
    // Only the next column is shown again, and no table.
    if (isShown) beginnings[beginnings.length - 1] = tokens.length;
    return isShown || isCounted ? writeAsNumber(tokens.slice(start, place)) : [];
  });
  return replaceParts(sql, changes);
};

const writeAsNumber = (shown: readonly PlacedToken[]) => {
  const texts = shown.map(({ token }) => token);
  // `(a > 1)::integer` is the same number.
  const isCast =
    /^::(?:integer|int|bigint|smallint)$/i.test(texts.slice(-3).join('')) &&
    areBrackets(withoutInner(texts.slice(0, -3)));
  const condition = isCast ? shown.slice(0, -3) : shown;
  const [first, last, end] = [condition[0], condition.at(-1), shown.at(-1)];
  if (!first || !last || !end || !isCondition(texts.slice(0, condition.length))) return [];
  const isInBrackets = areBrackets(withoutInner(texts.slice(0, condition.length)));
  return [
    { start: first.start, end: isInBrackets ? first.end : first.start, text: 'CASE WHEN ' },
    { start: isInBrackets ? last.start : last.end, end: end.end, text: ' THEN 1 ELSE 0 END' },
  ];
};

/** Whether it compares something itself, and not only in a pair of brackets within it. */
const isCondition = (tokens: readonly string[]): boolean => {
  const own = withoutInner(tokens);
  if (areBrackets(own)) return isCondition(tokens.slice(1, -1));
  return !own.some((token) => noCondition.test(token)) && own.some(isComparison);
};

const areBrackets = (tokens: readonly string[]): boolean => tokens.join('') === '()';

const withoutInner = (tokens: readonly string[]): readonly string[] => {
  let depth = 0;
  return tokens.filter((token) => {
    if (token === ')') depth -= 1;
    const isOwn = depth === 0;
    if (token === '(') depth += 1;
    return isOwn;
  });
};

const noCondition = /^(?:select|with|values|case|from|join|where|over)$/i;

const isComparison = (token: string, place: number, tokens: readonly string[]): boolean => {
  const before = tokens[place - 1] ?? '';
  // Not the arrow of `data -> 'a'`.
  if (token === '>') return !/^[-=]$/.test(before);
  // PostgreSQL prints LIKE as `~~`. Before a number, `~` turns its bits.
  if (token === '~') return /[\w"')~!]$/.test(before);
  return /^(?:[<=]|like|in|between|exists|and|or|not|is)$/i.test(token);
};
