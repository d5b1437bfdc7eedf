import { withoutEnclosingBrackets } from '../sql/writing/expressions.ts';

/**
 * The expression as a text that stays the same when a database writes `((price)::integer > 0)` for `price > 0`, or `ANY
 * (ARRAY[…])` for `IN (…)`. Brackets that change its meaning stay.
 */
export const toPlainExpression = (sql: string): string => {
  const opaque: string[] = [];
  const hide = (text: string): string => `\uE000${opaque.push(text) - 1}\uE000`;
  let plain = pack(
    sql
      .replace(/'(?:[^']|'')*'|"[^"]*"/g, hide)
      .toLowerCase()
      .replace(casts, ''),
  ).replace(/=any(?:\(\(array\[([^\]]*)\]\)\)|\(array\[([^\]]*)\]\))/g, ' in($1$2)');
  for (let before = ''; before !== plain;) {
    before = plain;
    const open = withoutEnclosingBrackets(plain);
    plain = pack(needlessBrackets.reduce((text, pattern) => text.replace(pattern, ' $1 '), open));
  }
  return plain.replace(/\uE000(\d+)\uE000/g, (_, index: string) => opaque[Number(index)] ?? '');
};

/** Without spaces, other than those between words. */
const pack = (text: string): string =>
  text
    .replace(/\s*([^\w\s\uE000])\s*/g, '$1')
    .replace(/\s+/g, ' ')
    .trim();

const casts =
  /::\s*(?:\uE000\d+\uE000|[a-z_][\w.]*(?: varying| precision| with(?:out)? time zone)?)(?:\(\d+(?:,\s*\d+)?\))?(?:\[\])*/g;

const needlessBrackets: readonly RegExp[] = [
  // One value: `(price)`, but not the argument of a function.
  /(?<![\w\uE000] ?)\(([\w.]+|\uE000\d+\uE000)\)/g,
  // A comparison before or behind AND and OR.
  /(?<=^|\(|\b(?:and|or) ?)\(((?:(?!\b(?:and|or)\b)(?:[^()]|\([^()]*\)))*)\)(?=$|\)| ?(?:and|or)\b)/g,
];
