/**
 * SQL of other databases, and the same in this one: `['nvl(', 'ISNULL(']`, `['$value IS JSON', 'ISJSON($value) = 1']`.
 * If the query also contains the third text, the first may be this database's own SQL, and stays. Case doesn't matter,
 * and `()` also matches `(6)`.
 */
export type Sample = readonly [from: string, to: string, unless?: string];

/** A sample as a pattern, for SQL in which each text and each quoted name is replaced by a number in such quotes. */
export type Wording = readonly [from: RegExp, to: string, unless?: RegExp | undefined];

export const toWordings = (samples: readonly Sample[]): readonly Wording[] =>
  samples.map(([from, to, unless]) => [
    toPattern(from, 'gi'),
    to.replaceAll(/\$(\w+)/g, '$<$1>'),
    unless ? toPattern(unless, 'i') : undefined,
  ]);

const toPattern = (sample: string, flags: string): RegExp => {
  const code = sample.replaceAll(
    /\$(\w+)|\(\)|\W/g,
    (sign, name: keyof typeof placeholders | undefined, at: number) => {
      if (name) return `(?<${name}>${placeholders[name]})`;
      if (sign === '()') return String.raw`\(\d?\)`;
      if (sign === '(' && /\w/.test(sample.charAt(at - 1))) return String.raw`\s*\(`;
      const isBetweenWords = /\w/.test(sample.charAt(at - 1)) && /[\w$]/.test(sample.charAt(at + 1));
      return sign === ' ' ? String.raw`\s${isBetweenWords ? '+' : '*'}` : `\\${sign}`;
    },
  );
  return new RegExp(getStart(sample) + code + (/\w$/.test(sample) ? String.raw`(?![\w.]|\s*\()` : ''), flags);
};

/**
 * The start of a pattern. It doesn't match the part of a longer name, a variable, a function's name, or ODBC's `{fn
 * NOW()}`.
 */
const getStart = (sample: string): string => {
  if (sample.startsWith('(')) return String.raw`(?<![\w"])`;
  const isAlias = /^\w+$/.test(sample) ? String.raw`|\bas\s{1,9}` : '';
  return /^[\w$']/.test(sample) ? String.raw`(?<![\w.:$#@"]|\{fn ${isAlias})` : '';
};

const name = String.raw`(?!(?:not|null|true|false)\b)(?:"\d+"|[a-z_]\w*)`;
const path = String.raw`${name}(?:\.(?:"\d+"|\w+))*`;
/** Text with nested pairs of brackets. */
const balanced = [1, 2, 3, 4, 5].reduce((inside) => String.raw`[^()]*(?:\(${inside}\)[^()]*)*`, '[^()]*');

const sizes = String.raw`\d+(?:, ?\d+)?`;

/** One argument of a call. */
export const argument = String.raw`(?=[^\s)])[^(),]*(?:\(${balanced}\)[^(),]*)*`;

const placeholders = {
  text: String.raw`'\d+'`,
  /** A text without a type, so neither `DATE '2000-01-01'` nor `'7 days'::interval`. */
  words:
    String.raw`(?<!\b(?:interval|date|time|timestamp)\s*)'\d+'(?!::)|` +
    String.raw`\b(?:upper|lower|[lr]?trim|left|right|substring|concat|replace)\(${balanced}\)|` +
    String.raw`\b(?:nvl|isnull|coalesce)\([^()]*'\d+'\)|\bcast\([^()]* as varchar(?:\(\d+\))?\)`,
  number: String.raw`\d+(?:\.\d+)?`,
  name,
  schema: name,
  /** A name, maybe with those of its owners. */
  path,
  /** A column, a call, or anything in brackets. */
  value: String.raw`${path}(?:\(${balanced}\))?|\(${balanced}\)`,
  a: argument,
  b: argument,
  c: argument,
  /** All other arguments of a call, or the content of a pair of brackets. */
  rest: `${balanced}`,
  /** A second name, different from `path`. */
  other: path,
  unit: 'year|quarter|month|week|day|hour|minute|second',
  sign: String.raw`[^\w\s()]+`,
  sizes,
  /** The items of an array. */
  items: String.raw`[^\][]*`,
  /**
   * A type, but not one with functions such as `geography::Point(…)`. Intervals are excluded, since no column accepts
   * them as texts.
   */
  type: String.raw`(?!interval\b)${path}(?: varying| precision)?(?:\(${sizes}\))?(?: with(?:out)? time zone)?(?![\w.]|\s*\()`,
  // The start of an expression.
  start: String.raw`(?<=^|\()`,
  joined: String.raw`(?=\s+(?:and|or)\b)`,
  /** The end of a condition. */
  end: String.raw`(?![\w".])(?=\s*(?:\)|$|(?:and|or|then|group|order)\b))`,
};

export const { type: typePattern, value: valuePattern } = placeholders;
