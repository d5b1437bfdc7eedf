import type { IdPath } from '../../../model/ids.ts';
import { getRowKey, type TreeRow } from './treeRow.ts';

/**
 * The rows of a tree in pieces, one for each entity and one for what stands between two of them. A large model has
 * hundreds of thousands of rows: an edit makes one piece anew, and pieces that nobody looks at never make their rows.
 */
export interface RowList {
  readonly pieces: readonly RowPiece[];
  /** Where each piece begins. */
  readonly starts: readonly number[];
  readonly length: number;
}

export interface RowPiece {
  readonly length: number;
  readonly getRows: () => readonly TreeRow[];
  /** The same for whoever looks at each row once: nothing is kept. */
  readonly readRows?: () => readonly TreeRow[];
  /**
   * The entity or definition that all rows of the piece belong to: what their keys begin with, and the key of its own
   * row, which comes first.
   */
  readonly owner?: { readonly id: string; readonly key: string } | undefined;
  /** None of its rows has others below it. */
  readonly isFlat?: boolean;
}

export const createRowList = (pieces: readonly RowPiece[]): RowList => {
  const starts: number[] = [];
  let length = 0;
  for (const piece of pieces) {
    starts.push(length);
    length += piece.length;
  }
  return { pieces, starts, length };
};

export const toPiece = (rows: readonly TreeRow[]): RowPiece => ({ length: rows.length, getRows: () => rows });

export const getRowAt = ({ pieces, starts, length }: RowList, index: number): TreeRow | undefined => {
  if (index < 0 || index >= length) return undefined;

  let [low, high] = [0, starts.length - 1];
  while (low < high) {
    const middle = (low + high + 1) >> 1;
    if ((starts[middle] ?? 0) <= index) low = middle;
    else high = middle - 1;
  }
  return pieces[low]?.getRows()[index - (starts[low] ?? 0)];
};

/** All rows in one list. Costs what the lazy pieces save, so it is for what a person does now and then. */
export const listRows = ({ pieces }: RowList): readonly TreeRow[] => pieces.flatMap(({ getRows }) => getRows());

/** Whose pieces may hold a row of this path: an entity's, or those of a definition of the model. */
export const getOwnerIds = (path: IdPath): readonly string[] => [path[0] ?? '', getRowKey(path.slice(0, 3))];

/** The first row that passes, or -1. Pieces of objects that can't hold it are skipped without making their rows. */
export const findRowIndex = (
  { pieces, starts }: RowList,
  mayHold: (ownerId: string) => boolean,
  passes: (row: TreeRow) => boolean,
): number => {
  for (const [place, piece] of pieces.entries()) {
    if (piece.owner && !mayHold(piece.owner.id)) continue;
    const index = piece.getRows().findIndex(passes);
    if (index >= 0) return (starts[place] ?? 0) + index;
  }
  return -1;
};

/** The present place of a row that was at some place before; where it was, when it is gone. */
export const locateRow = (list: RowList, { key, index }: { readonly key: string; readonly index: number }): number => {
  if (getRowAt(list, index)?.key === key) return index;

  const found = findRowIndex(
    list,
    (ownerId) => key.startsWith(ownerId),
    (row) => row.key === key,
  );
  return found >= 0 ? found : Math.max(0, Math.min(index, list.length - 1));
};
