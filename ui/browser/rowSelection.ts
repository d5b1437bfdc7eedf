import type { SelectedItem } from '../../model/selectedItem.ts';
import type { SelectionState } from '../store/selection.ts';
import { getSelectedItems } from '../editing/selection/selectObjects.ts';
import { findRowIndex, type RowList } from './rows/rowList.ts';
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

  return findRowIndex(
    rows,
    (ownerId) => ownerId === selectedObject.path[0],
    (row) => isRowSelected(row, selected),
  );
};
