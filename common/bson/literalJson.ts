/*
 * Reads text by recursive descent in one pass, with no list of tokens in between. A reader holds
 * the text and a position that moves on past each match; `readValue` tries one pattern after
 * another there, and is called again through `readList` and `readPair` for what is nested. Values
 * are decorated from the inside out, the outermost last. The first place where nothing fits ends
 * the run with an error.
 */
import { markLongNumber } from './longNumbers.ts';
import { markers } from './markers.ts';

export type ValueKind =
  | 'Int32'
  | 'Long'
  | 'Double'
  | 'Decimal128'
  | 'BinData'
  | 'ObjectId'
  | 'ISODate'
  | 'Timestamp'
  | 'Regexp'
  | 'string'
  | 'number'
  | 'object'
  | 'array'
  | 'null'
  | 'boolean';

/** May replace a value that was just read. What it holds was replaced before. */
export type ValueDecorator = (kind: ValueKind, value: unknown) => unknown;

/** Lines count from 1, columns from 0. */
export class LiteralSyntaxError extends Error {
  readonly line: number;
  readonly column: number;

  constructor({ text, position }: { readonly text: string; readonly position: number }) {
    const lines = text.slice(0, position).split('\n');
    // Destructuring a string goes by code points, so two units are cut out to get an emoji whole.
    // At the end of the text there is none.
    const [character] = text.slice(position, position + 2);
    super(character === undefined ? 'Unexpected end of the text' : `Unexpected "${character}"`);
    this.line = lines.length;
    this.column = lines.at(-1)?.length ?? 0;
  }
}

/**
 * Reads JSON that may also hold the literals of the MongoDB shell, comments, trailing commas and `TRUE` in any case.
 * Each literal becomes a marker string. Throws a LiteralSyntaxError.
 */
export const parseLiteralJson = (text: string, decorate: ValueDecorator): unknown => {
  const reader = createReader(text, decorate);
  const value = readValue(reader);
  if (!reader.atEnd()) reader.fail();
  return value;
};

/** The same for a text in which values follow each other, as programs print the documents of a query. */
export const parseLiteralValues = (text: string, decorate: ValueDecorator): readonly unknown[] => {
  const reader = createReader(text, decorate);
  // The first value is read without a look at the end, so an empty text fails instead of giving an
  // empty list.
  const values = [readValue(reader)];
  while (!reader.atEnd()) values.push(readValue(reader));
  return values;
};

type Reader = ReturnType<typeof createReader>;

const createReader = (text: string, decorate: ValueDecorator) => {
  let position = 0;
  const match = (pattern: RegExp): RegExpExecArray | null => {
    // The patterns are shared by all readers, and a failed `exec` sets `lastIndex` back to 0. So
    // the place is kept in `position` and written before each try.
    pattern.lastIndex = position;
    const found = pattern.exec(text);
    if (found) position = pattern.lastIndex;
    return found;
  };
  const skipGap = () => {
    while (match(blanks) || match(comment));
  };
  // Skips the gap behind a token at once, so that `position` stands on the next token or at the
  // end. `atEnd` and the place of an error rely on that.
  const take = (pattern: RegExp) => {
    const found = match(pattern);
    if (found) skipGap();
    return found;
  };
  const fail = (): never => {
    throw new LiteralSyntaxError({ text, position });
  };
  // Blanks and comments before the first token follow no `take`, so they are skipped here.
  skipGap();
  return {
    decorate,
    take,
    fail,
    expect: (pattern: RegExp) => take(pattern) ?? fail(),
    atEnd: () => position === text.length,
  };
};

const readValue = (reader: Reader): unknown => {
  const { decorate, take, fail } = reader;
  if (take(token.openBrace)) {
    // Of members with the same key the last one wins, though each was decorated.
    return decorate('object', Object.fromEntries(readList(reader, token.closeBrace, readPair)));
  }
  if (take(token.openBracket)) return decorate('array', readList(reader, token.closeBracket, readValue));
  // A number that JavaScript would round comes out as marked text: 9223372036854775807 gives
  // `$__number_9223372036854775807`, while 1.50 gives 1.5.
  for (const { kind, pattern, read } of literals) {
    const found = take(pattern);
    if (found) return decorate(kind, read(found));
  }
  // Keyword, parentheses and argument are separate tokens here, so `Int32( 5 )` may hold blanks
  // and gives `$__int32_5`.
  for (const { kind, keyword, content, marker } of numberCalls) {
    if (take(keyword)) return decorate(kind, marker + readArgument(reader, content));
  }
  return fail();
};

const readList = <Item>(reader: Reader, close: RegExp, readItem: (reader: Reader) => Item): Item[] => {
  const items: Item[] = [];
  // Looking for the end before each item allows both `[]` and `[1,]`. `[,]` fails, since no value
  // begins with a comma.
  while (!reader.take(close)) {
    items.push(readItem(reader));
    if (reader.take(token.comma)) continue;
    reader.expect(close);
    break;
  }
  return items;
};

const readPair = (reader: Reader): [string, unknown] => {
  const [key] = reader.expect(token.string);
  reader.expect(token.colon);
  // The key still has its quotes and escapes. `token.string` matches nothing that `JSON.parse`
  // would refuse.
  return [JSON.parse(key), readValue(reader)];
};

