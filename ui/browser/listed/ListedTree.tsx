/*
 * Draws a list of rows as a tree that can be scrolled, folded and walked through by keyboard. The
 * chosen row and the folded keys belong to the parent: clicks and keys report a wish through the
 * callbacks, and the tree changes when new props arrive. Folding turns the rows into the list of
 * those in sight, and positions in that list connect events, key moves, focus and drawing.
 */
import { useEffect, useMemo, type KeyboardEvent, type MouseEvent, type ReactNode } from 'react';
import type { Point } from '../../../model/layout.ts';
import { getKeyMove } from '../keyboard.ts';
import { findRowOfEvent } from '../rowOfEvent.tsx';
import { collapseData } from '../rows/collapsing.ts';
import { createRowList, getRowAt, listRows, toPiece } from '../rows/rowList.ts';
import { TreeRowView } from '../TreeRowView.tsx';
import { getDrawnRows, rowHeight, useRowWindow } from '../useRowWindow.tsx';
import type { ListedRow } from './listedRow.ts';

interface ListedTreeProps<Row> {
  readonly label: string;
  readonly rows: readonly Row[];
  /**
   * Must be the very object from the rows, as it is found by identity. An equal copy would not be
   * marked.
   */
  readonly chosen: Row | undefined;
  /**
   * The keys of closed rows.
   */
  readonly collapsed: readonly string[];
  /** What is marked in the names. */
  readonly expression?: RegExp | undefined;
  readonly onChoose: (row: Row) => void;
  readonly onCollapsed: (keys: readonly string[]) => void;
  /** A double click, or Enter. */
  readonly onOpen: (row: Row) => void;
  readonly onMenu?: (place: Point) => void;
}

/** A result in the look of the object browser. One row is chosen; nothing in it can be changed. */
export const ListedTree = <Row extends ListedRow>(props: ListedTreeProps<Row>) => {
  const { label, rows, chosen, collapsed, expression, onChoose, onCollapsed, onOpen, onMenu } = props;
  const shown = useMemo(() => collapseData(createRowList([toPiece(rows)]), collapsed), [rows, collapsed]);
  // With nothing chosen, or a chosen row hidden in a closed one, the first row becomes the current
  // one. It is then current without being selected.
  const index = useMemo(() => Math.max(0, listRows(shown).indexOf(chosen as Row)), [shown, chosen]);
  const { scroller, first, last, onScroll, showRow, getPageSize } = useRowWindow();
  const folded = useMemo(() => new Set(collapsed), [collapsed]);

  useEffect(() => {
    showRow(index);
    // In a dialog, the tree takes the focus by itself: there is nothing else to work with.
    const isAtWork = scroller.current?.matches(':focus-within, dialog *');
    // Focus follows the current row if it is already in the tree. Elsewhere, a new choice must not
    // pull it away from where a person types.
    if (isAtWork) scroller.current?.querySelector<HTMLElement>(`[data-index="${index}"]`)?.focus();
  }, [index, scroller, showRow]);

  // Builds a new array instead of changing the prop: with "a" and "b" closed, toggling "a" reports
  // just "b".
  const toggle = ({ key }: Row) =>
    onCollapsed(folded.has(key) ? collapsed.filter((each) => each !== key) : [...collapsed, key]);
  // One handler on the container serves all rows. An event beside them finds no row and does
  // nothing.
  const withRow = (handle: (row: Row, event: MouseEvent) => void) => (event: MouseEvent) => {
    const { row } = findRowOfEvent(shown, event) ?? {};
    if (row) handle(row as Row, event);
  };
  const isOnToggle = ({ target }: MouseEvent) => (target as Element).closest('.tree-toggle') !== null;
  const pressKey = (event: KeyboardEvent) => {
    const row = getRowAt(shown, index) as Row;
    const move = getKeyMove(event.key, {
      rows: shown,
      index,
      isCollapsed: (key) => folded.has(key),
      pageSize: getPageSize(),
    });
    if (move?.kind === 'go') onChoose(getRowAt(shown, move.index) as Row);
    else if (move) toggle(row);
    else if (event.key === 'Enter') onOpen(row);
    else return;
    // Reached just for keys that did something, so Tab and the like keep their usual effect.
    event.preventDefault();
  };
  const drawRow = (place: number): ReactNode => {
    const row = getRowAt(shown, place) as Row;
    return (
      <TreeRowView
        key={row.key}
        {...unmarked}
        row={row}
        index={place}
        name={row.name}
        note={row.note}
        keys={row.keys}
        type={row.type}
        isSelected={row === chosen}
        isCurrent={place === index}
        isExpanded={row.size > 0 ? !folded.has(row.key) : undefined}
        expression={expression}
      />
    );
  };

  // The inner element is as high as all rows in sight together, so the scroll bar is right
  // although few are drawn. A double click on the toggle doesn't open the row, as its single
  // clicks have already folded and unfolded it.
  return (
    <div
      ref={scroller}
      className="scroll tree object-tree listed-tree"
      role="tree"
      aria-label={label}
      onScroll={onScroll}
      onKeyDown={pressKey}
      onDragStart={(event) => event.preventDefault()}
      onClick={withRow((row, event) => {
        onChoose(row);
        // A row with nothing in it is chosen but not folded.
        if (isOnToggle(event) && row.size > 0) toggle(row);
      })}
      onDoubleClick={withRow((row, event) => isOnToggle(event) || onOpen(row))}
      onContextMenu={withRow((row, event) => {
        event.preventDefault();
        // The menu learns its place but not its row, so the row has to be chosen first.
        onChoose(row);
        onMenu?.({ x: event.clientX, y: event.clientY });
      })}
    >
      <div role="none" style={{ height: shown.length * rowHeight }}>
        {getDrawnRows(first, Math.min(last, shown.length), index).map(drawRow)}
      </div>
    </div>
  );
};

/**
 * What a row view needs for editing and dragging, fixed at values that switch it off.
 */
const unmarked = { error: '', hidesSelected: false, isMatch: false, dropPosition: undefined, editor: null };
