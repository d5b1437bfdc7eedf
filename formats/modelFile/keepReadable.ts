import { getText } from '../../config/texts/getText.ts';

/** JavaScript holds no text of more than 536,870,888 characters, and reading a model makes its text a little longer. */
const longestReadable = 500_000_000;

/**
 * The text of a file in chunks, so that it can be opened again. One that is too long goes without its indentation, which
 * is more than half of a large model. Lines stay lines, for whoever compares them. Throws where that doesn't suffice.
 */
export const keepReadable = (chunks: readonly string[], longest = longestReadable): readonly string[] => {
  if (measure(chunks) <= longest) return chunks;
  const shorter = chunks.map((chunk) => chunk.replace(/\n +/g, '\n'));
  if (measure(shorter) <= longest) return shorter;
  throw new Error(getText('MODAL_WINDOW___MODEL_IS_TOO_LONG'));
};

const measure = (chunks: readonly string[]): number => chunks.reduce((sum, { length }) => sum + length, 0);