const readArgument = (reader: Reader, content: RegExp): string => {
  reader.expect(token.openParenthesis);
  const [argument] = reader.expect(content);
  reader.expect(token.closeParenthesis);
  return withoutQuotes(argument);
};

/**
 * Takes off the outer quotes and leaves escapes as they are written. A number passes unchanged.
 */
const withoutQuotes = (text: string) => text.replace(/^"|"$/g, '');

const sticky = (source: string) => new RegExp(source, 'y');
/** The flag `i` would also apply to the escapes of strings. */
const anyCase = (word: string) =>
  word.replace(/[a-z]/gi, (letter) => `[${letter.toLowerCase()}${letter.toUpperCase()}]`);

const plainLetters = String.raw`[^\u0000-\u001F"\\]*`;
/** Each letter can be read in one way only. Otherwise a text that never ends takes twice as long for each of them. */
const stringSource = String.raw`"${plainLetters}(?:\\(?:["\\/bfnrt]|u[0-9A-Fa-f]{4})${plainLetters})*"`;
/**
 * Either a date with an optional time, or digits alone. `Z` may follow a time after `T`, but not
 * one after a blank. Just the shape counts: month 13 passes. The bare `|` needs a group around it
 * wherever this is built in.
 */
const dateSource = (() => {
  // At least so many digits. Zeros in front don't lengthen a number: 2016, 0016 and 12016 are years, 00001 is none.
  const digits = (count: number) => `(?:(?=[0-9]{${count}})0{0,${count - 1}}[1-9][0-9]*|0{${count}})`;
  const two = digits(2);
  const four = digits(4);
  const date = `${four}-${two}-${two}`;
  const time = `${two}:${two}(?::${two}(?:\\.[0-9]+)?)?`;
  return `${date}(?:[Tt]${time}[Zz]?| ${time})?|[0-9]+`;
})();

const blanks = sticky('[\\t\\n\\r ]+');
/**
 * Gaps are skipped before a value is tried, so `//` is a comment and no empty regular expression.
 */
const comment = sticky('//[^\\n\\r]*|/\\*[^]*?\\*/');

const token = {
  openBrace: sticky('\\{'),
  closeBrace: sticky('\\}'),
  openBracket: sticky('\\['),
  closeBracket: sticky('\\]'),
  openParenthesis: sticky('\\('),
  closeParenthesis: sticky('\\)'),
  comma: sticky(','),
  colon: sticky(':'),
  string: sticky(stringSource),
  number: sticky('-?(?:0|[1-9][0-9]*)(?:\\.[0-9]+)?(?:[eE][+-]?[0-9]+)?'),
};

interface Literal {
  readonly kind: ValueKind;
  readonly pattern: RegExp;
  readonly read: (match: RegExpExecArray) => unknown;
}

/** No blank may stand inside a call of these. */
const literals: readonly Literal[] = [
  { kind: 'string', pattern: token.string, read: ([text]) => JSON.parse(text) },
  { kind: 'number', pattern: token.number, read: ([text]) => markLongNumber(text) ?? Number(text) },
  { kind: 'boolean', pattern: sticky(anyCase('true')), read: () => true },
  { kind: 'boolean', pattern: sticky(anyCase('false')), read: () => false },
  { kind: 'null', pattern: sticky(anyCase('null')), read: () => null },
  {
    kind: 'ObjectId',
    pattern: sticky(`${anyCase('ObjectId')}\\("([0-9A-Fa-f]+)"\\)`),
    read: ([, digits]) => markers.objectId + digits,
  },
  {
    kind: 'ISODate',
    pattern: sticky(`${anyCase('ISODate')}\\("(${dateSource})"\\)`),
    read: ([, date]) => markers.date + date,
  },
  {
    kind: 'Timestamp',
    pattern: sticky(`${anyCase('Timestamp')}\\(([0-9]+(?:,[0-9]+)?)\\)`),
    read: ([, time]) => markers.timestamp + time,
  },
  {
    kind: 'BinData',
    pattern: sticky(`${anyCase('BinData')}\\(([0-9]+),(${stringSource})\\)`),
    // `BinData(0,"aGk=")` becomes `$__bindata_0_aGk=`. The groups inside `stringSource` capture
    // nothing, so the second group is the whole quoted text.
    read: ([, subtype, data = '']) => `${markers.binary}${subtype}_${withoutQuotes(data)}`,
  },
  {
    kind: 'Regexp',
    pattern: sticky(String.raw`/(?:[^\u0000-\u001F\\/]|\\[^\u0000-\u001F])+/[a-z]*`),
    read: ([text]) => markers.regexp + text,
  },
];

const numberCalls = [
  { kind: 'Int32', keyword: sticky(anyCase('Int32')), content: token.number, marker: markers.integer32 },
  { kind: 'Long', keyword: sticky(anyCase('Long')), content: token.number, marker: markers.integer64 },
  { kind: 'Double', keyword: sticky(anyCase('Double')), content: token.number, marker: markers.double },
  { kind: 'Decimal128', keyword: sticky(anyCase('Decimal128')), content: token.string, marker: markers.decimal128 },
] as const;
