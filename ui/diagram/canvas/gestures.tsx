/*
 * Turns a pressed pointer into moving, resizing, reshaping, framing or scrolling. Each start
 * function keeps the state at the press and returns move, end and cancel. Offsets are measured
 * from the start, not from the last move, so small errors don't add up. Most gestures only show a
 * preview on the stage while moving and call an action at the end; scrolling rows takes effect at
 * once. Cancel takes the preview away, or puts the old scroll back.
 */
import type { Id } from '../../../model/ids.ts';
import { changeRelationshipPosition } from '../../../diagrams/geometry/dragLine.ts';
import { applyOffset, type UIRelationship } from '../../../diagrams/geometry/line.ts';
import { intersects, isInside } from '../../../diagrams/geometry/rectangles.ts';
import { createContainerFinder, groupBoxesByContainer } from '../../../diagrams/layout/containers.ts';
import type { Point, Rectangle, Side } from '../../../model/layout.ts';
import { getContentHeight, getScrollRange, rowsTop } from '../../../diagrams/scene/boxGeometry.ts';
import { findAffectedItems, moveItems } from '../../../diagrams/scene/moveItems.ts';
import type {
  SceneAnnotation,
  SceneBox,
  SceneContainer,
  SceneItem,
  SceneLine,
} from '../../../diagrams/scene/sceneItems.ts';
import type { LineShape, PlacedItem } from '../../../diagrams/actions.ts';
import { followIntoContainers } from '../stage/followIntoContainers.ts';
import { getFrame, getOffset, type Gesture, type Pointer } from '../stage/gesture.ts';
import type { GestureStage } from './gesture.ts';

/** Gestures on whole boxes and lines, and on the canvas around them. */

/** Draws a frame; the boxes that it touches are selected together. */
export const startFrame = (stage: GestureStage, start: Pointer): Gesture => {
  const stop = (): void => stage.setOverlay(undefined);

  return {
    isFrame: true,
    move: (pointer) => stage.setOverlay({ frame: getFrame(start, pointer) }),
    end: (pointer) => {
      const frame = getFrame(start, pointer);
      const { boxes, annotations } = stage.getScene();
      // The frame replaces the selection: one that touches nothing selects an empty list.
      // Containers aren't among the candidates.
      stage
        .getActions()
        .onSelectBoxes([...boxes, ...annotations].filter((item) => intersects(item, frame)).map(({ id }) => id));
      stop();
    },
    cancel: stop,
  };
};

type MovedItem = SceneBox | SceneAnnotation | SceneContainer;

/** Moves a box, with it everything that is selected, or a container with all that it holds. */
export const startMove = (stage: GestureStage, start: Pointer, pressed: MovedItem): Gesture => {
  const { before, getMoved, moveBy } = getMovedTogether(stage, pressed);
  const ownId = createContainerFinder(stage.getContent().model)(pressed.id);
  // With an empty list no container can become the drop target, so an item that has to stay where
  // it belongs still moves but shows no drop area.
  const containers = canChangeContainer(pressed) ? stage.getScene().containers : [];
  const findDropTarget = followIntoContainers(() => containers, { point: start.point, ownId });
  const stop = (): void => {
    stage.setOverlay(undefined);
    stage.setMoved(undefined);
  };

  return {
    cursor: 'grabbing',
    move: (pointer) => {
      const dropArea = findDropTarget(pointer.point);
      stage.setMoved({ before, now: getMoved(getOffset(start, pointer)) });
      stage.setOverlay(dropArea && { dropArea });
    },
    end: (pointer) => {
      // The preview goes first, so that the action's result isn't covered by items as the gesture
      // had them.
      stop();
      moveBy(getOffset(start, pointer), findDropTarget(pointer.point)?.id);
    },
    cancel: stop,
  };
};

/** An edge and a view on an entity lie where their entities do. A rectangle may go round several containers. */
const canChangeContainer = (item: MovedItem): boolean => {
  if (item.kind === 'annotation') return item.symbol.type !== 'rectangle';
  return item.kind === 'box' && item.category !== 'graphConnection' && !('viewOn' in item.item && item.item.viewOn);
};

interface MovedTogether {
  /** All items that look different when these move. */
  readonly before: ReadonlySet<SceneItem>;
  readonly getMoved: (offset: Point) => readonly SceneItem[];
  readonly moveBy: (offset: Point, targetContainerId?: Id) => void;
}

