import { getRandomString } from './random.ts';

export interface Lengths {
  readonly minLength: number | undefined;
  readonly maxLength: number | undefined;
}

/** The first words of a text that are long enough, repeated if need be. */
export const fitText = (text: string, { minLength = 0, maxLength }: Lengths): string => {
  if (text === '') return '';

  const lower = Math.min(minLength, longestText);
  const upper = maxLength ?? Math.max(lower, Math.min(text.length, lower + 11));
  const repeated = text.repeat(Math.floor(lower / text.length) + 1).slice(0, upper);
  const space = repeated.indexOf(' ', lower + 1);
  return space < 0 ? repeated : repeated.slice(0, space);
};

/** "01", "02", "0Z", "10": also other texts for those who don't tell capitals from small letters. */
export const countText = (count: number, length: number): string =>
  count.toString(36).toUpperCase().padStart(length, '0').slice(-length);

const longestText = 100_000;

/** Three bytes take four letters. */
export const getBase64 = (seed: string, { minLength = 0, maxLength = longestText }: Lengths): string => {
  const groups = Math.min(Math.max(2, Math.ceil(minLength / 4)), Math.floor(Math.min(maxLength, longestText) / 4));

  return btoa(getRandomString(seed, groups * 3));
};

/**
 * Another text of the same format: its last number goes up, or its first word gets one. Where there are several numbers,
 * as in a date, the last one has no room for more than twenty days or 400 milliseconds; then the first one goes up.
 */
export const varyText = (text: string, variant: number): string => {
  if (variant === 0) return text;
  if (uuid.test(text)) {
    return (
      text.slice(0, -12) + (Number.parseInt(text.slice(-12), 16) + variant).toString(16).slice(-12).padStart(12, '0')
    );
  }
  const [last] = lastNumber.exec(text) ?? [];
  if (last === undefined) return text.replace(/\p{L}+/u, (word) => word + variant);

  const raise = (step: number) => (digits: string) => String(Number(digits) + step).padStart(digits.length, '0');
  const most = /\d\D+\d/.test(text) ? 20 ** (last.length - 1) : Infinity;
  return text.replace(lastNumber, raise(variant % most)).replace(/\d+/, raise(Math.floor(variant / most)));
};

const lastNumber = /\d+(?=\D*$)/;
const uuid = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i;
