/*
 * Draws the header row of a table and turns presses, drags and keys on it into changes of the
 * table's settings. TableHeader makes a Title for each column; a Title keeps no width or order
 * itself but dispatches gitTableChanged and is drawn anew from the settings that come back.
 */
import { useRef, type KeyboardEvent, type PointerEvent } from 'react';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { Icon } from '../../look/Icon.tsx';
import { getNextOrder, gitTableChanged, type TableSettings } from './tableSettings.ts';

interface TableHeaderProps {
  readonly id: string;
  readonly columns: readonly { readonly id: string; readonly title: string; readonly sortBy?: unknown }[];
  readonly settings: TableSettings;
}

/** The titles of the columns. A press orders the rows; a drag at the end makes a column wider. */
export const TableHeader = ({ id, columns, settings }: TableHeaderProps) => (
  <div role="rowgroup">
    <div className="git-table-header" role="row">
      {columns.map((column) => (
        <Title key={column.id} table={id} column={column} settings={settings} />
      ))}
    </div>
  </div>
);

interface TitleProps {
  readonly table: string;
  readonly column: TableHeaderProps['columns'][number];
  readonly settings: TableSettings;
}

const orderIcons = { ascending: 'chevronUp', descending: 'chevronDown' } as const;
/**
 * In pixels, as is the step below. No drag or key stores a smaller width.
 */
const leastWidth = 48;
const keyboardStep = 16;

const Title = ({ table, column: { id, title, sortBy }, settings: { order, widths } }: TitleProps) => {
  const dispatch = useWindowDispatch();
  const element = useRef<HTMLDivElement>(null);
  // Where a drag began; undefined when there is none, so that a pointer merely passing over the
  // grip changes nothing.
  const start = useRef<{ readonly x: number; readonly width: number }>(undefined);
  const direction = order?.column === id ? order.direction : undefined;
  // Reads the width as drawn, because a column nobody has resized has no entry in widths.
  const measure = () => element.current?.getBoundingClientRect().width ?? leastWidth;
  // The reducer replaces widths as a whole, so the other columns are spread in again. Example: a
  // column 120 wide, pressed at x 300 and dragged to 210, would be 120 + 210 - 300 = 30 and is
  // stored as 48.
  const resize = (width: number) =>
    dispatch(gitTableChanged({ table, widths: { ...widths, [id]: Math.max(leastWidth, Math.round(width)) } }));

  // The capture keeps the moves coming to the narrow grip when the pointer runs ahead of it.
  const press = (event: PointerEvent<HTMLElement>) => {
    event.currentTarget.setPointerCapture(event.pointerId);
    start.current = { x: event.clientX, width: measure() };
  };
  const release = () => {
    start.current = undefined;
  };
  const pressKey = (event: KeyboardEvent) => {
    // False without Alt, undefined for any key but the two arrows; both end at the next line.
    const step = event.altKey && { ArrowLeft: -keyboardStep, ArrowRight: keyboardStep }[event.key];
    if (!step) return;
    event.preventDefault();
    resize(measure() + step);
  };

  return (
    <div ref={element} role="columnheader" aria-sort={sortBy ? (direction ?? 'none') : undefined} title={title}>
      {sortBy ? (
        <button
          type="button"
          data-step
          onClick={() => dispatch(gitTableChanged({ table, order: getNextOrder(order, id) }))}
          onKeyDown={pressKey}
        >
          <span className="name">{title}</span>
          <Icon name={direction ? orderIcons[direction] : 'chevronsUpDown'} />
        </button>
      ) : (
        <span className="name">{title}</span>
      )}
      <i
        className="git-table-grip"
        onPointerDown={press}
        onPointerMove={({ clientX }) => start.current && resize(start.current.width + clientX - start.current.x)}
        onPointerUp={release}
        onPointerCancel={release}
      />
    </div>
  );
};
