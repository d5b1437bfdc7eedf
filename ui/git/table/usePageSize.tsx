import { useLayoutEffect, useRef, useState, type RefObject } from 'react';
import { rowHeight } from '../../browser/useRowWindow.tsx';

/** The titles of the columns, and the bar that leads from page to page. */
const otherHeight = 28 + 32;

/**
 * How many rows fit into the area of a table; 0 until it is measured. Details that open below the table make it scroll:
 * its page stays as it is.
 */
export const usePageSize = (): readonly [area: RefObject<HTMLDivElement | null>, count: number] => {
  const area = useRef<HTMLDivElement>(null);
  const [count, setCount] = useState(0);
  useLayoutEffect(() => {
    const element = area.current;
    if (!element) return;
    const measure = () => setCount(Math.max(1, Math.floor((element.clientHeight - otherHeight) / rowHeight)));
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return [area, count];
};
