import { getText } from '../../config/texts/getText.ts';

/** A JavaScript text can have at most 536,870,888 characters, and reading a model makes its text a little longer. */
const longestReadable = 500_000_000;

/**
 * Makes sure that a file can be opened again, which a text of more than this length can't. If it is too long, its
 * indentation is removed, which is more than half of a large model. The line breaks stay, so that versions can be
 * compared. Throws if that isn't enough.
 */
export const ensureReadable = (chunks: readonly string[], longest = longestReadable): readonly string[] => {
  if (measure(chunks) <= longest) return chunks;
  const shorter = chunks.map((chunk) => chunk.replace(/\n +/g, '\n'));
  if (measure(shorter) <= longest) return shorter;
  throw new Error(getText('MODAL_WINDOW___MODEL_IS_TOO_LONG'));
};

const measure = (chunks: readonly string[]): number => chunks.reduce((sum, { length }) => sum + length, 0);
