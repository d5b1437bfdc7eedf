import type { IdPath } from '../../../model/ids.ts';
import { getRowKey, type RowTest, type TreeRow } from './treeRow.ts';

/**
 * The rows of a tree in pieces: single rows, and what stays closed until somebody looks inside. A large model has
 * millions of rows: an edit makes anew what it touches, and what nobody looks at never makes its rows.
 */
export interface RowList {
  readonly pieces: readonly RowPiece[];
  /** Where each piece begins. */
  readonly starts: readonly number[];
  readonly length: number;
  /**
   * What entities and definitions make their rows with. It belongs to the whole tree, since its pieces may be older.
   */
  readonly scope?: unknown;
}

export type RowPiece = LooseRows | ClosedRows;

interface LooseRows {
  readonly length: number;
  readonly rows: readonly TreeRow[];
}

/** An entity, a definition or a field with all that is below it; or a long list of rows with nothing below them. */
export interface ClosedRows {
  readonly length: number;
  /** Makes the rows, and keeps them for the next call. */
  readonly open: (scope: unknown) => RowList;
  /**
   * The same for callers that look at each row once: nothing is kept. With a test, branches without a row that may pass
   * can be missing.
   */
  readonly read: (scope: unknown, passes?: RowTest) => RowList;
  /** Whether any of its rows may pass, told without making them. */
  readonly mayHold?: ((passes: RowTest, scope: unknown) => boolean) | undefined;
  /** What all keys in it begin with, and the key of its own row, which comes first. Lists have none. */
  readonly owner?: { readonly id: string; readonly key: string } | undefined;
}

export const createRowList = (pieces: readonly RowPiece[], scope?: unknown): RowList => {
  const starts: number[] = [];
  let length = 0;
  for (const piece of pieces) {
    starts.push(length);
    length += piece.length;
  }
  return { pieces, starts, length, scope };
};

export const toPiece = (rows: readonly TreeRow[]): RowPiece => ({ length: rows.length, rows });

export const getRowAt = ({ pieces, starts, length, scope }: RowList, index: number): TreeRow | undefined => {
  if (index < 0 || index >= length) return undefined;

  let low = 0;
  let high = starts.length - 1;
  while (low < high) {
    const middle = (low + high + 1) >> 1;
    if ((starts[middle] ?? 0) <= index) low = middle;
    else high = middle - 1;
  }
  const piece = pieces[low];
  const place = index - (starts[low] ?? 0);
  return piece && ('rows' in piece ? piece.rows[place] : getRowAt(piece.open(scope), place));
};

/** All rows in one list. Costs what the closed pieces save, so it is for what a person does now and then. */
export const listRows = (list: RowList): readonly TreeRow[] => {
  const rows: TreeRow[] = [];
  const add = ({ pieces, scope }: RowList): void => {
    for (const piece of pieces) {
      if ('rows' in piece) for (const row of piece.rows) rows.push(row);
      else add(piece.read(scope));
    }
  };
  add(list);
  return rows;
};

/** The first row that passes, or -1. What can't hold it stays closed. */
export const findRowIndex = (
  { pieces, starts, scope }: RowList,
  mayHold: (ownerId: string) => boolean,
  passes: (row: TreeRow) => boolean,
): number => {
  for (const [place, piece] of pieces.entries()) {
    if ('open' in piece && piece.owner && !mayHold(piece.owner.id)) continue;
    const index = 'rows' in piece ? piece.rows.findIndex(passes) : findRowIndex(piece.open(scope), mayHold, passes);
    if (index >= 0) return (starts[place] ?? 0) + index;
  }
  return -1;
};

/** The ids of the closed pieces that may hold the row of this path. */
export const getOwnerIds = (path: IdPath): readonly string[] =>
  path.map((_, index) => getRowKey(path.slice(0, index + 1)));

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
