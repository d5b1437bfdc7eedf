import { assignCheapest } from './assignment.ts';
import { identifierWords, synonymGroups } from './wordLists.ts';
import { getAbbreviation, shortens } from './words.ts';

/** The words of the names of a column and of the key that it may refer to. */
export interface PairWords {
  readonly column: readonly string[];
  readonly key: readonly string[];
  readonly keyTable: readonly string[];
}

/** The share of the key's name that the column's name contains, from 0 to 1. */
export const getTokenShareRatio = ({ column, key }: PairWords): number => {
  const isShared = (word: string): boolean =>
    column.includes(word) ||
    identifierWords.has(word) ||
    synonymGroups.some(({ words }) => words.has(word) && column.some((each) => words.has(each)));
  const shares = key.map((word) =>
    isShared(word) ? 1 : Math.max(0, ...column.map((each) => countCommonLetters(word, each) / word.length)),
  );
  return average(shares);
};

/**
 * The share of the column's name that the names of the key and its table explain, from 0 to 1. Each of their words
 * counts once.
 */
export const getTpcSimilarity = ({ column, key, keyTable }: PairWords): number => {
  if (key.length === 0 || keyTable.length === 0) return 0;

  const candidates = [...key, ...keyTable, getAbbreviation(keyTable), anyKeyword];
  const costs = column.map((word) => candidates.map((candidate) => 1 - getSimilarity(word, candidate)));
  return average(assignCheapest(costs).map((place, row) => 1 - (costs[row]?.[place] ?? 1)));
};

/** Represents all words that make a name an identifier. */
const anyKeyword = 'KEYWORD';

const getSimilarity = (word: string, candidate: string): number => {
  if (candidate === anyKeyword) return Number(identifierWords.has(word));
  if (word === candidate) return 1;
  return shortens(word, candidate) ? 0.5 + Math.min(word.length / candidate.length, 1) / 2 : 0;
};

/** The score for names of column and table with the same meaning, such as `author_id` and `members`. */
export const getGroupBelongingProbability = ({ column, keyTable }: PairWords, group: ReadonlySet<string>): number => {
  if (![keyTable, column].every((words) => words.some((word) => group.has(word)))) return 0;
  return column.some((word) => identifierWords.has(word)) ? 0.3 : 0.15;
};

/** The length of the longest common subsequence. */
const countCommonLetters = (left: string, right: string): number => {
  let above: readonly number[] = [];
  for (const letter of left) {
    const counts = [0];
    for (let at = 0; at < right.length; at++)
      counts.push(letter === right[at] ? (above[at] ?? 0) + 1 : Math.max(above[at + 1] ?? 0, counts[at] ?? 0));
    above = counts;
  }
  return above.at(-1) ?? 0;
};

const average = (numbers: readonly number[]): number =>
  numbers.reduce((sum, number) => sum + number, 0) / (numbers.length || 1);
