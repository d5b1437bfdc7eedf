import type { SelectedItem } from '../../model/selectedItem.ts';
import type { SelectionState } from '../store/selection.ts';
import { getSelectedItems } from '../editing/selection/selectObjects.ts';
import { findRowIndex, getOwnerIds, type RowList } from './rows/rowList.ts';
import type { TreeRow } from './rows/treeRow.ts';

/**
 * The selected things as words that rows can be compared with. A reference may be selected as itself, or as the root of
 * what it shows: its row is the same.
 */
export const getSelectedWords = (selection: SelectionState): ReadonlySet<string> =>
  new Set(getSelectedItems(selection).map(toWord));

export const isRowSelected = ({ selection }: TreeRow, selected: ReadonlySet<string>): boolean =>
  selection !== undefined && selected.has(toWord(selection));

const toWord = ({ category, path }: SelectedItem): string =>
  (category === 'referenceRoot' ? path.slice(0, -1) : path).join(' ');

/** The first row that stands for what the properties pane shows, or -1: it may be below a collapsed one. */
export const findSelectedRow = (rows: RowList, { selectedObject }: SelectionState): number => {
  const selected = new Set([toWord(selectedObject)]);
  const owners = new Set(getOwnerIds(selectedObject.path));

  return findRowIndex(
    rows,
    (ownerId) => owners.has(ownerId),
    (row) => isRowSelected(row, selected),
  );
};

/** Whether none of it is below a collapsed row, or left out by a search. */
export const isAllSelectedShown = (list: RowList, selection: SelectionState): boolean => {
  const missing = new Set(getSelectedWords(selection));
  const owners = new Set(getSelectedItems(selection).flatMap(({ path }) => getOwnerIds(path)));
  const visit = ({ pieces, scope }: RowList): void => {
    for (const piece of pieces) {
      if (missing.size === 0) return;
      if ('rows' in piece) {
        for (const row of piece.rows) if (row.selection) missing.delete(toWord(row.selection));
      } else if (!piece.owner || owners.has(piece.owner.id)) visit(piece.read(scope));
    }
  };
  visit(list);
  return missing.size === 0;
};

/** The keys of the collapsed rows that are in sight and hide something selected. */
export const findFoldsOfSelection = (
  list: RowList,
  collapsed: ReadonlySet<string>,
  selection: SelectionState,
): ReadonlySet<string> => {
  const folds = new Set<string>();
  if (collapsed.size === 0) return folds;

  const selected = getSelectedWords(selection);
  const owners = new Set(getSelectedItems(selection).flatMap(({ path }) => getOwnerIds(path)));
  let fold = { key: '', end: -1 };
  const visit = ({ pieces, starts, scope }: RowList, above: number): void => {
    for (const [place, piece] of pieces.entries()) {
      const start = above + (starts[place] ?? 0);
      if ('rows' in piece) {
        for (const [offset, row] of piece.rows.entries()) {
          if (start + offset > fold.end) {
            if (collapsed.has(row.key)) fold = { key: row.key, end: start + offset + row.size };
          } else if (owners.has(row.selection?.path[0] ?? '') && isRowSelected(row, selected)) folds.add(fold.key);
        }
      } else if (!piece.owner) visit(piece.open(scope), start);
      else if (!owners.has(piece.owner.id)) continue;
      // Thousands of boxes may be selected: none of them has to make its rows.
      else if (start <= fold.end) folds.add(fold.key);
      else if (!selected.has(piece.owner.id)) visit(piece.open(scope), start);
    }
  };
  visit(list, 0);
  return folds;
};
