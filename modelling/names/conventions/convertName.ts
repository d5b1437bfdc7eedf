/*
 * Converts names between business and technical spelling. Both exported functions fetch a pair of
 * converters, memoized for the convention, and each converter keeps its own map of results. A name
 * that isn't known yet is first translated with the vocabulary, if there is one, and then split
 * into words that are spelled and joined in the chosen case. Technical names also have invalid
 * characters and vowels treated on the way.
 */
import { memoize } from '../../../common/memoize.ts';
import { splitWords } from '../splitWords.ts';
import { businessCases, technicalCases, type CaseStyle } from './cases.ts';
import type { NamingConvention, TechnicalConversion } from './namingOptions.ts';
import { translateWords } from './vocabulary.ts';

export const getTechnicalName = (name: string, convention: NamingConvention): string =>
  getConverters(convention).toTechnical(name);

export const getBusinessName = (code: string, convention: NamingConvention): string =>
  getConverters(convention).toBusiness(code);

const getConverters = memoize((convention: NamingConvention) => ({
  toTechnical: createConverter((name) => toTechnicalName(name, convention)),
  toBusiness: createConverter((code) => toBusinessName(code, convention)),
}));

/** Remembers results, since fields of a model often have the same names. */
const createConverter = (convert: (name: string) => string): ((name: string) => string) => {
  const known = new Map<string, string>();
  return (name) => {
    // An empty result counts as known, too, because ?? passes over undefined but not over ''.
    const converted = known.get(name) ?? (databasesOwn.test(name) ? name : convert(name));
    known.set(name, converted);
    return converted;
  };
};

/** Names such as "_id" have a meaning for the database, and are never converted. */
const databasesOwn = /^_+[a-z]+$/;

const toTechnicalName = (name: string, { vocabulary, businessToTechnicalConversion: rules }: NamingConvention) => {
  // The underscore is a valid character, so it survives the next step: without a case, "Old
  // account number" can become "Old_ACCNO".
  const translated = vocabulary ? translateWords(splitWords(name), vocabulary, 'business').join('_') : name;
  const shorten = (word: string) => (rules.removeVowels ? word.replace(innerVowels, '') : word);
  if (rules.caseType === 'none') return shorten(withValidCharacters(translated, rules));

  // With "_" as replacement, "(net)" becomes "_net_". Trimming the ends keeps separators from
  // doubling.
  const words = splitWords(translated).map((word) => withValidCharacters(word, rules).replace(/^_+|_+$/g, ''));
  // Emptied words are dropped before the join, so that they leave no separator and the first
  // remaining word gets place 0.
  return joinWords(words.filter(Boolean).map(shorten), technicalCases[rules.caseType]);
};

/**
 * The vowels that are left out when a word is shortened. The first letter stays, so that the word can be recognised.
 */
const innerVowels = /(?<=\p{L})[aeiou]|(?<=\p{Lu})[AEIOU]/gu;

/**
 * The replacement is a function so that "$&" in replaceBy is not read as a pattern. A run of
 * invalid characters is replaced once.
 */
const withValidCharacters = (text: string, { invalidCharacters, replaceBy }: TechnicalConversion): string =>
  invalidCharacters === 'ignore'
    ? text
    : text.replace(/[^\p{L}\p{M}\p{N}_]+/gu, () => (invalidCharacters === 'replace' ? replaceBy : ''));

const toBusinessName = (
  code: string,
  { vocabulary, technicalToBusinessConversion: { caseType } }: NamingConvention,
) => {
  // A term can have several words, so the text is split again below before it is spelled: "DOB"
  // may yield "date of birth".
  const translated = vocabulary ? translateWords(splitWords(code), vocabulary, 'technical').join(' ') : code;
  return caseType === 'none' ? translated : joinWords(splitWords(translated), businessCases[caseType]);
};

const joinWords = (words: readonly string[], { separator, spell }: CaseStyle): string =>
  words.map(spell).join(separator);