/** What moves together with an item: everything that is selected with it, and what the containers among them hold. */
export const getMovedTogether = (stage: GestureStage, item: MovedItem): MovedTogether => {
  const scene = stage.getScene();
  const { model, erdConfig } = stage.getContent();
  const selected = new Set(stage.getSelection().itemIds);
  // Pressing an item outside the selection moves that item alone and leaves the selected ones
  // where they are.
  const ids = selected.has(item.id) ? selected : new Set([item.id]);
  const members = groupBoxesByContainer([...scene.boxes, ...scene.annotations], model);
  const containers = scene.containers.filter(({ id }) => ids.has(id));
  // A rectangle belongs to no container. But one that lies in it marks out what it holds.
  const held = containers.flatMap((container) => [
    ...(members.get(container.id) ?? []),
    ...scene.annotations.filter((each) => each.symbol.type === 'rectangle' && isInside(each, container)),
  ]);
  // A box can be selected and also lie in a moved container. The set makes it count once.
  const carried = new Set([...ids, ...held.map(({ id }) => id)]);
  const affected = findAffectedItems(scene, carried);
  // Lines have no place of their own to move. They stay in affected, so that moveItems can adapt
  // them to the boxes.
  const carriedItems = affected.filter((each) => each.kind !== 'line');
  const margin = 0.8 * erdConfig.padding;
  // The distance that the outermost item can still go left or up. With a padding of 20 the margin
  // is 16, so a box at x 50 has room for 34, and an offset of -50 is cut to -34. If a box is
  // nearer to the edge than the margin, the limit is 0: it can't go further, but isn't pushed back
  // either.
  const getRoom = (axis: 'x' | 'y'): number =>
    Math.min(...carriedItems.map((each) => each[axis] - (each.kind === 'container' ? 0 : margin)));

  /** Nothing is moved beyond the canvas's left and upper edge. There is room for a container around each box. */
  const limitOffset = ({ x, y }: Point): Point => ({
    x: Math.max(x, Math.min(0, -getRoom('x'))),
    y: Math.max(y, Math.min(0, -getRoom('y'))),
  });
  const getMoved = (offset: Point): readonly SceneItem[] => {
    const limited = limitOffset(offset);
    const moves = new Map(carriedItems.map((each) => [each.id, { ...each, ...applyOffset(each, limited) }]));
    return moveItems({ affected, scene, moves, measures: erdConfig });
  };
  const moveBy: MovedTogether['moveBy'] = (offset, targetContainerId) => {
    const limited = limitOffset(offset);
    // A press without movement, or a drag against the edge that was cut to nothing, reports no
    // move and no change of container.
    if (limited.x === 0 && limited.y === 0) return;

    const getPlaces = (isContainer: boolean): readonly PlacedItem[] =>
      carriedItems
        .filter(({ kind }) => (kind === 'container') === isContainer)
        .map((each) => ({ id: each.id, ...applyOffset(each, limited) }));
    // The action may answer with an offset by which things were moved on beyond what was asked.
    const movedOn = stage.getActions().onMoveBoxes({
      boxes: getPlaces(false),
      containers: getPlaces(true),
      ...(targetContainerId && { targetContainerId }),
    });
    if (!movedOn?.x && !movedOn?.y) return;
    // What the person has put down stays under their pointer.
    const { zoom, ...view } = stage.getView();
    // The offset is in canvas units and the view in screen units, hence the zoom: 40 to the right
    // at zoom 0.5 shifts the view by 20.
    stage.setView({ zoom, x: view.x + movedOn.x * zoom, y: view.y + movedOn.y * zoom });
  };

  return { before: new Set(affected), getMoved, moveBy };
};

const getLineShape = ({ id, path, start, end }: UIRelationship): LineShape => ({
  relationshipId: id,
  shape: path,
  sides: [start.side, end.side],
  autoPositioning: false,
});

