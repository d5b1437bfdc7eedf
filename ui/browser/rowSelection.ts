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
  const owners = getOwnerIds(selectedObject.path);

  return findRowIndex(
    rows,
    (ownerId) => owners.includes(ownerId),
    (row) => isRowSelected(row, selected),
  );
};

/** Whether none of it is below a collapsed row, or left out by a search. */
export const isAllSelectedShown = ({ pieces }: RowList, selection: SelectionState): boolean => {
  const missing = new Set(getSelectedWords(selection));
  const owners = new Set(getSelectedItems(selection).flatMap(({ path }) => getOwnerIds(path)));
  for (const { owner, getRows, readRows = getRows } of pieces) {
    if (owner && !owners.has(owner.id)) continue;
    for (const row of readRows()) if (row.selection) missing.delete(toWord(row.selection));
  }
  return missing.size === 0;
};

/** The keys of the collapsed rows that are in sight and hide something selected. */
export const findFoldsOfSelection = (
  { pieces, starts }: RowList,
  collapsed: ReadonlySet<string>,
  selection: SelectionState,
): ReadonlySet<string> => {
  const folds = new Set<string>();
  if (collapsed.size === 0) return folds;

  const selected = getSelectedWords(selection);
  const owners = new Set(getSelectedItems(selection).flatMap(({ path }) => getOwnerIds(path)));
  let fold = { key: '', end: -1 };
  for (const [place, { owner, getRows }] of pieces.entries()) {
    const start = starts[place] ?? 0;
    if (owner && !owners.has(owner.id)) continue;
    // Thousands of boxes may be selected: none of them has to make its rows.
    if (owner && start <= fold.end) folds.add(fold.key);
    else if (!owner || !selected.has(owner.id))
      for (const [offset, row] of getRows().entries()) {
        if (start + offset > fold.end) {
          if (collapsed.has(row.key)) fold = { key: row.key, end: start + offset + row.size };
        } else if (owners.has(row.selection?.path[0] ?? '') && isRowSelected(row, selected)) folds.add(fold.key);
      }
  }
  return folds;
};
