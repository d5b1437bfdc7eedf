import { getRandomString } from './random.ts';

export interface Lengths {
  readonly minLength: number | undefined;
  readonly maxLength: number | undefined;
}

/** The first words of a text up to the wanted length, repeated if necessary. */
export const fitText = (text: string, { minLength = 0, maxLength }: Lengths): string => {
  if (text === '') return '';

  const lower = Math.min(minLength, longestText);
  const upper = maxLength ?? Math.max(lower, Math.min(text.length, lower + 11));
  const repeated = text.repeat(Math.floor(lower / text.length) + 1).slice(0, upper);
  const space = repeated.indexOf(' ', lower + 1);
  return space < 0 ? repeated : repeated.slice(0, space);
};

/** "01", "02", "0Z", "10": these also differ if case doesn't count. */
export const countText = (count: number, length: number): string =>
  count.toString(36).toUpperCase().padStart(length, '0').slice(-length);

const longestText = 100_000;

/** In base 64, three bytes take four characters. */
export const getBase64 = (seed: string, { minLength = 0, maxLength = longestText }: Lengths): string => {
  const groups = Math.min(Math.max(2, Math.ceil(minLength / 4)), Math.floor(Math.min(maxLength, longestText) / 4));

  return btoa(getRandomString(seed, groups * 3));
};

/** Another text of the same format: some days or seconds later, or with a higher number at its end or in a word. */
export const varyText = (text: string, variant: number): string => {
  if (variant === 0) return text;
  const shape = countedShapes.find(([pattern]) => pattern.test(text));
  if (shape) return text.replace(shape[0], (found) => shape[1](found, variant));

  return lastNumber.test(text)
    ? text.replace(lastNumber, (digits) => String(Number(digits) + variant).padStart(digits.length, '0'))
    : text.replace(firstWord, (word) => word + variant);
};

type Count = (found: string, variant: number) => string;

/** In these formats, the last number has room for few values. */
const countedShapes: readonly (readonly [RegExp, Count])[] = [
  [
    /(?<=^[\da-f]{8}(?:-[\da-f]{4}){3}-)[\da-f]{12}$/i,
    (found, variant) => (Number.parseInt(found, 16) + variant).toString(16).slice(-12).padStart(12, '0'),
  ],
  [/\d{4}-\d\d-\d\d/, (found, variant) => (addSeconds(found, variant * 86_400) ?? found).slice(0, 10)],
  [/\d\d:\d\d:\d\d/, (found, variant) => addSeconds(`2000-01-01T${found}Z`, variant)?.slice(11, 19) ?? found],
  [
    /(?<=^\d+\.\d+\.)\d+\.\d+$/,
    (found, variant) => {
      const [third = 0, fourth = 0] = found.split('.').map(Number);
      return `${(third + Math.floor((fourth + variant) / 256)) % 256}.${(fourth + variant) % 256}`;
    },
  ],
];

const addSeconds = (moment: string, seconds: number): string | null =>
  new Date(Date.parse(moment) + seconds * 1000).toJSON();

const lastNumber = /\d+(?=\D*$)/;
/** The first word, but not the scheme of an address. */
const firstWord = /\p{L}+(?![\p{L}:])/u;