/** Drags an edge or a corner. */
export const startResize = (
  stage: GestureStage,
  start: Pointer,
  { item, edges }: { item: SceneBox | SceneAnnotation; edges: readonly Side[] },
): Gesture => {
  const scene = stage.getScene();
  const { erdConfig } = stage.getContent();
  const affected = findAffectedItems(scene, new Set([item.id]));
  // Preview and final size both come from here, so a box ends up with the size that was last shown
  // for the same pointer.
  const getArea = (pointer: Pointer): Rectangle => resize(item, edges, getOffset(start, pointer), erdConfig);
  const getMoved = (area: Rectangle): readonly SceneItem[] =>
    moveItems({ affected, scene, moves: new Map([[item.id, area]]), measures: erdConfig });
  const stop = (): void => stage.setMoved(undefined);
  const before = new Set<SceneItem>(affected);

  return {
    cursor: getResizeCursor(edges),
    move: (pointer) => stage.setMoved({ before, now: getMoved(getArea(pointer)) }),
    end: (pointer) => {
      stage.getActions().onResizeBoxes([{ id: item.id, ...getArea(pointer) }]);
      stop();
    },
    cancel: stop,
  };
};

interface SizeLimits {
  readonly collMinWidth: number;
  readonly collMinHeight: number;
}

/**
 * The edge opposite the dragged one stays in place, even at the smallest size. Take x 100, width
 * 200, a minimum of 80 and the left edge dragged by 150: the width would be 50 and becomes 80, and
 * x becomes 100 + 200 - 80 = 220, so the right edge is still at 300.
 */
export const resize = (
  { x, y, width, height }: Rectangle,
  edges: readonly Side[],
  offset: Point,
  limits: SizeLimits,
): Rectangle => {
  // Dragging left or up makes the offset negative but the box larger, so the sign is turned for
  // the left and top edges.
  const wider = edges.includes('left') ? -offset.x : edges.includes('right') ? offset.x : 0;
  const higher = edges.includes('top') ? -offset.y : edges.includes('bottom') ? offset.y : 0;
  const nextWidth = Math.max(limits.collMinWidth, width + wider);
  const nextHeight = Math.max(limits.collMinHeight, height + higher);

  return {
    x: edges.includes('left') ? x + width - nextWidth : x,
    y: edges.includes('top') ? y + height - nextHeight : y,
    width: nextWidth,
    height: nextHeight,
  };
};

export const getResizeCursor = (edges: readonly Side[]): string => {
  const [one, other] = edges;
  if (!other) return one === 'left' || one === 'right' ? 'ew-resize' : 'ns-resize';
  // Top with left and bottom with right lie on one diagonal: there both tests are true or both
  // false. For the other two corners they differ.
  return edges.includes('top') === edges.includes('left') ? 'nwse-resize' : 'nesw-resize';
};

/** Moves a section of a line; from then on the line keeps the shape that it was given. */
export const startLineDrag = (
  stage: GestureStage,
  start: Pointer,
  { item, section }: { item: SceneLine; section: number },
): Gesture => {
  // Starts from the line as it was at the press, so moves don't build on each other's results.
  const getLine = (pointer: Pointer): SceneLine => ({
    ...item,
    ...changeRelationshipPosition(item, {
      sectionIndex: section,
      offset: getOffset(start, pointer),
      from: start.point,
    }),
  });
  const stop = (): void => stage.setMoved(undefined);
  const before = new Set<SceneItem>([item]);

  return {
    move: (pointer) => stage.setMoved({ before, now: [getLine(pointer)] }),
    end: (pointer) => {
      const line = getLine(pointer);
      // Without a new path nothing is reported; otherwise a mere press would switch
      // autoPositioning off for this line.
      if (line.path !== item.path) stage.getActions().onReshapeLine(getLineShape(line));
      stop();
    },
    cancel: stop,
  };
};

export const startRowScroll = (stage: GestureStage, start: Pointer, box: SceneBox): Gesture => {
  // Works like the handle of a scroll bar: the pointer crosses the visible room while the rows
  // pass by in full. With 600 of content and 200 of room the share is 3, and 10 down scrolls by
  // 30.
  const share = getContentHeight(box) / (box.height - rowsTop);
  // Rounded to whole units first and then kept between 0 and the scroll range, so dragging beyond
  // either end stays at that end.
  const scrollTo = (scroll: number): void =>
    stage.scrollRows(box.id, Math.max(0, Math.min(getScrollRange(box), Math.round(scroll))));

  return {
    isScroll: true,
    move: ({ point }) => scrollTo(box.scroll + (point.y - start.point.y) * share),
    // Nothing is left to do, as the moves have scrolled the box already.
    end: () => {},
    // The box object is the one from the press, so its scroll is still the one to go back to.
    cancel: () => scrollTo(box.scroll),
  };
};
