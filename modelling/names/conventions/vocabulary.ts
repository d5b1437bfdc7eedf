import { readCsv } from '../../../common/csv.ts';
import { memoize } from '../../../common/memoize.ts';
import type { NameKind } from '../../labels/objectName.ts';
import { splitWords } from '../splitWords.ts';

/** Words and phrases of the business with their technical terms. */
export type Vocabulary = readonly Readonly<Record<NameKind, string>>[];

/**
 * Reads a CSV file with business terms in the first column and technical terms in the second, unless its first line has
 * titles that say otherwise.
 */
export const readVocabulary = (text: string): Vocabulary => {
  const rows = readCsv(text);
  const findColumn = (title: RegExp) => rows[0]?.findIndex((cell) => title.test(cell.trim())) ?? -1;
  const titled = [findColumn(/^(name|business.?(name|term)?)$/i), findColumn(/^(code|technical.?(name|term)?)$/i)];
  const hasTitles = !titled.includes(-1);
  const [business = 0, technical = 1] = hasTitles ? titled : [];

  return rows
    .slice(hasTitles ? 1 : 0)
    .map((row) => ({ business: row[business]?.trim() ?? '', technical: row[technical]?.trim() ?? '' }))
    .filter((term) => term.business && term.technical);
};

/** Replaces phrases of the vocabulary by their terms: the longest first, and of equally long ones the leftmost. */
export const translateWords = (words: readonly string[], vocabulary: Vocabulary, from: NameKind): readonly string[] => {
  const { terms, longest } = getIndexes(vocabulary)[from];
  for (let length = Math.min(words.length, longest); length > 0; length -= 1) {
    for (let start = 0; start + length <= words.length; start += 1) {
      const term = terms.get(toKey(words.slice(start, start + length)));
      if (term === undefined) continue;

      const before = words.slice(0, start);
      const after = words.slice(start + length);
      return [...translateWords(before, vocabulary, from), term, ...translateWords(after, vocabulary, from)];
    }
  }
  return words;
};

const getIndexes = memoize((vocabulary: Vocabulary) => ({
  business: createIndex(vocabulary, 'business', 'technical'),
  technical: createIndex(vocabulary, 'technical', 'business'),
}));

const createIndex = (vocabulary: Vocabulary, from: NameKind, to: NameKind) => {
  const terms = new Map<string, string>();
  let longest = 0;
  for (const term of vocabulary) {
    const words = splitWords(term[from]);
    if (!terms.has(toKey(words))) terms.set(toKey(words), term[to]);
    longest = Math.max(longest, words.length);
  }
  return { terms, longest };
};

const toKey = (words: readonly string[]): string => words.join(' ').toLowerCase();

/** Suggests names: the given one, completed by each term that begins with its last words. */
export const completeName = (name: string, vocabulary: Vocabulary, kind: NameKind): readonly string[] => {
  const starts = [...name.matchAll(/[^\s_]+/g)].map(({ index }) => index);
  const completed = starts.flatMap((start) => {
    const begun = name.slice(start).toLowerCase();
    const terms = vocabulary.filter((term) => term[kind].toLowerCase().startsWith(begun));
    return terms.map((term) => name.slice(0, start) + term[kind]);
  });
  return [...new Set(completed)].slice(0, 20);
};
