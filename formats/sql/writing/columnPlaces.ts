import { commonWords } from './providers/reservedWords.ts';

/**
 * The places at which a column can stand. In `CAST(date AS date)` and `date DESC NULLS LAST`, that is one place each: all
 * other words belong to the language, whatever the table calls its columns.
 * @param tokens with the texts between the names
 */
export const findColumnPlaces = (tokens: readonly string[]): ReadonlySet<number> => {
  const calls = listCalls(tokens);
  const openings = new Map(calls.map(({ open, close }) => [close, open]));
  const notColumns = new Set(calls.flatMap((call) => findTypeOrPart(tokens, call)));
  /** Behind `TOP 10`, `TOP (10)` and `DISTINCT ON (a)`. */
  const isBehindChoice = (place: number): boolean => {
    const opening = openings.get(place - 1);
    const words = tokens.slice(Math.max(0, (opening ?? place - 1) - 2), opening ?? place - 1).join(' ');
    return /\btop$/i.test(words) || (opening !== undefined && /^distinct on$/i.test(words));
  };
  const isPercent = (place: number): boolean =>
    /^percent$/i.test(tokens[place] ?? '') &&
    isBehindChoice(place) &&
    !/^(?:[,.]|as|from)$/i.test(tokens[place + 1] ?? ',');
  const canStand = (place: number): boolean => {
    const before = tokens[place - 1];
    // A path into a document, `data:city`, but not a value in `JSON_OBJECT('city': city)`.
    const isPart = before === ':' && !tokens[place - 2]?.startsWith("'");
    if (notColumns.has(place) || isPart || isPercent(place)) return false;
    if (before === undefined || !/[\p{L}\p{N}_$#@"'`\])]$/u.test(before)) return true;
    if (/^[\d)]/.test(before)) return isBehindChoice(place);
    const word = before.toLowerCase();
    const phrase = tokens[place - 2]?.toLowerCase();
    // `INTERVAL days DAY`, but not `INTERVAL '1' DAY`.
    if (word === 'interval') return /^\p{L}/u.test(tokens[place + 1] ?? '');
    if (word === 'percent') return isPercent(place - 1);
    if (word === 'value' && phrase?.startsWith("'")) return true;
    return openers.has(word) ? !noOpeners.has(`${phrase} ${word}`) : phrasesThatOpen.has(`${phrase} ${word}`);
  };
  return new Set(
    [...tokens.keys()].filter((place) => {
      const token = tokens[place] ?? '';
      let first = place;
      while (tokens[first - 1] === '.') first -= 2;
      // `SELECT *` multiplies nothing: a column of that name would be in quotes.
      return /^["`[\p{L}_#@]/u.test(token) && !commonWords.has(token.toUpperCase()) && canStand(first);
    }),
  );
};

const wordsOf = (text: string): ReadonlySet<string> => new Set(text.split(/\s+/));

/** The words behind which an operand begins. A word behind any other one belongs to that, or gives a name. */
const openers =
  wordsOf(`select distinct distinctrow unique straight_join all any some where having qualify on by and or xor not case
  when then else in like ilike rlike regexp glob between escape div mod binary both leading trailing placing from for
  overlaps nocycle prior connect_by_root`);
const noOpeners = new Set(['is not', 'value for']);
const phrasesThatOpen = new Set(['similar to', 'time zone', 'start with', 'with ties']);

interface Call {
  readonly name: string;
  /** The places of its brackets. */
  readonly open: number;
  readonly close: number;
  /** Where each operand begins. */
  readonly operands: readonly number[];
}

const listCalls = (tokens: readonly string[]): readonly Call[] => {
  const calls: Call[] = [];
  const waiting: { open: number; operands: number[] }[] = [];
  for (const [place, token] of tokens.entries()) {
    if (token === '(') waiting.push({ open: place, operands: [place + 1] });
    else if (token === ',') waiting.at(-1)?.operands.push(place + 1);
    const call = token === ')' ? waiting.pop() : undefined;
    if (call) calls.push({ ...call, close: place, name: tokens[call.open - 1] ?? '' });
  }
  return calls;
};

/** The operand that is a type or a part of a date: `CONVERT(date, sold)`, `datepart(year, sold)`, `extract(year FROM sold)`. */
const findTypeOrPart = (tokens: readonly string[], { name, operands }: Call): readonly number[] => {
  if (/^(?:try_)?convert$/i.test(name))
    return operands
      .slice(0, 2)
      .filter((place) => type.test(tokens[place] ?? ''))
      .slice(0, 1);
  // In MySQL and Hive, `datediff(shipped, ordered)` has two columns.
  const hasPart = withPart.test(name) && !(/diff/i.test(name) && operands.length < 3);
  return hasPart ? operands.slice(0, 1) : [];
};

const withPart =
  /^(?:extract|date_?(?:part|trunc)|datename|datediff(?:_big)?|dateadd|date_bucket|time(?:stamp)?(?:add|diff))$/i;

/** SQL Server shows types in brackets. */
const type =
  /^\[?(?:(?:small)?date(?:time)?(?:2|offset)?|time|timestamp|year|n?(?:var)?char|n?text|(?:big|medium|small|tiny)?int|integer|decimal|numeric|float|real|double|(?:small)?money|bit|(?:var)?binary|image|xml|json|uniqueidentifier|signed|unsigned|sql_variant)\]?$/i;
