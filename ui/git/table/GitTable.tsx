import { useLayoutEffect, useMemo, useState, type KeyboardEvent, type MouseEvent, type ReactNode } from 'react';
import { getDrawnRows, rowHeight, useRowWindow } from '../../browser/useRowWindow.tsx';
import type { ShownMenu } from '../../frame/commands/commands.ts';
import { useWindowState } from '../../frame/hooks.tsx';
import { toRectangle } from '../../frame/menus/Menu.tsx';
import { TableHeader } from './TableHeader.tsx';
import { RowMenuButton } from './RowMenuButton.tsx';
import { sortRows, untouchedTable, type SortableColumn, type TableSettings } from './tableSettings.ts';
import { useRowMenu } from './useRowMenu.tsx';
import './gitTable.css';

export interface Column<Row> extends SortableColumn<Row> {
  readonly title: string;
  /** Until the person drags it: "160px", or a share of what is left, "2fr". */
  readonly width: string;
  readonly Cell: (row: Row) => ReactNode;
}

interface GitTableProps<Row> {
  /** The widths of its columns and its order are saved under this id. */
  readonly id: string;
  readonly label: string;
  readonly columns: readonly Column<Row>[];
  readonly rows: readonly Row[];
  readonly getKey: (row: Row) => string;
  /** The key of the row whose details are shown. */
  readonly selected?: string | undefined;
  readonly onSelect?: (row: Row) => void;
  /** On Enter, and on a double click. */
  readonly onOpen?: (row: Row) => void;
  readonly getMenu?: (row: Row) => ShownMenu;
  /** What stands there when there are no rows. */
  readonly placeholder: ReactNode;
  /** Drawn over all rows: the lines of a graph. */
  readonly children?: ReactNode;
}

/** A list with columns. Of thousands of rows it draws those in sight; the arrows walk through it. */
export const GitTable = <Row,>(props: GitTableProps<Row>) => {
  const { id, label, columns, getKey, selected, onSelect, onOpen, getMenu, placeholder, children } = props;
  const settings = useWindowState(({ gitTables }) => gitTables[id] ?? untouchedTable);
  const rows = useMemo(() => sortRows(props.rows, columns, settings.order), [props.rows, columns, settings.order]);
  const { scroller, first, last, onScroll, showRow, getPageSize } = useRowWindow();
  const [currentKey, setCurrentKey] = useState(selected);
  const findRow = (key: string | undefined) => rows.findIndex((row) => getKey(row) === key);
  const current = Math.max(0, findRow(currentKey));

  const focusRow = (row: Row) => {
    setCurrentKey(getKey(row));
    // Once it is drawn.
    requestAnimationFrame(() => {
      const element = scroller.current?.querySelector<HTMLElement>(`[data-index="${findRow(getKey(row))}"]`);
      element?.focus({ preventScroll: true });
    });
  };
  const { menu, menuRow, openMenu } = useRowMenu({ label, getMenu, focusRow });
  const selectedIndex = selected === undefined ? -1 : findRow(selected);
  // The details of the row may have opened over it, and other rows may have come before it.
  useLayoutEffect(() => {
    if (selectedIndex >= 0) showRow(selectedIndex);
  }, [selected, selectedIndex, showRow]);

  const goTo = (index: number) => {
    const next = Math.max(0, Math.min(index, rows.length - 1));
    const row = rows[next];
    if (row === undefined) return;
    showRow(next);
    onSelect?.(row);
    focusRow(row);
  };
  const pressKey = (event: KeyboardEvent) => {
    const row = rows[current];
    // Buttons in a row have keys of their own.
    if (!(event.target instanceof HTMLElement) || event.target.role !== 'row' || row === undefined) return;
    const anchor = toRectangle(event.target.getBoundingClientRect());
    const isMenuKey = event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey);
    const act = {
      ArrowDown: () => goTo(current + 1),
      ArrowUp: () => goTo(current - 1),
      PageDown: () => goTo(current + getPageSize()),
      PageUp: () => goTo(current - getPageSize()),
      Home: () => goTo(0),
      End: () => goTo(rows.length - 1),
      Enter: () => (onOpen ?? onSelect)?.(row),
      Menu: () => openMenu({ row, anchor, isByKeyboard: true }),
    }[isMenuKey ? 'Menu' : event.key];
    if (!act) return;
    event.preventDefault();
    act();
  };
  /** Handles presses on a row itself: what stands in it may be a button, which has no menu of its own. */
  const press = ({ target, type }: MouseEvent, act: ((row: Row) => void) | undefined) => {
    const element = target as Element;
    const row = rows[Number(element.closest<HTMLElement>('[data-index]')?.dataset['index'] ?? -1)];
    if (row === undefined || (type !== 'contextmenu' && element.closest('button'))) return;
    setCurrentKey(getKey(row));
    act?.(row);
  };

  return (
    <div
      className="git-table"
      style={{ '--columns': getTemplate(columns, settings, getMenu !== undefined) } as object}
      onKeyDown={pressKey}
    >
      <div role="grid" aria-label={label} aria-rowcount={rows.length + 1}>
        <TableHeader id={id} columns={columns} settings={settings} />
        <div
          ref={scroller}
          className="scroll"
          role="rowgroup"
          hidden={rows.length === 0}
          onScroll={onScroll}
          onClick={(event) => press(event, onSelect)}
          onDoubleClick={(event) => press(event, onOpen)}
          onContextMenu={(event) => {
            event.preventDefault();
            const anchor = { x: event.clientX, y: event.clientY, width: 0, height: 0 };
            press(event, (row) => openMenu({ row, anchor }));
          }}
        >
          <div className="git-table-rows" role="presentation" style={{ height: rows.length * rowHeight }}>
            {children}
            {getDrawnRows(first, Math.min(last, rows.length), current).map((index) => {
              const row = rows[index];
              if (row === undefined) return null;
              return (
                <div
                  key={getKey(row)}
                  className="git-table-row"
                  role="row"
                  aria-rowindex={index + 2}
                  aria-selected={onSelect && getKey(row) === selected}
                  tabIndex={index === current ? 0 : -1}
                  data-index={index}
                  style={{ top: index * rowHeight }}
                >
                  {columns.map(({ id: column, Cell }) => (
                    <div key={column} role="gridcell">
                      {Cell(row)}
                    </div>
                  ))}
                  {getMenu && (
                    <div role="gridcell">
                      <RowMenuButton isOpen={menuRow === row} onPress={(anchor) => openMenu({ row, anchor })} />
                    </div>
                  )}
                </div>
              );
            })}
          </div>
        </div>
      </div>
      {rows.length === 0 && <div className="placeholder">{placeholder}</div>}
      {menu}
    </div>
  );
};

const getTemplate = <Row,>(columns: readonly Column<Row>[], { widths }: TableSettings, hasMenu: boolean): string => {
  const tracks = columns.map(({ id, width }) => {
    const dragged = widths[id];
    return dragged === undefined ? `minmax(0, ${width})` : `${dragged}px`;
  });
  return [...tracks, ...(hasMenu ? ['22px'] : [])].join(' ');
};
