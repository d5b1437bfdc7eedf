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
