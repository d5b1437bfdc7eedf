import type { RowList, RowPiece } from './rowList.ts';
import type { TreeRow } from './treeRow.ts';

export interface Filter {
  readonly isMatch: (row: TreeRow) => boolean;
  /** A piece that can't hold a match needn't make its rows. */
  readonly mayHold: (piece: RowPiece) => boolean;
  readonly onFruitless?: (piece: RowPiece) => void;
}

export interface FilteredRows {
  /** The matches, with the rows that lead to them. */
  readonly rows: readonly TreeRow[];
  readonly matches: readonly TreeRow[];
}

export const filterRows = ({ pieces }: RowList, { isMatch, mayHold, onFruitless }: Filter): FilteredRows => {
  const found: TreeRow[] = [];
  const matchPlaces: number[] = [];
  const above: TreeRow[] = [];
  let shownAbove = 0;
  const visit = (row: TreeRow): void => {
    above.length = row.lines.length;
    shownAbove = Math.min(shownAbove, above.length);
    above.push(row);
    if (!isMatch(row)) return;

    matchPlaces.push(found.push(...above.slice(shownAbove)) - 1);
    shownAbove = above.length;
  };
  for (const piece of pieces.filter(mayHold)) {
    const before = found.length;
    piece.getRows().forEach(visit);
    if (found.length === before) onFruitless?.(piece);
  }

  const rows = redrawLines(found);
  return { rows, matches: matchPlaces.map((place) => rows[place] as TreeRow) };
};

/** Rows were left out: those that stay have other neighbours, and fewer rows below them. */
const redrawLines = (rows: readonly TreeRow[]): readonly TreeRow[] => {
  const redrawn = [...rows];
  /** By level: the next row that stands there, as long as it is a sibling of what comes before. */
  const next: (number | undefined)[] = [];

  for (let index = rows.length - 1; index >= 0; index -= 1) {
    const row = rows[index] as TreeRow;
    const depth = row.lines.length;
    let lines = '';
    let end = rows.length;
    for (let level = 1; level <= depth; level += 1) {
      lines += next[level] === undefined ? '0' : '1';
      end = Math.min(end, next[level] ?? end);
    }
    next.length = depth;
    next[depth] = index;
    redrawn[index] = { ...row, lines, size: end - index - 1 };
  }
  return redrawn;
};
