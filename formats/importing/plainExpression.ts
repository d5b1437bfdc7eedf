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
      .replace(/\[([a-z_]\w*)\]|"(\w+)"|`(\w+)`/gi, ' $1$2$3 ')
      .replace(/\bGETDATE\s*\(\s*\)|\bCURRENT_TIMESTAMP(?:\s*\(\s*\))?/gi, 'CURRENT_TIMESTAMP')
      .replace(/\bCAST\(((?:[^()]|\([^()]*\))*) AS [\w ]+(?:\([\d, ]+\))?\)/gi, '($1)')
      .replace(/(\w+)\s+IN\s*\(([^()]*)\)/gi, (_, name: string, values: string) => {
        const each = values.split(',').map((value) => `${name}=${value.trim()}`);
        return `(${each.toReversed().join(' OR ')})`;
      })
      .replace(/(\w+)\s+BETWEEN\s+(\S+)\s+AND\s+([^\s()]+)/gi, '($1>=$2 AND $1<=$3)'),
  );

/** Whether a server may write one of both texts for the other. */
export const isSameText = (keyword: string, one: unknown, other: unknown): boolean =>
  typeof one === 'string' &&
  typeof other === 'string' &&
  (keyword === 'selectStatement'
    ? toPlainQuery(one) === toPlainQuery(other)
    : /expression|default/i.test(keyword) && toServerExpression(one) === toServerExpression(other));

/**
 * A query as a text that stays the same when a server names the table before each column: `SELECT people.id FROM people`.
 * Where several tables are read, that tells which one is meant.
 */
export const toPlainQuery = (sql: string): string => {
  const [query, from, condition] = /^\s*SELECT\b.*?\bFROM\s+([\w."]+)\s*(?:WHERE\b(.*?))?;?\s*$/is.exec(sql) ?? [];
  if (!query || !from || /\b(?:SELECT|JOIN|GROUP|ORDER|UNION)\b/i.test(query.replace(/^\s*SELECT/i, ''))) return sql;

  const table = from.split('.').at(-1)?.replaceAll('"', '') ?? '';
  const ofTable = new RegExp(`(?<![\\w.])(?:"${table}"|${table})\\.`, 'gi');
  const [columns = ''] = query.split(/\bFROM\b/i);
  // Casts change what a view shows, other than those of a text.
  const plain = [columns, from, condition ?? ''].map((part) =>
    toPlainExpression(part.replace(ofTable, '').replace(/(?<!')::/g, ' AS ')),
  );
  return plain.join(' from ');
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
