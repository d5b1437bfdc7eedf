/**
 * A text as it differs from another one that is known where it is read: versions of a large model have most of their
 * entries in common, and take long to send.
 */
export interface RelatedText {
  /** Of each of its blocks, which one of the known text it is, or -1 for the next of `own`. */
  readonly blocks: readonly number[];
  readonly own: string;
}

/** A string, or the bytes of one. */
interface Searchable {
  readonly length: number;
  indexOf(searched: string, position?: number): number;
}

/** Where the blocks of a text begin: at each entry of a model's lists. */
export const findBlocks = (text: Searchable): readonly number[] => {
  const starts = text.length > 0 ? [0] : [];
  for (let at = text.indexOf(entryBegins, 1); at !== -1; at = text.indexOf(entryBegins, at + 1)) starts.push(at);
  return starts;
};

const entryBegins = '\n        {';

export const completeText = (known: string, { blocks, own }: RelatedText): string => {
  const knownStarts = findBlocks(known);
  const ownStarts = findBlocks(own);
  let next = 0;
  const take = (text: string, starts: readonly number[], index: number) => text.slice(starts[index], starts[index + 1]);
  return blocks
    .map((index) => (index === -1 ? take(own, ownStarts, next++) : take(known, knownStarts, index)))
    .join('');
};
