/*
 * Turns compared blocks of lines into rows that can be fetched by their place on the screen.
 * Creating the list only counts rows per block; the text of a row is looked up when its place is
 * asked for. The starts run parallel to the blocks, so an index found in one is valid in the
 * other.
 */
import type { ComparedLines, LineBlock } from '../../compare/lines/compareLines.ts';

/** Side by side, or in one column. */
export type LineLayout = 'split' | 'inline';

export interface LineList extends ComparedLines {
  readonly layout: LineLayout;
  /** Where each block begins on the screen. */
  readonly starts: readonly number[];
  readonly length: number;
}

export interface LineHalf {
  readonly side: 'left' | 'right';
  /** From 1. Absent where this side has no line there. */
  readonly number?: number | undefined;
  readonly text: string;
  readonly mark?: 'added' | 'deleted' | 'ghost' | undefined;
}

/** A model's text may have a million lines: each is made when it comes into sight. */
export const createLineList = (lines: ComparedLines, layout: LineLayout): LineList => {
  // For a, b, c against a, x, y, c the blocks start at 0, 1 and 3 when split, and at 0, 1 and 4
  // inline.
  const starts: number[] = [];
  let length = 0;
  for (const block of lines.blocks) {
    starts.push(length);
    length += countRows(block, layout);
  }
  return { ...lines, layout, starts, length };
};

/** Where the differences begin. */
export const listChanges = ({ blocks, starts }: LineList): readonly number[] =>
  starts.filter((_, index) => !blocks[index]?.isSame);

const countRows = ({ isSame, leftCount, rightCount }: LineBlock, layout: LineLayout): number =>
  layout === 'inline' && !isSame ? leftCount + rightCount : Math.max(leftCount, rightCount);

export const getLineAt = (list: LineList, place: number): readonly LineHalf[] | undefined => {
  const { starts, blocks, layout } = list;
  let low = 0;
  let high = starts.length - 1;
  while (low < high) {
    // Finds the last block that starts at or before the place. The middle is rounded up, because
    // with low and high next to each other, rounding down would give low again and the loop would
    // never end.
    const middle = (low + high + 1) >> 1;
    if ((starts[middle] ?? 0) <= place) low = middle;
    else high = middle - 1;
  }
  const block = blocks[low];
  if (!block || place >= list.length) return undefined;

  const offset = place - (starts[low] ?? 0);
  if (layout === 'split') return [getHalf(list, block, 'left', offset), getHalf(list, block, 'right', offset)];
  // Inline, a changed block shows its left lines first, then its right ones. With one left and two
  // right lines, offset 2 is the right side's second line. Unchanged lines are taken from the
  // right, and so are their numbers.
  const isLeft = !block.isSame && offset < block.leftCount;
  return [
    isLeft
      ? getHalf(list, block, 'left', offset)
      : getHalf(list, block, 'right', block.isSame ? offset : offset - block.leftCount),
  ];
};

const getHalf = (list: LineList, block: LineBlock, side: 'left' | 'right', offset: number): LineHalf => {
  const count = side === 'left' ? block.leftCount : block.rightCount;
  // The shorter side of a split block is filled up with ghosts, which have no number.
  if (offset >= count) return { side, text: '', mark: 'ghost' };
  const line = block[side] + offset;
  const mark = block.isSame ? undefined : side === 'left' ? ('deleted' as const) : ('added' as const);
  return { side, number: line + 1, text: list[side][line] ?? '', mark };
};
