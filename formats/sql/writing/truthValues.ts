import { locateTokens } from './expressions.ts';

/** Writes the conditions that a query shows as numbers, for a database that has no truth values: `(a > 1) AS large`. */
export const writeTruthValues = (sql: string): string => {
  if (!/\)\s*as\b/i.test(sql)) return sql;
  const tokens = locateTokens(sql);
  const open: number[] = [];
  /** What stands instead of brackets, by their places in the text. */
  const texts = new Map<number, string>();
  for (const [last, token] of tokens.entries()) {
    if (token.token === '(') open.push(last);
    const first = token.token === ')' ? open.pop() : undefined;
    if (first === undefined || !/^as$/i.test(tokens[last + 1]?.token ?? '')) continue;
    const isShown = /^(?:select|distinct|all|[,(])$/i.test(tokens[first - 1]?.token ?? '');
    if (!isShown || !isCondition(tokens.slice(first + 1, last).map((each) => each.token))) continue;
    texts.set(tokens[first]?.start ?? 0, 'CASE WHEN ').set(token.start, ' THEN 1 ELSE 0 END');
  }
  return sql.replaceAll(/[()]/g, (bracket, place: number) => texts.get(place) ?? bracket);
};

/** Whether it compares something itself, and not only in a pair of brackets within it. */
const isCondition = (tokens: readonly string[]): boolean => {
  let depth = 0;
  const own = tokens.filter((token) => {
    if (token === ')') depth -= 1;
    const isOwn = depth === 0;
    if (token === '(') depth += 1;
    return isOwn;
  });
  if (own.join('') === '()') return isCondition(tokens.slice(1, -1));
  return !own.some((token) => /^(?:select|with|values|case|join|over)$/i.test(token)) && own.some(isComparison);
};

const isComparison = (token: string, place: number, tokens: readonly string[]): boolean =>
  // Not the arrow of `data -> 'a'`.
  token === '>'
    ? !/^[-=]$/.test(tokens[place - 1] ?? '')
    : /^(?:[<=]|like|in|between|exists|and|or|not|is)$/i.test(token);
