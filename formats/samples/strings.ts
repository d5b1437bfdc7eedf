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

const longestText = 100_000;

/** Three bytes take four letters. */
export const getBase64 = (seed: string, { minLength = 0, maxLength = longestText }: Lengths): string => {
  const groups = Math.min(Math.max(2, Math.ceil(minLength / 4)), Math.floor(Math.min(maxLength, longestText) / 4));

  return btoa(getRandomString(seed, groups * 3));
};

/** Another text of the same format: its last number goes up, or its first word gets one. A month has twenty such days. */
export const varyText = (text: string, variant: number): string => {
  if (variant > 0 && uuid.test(text)) {
    return (
      text.slice(0, -12) + (Number.parseInt(text.slice(-12), 16) + variant).toString(16).slice(-12).padStart(12, '0')
    );
  }

  const step = variant % 20;
  if (step === 0) return text;

  return /\d/.test(text)
    ? text.replace(/\d+(?=\D*$)/, (digits) => String(Number(digits) + step).padStart(digits.length, '0'))
    : text.replace(/\p{L}+/u, (word) => word + step);
};

const uuid = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i;
