import { distance as getLevenshteinDistance } from 'fastest-levenshtein';
import { memoize } from '../../common/memoize.ts';
import { splitWords } from '../names/splitWords.ts';
import {
  aboutIdWords,
  gluedEndings,
  identifierWords,
  irregularPlurals,
  tableAffixes,
  weakIdentifierWords,
  wholeWords,
} from './wordLists.ts';

/**
 * Splits a name in any spelling into words, in lower case and in the singular: "ShipToAddressIDs" is ship, to, address,
 * id.
 */
export const tokenize = (name: string): readonly string[] =>
  splitWords(name.slice(-longestName))
    .flatMap((word) => word.toLowerCase().match(lettersOrDigits) ?? [])
    .map(toSingular);

/** Limits the number of words, since each is compared with each. A name of thousands of words would take hours. */
const longestName = 128;

/** Scripts without capitals have words of their own beside Latin ones. */
const lettersOrDigits = /\p{Ll}+|\p{Lo}+|\d+/gu;

const toSingular = (word: string): string =>
  irregularPlurals.get(word) ??
  word
    .replace(/(?<=..)ies$/, 'y')
    .replace(/(?<=ss|x|ch|sh)es$/, '')
    .replace(/(?<=.[^sui])s$/, '');

export const tokenizeTableName = (name: string): readonly string[] => {
  const words = tokenize(name);
  const telling = words.filter((word, place) => !tableAffixes.has(word) || (place > 0 && place < words.length - 1));
  return telling.length > 0 ? telling : words;
};

/** The parts of a column's name: `ship_to_address_id` has the stem ship, to, address and the ending id. */
export interface ColumnName {
  readonly stem: readonly string[];
  /** The word that makes the name an identifier. Empty where there is none. */
  readonly ending: string;
}

export const readColumnName = (tokens: readonly string[]): ColumnName => {
  // The number in `team_id_2` only distinguishes it from another column.
  const numbered = /^\d+$/.test(tokens.at(-1) ?? '') && tokens.length > 1 ? tokens.slice(0, -1) : tokens;
  const inOrder = moveRoleToFront(numbered);
  const words = [...inOrder.slice(0, -1), ...splitGlued(inOrder.at(-1) ?? '')];
  const [first = '', last = ''] = [words[0], words.at(-1)];
  const stem = first === 'fk' || first === 'id' ? words.slice(1) : words;

  if (stem.length > 0 && (identifierWords.has(last) || weakIdentifierWords.has(last)))
    return { stem: stem.slice(0, -1), ending: last };
  return { stem, ending: stem === words ? '' : 'id' };
};

/** Moves a role at the end to the front, so that `team_id_home` is read like `home_team_id`. */
const moveRoleToFront = (words: readonly string[]): readonly string[] => {
  const last = words.at(-1) ?? '';
  const isBehind = words.length > 2 && words.at(-2) === 'id' && !aboutIdWords.has(last);
  return isBehind ? [last, ...words.slice(0, -1)] : words;
};

const splitGlued = (word: string): readonly string[] => {
  const ending = gluedEndings.find((each) => word.endsWith(each) && word.length - each.length >= 3);
  return ending && !wholeWords.has(word) ? [word.slice(0, -ending.length), ending] : [word];
};

/**
 * The words joined without separators, so that `orderitem` equals `order_item`: first all of them, then without the
 * first one, and so on.
 */
export const listTails = (words: readonly string[]): readonly string[] =>
  words.slice(0, mostWords).map((_, place) => words.slice(place).join(''));

/** All groups of adjacent words, joined without separators. The longest come first. */
export const listRuns = memoize((words: readonly string[]): readonly string[] =>
  words
    .slice(0, mostWords)
    .flatMap((_, place) => listTails(words.slice(0, place + 1)))
    .sort((left, right) => right.length - left.length),
);

const mostWords = 8;

/** Whether a word is a short form of another, as `dept` is of `department`, or misspells it. */
export const shortens = (short: string, long: string): boolean => {
  if (short.length < 2 || short[0] !== long[0] || /\d/.test(short)) return short === long;
  if (short.length > 5) return long.startsWith(short) || getLevenshteinDistance(short, long) <= 1;
  // `cust` keeps the beginning and `grp` drops the vowels. `cat` isn't short for `contract`.
  if (short[1] !== long[1] && /.[aeiou]/.test(short)) return false;

  let found = 0;
  for (const letter of long) if (letter === short[found]) found += 1;
  return found === short.length;
};

export const getAbbreviation = (words: readonly string[]): string => words.map((word) => word[0]).join('');

/**
 * Whether words are short for others: each for one of them, as in `cost_ctr` for `cost_center`, or one for all, as in
 * `cc` and `costctr`.
 */
export const isShortForm = (short: readonly string[], long: readonly string[]): boolean => {
  if (short.length === long.length) return short.every((word, place) => shortens(word, long[place] ?? ''));

  const [word = '', ...others] = short;
  const isGlued = word.length > 2 && word.slice(0, 2) === long[0]?.slice(0, 2) && shortens(word, long.join(''));
  return others.length === 0 && (word === getAbbreviation(long) || isGlued);
};

/** Finds the name that forms a numbered pair with this one: `address1` and `address2`, `phone` and `phone_b`. */
export const findDoppelganger = (name: string, names: readonly string[]): string | undefined => {
  const twins: string[] = [];
  for (const other of names) {
    const shared = Math.min(name.length, other.length);
    if (name.slice(0, shared).replace(/\D/g, '').length > 1) return undefined;

    let place = 0;
    while (place < shared && name[place] === other[place]) place += 1;
    const added = name.slice(shared) + other.slice(shared);
    if (place === shared && /^_?[b2]$/i.test(added)) twins.push(other);
    if (place === shared || added !== '' || name.slice(place + 1) !== other.slice(place + 1)) continue;

    const differing = `${name[place]}${other[place]}`;
    // A series of three is a list, not a pair.
    if (/[c3]/i.test(differing)) return undefined;
    if (/[b2]/i.test(differing) && Math.abs(name.charCodeAt(place) - other.charCodeAt(place)) === 1) twins.push(other);
  }
  return twins.length === 1 ? twins[0] : undefined;
};
