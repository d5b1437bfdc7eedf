/*
 * Draws the compared models as one scrolling tree grid and turns keys and clicks into actions. The
 * current row lives in the store as a key; its index is derived here and drives scrolling, focus
 * and which rows are drawn. A key or click dispatches an action, the store changes, and an effect
 * then brings the new row into sight. A ref shared by the handlers and that effect tells whether
 * the focus should follow. Just the rows near the visible part are drawn, inside an element as
 * tall as the full list.
 */
import { useEffect, useMemo, useRef, type KeyboardEvent, type MouseEvent } from 'react';
import { memoize } from '../../common/memoize.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { ComparedRow, Comparison } from '../../compare/visual/comparison.ts';
import { getDrawnRows, rowHeight, useRowWindow } from '../browser/useRowWindow.tsx';
import { useWindowState, useWindowStore } from '../frame/hooks.tsx';
import { getChoiceId, getComparedRows, type ShownFile } from './comparing.ts';
import { ComparedRowView, describeTaken } from './ComparedRowView.tsx';
import { getAnswer, pressSideBox } from './decide.ts';
import { getLeftOut } from './leftOut.ts';
import { chooseRow, foldRow, pressTreeKey } from './rowActions.ts';
import { getMerged } from './mergeShown.ts';
import { createReaders } from './rowLabels.ts';
import type { Column } from './rowMarks.ts';
import { canBeOpened, isOpen } from './shownRows.ts';

/** What is moved may be changed as well, and in conflict. */
const hasDoubleSigns = memoize(({ differences }: Comparison): boolean =>
  differences.some(({ types, isConflict }) => types.length + Number(isConflict) > 1),
);

interface ComparedTreesProps {
  readonly file: ShownFile & { readonly comparison: Comparison };
  readonly columns: readonly Column[];
}

/** Both models, and between them the merged one: one list of rows with a cell for each, so they can't come apart. */
export const ComparedTrees = ({ file, columns }: ComparedTreesProps) => {
  const { dispatch, getState } = useWindowStore();
  const rows = useWindowState(getComparedRows);
  const displayName = useWindowState(({ options }) => options.namingConvention.displayName);
  const { comparison, decisions, currentKey } = file;
  const merged = getMerged(file)?.model;
  const readers = createReaders(comparison, displayName, merged);
  // A key that isn't among the rows, for instance because its row is folded away, gives -1 from
  // the search and so falls back to the first row.
  const index = useMemo(
    () =>
      Math.max(
        0,
        rows.findIndex(({ row }) => row.key === currentKey),
      ),
    [rows, currentKey],
  );
  const isUpdate = useWindowState(({ comparing }) => comparing.request?.definitionIds !== undefined);
  const leftOut = useWindowState(getLeftOut);
  // Three answers: undefined for a row that offers no choice, false for one that was left out, and
  // true for the rest. Objects therefore count as taken until they are left out.
  const isChosen = (row: ComparedRow) => {
    const id = getChoiceId(getState(), row);
    return id === undefined ? undefined : !leftOut.has(id);
  };
  const { scroller, first, last, onScroll, showRow, getPageSize } = useRowWindow();
  // A ref and not state, because setting it must not cause a render; it just carries a message
  // from the handlers to the effect below.
  const hasMoved = useRef(false);

  // The focus moves when a key or a click on a row asked for it, or when it was inside the list
  // already. A change from elsewhere, such as the pager, scrolls to the row but leaves the focus
  // where it is.
  useEffect(() => {
    showRow(index);
    const isInside = scroller.current?.contains(document.activeElement);
    if (hasMoved.current || isInside) scroller.current?.querySelector<HTMLElement>(`[data-index="${index}"]`)?.focus();
    hasMoved.current = false;
  }, [index, scroller, showRow]);

  // Keys that lead to no action keep their usual effect in the browser, since the default is
  // prevented just after that check.
  const pressKey = (event: KeyboardEvent | globalThis.KeyboardEvent) => {
    const action = pressTreeKey(event, { rows, index, pageSize: getPageSize(), sight: file });
    if (!action) return;
    event.preventDefault();
    hasMoved.current = true;
    dispatch(action);
  };
  // After a click on "Next" or "Swap", the focus stays on that button, or is nowhere once the button is disabled.
  useEffect(() => {
    // Keys pressed inside the list are left out, as its own handler gets them and they would
    // otherwise act twice. Keys from a different dialog are ignored as well. A select keeps its
    // Alt keys, with which browsers open it. The effect has no dependency list, so the listener is
    // replaced after each render and works with the current rows and index.
    const pressOutside = (event: globalThis.KeyboardEvent) => {
      const element = event.target as Element;
      const dialog = element.closest('dialog');
      const isAround = !dialog || dialog === scroller.current?.closest('dialog');
      if (event.altKey && isAround && !scroller.current?.contains(element) && !element.matches('select')) {
        pressKey(event);
      }
    };
    addEventListener('keydown', pressOutside);
    return () => removeEventListener('keydown', pressOutside);
  });
  const press = ({ target }: MouseEvent) => {
    const element = target as Element;
    // The rows are read from the store at the time of the click. A click beside the rows finds no
    // index, which becomes NaN and so finds no row.
    const row =
      getComparedRows(getState())[Number(element.closest<HTMLElement>('[data-index]')?.dataset['index'])]?.row;
    if (!row) return;
    const side = element.closest<HTMLElement>('[data-side]')?.dataset['side'];
    // A press on a side box doesn't ask for the focus to go to the row.
    hasMoved.current = !side;
    // The row becomes the current one first, whatever part of it was pressed. A box or a toggle
    // then does its own work on top, and the box goes first if both were to match.
    dispatch(chooseRow(row.key));
    if (side) dispatch(pressSideBox(row, side as 'left' | 'right'));
    else if (element.closest('.tree-toggle')) dispatch(foldRow(row));
  };

  const current = rows[index];
  return (
    <>
      {/* Said when it changes, and not when another row is chosen: that says it itself. */}
      {current && (
        <p key={current.row.key} className="unseen" role="status">
          {describeTaken({
            shown: current,
            columns,
            answer: getAnswer(file, current.row),
            isChosen: isChosen(current.row),
          })}
        </p>
      )}
      <div
        ref={scroller}
        className="scroll tree compared-trees"
        role="treegrid"
        data-double-signs={hasDoubleSigns(comparison) || undefined}
        aria-label={getTargetText(comparison.target, 'MODAL_WINDOW___MERGED_MODEL')}
        onScroll={onScroll}
        onKeyDown={pressKey}
        onClick={press}
      >
        <div role="none" style={{ height: rows.length * rowHeight }}>
          {getDrawnRows(first, Math.min(last, rows.length), index).map((place) => {
            // The current index is 0 even for an empty list, so a place without a row has to be
            // put up with here.
            const shown = rows[place];
            return (
              shown && (
                <ComparedRowView
                  key={shown.row.key}
                  comparison={comparison}
                  shown={shown}
                  index={place}
                  columns={columns}
                  readers={readers}
                  decisions={decisions}
                  merged={merged}
                  answer={getAnswer(file, shown.row)}
                  isUpdate={isUpdate}
                  showsDeviations={file.showsDeviations}
                  isChosen={isChosen(shown.row)}
                  isCurrent={place === index}
                  isExpanded={canBeOpened(shown.row, file) ? isOpen(shown.row, file) : undefined}
                />
              )
            );
          })}
        </div>
      </div>
    </>
  );
};
