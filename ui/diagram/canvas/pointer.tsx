import { getScrollRange } from '../../../diagrams/scene/boxGeometry.ts';
import { getRowKey } from '../../../diagrams/scene/fieldRows.ts';
import type { DiagramSelection } from '../../../diagrams/scene/highlights.ts';
import { readableZoom, type Hit } from '../../../diagrams/scene/hitTest.ts';
import type { Gesture, OverlayContent, Pointer } from './gesture.ts';
import { startFrame, startLineDrag, startMove, startPan, startResize, startRowScroll } from './gestures.tsx';
import { showHover } from './hover.tsx';
import type { KeyboardStage } from './keyboard.tsx';
import { findFieldPlaces, startConnection, startFieldDrag } from './rowGestures.tsx';
import type { StageProps } from './stage.tsx';
import { getItemTarget, getRowTarget, getTarget, isSelected } from './targets.ts';
import type { DiagramTexts } from './texts.ts';
import { getPanAtEdge, toCanvas, getWheelZoom, zoomAt } from '../../../diagrams/view.ts';

/** What pointing needs beside what the keyboard has. */
export interface PointerStage extends KeyboardStage {
  readonly host: HTMLElement;
  /** Holds what one types into: presses there are none of the diagram's. */
  readonly near: HTMLElement;
  readonly texts: DiagramTexts;
  readonly getProps: () => StageProps | undefined;
  readonly getHover: () => OverlayContent['hover'];
  readonly setHover: (hover: OverlayContent['hover']) => void;
}

/** A press, until the pointer is let go: a click, or a gesture from its first step on. */
interface Press {
  readonly start: Pointer;
  readonly hit: Hit;
  readonly wasSelected: boolean;
  readonly isSecond: boolean;
  gesture?: Gesture | undefined;
}

const doubleClickTime = 500;
const dragDistance = 3;

