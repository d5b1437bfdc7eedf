/*
 * Draws the rows of the object tree that are in sight and joins them with selection, keys,
 * pointer, dragging, search and renaming. Rows, selection and the edited row come from the window
 * state, and hooks turn them into the scroll window, the current row and the handlers on the one
 * scrolling element. For an index to draw, `drawRow` looks up the row, brings it up to date if the
 * search is behind, and hands the result to `TreeRowView`. The hooks build on each other: the
 * current row needs the scroll window, and the keys need both.
 */
import { useEffect, useMemo, type ReactNode } from 'react';
import { getTargetText } from '../../config/texts/getText.ts';
import { addSelectionPlace } from '../frame/commands/selectionInSight.ts';
import { useWindowState, useWindowStore, useWording } from '../frame/hooks.tsx';
import { NameInput } from '../look/NameInput.tsx';
import { getCollapsedKeys } from './rows/collapsing.ts';
import { rowNameEdited } from './navigationPane.ts';
import { getNameChoices, renameRow } from './rowActions.ts';
import { getRowAt } from './rows/rowList.ts';
import { findFoldsOfSelection, getSelectedWords, isAllSelectedShown, isRowSelected } from './rowSelection.ts';
import { getRowNote, getRowTexts } from './rows/rowTexts.ts';
import { getMatchNote } from './find/search.ts';
import { createSearchExpression } from './find/searchExpression.ts';
import { useSearchAfterEdits } from './find/useSearchAfterEdits.tsx';
import {
  bringUpToDate,
  getCollapsedNodes,
  getCurrentMatch,
  getMatch,
  getRowReader,
  getShownRows,
  getUnfoldedRows,
  isSearchBehind,
} from './shownRows.ts';
import type { TreeRow } from './rows/treeRow.ts';
import { TreeRowView } from './TreeRowView.tsx';
import { useCurrentRow } from './useCurrentRow.tsx';
import { useGrowingTree } from './useGrowingTree.tsx';
import { useRowDrag } from './useRowDrag.tsx';
import { useRowKeys } from './useRowKeys.tsx';
import { useRowNameOffer } from './useRowNameOffer.tsx';
import { useRowPointer } from './useRowPointer.tsx';
import { getDrawnRows, rowHeight, useRowWindow } from './useRowWindow.tsx';

/** The rows of a model. Only those in sight are drawn, and the tree handles the events of all. */
export const Tree = ({ label }: { readonly label: string }) => {
  const { dispatch, getState } = useWindowStore();
  const wording = useWording();
  const rows = useWindowState(getShownRows);
  const unfolded = useWindowState(getUnfoldedRows);
  const reader = useWindowState(getRowReader);
  const isBehind = useWindowState(isSearchBehind);
  const selection = useWindowState((state) => state.selection);
  const collapsed = getCollapsedKeys(useWindowState(getCollapsedNodes));
  const search = useWindowState(({ navigationPane }) => navigationPane.search);
  // Only the key is picked, undefined without a match, and each drawn row is compared with it.
  const match = useWindowState((state) => getMatch(state, getCurrentMatch(state))?.key);
  const editedRow = useWindowState(({ navigationPane }) => navigationPane.editedRow);

  const selected = useMemo(() => getSelectedWords(selection), [selection]);
  // Names get marks only when the category is `all`; a search in `properties` leaves them plain.
  // The expression is kept while the search is the same object, because a new one would make the
  // memoized rows draw again.
  const expression = useMemo(() => (search.category === 'all' ? createSearchExpression(search) : undefined), [search]);
  const folds = useMemo(() => findFoldsOfSelection(unfolded, collapsed, selection), [unfolded, collapsed, selection]);
  const rowWindow = useRowWindow();
  const current = useCurrentRow(rows, rowWindow, folds);
  // `drop` concerns a single row, so it is taken out before the rest is spread over the scrolling
  // element.
  const { drop, ...drag } = useRowDrag();
  const pointer = useRowPointer();
  const pressKey = useRowKeys(current, rowWindow);
  useRowNameOffer(rowWindow);
  useSearchAfterEdits();
  useGrowingTree();
  const { scroller } = rowWindow;
  // Both tests read the state through `getState` when they are asked, so the effect needn't run
  // again after each change of the selection. What `addSelectionPlace` returns is handed to React
  // as the cleanup.
  useEffect(
    () =>
      addSelectionPlace({
        hasFocus: () => Boolean(scroller.current?.contains(document.activeElement)),
        showsSelected: () => isAllSelectedShown(getShownRows(getState()), getState().selection),
      }),
    [scroller, getState],
  );

  // Gives false for a row that isn't being edited, and `TreeRowView` then shows the plain name.
  const getEditor = (row: TreeRow, name: string): ReactNode =>
    row.key === editedRow && (
      <NameInput
        className="row-name-input"
        label={getTargetText(wording, 'PROPERTIES_PANE___NAME')}
        name={name}
        choices={row.selection && getNameChoices(getState(), row.selection)}
        onFinish={(typed) => {
          // Without a typed name only the renaming is left out; the editor is closed and
          // `current.go` called in either case.
          if (typed !== undefined && row.selection) dispatch(renameRow(row.selection, typed));
          dispatch(rowNameEdited(undefined));
          current.go(current.index);
        }}
      />
    );
  const drawRow = (index: number): ReactNode => {
    const found = getRowAt(rows, index);
    if (!found) return null;

    // While the search is behind, a found row may be older than the model. If the fresh one has
    // lost the selection that the found one had, it is drawn as gone and keeps its place.
    const row = isBehind ? bringUpToDate(reader.model, found) : found;
    const { name, keys, type, hasError } = getRowTexts(reader, row);
    return (
      <TreeRowView
        key={row.key}
        row={row}
        index={index}
        name={name}
        note={getMatchNote(reader, row, search) || getRowNote(reader, row)}
        keys={keys}
        type={type}
        error={hasError ? getTargetText(wording, 'TOOLTIPS___ITEM_HAS_ERROR') : ''}
        isSelected={isRowSelected(row, selected)}
        hidesSelected={folds.has(row.key)}
        isCurrent={index === current.index}
        isMatch={row.key === match}
        isGone={found.selection !== undefined && row.selection === undefined}
        isExpanded={row.size > 0 ? !collapsed.has(row.key) : undefined}
        dropPosition={drop?.key === row.key ? drop.position : undefined}
        expression={expression}
        editor={getEditor(row, name)}
      />
    );
  };

  // The inner box is as high as all rows together, so the scrollbar fits the whole model: 1000
  // rows make it 1000 times `rowHeight`, however few are drawn.
  return (
    <div
      ref={rowWindow.scroller}
      className="scroll tree object-tree"
      role="tree"
      aria-label={label}
      aria-multiselectable
      onScroll={rowWindow.onScroll}
      onFocus={current.followFocus}
      onBlur={current.forgetFocus}
      onKeyDown={pressKey}
      {...pointer}
      {...drag}
    >
      {/* After the only hit of a search is deleted, undo and paste still mean the model. */}
      {rows.length === 0 && <div role="status" tabIndex={0} />}
      <div role="none" style={{ height: rows.length * rowHeight }}>
        {getDrawnRows(rowWindow.first, Math.min(rowWindow.last, rows.length), current.index).map(drawRow)}
      </div>
    </div>
  );
};
