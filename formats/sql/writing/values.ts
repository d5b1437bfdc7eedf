import { textOf } from '../../../model/objects.ts';
import { readNumber } from '../commands/readNumber.ts';
import type { Properties } from './provider.ts';

// Only what a person writes as SQL goes into a script as it is. Every other property passes one of these, or is quoted.

export const trimmedText = (value: unknown): string => textOf(value)?.trim() ?? '';

/** Nothing for an empty field, which `Number` would take for 0. */
export const numberOf = (value: unknown): number | undefined => {
  const number = typeof value === 'string' ? readNumber(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
};

/** One word in capitals, or nothing. */
export const wordOf = (value: unknown): string => {
  const text = trimmedText(value);
  return /^\w+$/.test(text) ? text.toUpperCase() : '';
};

/** For choices of several words: T-SQL needs no semicolon to begin another statement. */
export const oneOf = (value: unknown, choices: readonly string[]): string => {
  const text = trimmedText(value).toUpperCase();
  return choices.includes(text) ? text : '';
};

/** The options of a key. A primary one is clustered unless they say otherwise. */
export const saysAnything = (row: Properties, isPrimary: boolean): boolean =>
  (isPrimary && row['clustered'] === false) || Object.keys(row).some((keyword) => keyword !== 'id' && row[keyword]);

/** The words with the value behind them, when there is one. 0 is one. */
export const clause = (words: string, value: string | number | undefined): string =>
  value === undefined || value === '' ? '' : words + value;

export const when = (condition: unknown, text: string): string => (condition ? text : '');

export const joinFilled = (texts: readonly string[], separator: string): string =>
  texts.filter((text) => text !== '').join(separator);
