import {
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
} from 'react';
import type { Rectangle } from '../../../model/layout.ts';
import { getDrawnRows, rowHeight, useRowWindow } from '../../browser/useRowWindow.tsx';
import type { ShownMenu } from '../../frame/commands/commands.ts';
import { useWindowDispatch, useWindowState } from '../../frame/hooks.tsx';
import { Menu } from '../../frame/menus/Menu.tsx';
import { useDismissal } from '../../frame/menus/useDismissal.tsx';
import { TableHeader } from './TableHeader.tsx';
import { RowMenuButton } from './RowMenuButton.tsx';
import { sortRows, untouchedTable, type SortableColumn } from './tableSettings.ts';
import './gitTable.css';

export interface Column<Row> extends SortableColumn<Row> {
  readonly title: string;
  /** Until the person drags it: "160px", or a share of what is left, "2fr". */
  readonly width: string;
  readonly Cell: (row: Row) => ReactNode;
}

interface GitTableProps<Row> {
  /** Its widths and its order are kept by it. */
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
  const dispatch = useWindowDispatch();
  const settings = useWindowState(({ gitTables }) => gitTables[id] ?? untouchedTable);
  const { scroller, first, last, onScroll, showRow, getPageSize } = useRowWindow();
  const [currentKey, setCurrentKey] = useState(selected);
  const [menu, setMenu] = useState<OpenMenu<Row>>();
  const table = useRef<HTMLDivElement>(null);
  useDismissal(menu !== undefined, () => setMenu(undefined));

  const rows = useMemo(() => sortRows(props.rows, columns, settings.order), [props.rows, columns, settings.order]);
  const current = Math.max(
    0,
    rows.findIndex((row) => getKey(row) === currentKey),
  );
  const showSelected = useEffectEvent(() => {
    const index = rows.findIndex((row) => getKey(row) === selected);
    if (index >= 0) showRow(index);
  });
  // Its details may have opened over it.
  useLayoutEffect(() => showSelected(), [selected]);
  const getRow = (index: number) => table.current?.querySelector<HTMLElement>(`[data-index="${index}"]`);
  const goTo = (index: number) => {
    const row = rows[Math.max(0, Math.min(index, rows.length - 1))];
    if (row === undefined) return;
    setCurrentKey(getKey(row));
    showRow(rows.indexOf(row));
    onSelect?.(row);
    // Once it is drawn.
    requestAnimationFrame(() => getRow(rows.indexOf(row))?.focus({ preventScroll: true }));
  };
  const openMenu = (index: number, anchor: Rectangle, isByKeyboard = false) => {
    const row = rows[index];
    if (row === undefined || !getMenu) return;
    setCurrentKey(getKey(row));
    setMenu({ row, index, anchor, isByKeyboard });
  };

  const pressKey = (event: KeyboardEvent) => {
    if (!(event.target instanceof HTMLElement) || event.target.role !== 'row') return;
    const row = rows[current];
    const isMenuKey = event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey);
    const act = isMenuKey
      ? () => openMenu(current, (event.target as HTMLElement).getBoundingClientRect(), true)
      : {
          ArrowDown: () => goTo(current + 1),
          ArrowUp: () => goTo(current - 1),
          PageDown: () => goTo(current + getPageSize()),
          PageUp: () => goTo(current - getPageSize()),
          Home: () => goTo(0),
          End: () => goTo(rows.length - 1),
          Enter: () => row !== undefined && (onOpen ?? onSelect)?.(row),
        }[event.key];
    if (!act) return;
    event.preventDefault();
    act();
  };
  const findIndex = ({ target }: MouseEvent): number =>
    Number((target as Element).closest<HTMLElement>('[data-index]')?.dataset['index'] ?? -1);

  return (
    <div
      ref={table}
      className="git-table"
      role="grid"
      aria-label={label}
      aria-rowcount={rows.length + 1}
      style={{ '--columns': getTemplate(columns, settings.widths, getMenu !== undefined) } as object}
      onKeyDown={pressKey}
    >
      <TableHeader id={id} columns={columns} settings={settings} />
      <div
        ref={scroller}
        className="scroll"
        role="rowgroup"
        onScroll={onScroll}
        onClick={(event) => {
          const row = rows[findIndex(event)];
          if (row === undefined) return;
          setCurrentKey(getKey(row));
          onSelect?.(row);
        }}
        onDoubleClick={(event) => {
          const row = rows[findIndex(event)];
          if (row !== undefined) onOpen?.(row);
        }}
        onContextMenu={(event) => {
          if (!getMenu) return;
          event.preventDefault();
          openMenu(findIndex(event), { x: event.clientX, y: event.clientY, width: 0, height: 0 });
        }}
      >
        {rows.length === 0 && <div className="placeholder">{placeholder}</div>}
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
                    <RowMenuButton isOpen={menu?.row === row} onPress={(anchor) => openMenu(index, anchor)} />
                  </div>
                )}
              </div>
            );
          })}
        </div>
      </div>
      {menu && (
        <Menu
          label={label}
          groups={getMenu?.(menu.row) ?? []}
          anchor={menu.anchor}
          isByKeyboard={menu.isByKeyboard}
          onRun={({ run }) => {
            setMenu(undefined);
            getRow(menu.index)?.focus();
            if (run) dispatch(run);
          }}
          onClose={() => {
            setMenu(undefined);
            getRow(menu.index)?.focus();
          }}
        />
      )}
    </div>
  );
};

interface OpenMenu<Row> {
  readonly row: Row;
  readonly index: number;
  readonly anchor: Rectangle;
  readonly isByKeyboard: boolean;
}

const getTemplate = <Row,>(
  columns: readonly Column<Row>[],
  widths: Readonly<Record<string, number>>,
  hasMenu: boolean,
): string =>
  [
    ...columns.map(({ id, width }) => {
      const dragged = widths[id];
      return dragged === undefined ? `minmax(0, ${width})` : `${dragged}px`;
    }),
    ...(hasMenu ? ['22px'] : []),
  ].join(' ');
