import { useCallback, useLayoutEffect, useRef, useState, type RefObject } from 'react';

/** `--row-height` of the look. */
export const rowHeight = 24;

/** Drawn beyond each edge, so that scrolling doesn't run into blank space. */
const overscan = 10;
/** The rows are drawn anew after so many have gone by, not for each pixel. */
const step = 5;

export interface RowWindow {
  readonly scroller: RefObject<HTMLDivElement | null>;
  /** The rows to draw, without the last one. */
  readonly first: number;
  readonly last: number;
  readonly onScroll: () => void;
  /** Brings a row into sight, in the middle unless it can be seen already. */
  readonly showRow: (index: number) => void;
  /** How many rows are in sight. */
  readonly getPageSize: () => number;
}

/** Which rows of a long list can be seen. All are equally high, so their places are plain arithmetic. */
export const useRowWindow = (): RowWindow => {
  const scroller = useRef<HTMLDivElement>(null);
  const [range, setRange] = useState({ first: 0, last: 0 });

  const getPageSize = useCallback(
    () => Math.max(1, Math.floor((scroller.current?.clientHeight ?? 0) / rowHeight) - 1),
    [],
  );
  const measure = useCallback(() => {
    const { scrollTop = 0, clientHeight = 0 } = scroller.current ?? {};
    const first = Math.max(0, Math.floor(scrollTop / rowHeight / step) * step - overscan);
    const last = Math.ceil((scrollTop + clientHeight) / rowHeight / step) * step + overscan;
    setRange((before) => (before.first === first && before.last === last ? before : { first, last }));
  }, []);
  const showRow = useCallback(
    (index: number) => {
      const { current: element } = scroller;
      if (!element) return;

      const { scrollTop, clientHeight } = element;
      const top = index * rowHeight;
      if (top >= scrollTop && top + rowHeight <= scrollTop + clientHeight) return;
      // The next row up or down is only just out of sight: the list moves along with it.
      const isNear = top > scrollTop - 2 * rowHeight && top < scrollTop + clientHeight + rowHeight;
      const edge = top < scrollTop ? top : top + rowHeight * 1.5 - clientHeight;
      element.scrollTop = isNear ? edge : top - (clientHeight - rowHeight) / 2;
      measure();
    },
    [measure],
  );

  useLayoutEffect(() => {
    measure();
    const observer = new ResizeObserver(measure);
    if (scroller.current) observer.observe(scroller.current);
    return () => observer.disconnect();
  }, [measure]);

  return { scroller, ...range, onScroll: measure, showRow, getPageSize };
};

/** The row that the keyboard is on stays, however far away: the focus would be lost with it. */
export const getDrawnRows = (first: number, last: number, current: number): readonly number[] => {
  const inSight = Array.from({ length: Math.max(0, last - first) }, (_, offset) => first + offset);
  if (current < first) return [current, ...inSight];

  return current >= last ? [...inSight, current] : inSight;
};