/** Turns what the pointer does into selections, gestures and commands, until the signal ends it. */
export const listenToPointer = (stage: PointerStage, signal: AbortSignal): void => {
  const { host, near } = stage;
  let press: Press | undefined;
  let lastPress: { readonly time: number; readonly path: string } | undefined;
  let lastEvent: PointerEvent | undefined;
  let renameTimer = 0;
  let edgeFrame = 0;
  /** As in every drawing program, the space bar takes hold of the paper. */
  let isSpaceHeld = false;

  const getPointer = (event: MouseEvent): Pointer => {
    const { left, top } = host.getBoundingClientRect();
    const place = { x: event.clientX - left, y: event.clientY - top };

    return {
      place,
      point: toCanvas(stage.getView(), place),
      isAdditive: event.ctrlKey || event.metaKey,
      isShiftHeld: event.shiftKey,
    };
  };

  const startPress = (event: PointerEvent): void => {
    const props = stage.getProps();
    if (!props || event.button > 1 || near.contains(event.target as Node)) return;
    event.preventDefault();
    host.setPointerCapture(event.pointerId);
    clearTimeout(renameTimer);

    const start = getPointer(event);
    const hit = stage.getHit(start.point);
    const target = getTarget(hit);
    const path = target.path.join();
    const isSecond = event.timeStamp - (lastPress?.time ?? -Infinity) < doubleClickTime && lastPress?.path === path;
    const wasSelected = isSelected(target, props.selection);
    lastPress = isSecond ? undefined : { time: event.timeStamp, path };
    press = { start, hit, wasSelected, isSecond };
    if (event.button === 1 || isSpaceHeld) {
      press.gesture = startPan(stage, start);
      return;
    }
    if (hit.kind === 'box' && quietParts.has(hit.part.name)) return;
    if (hit.kind === 'box') stage.focus(hit.item.id);
    // The window's shortcuts go by where the focus is.
    else host.focus({ preventScroll: true });
    if (!wasSelected || start.isAdditive) props.actions.onSelect(target, { isAdditive: start.isAdditive });
  };

  const move = (event: PointerEvent): void => {
    lastEvent = event;
    const pointer = getPointer(event);
    if (!press) {
      if (!isSpaceHeld) showHover(stage, pointer);
      return;
    }
    if (!press.gesture) {
      const { place } = press.start;
      if (Math.hypot(pointer.place.x - place.x, pointer.place.y - place.y) < dragDistance) return;
      stage.setHover(undefined);
      press.gesture = startGesture(stage, press);
    }
    host.style.cursor = press.gesture?.cursor ?? '';
    press.gesture?.move(pointer);
    if (edgeFrame === 0) edgeFrame = requestAnimationFrame(panAtEdge);
  };

  /** Whoever drags something to the edge of the pane wants to go on beyond it. */
  const panAtEdge = (): void => {
    edgeFrame = 0;
    if (!press?.gesture || press.gesture.isPan || !lastEvent) return;
    const pan = getPanAtEdge(getPointer(lastEvent).place, stage.getSize());
    if (pan.x === 0 && pan.y === 0) return;
    const view = stage.getView();
    stage.setView({ ...view, x: view.x + pan.x, y: view.y + pan.y });
    press.gesture.move(getPointer(lastEvent));
    edgeFrame = requestAnimationFrame(panAtEdge);
  };

  const endPress = (event: PointerEvent): void => {
    const ended = press;
    press = undefined;
    if (!ended) return;
    host.style.cursor = '';
    const pointer = getPointer(event);
    if (ended.gesture) ended.gesture.end(pointer);
    else if (event.button === 0 && !pointer.isAdditive) click(ended, event);
    showHover(stage, pointer);
  };

  const click = ({ hit, wasSelected, isSecond }: Press, event: PointerEvent): void => {
    const actions = stage.getActions();
    const target = getTarget(hit);
    if (hit.kind === 'box' && hit.part.name === 'button') {
      actions.onPressButton(hit.part.button, target, { x: event.clientX, y: event.clientY });
    } else if (hit.kind === 'box' && hit.part.name === 'toggle') {
      const row = hit.item.list.rows[hit.part.row];
      if (row) actions.onToggleRow(getRowKey(row.path), !row.isExpanded);
    } else if (isSecond) {
      actions.onOpen(target);
    } else if (wasSelected && isOneOfSeveral(stage.getSelection())) {
      // Only now it is clear that nobody drags all of them.
      actions.onSelect(target, { isAdditive: false });
    } else if (wasSelected && hit.kind !== 'canvas' && hit.kind !== 'line' && stage.getView().zoom >= readableZoom) {
      const row = hit.kind === 'box' && hit.part.name === 'row' ? hit.part.row : undefined;
      // A second press within this time is a double click, which means something else.
      renameTimer = window.setTimeout(() => stage.editName(hit.item.id, row), doubleClickTime);
    }
  };

  const cancel = (): void => {
    press?.gesture?.cancel();
    press = undefined;
    host.style.cursor = '';
  };

  const turnWheel = (event: WheelEvent): void => {
    event.preventDefault();
    const view = stage.getView();
    const { place, point, isAdditive } = getPointer(event);
    const unit = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? 16 : 1;
    const isSideways = event.shiftKey && event.deltaX === 0;
    const [x, y] = isSideways ? [event.deltaY * unit, 0] : [event.deltaX * unit, event.deltaY * unit];
    if (isAdditive) stage.setView(zoomAt(view, place, view.zoom * getWheelZoom(y)));
    else if (press || !scrollRows(stage, stage.getHit(point), y))
      stage.setView({ ...view, x: view.x + x, y: view.y + y });
    press?.gesture?.move(getPointer(event));
  };

  const openMenu = (event: MouseEvent): void => {
    if (!stage.getProps() || near.contains(event.target as Node)) return;
    event.preventDefault();
    // The menu key asks for what has the focus, wherever the pointer is.
    const focused = event.button === 2 ? undefined : stage.getFocused();
    const box = focused && stage.getScene().boxes.find(({ id }) => id === focused.boxId);
    const atFocus = box && (focused.row === undefined ? getItemTarget(box) : getRowTarget(box, focused.row));
    const { point } = getPointer(event);
    const target = atFocus ?? getTarget(stage.getHit(point));
    stage.getActions().onContextMenu(target, { x: event.clientX, y: event.clientY }, point);
  };

  const dragFromOutside = (event: DragEvent): void => {
    const { point, isAdditive: isCopy } = getPointer(event);
    const kind = event.type === 'drop' ? 'drop' : 'over';
    stage.setOverlay(undefined);
    for (const field of [...findFieldPlaces(stage, point), undefined]) {
      const drag = { kind, point, isCopy, ...(field && { fieldPlace: field.place }) } as const;
      const result = stage.getActions().onDragFromOutside(drag);
      if (!result) continue;

      event.preventDefault();
      if (kind === 'over' && result === 'field') stage.setOverlay(field?.mark);
      if (event.dataTransfer) event.dataTransfer.dropEffect = isCopy && result === 'field' ? 'copy' : 'move';
      return;
    }
  };

  const listen = { signal };
  host.addEventListener('pointerdown', startPress, listen);
  host.addEventListener('pointermove', move, listen);
  host.addEventListener('pointerup', endPress, listen);
  host.addEventListener('pointercancel', cancel, listen);
  host.addEventListener('pointerleave', () => press ?? stage.setHover(undefined), listen);
  host.addEventListener('wheel', turnWheel, { ...listen, passive: false });
  host.addEventListener('contextmenu', openMenu, listen);
  host.addEventListener('dragover', dragFromOutside, listen);
  host.addEventListener('dragleave', () => stage.setOverlay(undefined), listen);
  host.addEventListener('drop', dragFromOutside, listen);
  // On the window: a press doesn't always move the focus into the diagram.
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
    const isTyping =
      event.target instanceof Element && event.target.matches('input, textarea, select, button, [contenteditable]');
    const isHeld = event.type === 'keydown' && event.key === ' ' && !isTyping && host.matches(':hover');
    if (event.key !== ' ' || isHeld === isSpaceHeld) return;
    isSpaceHeld = isHeld;
    if (!press) host.style.cursor = isHeld ? 'grab' : '';
    if (isHeld) stage.setHover(undefined);
  };
  window.addEventListener('keydown', holdSpace, { ...listen, capture: true });
  // Whoever presses a key by now means something else than the name.
  window.addEventListener('keydown', () => clearTimeout(renameTimer), { ...listen, capture: true });
  window.addEventListener('keyup', holdSpace, { ...listen, capture: true });
  window.addEventListener('blur', () => (isSpaceHeld = false), listen);
  signal.addEventListener('abort', () => {
    clearTimeout(renameTimer);
    cancelAnimationFrame(edgeFrame);
  });
};

