import { getPointsDistance } from '../../diagrams/geometry/line.ts';
import type { Point } from '../../model/layout.ts';

/** In pixels on the screen. Hands slip as far at any zoom. */
const slipDistance = 8;

/** Whether a press that ends there is still a click on what was pressed, and no drag. */
export const isSlip = (start: Point, end: Point): boolean => getPointsDistance(start, end) <= slipDistance;

/**
 * A second click on a button within this time, in milliseconds, belongs to the first. Most double clicks are quicker, and
 * a button that waits longer would be felt.
 */
export const doubleClickOnButton = 300;

/**
 * The second click of a double click on a button means the same as the first. It never means what the first one has
 * brought there: the next object, the next row's button, or anything in a dialog. With a button that goes on by one
 * step, such as "Undo", people mean two, and a menu is open after either.
 */
export const ignoreSecondClicks = (signal: AbortSignal): void => {
  const early = { signal, capture: true };
  let lastClick = { timeStamp: -Infinity, place: { x: 0, y: 0 } };
  let wasOnButton = false;
  let isSecond = false;

  const isEarly = (event: MouseEvent): boolean => {
    const button = findButton(event);
    // What isn't a button has only come to this place with the first click, such as a field of the dialog that it opened.
    const isMeant = button ? button.matches('[data-step], [aria-haspopup]') : !wasOnButton;
    return !isMeant && event.timeStamp - lastClick.timeStamp < doubleClickOnButton;
  };
  /** A name that the first click has opened would take this for a press elsewhere, and close again. */
  const point = (event: PointerEvent): void => {
    if (isEarly(event) && isSlip(lastClick.place, getPlace(event))) event.stopImmediatePropagation();
  };
  const press = (event: MouseEvent): void => {
    isSecond = event.detail > 1 && isEarly(event);
    // The focus stays where the first click has put it: in the name of what is new.
    if (isSecond) event.preventDefault();
  };
  const click = (event: MouseEvent): void => {
    lastClick = { timeStamp: event.timeStamp, place: getPlace(event) };
    if (!isSecond || event.detail < 2) {
      wasOnButton = findButton(event) !== null;
      return;
    }
    event.preventDefault();
    event.stopImmediatePropagation();
  };

  addEventListener('pointerdown', point, early);
  addEventListener('mousedown', press, early);
  addEventListener('click', click, early);
};

const getPlace = ({ clientX, clientY }: MouseEvent): Point => ({ x: clientX, y: clientY });

const findButton = ({ target }: MouseEvent): Element | null =>
  target instanceof Element ? target.closest('button') : null;

interface Press {
  readonly target: Element;
  readonly event: PointerEvent;
  /** The browser carries what was pressed. It begins with that after a few pixels. */
  isCarried?: boolean;
  hasLeft?: boolean;
  isClick?: boolean;
}

/**
 * The same for what the browser drags by itself, such as the rows of trees: nothing takes a drop that near to where it
 * was lifted, and what was pressed gets its click.
 */
export const takeSlipsForClicks = (signal: AbortSignal): void => {
  const early = { signal, capture: true };
  let press: Press | undefined;

  const drag = (event: DragEvent): void => {
    if (!press?.isCarried) return;
    press.hasLeft ||= !isNear(press, event);
    if (!isNear(press, event)) return;
    // Accepted, or the system shows for a while how it flies back.
    event.preventDefault();
    event.stopImmediatePropagation();
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'move';
    press.isClick = event.type === 'drop' && !press.hasLeft;
    // The mark of a place further away must not stay.
    event.target?.dispatchEvent(new DragEvent('dragleave', { bubbles: true }));
  };
  const startPress = (event: PointerEvent): void => {
    press = event.target instanceof Element ? { target: event.target, event } : undefined;
  };
  const endDrag = (): void => {
    const ended = press;
    // What is dragged in from another window next has nothing to do with it.
    press = undefined;
    if (ended?.isClick) click(ended);
  };
  /** Let go on the next row, a click is told to the tree around both. */
  const turnToRow = (event: MouseEvent): void => {
    if (!press || !(event.target instanceof Element) || !isNear(press, event)) return;
    const isBetweenRows = event.target !== press.target && event.target.contains(press.target);
    if (!isBetweenRows || !press.target.closest('[role=tree]')) return;
    event.stopImmediatePropagation();
    click(press);
  };

  addEventListener('pointerdown', startPress, early);
  addEventListener('dragstart', () => press && (press.isCarried = true), early);
  for (const type of ['dragenter', 'dragover', 'drop'] as const) addEventListener(type, drag, early);
  // After whoever had begun the drag has ended it.
  addEventListener('dragend', endDrag, { signal });
  addEventListener('click', turnToRow, early);
};

const isNear = ({ event: start }: Press, end: MouseEvent): boolean => isSlip(getPlace(start), getPlace(end));

const click = ({ target, event }: Press): void => {
  const { clientX, clientY, ctrlKey, metaKey, shiftKey } = event;
  const details = { clientX, clientY, ctrlKey, metaKey, shiftKey, detail: 1 };
  target.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, ...details }));
};
