/*
 * Finds what part of the graph lies under the pointer and turns that hit into a cursor, a target
 * for the actions or a gesture. A press changes the selection at once and hands back two
 * follow-ups, one that starts a gesture and one for a click, both working from the hit found at
 * the press. While a relationship is being drawn, hovering shows its line and a press ends it,
 * before any selection is touched. Props, scene and zoom are asked from the stage on each event,
 * so nothing is remembered here between events.
 */
import type { DiagramTarget } from '../../../diagrams/actions.ts';
import { contains } from '../../../diagrams/geometry/rectangles.ts';
import { hitGraph, type GraphHit } from '../../../diagrams/graph/hitGraph.ts';
import { getRowKey } from '../../../diagrams/scene/fieldRows.ts';
import { readableZoom } from '../../../diagrams/scene/hitTest.ts';
import type { Point } from '../../../model/layout.ts';
import { getResizeCursor } from '../canvas/gestures.tsx';
import { getTarget, isChosen } from '../canvas/targets.ts';
import { startPan, type Gesture, type Pointer } from '../stage/gesture.ts';
import type { Pointing, Pressed } from '../stage/kind.tsx';
import { endConnection, showConnection, startFrame, startMove, startResize } from './graphGestures.tsx';
import { getGraphTarget, type GraphStage } from './graphStage.tsx';

/** Turns what the pointer does on a graph into selections, gestures and commands. */
export const createGraphPointing = (stage: GraphStage): Pointing => ({
  press: (start) => press(stage, start),
  hover: (pointer) => {
    // Without a pointer there is no hit, and the code below then clears cursor, tooltip and
    // hovered edge.
    const hit = pointer && getHit(stage, pointer.point);
    // The line snaps to a node under the pointer and otherwise ends at the bare point. Tooltip and
    // marks stay as they were, because this branch returns before them.
    if (stage.getConnecting()) {
      stage.host.style.cursor = 'crosshair';
      if (pointer) showConnection(stage, hit?.kind === 'node' ? hit.item : pointer.point);
      return;
    }
    stage.host.style.cursor = hit ? getCursor(hit, stage.getProps().isPointerMode) : '';
    // Names that were cut stand whole in the tooltip.
    stage.host.title =
      hit?.kind === 'node' || hit?.kind === 'container'
        ? hit.item.title
        : hit?.kind === 'edge'
          ? hit.item.edge.name
          : '';
    stage.setMarks({ hoveredId: hit?.kind === 'edge' ? hit.item.id : undefined });
  },
  openMenu: ({ point, place, isByKey }) => {
    const { itemIds, relationshipIds } = stage.getProps().selection;
    // A key has no place on the graph to test, so the focused name counts first, then the first
    // selected item, then the first selected relationship. If the scene has no such item, the menu
    // is the canvas's.
    const focusedId = isByKey ? (stage.names.getFocused()?.boxId ?? itemIds[0] ?? relationshipIds[0]) : undefined;
    const hit: GraphHit = isByKey ? { kind: 'canvas' } : getHit(stage, point);
    const focused = stage.getScene().items.find(({ id }) => id === focusedId);
    const item = focused ?? (hit.kind === 'node' ? hit.item : undefined);
    // Stands before the return for copies, so asking for a menu ends a connection even where none
    // opens.
    stage.setConnecting(undefined);
    // A copy of a node is no object, so there is no menu for it.
    if (item?.kind === 'node' && item.id !== item.objectId) return;
    stage.getProps().actions.onContextMenu(item ? getGraphTarget(item) : getTargetOfHit(hit), place, point);
  },
  dragFromOutside: ({ point, kind }) => {
    // Where containers overlap, the last one in the scene's list wins; outside all of them the id
    // is undefined.
    const containerId = stage.getScene().containers.findLast((container) => contains(container, point))?.id;
    return stage.getProps().actions.onDragFromOutside({ ...point, containerId }, kind === 'drop') ? 'move' : undefined;
  },
});

const getHit = (stage: GraphStage, point: Point): GraphHit => hitGraph(stage.getScene(), point, stage.getView().zoom);

const getTargetOfHit = (hit: GraphHit): DiagramTarget =>
  hit.kind === 'node' || hit.kind === 'edge' ? getGraphTarget(hit.item) : getTarget(hit);

const getCursor = (hit: GraphHit, isPointerMode: boolean): string => {
  // The grabbing hand shows where startGesture would pan without Shift.
  if (hit.kind === 'annotation' && hit.edges) return getResizeCursor(hit.edges);
  return (hit.kind === 'canvas' || hit.kind === 'container') && !isPointerMode ? 'grab' : '';
};

const press = (stage: GraphStage, start: Pointer): Pressed => {
  const hit = getHit(stage, start.point);
  if (stage.getConnecting()) {
    endConnection(stage, hit.kind === 'node' ? hit.item : start.point);
    return { key: 'connection', startGesture: () => undefined };
  }
  const { actions, selection } = stage.getProps();
  const target = getTargetOfHit(hit);
  // Has to be read before the actions below change the selection, since the click decides by what
  // was selected before the press.
  const wasSelected = isChosen(target, selection);
  if (hit.kind === 'node' || hit.kind === 'edge') stage.focus(hit.item.id);
  // The window's shortcuts go by where the focus is.
  else stage.host.focus({ preventScroll: true });
  const isAlone = selection.itemIds.length + selection.relationshipIds.length === 1;
  // With Shift or the like, pressing the only selected object empties the selection. A plain press
  // on one of three selected nodes changes nothing yet, so that a drag can move all three.
  if (wasSelected && isAlone && start.isAdditive) actions.onSelectBoxes([]);
  else if (!wasSelected || start.isAdditive) actions.onSelect(target, { isAdditive: start.isAdditive });

  // The order matters: a toggle works at a second click too, and opening comes before renaming.
  // Renaming needs an object that was already selected alone and a zoom at which names can be
  // read.
  const click: Pressed['click'] = ({ isSecond }) => {
    const row = hit.kind === 'box' && hit.part.name === 'toggle' ? hit.item.list.rows[hit.part.row] : undefined;
    if (row) actions.onToggleRow(getRowKey(row.path), !row.isExpanded);
    else if (isSecond) actions.onOpen(target);
    else if (!wasSelected || hit.kind === 'canvas' || hit.kind === 'box') return undefined;
    // Only now it is clear that this is a click, and that the selected nodes aren't dragged.
    else if (!isAlone) actions.onSelect(target, { isAdditive: false });
    else if (stage.getView().zoom >= readableZoom) return () => stage.editNameOf(hit.item.id);
    return undefined;
  };
  return { key: target.path.join(), startGesture: () => startGesture(stage, hit, start), click };
};

const startGesture = (stage: GraphStage, hit: GraphHit, start: Pointer): Gesture | undefined => {
  if (hit.kind === 'edge' || hit.kind === 'box') return undefined;
  if (hit.kind === 'annotation' && hit.edges) return startResize(stage, start, { item: hit.item, edges: hit.edges });
  const isGround = hit.kind === 'canvas' || hit.kind === 'container';
  // Where a container covers the canvas, there is no other way to begin a frame.
  if (isGround && start.isShiftHeld) return startFrame(stage, start);
  // In pointer mode the canvas begins a frame and a container moves like a node; otherwise both
  // pan.
  if (isGround && !stage.getProps().isPointerMode) return startPan(stage, start);
  return hit.kind === 'canvas' ? startFrame(stage, start) : startMove(stage, start, hit.item);
};
