import { getPanAtEdge, getWheelZoom, toCanvas, toScreen, zoomAt } from '../../../diagrams/view.ts';
import { getPointsDistance } from '../../../diagrams/geometry/line.ts';
import type { Point } from '../../../model/layout.ts';
import { isMac } from '../../frame/isMac.tsx';
import { doubleClickOnButton, isSlip } from '../../frame/clicks.tsx';
import { listenToFingers } from './fingers.tsx';
import { startPan, type Gesture, type Pointer } from './gesture.ts';
import type { Pointing, Pressed, StageTools } from './kind.tsx';

/** A press, until the pointer is let go: a click, or a gesture once the pointer is further away than hands slip. */
interface Press {
  readonly start: Pointer;
  /** Undefined when the press only moves the view. */
  readonly pressed?: Pressed;
  readonly isSecond?: boolean | undefined;
  gesture?: Gesture | undefined;
  /** The pointer has been so far away that this is no click, wherever it ends. */
  hasLeft?: boolean;
}

const doubleClickTime = 500;
const doubleClickDistance = 6;
/** Until there, not even the view follows the pointer. */
const restDistance = 3;

/** Turns what the pointer does into selections, gestures and commands, until the signal ends it. */
export const listenToPointer = <Item,>(stage: StageTools<Item>, pointing: Pointing): void => {
  const { host, near, signal } = stage;
  let press: Press | undefined;
  let lastPress: { readonly time: number; readonly key: string; readonly place: Point } | undefined;
  let lastEvent: PointerEvent | undefined;
  let renameTimer = 0;
  let waitingButton: { readonly press: () => void; readonly timer: number } | undefined;
  let edgeFrame = 0;
  /** As in every drawing program, dragging with the space bar held moves the view. */
  let isSpaceHeld = false;

  const startPress = (event: PointerEvent): void => {
    if (event.button > 1 || near.contains(event.target as Node)) return;
    // Ctrl with a click asks for the menu. On a Mac, several things are selected with the command key.
    if (isMac && event.ctrlKey) return;
    event.preventDefault();
    host.setPointerCapture(event.pointerId);
    lastEvent = event;

    const start = getPointer(stage, event);
    const isNear = lastPress && getPointsDistance(lastPress.place, start.place) <= doubleClickDistance;
    if (waitingButton && !isNear) pressButton();
    cancelButton();
    if (event.button === 1 || isSpaceHeld) {
      press = { start, gesture: startPan(stage, start) };
      return;
    }
    const pressed = pointing.press(start);
    const { key } = pressed;
    const isSecond = isNear && lastPress?.key === key && event.timeStamp - lastPress.time < doubleClickTime;
    lastPress = isSecond ? undefined : { time: event.timeStamp, key, place: start.place };
    press = { start, pressed, isSecond };
  };

  const move = (event: PointerEvent): void => {
    lastEvent = event;
    const pointer = getPointer(stage, event);
    if (!press) {
      if (!isSpaceHeld) pointing.hover(pointer);
      return;
    }
    if (drag(press, pointer) && edgeFrame === 0) edgeFrame = requestAnimationFrame(panAtEdge);
  };

  /** Returns false where the press began: there nothing is dragged, or not any more. */
  const drag = (dragged: Press, pointer: Pointer): boolean => {
    const { start, pressed, hasLeft } = dragged;
    const isNear = isSlip(start.place, pointer.place) && !(hasLeft && hasViewMoved(start));
    if (!isNear && !hasLeft) pointing.hover(undefined);
    dragged.hasLeft ||= !isNear;
    if (getPointsDistance(start.place, pointer.place) >= restDistance) dragged.gesture ??= pressed?.startGesture();
    const { gesture } = dragged;
    if (!isNear || gesture?.isScroll) {
      host.style.cursor = gesture?.cursor ?? '';
      gesture?.move(pointer);
    } else if (hasLeft) gesture?.cancel();
    return !isNear;
  };

  /** Something may have been dragged far away by a view that moved under a resting pointer. */
  const hasViewMoved = ({ place, point }: Pointer): boolean => !isSlip(place, toScreen(stage.getView(), point));

  /** Moves the view while something is dragged to the edge of the pane, so that it can go on beyond it. */
  const panAtEdge = (): void => {
    edgeFrame = 0;
    if (!press?.gesture || press.gesture.isScroll || !lastEvent) return;
    const pan = getPanAtEdge(getPointer(stage, lastEvent).place, stage.getSize());
    if (pan.x === 0 && pan.y === 0) return;
    const view = stage.getView();
    stage.setView({ ...view, x: view.x + pan.x, y: view.y + pan.y });
    drag(press, getPointer(stage, lastEvent));
    edgeFrame = requestAnimationFrame(panAtEdge);
  };

  const endPress = (event: PointerEvent): void => {
    const ended = press;
    press = undefined;
    if (!ended) return;
    const pointer = getPointer(stage, event);
    const isDragged = drag(ended, pointer);
    const { gesture } = ended;
    host.style.cursor = '';
    // Beside the pane, or behind a panel, nobody sees what lies under the pointer.
    if (isDragged && !gesture?.isScroll && !gesture?.isFrame && !isOverDiagram(event)) gesture?.cancel();
    else if (isDragged || gesture?.isScroll) gesture?.end(pointer);
    if (!ended.hasLeft && event.button === 0) {
      ended.pressed?.select?.();
      if (!pointer.isAdditive) click(ended, event);
    }
    // What was dropped is drawn a moment later, and would lie behind what is hovered.
    pointing.hover(isDragged ? undefined : pointer);
  };

  const isOverDiagram = ({ clientX, clientY }: PointerEvent): boolean =>
    host.contains(document.elementFromPoint(clientX, clientY));

  const cancelButton = (): void => {
    clearTimeout(waitingButton?.timer);
    waitingButton = undefined;
  };

  const pressButton = (): void => {
    const press = waitingButton?.press;
    cancelButton();
    lastPress = undefined;
    press?.();
  };

  const click = ({ pressed, isSecond = false }: Press, { clientX: x, clientY: y, timeStamp }: PointerEvent): void => {
    if (pressed?.isButton && !isSecond) {
      const press = (): void => void pressed.click?.({ isSecond, place: { x, y } });
      const sincePress = timeStamp - (lastPress?.time ?? timeStamp);
      waitingButton = { press, timer: window.setTimeout(pressButton, doubleClickOnButton - sincePress) };
      return;
    }
    const later = pressed?.click?.({ isSecond, place: { x, y } });
    // A second press within this time is a double click, which means something else.
    if (later) renameTimer = window.setTimeout(later, doubleClickTime);
  };

  const cancel = (): void => {
    press?.gesture?.cancel();
    press = undefined;
    host.style.cursor = '';
  };

  const turnWheel = (event: WheelEvent): void => {
    event.preventDefault();
    const view = stage.getView();
    const pointer = getPointer(stage, event);
    const unit = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? 16 : 1;
    const isSideways = event.shiftKey && event.deltaX === 0;
    const [x, y] = isSideways ? [event.deltaY * unit, 0] : [event.deltaX * unit, event.deltaY * unit];
    if (pointer.isAdditive) stage.setView(zoomAt(view, pointer.place, view.zoom * getWheelZoom(y)));
    else if (press || !pointing.turnWheel?.(pointer, y)) stage.setView({ ...view, x: view.x + x, y: view.y + y });
    if (press) drag(press, getPointer(stage, event));
  };

  const listen = { signal };
  listenToFingers(stage, () => {
    cancel();
    lastPress = undefined;
  });
  host.addEventListener('pointerdown', startPress, listen);
  host.addEventListener('pointermove', move, listen);
  host.addEventListener('pointerup', endPress, listen);
  host.addEventListener('pointercancel', cancel, listen);
  host.addEventListener('pointerleave', () => press ?? pointing.hover(undefined), listen);
  host.addEventListener('wheel', turnWheel, { ...listen, passive: false });
  listenToMenu(stage, pointing);
  listenToDrags(stage, pointing);
  // Listens on the window, since a press doesn't always move the focus into the diagram.
  window.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape' || !press?.gesture) return;
      cancel();
      event.stopPropagation();
    },
    { ...listen, capture: true },
  );
  const holdSpace = (event: KeyboardEvent): void => {
    // A tab that was pressed keeps the focus, but it has been pressed already.
    const isTaken =
      event.target instanceof Element &&
      event.target.matches('input, textarea, select, button:not([role=tab]), [contenteditable]');
    const isHeld = event.type === 'keydown' && event.key === ' ' && !isTaken && host.matches(':hover');
    if (event.key !== ' ' || isHeld === isSpaceHeld) return;
    isSpaceHeld = isHeld;
    if (!press) host.style.cursor = isHeld ? 'grab' : '';
    if (isHeld) pointing.hover(undefined);
  };
  /** What is dragged would become something else with this key: that is shown at once, not at the next move. */
  const turnGesture = ({ key, ctrlKey, metaKey }: KeyboardEvent): void => {
    if ((key !== 'Control' && key !== 'Meta') || !lastEvent || !press) return;
    drag(press, { ...getPointer(stage, lastEvent), isAdditive: ctrlKey || metaKey });
  };
  for (const type of ['keydown', 'keyup'] as const)
    window.addEventListener(type, turnGesture, { ...listen, capture: true });
  window.addEventListener('keydown', holdSpace, { ...listen, capture: true });
  // A key that is pressed now means what the button did, so the button doesn't wait any longer.
  window.addEventListener('keydown', () => waitingButton && pressButton(), { ...listen, capture: true });
  // After another key or press, the person no longer means the name.
  for (const type of ['keydown', 'pointerdown'])
    window.addEventListener(type, () => clearTimeout(renameTimer), { ...listen, capture: true });
  window.addEventListener('keyup', holdSpace, { ...listen, capture: true });
  window.addEventListener('blur', () => (isSpaceHeld = false), listen);
  signal.addEventListener('abort', () => {
    clearTimeout(renameTimer);
    cancelButton();
    cancelAnimationFrame(edgeFrame);
  });
};

