import { locateTokens, replaceParts } from './expressions.ts';

/** Writes the conditions that a query shows as numbers, for a database that has no truth values: `a > 1 AS large`. */
export const writeTruthValues = (sql: string): string => {
  if (!/\sas\b/i.test(sql)) return sql;
  const tokens = locateTokens(sql);
  /** Where what is shown begins, for each pair of brackets around the place. */
  const beginnings = [0];
  const changes: { readonly start: number; readonly end: number; readonly text: string }[] = [];
  for (const [place, { token }] of tokens.entries()) {
    if (token === '(') beginnings.push(place + 1);
    if (token === ')') beginnings.pop();
    if (/^(?:select|distinct|all|,)$/i.test(token)) beginnings[beginnings.length - 1] = place + 1;
    if (!/^as$/i.test(token)) continue;

    const shown = tokens.slice(beginnings.at(-1), place);
    // Only the next column is shown again, and no table.
    beginnings[beginnings.length - 1] = tokens.length;
    const [first, last] = [shown[0], shown.at(-1)];
    const texts = shown.map((each) => each.token);
    if (!first || !last || !isCondition(texts)) continue;
    const isInBrackets = areBrackets(withoutInner(texts));
    changes.push(
      { start: first.start, end: isInBrackets ? first.end : first.start, text: 'CASE WHEN ' },
      { start: isInBrackets ? last.start : last.end, end: last.end, text: ' THEN 1 ELSE 0 END' },
    );
  }
  return replaceParts(sql, changes);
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
