/*
 * Gives the tree one handler for its keys, which tries the meanings of a key in a fixed order:
 * moving or folding, opening, selecting, renaming, typing a name, selecting siblings. Moves and
 * typed names both end in `goTo`, which selects the row in the store and hands its index to `go`
 * for the focus. Rows, selection and collapsed nodes are read from the store at each key press,
 * while `index` is that of the last render.
 */
import { useRef, type KeyboardEvent } from 'react';
import type { SelectedItem } from '../../model/selectedItem.ts';
import { beginsWith } from '../../modelling/itemPaths.ts';
import { setSelectedObject } from '../editing/selection/selectObjects.ts';
import { matchesShortcut } from '../frame/commands/shortcuts.ts';
import { useWindowStore } from '../frame/hooks.tsx';
import { isMac } from '../frame/isMac.tsx';
import { findPage } from '../frame/places.tsx';
import { findTypedRow, typeOn, type Typing } from '../frame/typedRow.ts';
import { toggleNode } from './collapseActions.ts';
import { getCollapsedKeys } from './rows/collapsing.ts';
import { getKeyMove } from './keyboard.ts';
import { rowNameEdited } from './navigationPane.ts';
import { canBeRenamed, getPageOfRow, getTabOfRow, selectRow, selectSiblings, showPage } from './rowActions.ts';
import { getRowAt } from './rows/rowList.ts';
import { getRowName } from './rows/rowTexts.ts';
import { getCollapsedNodes, getRowReader, getShownRow, getShownRows } from './shownRows.ts';
import type { TreeRow } from './rows/treeRow.ts';
import type { CurrentRow } from './useCurrentRow.tsx';
import type { RowWindow } from './useRowWindow.tsx';

/** What is new in a folded row is selected, and the properties pane shows it: keys mean that, and not the row. */
const isInside = ({ path }: SelectedItem, { selection }: TreeRow): boolean =>
  selection !== undefined &&
  selection.path.length > 0 &&
  path.length > selection.path.length &&
  beginsWith(path, selection.path);

/** Everything that the pointer can do in the tree, with the keyboard. */
export const useRowKeys = ({ index, go }: CurrentRow, { getPageSize }: RowWindow) => {
  const { dispatch, getState } = useWindowStore();
  // Kept between key presses without drawing the tree again, since `typeOn` goes on from the text
  // so far and its time.
  const typing = useRef<Typing>({ text: '', time: 0 });

  const goTo = (next: number, event: KeyboardEvent): void => {
    const { selection } = getShownRow(getState(), next) ?? {};
    // With Ctrl only the keyboard moves on, so that the space bar can add a row farther away.
    const mode = event.shiftKey ? 'range' : 'one';
    // A row without a selection still gets the keyboard, and what was selected stays. Ctrl or Cmd
    // wins over Shift, so no range is selected with both held.
    if (selection && !event.ctrlKey && !event.metaKey) dispatch(selectRow(selection, mode));
    go(next);
  };
  const open = ({ selection }: TreeRow): void => {
    // The page that a click would show goes first; the tab of a double-click is taken where a row
    // has no such page.
    const page = selection && (getPageOfRow(getState(), selection) ?? getTabOfRow(getState(), selection));
    if (page && findPage(page.page)) dispatch(showPage(page));
  };
  const type = (event: KeyboardEvent): void => {
    typing.current = typeOn(typing.current, event);
    const rows = getShownRows(getState());
    const reader = getRowReader(getState());
    const getName = (place: number): string => getRowName(reader, getRowAt(rows, place) as TreeRow);
    const found = findTypedRow(rows.length, index, typing.current.text, getName);
    if (found !== undefined) goTo(found, event);
  };

  return (event: KeyboardEvent): void => {
    const rows = getShownRows(getState());
    const row = getShownRow(getState(), index);
    const { selectedObject } = getState().selection;
    // While a name is edited, the keys belong to its input.
    if (!row || event.altKey || (event.target as Element).matches('input, select')) return;

    const collapsed = getCollapsedKeys(getCollapsedNodes(getState()));
    const move = getKeyMove(event.key, {
      rows,
      index,
      isCollapsed: (key) => collapsed.has(key),
      pageSize: getPageSize(),
    });
    // Names of other keys are longer than one character: `a` counts as typed, `F2` doesn't. The
    // space bar is left out because it selects.
    const isTyped = event.key.length === 1 && event.key !== ' ' && !event.ctrlKey && !event.metaKey;
    if (move?.kind === 'go') goTo(move.index, event);
    else if (move?.kind === 'toggle') dispatch(toggleNode(row.key));
    // The Enter that has ended a name may be held a moment too long. It opens nothing.
    else if (event.key === 'Enter') {
      if (!event.repeat) open(row);
    } else if (event.key === ' ' && row.selection) dispatch(selectRow(row.selection, event.ctrlKey ? 'toggle' : 'one'));
    else if (event.key === 'F2' && isInside(selectedObject, row))
      dispatch(setSelectedObject({ ...selectedObject, focusNameField: true }));
    else if (event.key === 'F2' && canBeRenamed(getState(), row.selection)) dispatch(rowNameEdited(row.key));
    else if (isTyped) type(event);
    else if (row.selection && row.selection.path.length > 1 && matchesShortcut(event, 'Ctrl+A', isMac))
      dispatch(selectSiblings(row.path));
    // On a heading, these would take away what is still selected elsewhere.
    else if (row.selection || !['Delete', 'Ctrl+X'].some((keys) => matchesShortcut(event, keys, isMac))) return;
    // Reached by each branch that has taken the key; the others have returned, so their keys keep
    // what they do elsewhere. On a heading, Delete stops here without having done anything.
    event.preventDefault();
  };
};
