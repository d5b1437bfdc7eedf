import { atOnce, type Sliced } from '../../../common/breathe.ts';
import { getRowAt, type ClosedRows, type RowList } from './rowList.ts';
import type { RowTest, TreeRow } from './treeRow.ts';

export interface Filter {
  readonly isMatch: (row: TreeRow) => boolean;
  /** The same, where it needs nothing of the place that a row has: what holds no match needn't be opened to know. */
  readonly isMatchAnywhere?: RowTest | undefined;
  /** Whether an owner may hold a match. All others stay closed. */
  readonly mayHold?: (ownerId: string) => boolean;
  /** What was found in each entity and definition: while a person edits one of them, the rest isn't searched again. */
  readonly known?: WeakMap<ClosedRows, FoundRows>;
}

/** Matches, each after the rows that lead to it. */
interface FoundRows {
  readonly rows: readonly TreeRow[];
  readonly matchPlaces: readonly number[];
}

export interface FilteredRows {
  /** The matches, with the rows that lead to them. */
  readonly rows: readonly TreeRow[];
  readonly matches: readonly TreeRow[];
}

export const filterRows = (list: RowList, filter: Filter): FilteredRows => atOnce(filterInSlices(list, filter));

/** The same in slices, between which the window can react. */
export function* filterInSlices(list: RowList, filter: Filter): Sliced<FilteredRows> {
  const found = yield* findRows(list, filter);
  const rows = yield* redrawLines(found.rows);
  return { rows, matches: found.matchPlaces.map((place) => rows[place] as TreeRow) };
}

function* findRows(list: RowList, filter: Filter): Sliced<FoundRows> {
  const { isMatch, isMatchAnywhere, mayHold, known } = filter;
  const walk = createWalk(getRowAt(list, 0)?.lines.length ?? 0);
  for (const piece of list.pieces) {
    if ('rows' in piece) {
      for (const row of piece.rows) walk.visit(row, isMatch(row));
    } else if (
      (!piece.owner || !mayHold || mayHold(piece.owner.id)) &&
      (!piece.mayHold || !isMatchAnywhere || piece.mayHold(isMatchAnywhere, list.scope))
    ) {
      const found = known?.get(piece) ?? (yield* findRows(piece.read(list.scope, isMatchAnywhere), filter));
      known?.set(piece, found);
      walk.add(found);
    }
    yield;
  }
  return walk.found;
}

/** Goes through rows from top to bottom, the first of which stands at this depth. */
const createWalk = (top: number) => {
  const rows: TreeRow[] = [];
  const matchPlaces: number[] = [];
  const above: TreeRow[] = [];
  let shownAbove = 0;
  const leaveRowsBelow = ({ lines }: TreeRow): void => {
    above.length = lines.length - top;
    shownAbove = Math.min(shownAbove, above.length);
  };
  const showAbove = (): void => {
    rows.push(...above.slice(shownAbove));
    shownAbove = above.length;
  };

  return {
    found: { rows, matchPlaces },
    visit: (row: TreeRow, isMatch: boolean): void => {
      leaveRowsBelow(row);
      above.push(row);
      if (!isMatch) return;
      showAbove();
      matchPlaces.push(rows.length - 1);
    },
    add: (found: FoundRows): void => {
      const [first] = found.rows;
      if (!first) return;
      leaveRowsBelow(first);
      showAbove();
      for (const place of found.matchPlaces) matchPlaces.push(rows.length + place);
      for (const row of found.rows) rows.push(row);
    },
  };
};

/** Rows were left out: those that stay have other neighbours, and fewer rows below them. */
function* redrawLines(rows: readonly TreeRow[]): Sliced<readonly TreeRow[]> {
  const redrawn = [...rows];
  /** For each level: the next row that stands there, as long as it is a sibling of what comes before. */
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
    if (index % 1000 === 0) yield;
  }
  return redrawn;
}
