import { textOf } from '../../../model/objects.ts';
import type { Properties } from './sqlObjects.ts';

// Only text that a person writes as SQL enters a script unchanged. Every other property passes one of these functions,
// or is quoted.

export const trimmedText = (value: unknown): string => textOf(value)?.trim() ?? '';

/** A single word in capitals, or nothing. */
export const wordOf = (value: unknown): string => {
  const text = trimmedText(value);
  return /^\w+$/.test(text) ? text.toUpperCase() : '';
};

/**
 * A value from a list of choices with several words. Without this check, T-SQL could begin another statement there,
 * since it needs no semicolon.
 */
export const oneOf = (value: unknown, choices: readonly string[]): string => {
  const text = trimmedText(value).toUpperCase();
  return choices.includes(text) ? text : '';
};

/** Whether the options of a key say anything. A primary key is clustered by default. */
export const saysAnything = (row: Properties, isPrimary: boolean): boolean =>
  (isPrimary && row['clustered'] === false) || Object.keys(row).some((keyword) => keyword !== 'id' && row[keyword]);

/** The words with the value behind them, if there is one, including 0. */
export const clause = (words: string, value: string | number | undefined): string =>
  value === undefined || value === '' ? '' : words + value;

export const when = (condition: unknown, text: string): string => (condition ? text : '');

export const joinFilled = (texts: readonly string[], separator: string): string =>
  texts.filter((text) => text !== '').join(separator);
