import { getPointsDistance } from '../../diagrams/geometry/line.ts';
import type { Point } from '../../model/layout.ts';

/** In pixels on the screen. Hands slip as far at any zoom. */
const slipDistance = 8;

/** Whether a press that ends there is still a click on what was pressed, and no drag. */
export const isSlip = (start: Point, end: Point): boolean => getPointsDistance(start, end) <= slipDistance;

interface Press {
  readonly target: Element;
  readonly place: Point;
  /** The browser carries what was pressed. It begins with that after a few pixels. */
  isCarried?: boolean;
  isDropped?: boolean;
}

/**
 * The same for what the browser drags by itself, such as the rows of trees: nothing takes a drop that near to where it
 * was lifted, and what was pressed gets its click.
 */
export const takeSlipsForClicks = (signal: AbortSignal): void => {
  const early = { signal, capture: true };
  let press: Press | undefined;

  const click = (event: MouseEvent, target: Element): void => {
    const { clientX, clientY, ctrlKey, metaKey, shiftKey } = event;
    const place = { clientX, clientY, ctrlKey, metaKey, shiftKey };
    target.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1, ...place }));
  };
  const drag = (event: DragEvent): void => {
    if (!press?.isCarried || !isSlip(press.place, getPlace(event))) return;
    // Accepted, or the system shows for a while how it flies back.
    event.preventDefault();
    event.stopImmediatePropagation();
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'move';
    press.isDropped = event.type === 'drop';
    // The mark of a place further away must not stay.
    if (event.target instanceof Element) event.target.dispatchEvent(new DragEvent('dragleave', { bubbles: true }));
  };

  addEventListener(
    'pointerdown',
    (event) => {
      press = event.target instanceof Element ? { target: event.target, place: getPlace(event) } : undefined;
    },
    early,
  );
  addEventListener('dragstart', () => press && (press.isCarried = true), early);
  for (const type of ['dragenter', 'dragover', 'drop'] as const) addEventListener(type, drag, early);
  // After whoever had begun the drag has ended it.
  addEventListener(
    'dragend',
    (event) => {
      const ended = press;
      press = undefined;
      if (ended?.isDropped) click(event, ended.target);
    },
    { signal },
  );
  addEventListener(
    'click',
    (event) => {
      if (!press || !(event.target instanceof Element) || !isSlip(press.place, getPlace(event))) return;
      const { target } = press;
      // Let go on the next row, the click is told to the tree around both.
      const isBetweenRows = event.target !== target && event.target.contains(target);
      if (!isBetweenRows || !target.closest('[role=tree]')) return;
      event.stopImmediatePropagation();
      click(event, target);
    },
    early,
  );
};

const getPlace = ({ clientX, clientY }: MouseEvent): Point => ({ x: clientX, y: clientY });
