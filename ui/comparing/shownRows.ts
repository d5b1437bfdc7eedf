import { memoize } from '../../common/memoize.ts';
import type { ComparedRow } from '../../compare/visual/comparison.ts';
import { getRowsBelow } from '../../compare/visual/rows.ts';
import { differenceFilters, getMarks, type DifferenceFilter } from './differenceFilters.ts';

/** A row that can be seen, as all columns draw it. */
export interface ShownRow {
  readonly row: ComparedRow;
  readonly parent?: ShownRow | undefined;
  /** The lines that lead to it: "1" where more siblings follow, "0" after the last one. */
  readonly lines: string;
}

/** What the person has opened or closed, by the keys of the rows. All others are as the filter has them. */
export type Folds = ReadonlyMap<string, boolean>;

export interface Sight {
  readonly filter: DifferenceFilter;
  readonly folds: Folds;
  readonly merged?: {
    /** Rows that only the merged model has, by the keys of those above them. */
    readonly broughtAlong: ReadonlyMap<string, readonly ComparedRow[]>;
  };
}

/** The rows that pass the filter, and those that lead to them. */
export const listShownRows = (root: ComparedRow, sight: Sight): readonly ShownRow[] => {
  const shown: ShownRow[] = [];
  const add = (each: ShownRow): void => {
    shown.push(each);
    if (!isOpen(each.row, sight)) return;
    const rows = [...listRowsBelow(each.row, sight.filter), ...(sight.merged?.broughtAlong.get(each.row.key) ?? [])];
    rows.forEach((row, index) => add({ row, parent: each, lines: `${each.lines}${index < rows.length - 1 ? 1 : 0}` }));
  };
  add({ row: root, lines: '' });
  return shown;
};

export const isOpen = (row: ComparedRow, { filter, folds }: Pick<Sight, 'filter' | 'folds'>): boolean =>
  folds.get(row.key) ?? (row.category === 'model' || row.category === 'heading' || isOpenedBy(filter, row));

/**
 * What the filter is about is in sight at once, and so is what an answer would let go. What lies in an object that is all
 * alike, or new, opens on demand.
 */
const isOpenedBy = (filter: DifferenceFilter, row: ComparedRow): boolean => {
  const { below, children = [], isConflict } = row;
  if (filter === 'matches') return children.some(hasMatch);
  if (isConflict && hasOtherContent(row)) return true;
  const marks: ComparedRow['below'] = differenceFilters[filter === 'all' ? 'differences' : filter].marks;
  return marks.some((mark) => below.includes(mark));
};

export const listRowsBelow = (row: ComparedRow, filter: DifferenceFilter): readonly ComparedRow[] => {
  const rows = getRowsBelow(row);
  // All that lies in an object which one side lacks, or in content that it has replaced, is a part of that difference.
  const isPart = isOneSided(row) || hasOtherContent(row);
  return filter === 'all' || isPart ? rows : rows.filter((each) => passes(each, filter));
};

/** Whether each side has fields of its own there, which come and go with a type or a definition. */
const hasOtherContent = ({ children = [] }: ComparedRow): boolean =>
  children.some(({ goesWith }) => goesWith !== undefined);

const isOneSided = ({ left, right, category }: ComparedRow): boolean => category !== 'heading' && !(left && right);

const passes = (row: ComparedRow, filter: DifferenceFilter): boolean => {
  if (filter === 'matches') return hasMatch(row);
  const marks: ComparedRow['below'] = differenceFilters[filter].marks;
  return [...getMarks(row), ...row.below].some((mark) => marks.includes(mark));
};

/** An object of which every part differs leads to nothing that is alike. */
const hasMatch = memoize((row: ComparedRow): boolean => {
  if (isOneSided(row)) return false;
  if (row.children?.length) return row.children.some(hasMatch);
  return row.types.length === 0;
});

/** Asked only of rows in sight: what lies below most rows is never made. */
export const canBeOpened = (row: ComparedRow, { filter, merged }: Omit<Sight, 'folds'>): boolean =>
  listRowsBelow(row, filter).length > 0 || (merged?.broughtAlong.has(row.key) ?? false);

/** All rows above one, from the root down, so that it can be brought into sight. */
export const findRowsAbove = (root: ComparedRow, key: string): readonly ComparedRow[] => {
  const visit = (row: ComparedRow): readonly ComparedRow[] | undefined => {
    for (const child of row.children ?? []) {
      if (child.key === key) return [row];
      const below = child.children && visit(child);
      if (below) return [row, ...below];
    }
    return undefined;
  };
  return visit(root) ?? [];
};
