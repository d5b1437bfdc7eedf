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

/**
 * The same for what a server writes quite otherwise: `([kind]='b' OR [kind]='a')` for `kind IN ('a', 'b')`. Notes of
 * sources don't know this form.
 */
export const toServerExpression = (sql: string): string =>
  toPlainExpression(
    sql
      .replace(/\[([a-z_]\w*)\]|"(\w+)"/gi, ' $1$2 ')
      .replace(/\bCAST\(((?:[^()]|\([^()]*\))*) AS [\w ]+(?:\([\d, ]+\))?\)/gi, '($1)')
      .replace(/(\w+)\s+IN\s*\(([^()]*)\)/gi, (_, name: string, values: string) => {
        const each = values.split(',').map((value) => `${name}=${value.trim()}`);
        return `(${each.toReversed().join(' OR ')})`;
      })
      .replace(/(\w+)\s+BETWEEN\s+(\S+)\s+AND\s+([^\s()]+)/gi, '($1>=$2 AND $1<=$3)'),
  );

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