const isOneOfSeveral = ({ itemIds, relationshipIds, fieldPaths = [] }: DiagramSelection): boolean =>
  itemIds.length + relationshipIds.length > 1 || fieldPaths.length > 1;

/** Parts of a box that do something of their own, without selecting it. */
const quietParts: ReadonlySet<string> = new Set(['button', 'anchor', 'scrollBar']);

const startGesture = (stage: PointerStage, { hit, start }: Press): Gesture | undefined => {
  // Where a container covers the canvas, there is no other way to begin a frame.
  if (start.isShiftHeld && hit.kind === 'container') return startFrame(stage, start);

  const isGround = hit.kind === 'canvas' || hit.kind === 'container';
  if (isGround && !stage.getProps()?.isPointerMode) return startPan(stage, start);

  switch (hit.kind) {
    case 'canvas':
      return startFrame(stage, start);
    case 'container':
      return startMove(stage, start, hit.item);
    case 'line':
      return hit.item.role === 'relationship' ? startLineDrag(stage, start, hit) : undefined;
    case 'annotation':
      return hit.edges
        ? startResize(stage, start, { item: hit.item, edges: hit.edges })
        : startMove(stage, start, hit.item);
    case 'box':
      return startBoxGesture(stage, start, hit);
  }
};

const startBoxGesture = (
  stage: PointerStage,
  start: Pointer,
  { item, part }: Extract<Hit, { kind: 'box' }>,
): Gesture | undefined => {
  switch (part.name) {
    case 'edge':
      return startResize(stage, start, { item, edges: part.edges });
    case 'row':
      return startFieldDrag(stage, { item, row: part.row });
    case 'anchor':
      return startConnection(stage, { item, row: part.row, side: part.side });
    case 'scrollBar':
      return startRowScroll(stage, start, item);
    case 'button':
    case 'toggle':
      return undefined;
    case 'header':
    case 'body':
      return startMove(stage, start, item);
  }
};

/** The wheel scrolls the rows of a selected box; elsewhere it moves the view, so that no box stops it on its way. */
const scrollRows = (stage: PointerStage, hit: Hit, distance: number): boolean => {
  if (hit.kind !== 'box' || !stage.getSelection().itemIds.includes(hit.item.id)) return false;
  const range = getScrollRange(hit.item);
  if (range === 0) return false;
  stage.scrollRows(hit.item.id, Math.max(0, Math.min(range, hit.item.scroll + distance)));

  return true;
};