const listenToMenu = <Item,>(stage: StageTools<Item>, pointing: Pointing): void => {
  const { host, near, signal } = stage;
  const openMenu = (event: MouseEvent): void => {
    if (near.contains(event.target as Node)) return;
    event.preventDefault();
    const place = { x: event.clientX, y: event.clientY };
    // On a Mac, a click with Ctrl asks for it too.
    const isByKey = event.button !== 2 && !event.ctrlKey;
    pointing.openMenu({ point: getPointer(stage, event).point, place, isByKey });
  };

  host.addEventListener('contextmenu', openMenu, { signal });
};

/** What is dragged in from elsewhere in the window is no press of the diagram's. */
const listenToDrags = <Item,>(stage: StageTools<Item>, pointing: Pointing): void => {
  const { host, signal } = stage;
  const listen = { signal };
  const dragFromOutside = (event: DragEvent): void => {
    const effect = pointing.dragFromOutside?.({
      ...getPointer(stage, event),
      kind: event.type === 'drop' ? 'drop' : 'over',
    });
    if (!effect) return;
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = effect;
  };

  // If something is dropped in the moment of entering, there is no "dragover" before it, and only what was accepted
  // before is dropped.
  host.addEventListener('dragenter', dragFromOutside, listen);
  host.addEventListener('dragover', dragFromOutside, listen);
  // Moving from one canvas of the pane to the other doesn't count as leaving: the mark of the drop would flicker.
  const dragAway = ({ relatedTarget }: DragEvent) =>
    host.contains(relatedTarget as Node | null) || pointing.dragAway?.();
  host.addEventListener('dragleave', dragAway, listen);
  host.addEventListener('drop', dragFromOutside, listen);
};

const getPointer = <Item,>(stage: StageTools<Item>, event: MouseEvent): Pointer => {
  const { left, top } = stage.host.getBoundingClientRect();
  const place = { x: event.clientX - left, y: event.clientY - top };

  return {
    place,
    point: toCanvas(stage.getView(), place),
    isAdditive: event.ctrlKey || event.metaKey,
    isShiftHeld: event.shiftKey,
  };
};
