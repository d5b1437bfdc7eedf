/** Gives a text made-up words in place of its own, but for those that are to stay. All between the words is kept. */
export type Scramble = (text: string, kept?: ReadonlySet<string>) => string;

const words = /[\p{L}\p{M}\p{N}]+/gu;

/**
 * The same word always becomes the same, so whatever names an item still does. What it becomes depends only on its
 * length and on when it came up: nothing can be worked out backwards.
 * @param original all texts that there are: no made-up word is one of theirs
 */
export const createScrambler = (original: Iterable<string>): Scramble => {
  const taken = new Set<string>();
  for (const text of original) for (const word of text.toLowerCase().match(words) ?? []) taken.add(word);
  const madeUp = new Map<string, string>();
  let seed = 1;
  const pick = (letters: string) => letters[(seed = (seed * 48_271) % 2_147_483_647) % letters.length];

  const makeUp = (word: string): string => {
    const alphabets = /^\d+$/.test(word) ? ['123456789'] : ['bdfgklmnprstvz', 'aeiou'];
    // Short words run out: each attempt that fails makes the next a little longer.
    for (let length = Math.max(word.length, alphabets.length * 2); ; length += 0.25) {
      const made = Array.from({ length }, (_, place) => pick(alphabets[place % alphabets.length] ?? '')).join('');
      if (taken.has(made)) continue;
      taken.add(made);
      madeUp.set(word, made);
      return made;
    }
  };

  return (text, kept) =>
    text.replace(words, (word) => {
      const lower = word.toLowerCase();
      return kept?.has(lower) ? word : withCapitalsOf(word, madeUp.get(lower) ?? makeUp(lower));
    });
};

const withCapitalsOf = (pattern: string, word: string): string =>
  word.replace(/./g, (letter, place: number) => (/\p{Lu}/u.test(pattern[place] ?? '') ? letter.toUpperCase() : letter));
