import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import { intersects } from '../../../diagrams/geometry/rectangles.ts';
import { getRowKey } from '../../../diagrams/scene/fieldRows.ts';
import type { DiagramTarget } from '../../../diagrams/actions.ts';
import type { DiagramSelection } from '../../../diagrams/scene/highlights.ts';
import { readableZoom, type Hit } from '../../../diagrams/scene/hitTest.ts';
import { startPan, type Gesture, type Pointer } from '../stage/gesture.ts';
import type { Pointing, Pressed } from '../stage/kind.tsx';
import type { OverlayContent } from './gesture.ts';
import { startFrame, startLineDrag, startMove, startResize, startRowScroll } from './gestures.tsx';
import { showHover } from './hover.tsx';
import { findKeyTarget, findSelectedRow, type KeyboardStage } from './keyboard.tsx';
import { findFieldPlaces, startConnection, startFieldDrag } from './rowGestures.tsx';
import type { ErdProps } from './erdKind.tsx';
import { getClicked, getRowTarget, getTarget, isChosen } from './targets.ts';
import { findRowScroll } from './wheel.ts';

/** What pointing needs beside what the keyboard has. */
export interface PointerStage extends KeyboardStage {
  readonly host: HTMLElement;
  readonly getProps: () => ErdProps | undefined;
  readonly getHover: () => OverlayContent['hover'];
  readonly setHover: (hover: OverlayContent['hover']) => void;
}

/** Turns what the pointer does among entities into selections, gestures and commands. */
export const createPointing = (stage: PointerStage): Pointing => ({
  press: (start) => press(stage, start),
  hover: (pointer) => (pointer ? showHover(stage, pointer) : stage.setHover(undefined)),
  turnWheel: ({ point }, distance) => scrollRows(stage, stage.getHit(point), distance),
  openMenu: ({ point, place, isByKey }) =>
    stage.getActions().onContextMenu(isByKey ? findKeyTarget(stage) : getTarget(stage.getHit(point)), place, point),
  dragFromOutside: ({ kind, point, isAdditive: isCopy }) => {
    stage.setOverlay(undefined);
    const containerId = stage
      .getScene()
      .containers.findLast((each) => intersects(each, { ...point, width: 1, height: 1 }))?.id;
    for (const field of [...findFieldPlaces(stage, point), undefined]) {
      const result = stage
        .getActions()
        .onDragFromOutside({ kind, point, isCopy, containerId, ...(field && { fieldPlace: field.place }) });
      if (!result) continue;
      if (kind === 'over' && result === 'field') stage.setOverlay(field?.mark);
      if (kind === 'over' && result === 'box') stage.setOverlay({ dropArea: { ...point, ...newBox } });
      return isCopy && result === 'field' ? 'copy' : 'move';
    }
    return undefined;
  },
  dragAway: () => stage.setOverlay(undefined),
});

/** The outline that follows the pointer, where something is about to become a box. */
const newBox = { width: erdConfig.defaultCollectionWidth, height: erdConfig.defaultCollectionHeight };

const press = (stage: PointerStage, start: Pointer): Pressed => {
  stage.leaveNewLine();
  const under = stage.getHit(start.point);
  const hit = getClicked(under);
  const target = getTarget(hit);
  const actions = stage.getActions();
  const wasSelected = isChosen(target, stage.getSelection());
  // With Shift, the ground begins a frame.
  const isAdditive = start.isAdditive || (start.isShiftHeld && hit.kind !== 'container' && hit.kind !== 'canvas');
  const select = (): void => {
    if (hit.kind === 'box') stage.focus(hit.item.id);
    // The window's shortcuts go by where the focus is.
    else stage.host.focus({ preventScroll: true });
    const rows = start.isShiftHeld && !start.isAdditive ? listRowsForRange(stage, hit) : undefined;
    if (!wasSelected || isAdditive) actions.onSelect(target, { isAdditive, ...(rows && { rows }) });
  };
  const isQuiet = under.kind === 'box' && quietParts.has(under.part.name);
  // With Ctrl, a click takes it out of the selection, but a drag copies all that is selected.
  const isLeftOut = wasSelected && start.isAdditive;
  if (!isQuiet && !isLeftOut) select();
  else if (!stage.host.contains(document.activeElement)) stage.host.focus({ preventScroll: true });

  const canBeRenamed = hit.kind !== 'canvas' && hit.kind !== 'line' && !isQuiet;
  const click: Pressed['click'] = ({ isSecond, place }) => {
    if (hit.kind === 'box' && hit.part.name === 'button' && !isSecond) {
      actions.onPressButton(hit.part.button, target, place);
    } else if (hit.kind === 'box' && hit.part.name === 'toggle') {
      const row = hit.item.list.rows[hit.part.row];
      if (row) actions.onToggleRow(getRowKey(row.path), !row.isExpanded);
    } else if (isSecond) {
      actions.onOpen(target);
    } else if (isAdditive) {
      return undefined;
    } else if (wasSelected && isOneOfSeveral(stage.getSelection())) {
      // Only now it is clear that this is a click, and that the selected boxes aren't dragged.
      actions.onSelect(target, { isAdditive: false });
    } else if (wasSelected && canBeRenamed && stage.getView().zoom >= readableZoom) {
      return () =>
        stage.editName(hit.item.id, hit.kind === 'box' && hit.part.name === 'row' ? hit.part.row : undefined);
    }
    return undefined;
  };
  const isButton = hit.kind === 'box' && hit.part.name === 'button';
  return {
    key: target.path.join(),
    isButton,
    ...((isQuiet || isLeftOut) && { select }),
    startGesture: () => startGesture(stage, under, start),
    click,
  };
};

/** Once a row of the box is selected, Shift selects all from there. */
const listRowsForRange = (stage: PointerStage, hit: Hit): readonly DiagramTarget[] | undefined =>
  hit.kind === 'box' && hit.part.name === 'row' && findSelectedRow(hit.item, stage.getSelection()) !== undefined
    ? hit.item.list.rows.map((_, index) => getRowTarget(hit.item, index))
    : undefined;

const isOneOfSeveral = ({ itemIds, relationshipIds, fieldPaths = [] }: DiagramSelection): boolean =>
  itemIds.length + relationshipIds.length > 1 || fieldPaths.length > 1;

/** Parts of a box with gestures of their own, which leave the selection alone. Only a click selects what they are on. */
const quietParts: ReadonlySet<string> = new Set(['button', 'anchor', 'scrollBar']);

const startGesture = (stage: PointerStage, hit: Hit, start: Pointer): Gesture | undefined => {
  // Where containers and lines cover the canvas, there is no other way to begin a frame.
  if (start.isShiftHeld && (hit.kind === 'container' || hit.kind === 'line')) return startFrame(stage, start);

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
    case 'toggle':
      return undefined;
    // Buttons appear in the header as the pointer comes to drag the box there.
    case 'button':
    case 'header':
    case 'body':
      return startMove(stage, start, item);
  }
};

const scrollRows = (stage: PointerStage, hit: Hit, distance: number): boolean => {
  const scrolled = findRowScroll(hit, stage.getSelection(), distance);
  if (scrolled) stage.scrollRows(scrolled.id, scrolled.scroll);
  return scrolled !== undefined;
};
