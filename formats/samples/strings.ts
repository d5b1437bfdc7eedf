import type RandExp from 'randexp';
import { createRandom } from './random.ts';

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

const longestText = 1_000_000;

export type PatternLibrary = typeof RandExp;

interface PatternRequest extends Lengths {
  readonly Library: PatternLibrary;
  readonly pattern: string;
  readonly seed: string;
}

/** A text that matches the pattern, of a fitting length if a few tries find one. Nothing for a broken pattern. */
export const generateByPattern = ({
  Library,
  pattern,
  seed,
  minLength = 0,
  maxLength,
}: PatternRequest): string | undefined => {
  const random = createRandom(seed);
  let repetitions = maxLength === undefined ? Math.max(30, minLength) : Math.min(Math.max(maxLength - 1, 0), 1000);
  let text: string | undefined;

  for (let attempt = 0; attempt < 30; attempt += 1) {
    const made = generate({ Library, pattern, random, repetitions });
    text = made ?? text;
    const isTooLong = made === undefined || made.length > (maxLength ?? Math.max(200, minLength * 2));
    if (made !== undefined && !isTooLong && made.length >= minLength) break;
    repetitions = isTooLong ? Math.floor(repetitions / 2) : repetitions + 1;
  }
  return text;
};

interface Attempt extends Pick<PatternRequest, 'Library' | 'pattern'> {
  readonly random: () => number;
  readonly repetitions: number;
}

const generate = ({ Library, pattern, random, repetitions }: Attempt): string | undefined => {
  // Repetitions inside of repetitions multiply, and the pattern may be a stranger's.
  let draws = 0;
  if (countsOf(pattern).reduce((product, count) => product * count, 1) > longestText) return undefined;
  try {
    const generator = new Library(new RegExp(pattern));
    generator.max = repetitions;
    generator.randInt = (from, to) => {
      if ((draws += 1) > 10_000) throw new RangeError('The text grows too long');
      return from + Math.floor(random() * (to - from + 1));
    };
    return generator.gen();
  } catch {
    return undefined;
  }
};

/** The counts that draw no numbers: those of single letters, too large for any sample. */
const countsOf = (pattern: string): readonly number[] =>
  [...pattern.matchAll(/\{(\d{3,})/g)].map(([, count]) => Number(count));
