/**
 * Replaces the words of a text by made-up ones, except those that are kept, and those that are made up already. Everything
 * between the words stays.
 */
export type Scramble = (text: string, kept?: ReadonlySet<string>) => string;

/** The name `_id` is that of MongoDB. */
const words = /(?<![\p{L}\p{M}\p{N}_])_id(?![\p{L}\p{M}\p{N}_])|[\p{L}\p{M}\p{N}]+/gu;

/**
 * Creates a function that always replaces a word by the same one, so that references by name still work. The new word
 * depends only on the length of the old one and the order in which words occur, so that nothing can be reconstructed.
 * @param original all texts of the model: no made-up word is among them, and none that is reserved
 */
export const createScrambler = (original: Iterable<string>, isReserved: (word: string) => boolean): Scramble => {
  const taken = new Set<string>();
  for (const text of original) for (const word of text.toLowerCase().match(words) ?? []) taken.add(word);
  const madeUp = new Map<string, string>();
  const isMadeUp = new Set<string>();
  let seed = 1 + Math.floor(Math.random() * 2_000_000_000);
  const pick = (letters: string) => letters[(seed = (seed * 48_271) % 2_147_483_647) % letters.length];

  const makeUp = (word: string): string => {
    const alphabets = /^\d+$/.test(word) ? ['123456789'] : ['bdfgklmnprstvz', 'aeiou'];
    // There are few short words, so each failed attempt makes the next word a little longer.
    for (let length = Math.max(word.length, alphabets.length * 2); ; length += 0.25) {
      const made = Array.from({ length }, (_, place) => pick(alphabets[place % alphabets.length] ?? '')).join('');
      if (taken.has(made) || isReserved(made)) continue;
      taken.add(made);
      madeUp.set(word, made);
      isMadeUp.add(made);
      return made;
    }
  };

  return (text, kept) =>
    text.replace(words, (word) => {
      const lower = word.toLowerCase();
      return word === '_id' || kept?.has(lower) || isMadeUp.has(lower)
        ? word
        : withCapitalsOf(word, madeUp.get(lower) ?? makeUp(lower));
    });
};

const withCapitalsOf = (pattern: string, word: string): string =>
  word.replace(/./g, (letter, place: number) => (/\p{Lu}/u.test(pattern[place] ?? '') ? letter.toUpperCase() : letter));
