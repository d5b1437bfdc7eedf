import { describeSqlType } from '../sql/sqlTypes.ts';
import { isFunctionElsewhere } from '../sql/writing/providers/wordings.ts';
import { commonWords, reservedWords } from '../sql/writing/providers/reservedWords.ts';
import { functionsOf } from '../sql/writing/vocabulary/functions.ts';
import { sqlWords, wordsInTexts } from './keywords.ts';
import type { Scramble } from './scrambler.ts';

/**
 * Hides what a statement or an expression says, but neither its own words nor the sizes of types, so that it stays valid. The
 * names of the model in it must be made up already: columns may have the name of a type or a function.
 */
export const hideSql = (sql: string, scramble: Scramble): string =>
  sql.replace(tokens, (token, place: number) => {
    if (/^N?'/i.test(token)) return saysNothing.test(token) ? token : hideValue(token, scramble);
    if (/^\d/.test(token)) return isSize(token, sql.slice(0, place)) ? token : scramble(token);
    return /^[\p{L}_]/u.test(token) && isSqlWord(token.toLowerCase()) ? token : scramble(token);
  });

const tokens =
  /--[^\n]*|\/\*[^]*?(?:\*\/|$)|(?:\bN)?'(?:[^']|'')*(?:'|$)|"[^"]*"|`[^`]*`|\[[^\]]*\]|\d+|[\p{L}\p{M}\p{N}_]+/giu;

/** Units, formats of dates, and other values that functions only take as they are. */
const saysNothing = new RegExp(
  `^N?'(?:[^\\p{L}\\p{N}]|\\d{1,2}(?!\\d)|(?:${wordsInTexts})(?![\\p{L}\\p{N}]))*'$`,
  'iu',
);

const hideValue = (text: string, scramble: Scramble): string =>
  scramble(
    text.replaceAll(/\d{4}-\d\d-\d\d/g, '2000-01-01').replaceAll(/\d\d:\d\d(?::\d\d(?:\.\d+)?)?/g, '00:00:00'),
    keptInValues,
  );

const keptInValues: ReadonlySet<string> = new Set(['2000', '01', '00']);

/** Small numbers say little, and may be a format of dates, up to 131. A type with another length might be none. */
const isSize = (digits: string, before: string): boolean =>
  Number(digits) <= 131 ||
  /(?:char|character|varying|text|string|binary|raw|bit|decimal|numeric|number)\s*\(\s*$/i.test(before.slice(-40));

/** Whether the word, in small letters, has a meaning in some database. */
export const isSqlWord = (word: string): boolean =>
  sqlWords.has(word) ||
  [commonWords, reservedWords].some((words) => words.has(word.toUpperCase())) ||
  Object.values(functionsOf).some((names) => names.has(word)) ||
  isFunctionElsewhere(word) ||
  describeSqlType(word) !== undefined;
