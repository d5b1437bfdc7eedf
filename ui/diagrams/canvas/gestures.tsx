/*
 * Makes the gestures of a diagram: moving the view, framing, moving and resizing boxes, shaping
 * lines, connecting and dragging fields, and scrolling rows. Most of them note the state at the
 * press and work out each step from it, never from the step before, so a cancel has only to drop
 * the preview or put the old value back. While the pointer moves, the stage shows a preview;
 * letting go works the result out once more and hands it to the actions. The functions at the end
 * decide which row or gap a point means and how it is marked.
 */
import { changeRelationshipPosition } from '../geometry/dragLine.ts';
import { minSectionLength, type Path, type UIRelationship } from '../geometry/line.ts';
import { intersects } from '../geometry/rectangles.ts';
import { groupByContainer } from '../layout/containers.ts';
import type { Point, Rectangle, Side } from '../layout/record.ts';
import { getRowTop, getRowsHeight, getScrollRange, rowHeight, rowsTop } from '../scene/boxGeometry.ts';
import type { FieldRow } from '../scene/fieldRows.ts';
import type { Hit } from '../scene/hitTest.ts';
import { findAffectedItems, moveItems, type MovedItems } from '../scene/moveItems.ts';
import type { SceneAnnotation, SceneBox, SceneContainer, SceneItem, SceneLine } from '../scene/sceneItems.ts';
import type { DropPosition, FieldPlace, LineShape, NewConnection, PlacedItem } from './actions.ts';
import type { Gesture, GestureStage, Pointer } from './gesture.ts';
import type { OverlayContent } from './paintOverlay.tsx';
import { getRowTarget } from './targets.ts';

type Stage = GestureStage<OverlayContent>;

/**
 * The way from the press in whole canvas units: from 10.2 to 25.9 is 16. As it is measured from
 * the start each time, rounding errors don't add up.
 */
const getOffset = (start: Pointer, now: Pointer): Point => ({
  x: Math.round(now.point.x - start.point.x),
  y: Math.round(now.point.y - start.point.y),
});

/** Follows the pointer with the view. */
export const startPan = (stage: Stage, start: Pointer): Gesture => {
  const view = stage.getView();

  return {
    cursor: 'grabbing',
    isPan: true,
    // Measured in pane pixels, because the canvas point under the pointer changes while the view
    // moves. From place 100 to 130 a view at x 500 goes to 470, and the picture follows the
    // pointer to the right.
    move: ({ place }) =>
      stage.setView({ ...view, x: view.x - place.x + start.place.x, y: view.y - place.y + start.place.y }),
    // The view has moved already; nothing is left to do.
    end: () => {},
    cancel: () => stage.setView(view),
  };
};

/** Draws a frame; the boxes that it touches are selected together. */
export const startFrame = (stage: Stage, start: Pointer): Gesture => {
  // The frame can be drawn in any direction: from (50, 40) to (20, 90) it is at (20, 40), 30 wide
  // and 50 high.
  const getFrame = ({ point }: Pointer): Rectangle => ({
    x: Math.min(start.point.x, point.x),
    y: Math.min(start.point.y, point.y),
    width: Math.abs(point.x - start.point.x),
    height: Math.abs(point.y - start.point.y),
  });
  const stop = (): void => stage.setOverlay(undefined);

  return {
    move: (pointer) => stage.setOverlay({ frame: getFrame(pointer) }),
    end: (pointer) => {
      const frame = getFrame(pointer);
      // Containers are left out. An empty frame reports an empty list.
      const { boxes, annotations } = stage.getScene();
      stage
        .getActions()
        .onSelectBoxes([...boxes, ...annotations].filter((item) => intersects(item, frame)).map(({ id }) => id));
      stop();
    },
    cancel: stop,
  };
};

/** Moves a box, with it everything that is selected, or a container with all that it holds. */
export const startMove = (
  stage: Stage,
  start: Pointer,
  pressed: SceneBox | SceneAnnotation | SceneContainer,
): Gesture => {
  // Scene and selection are those of the press: all later positions are counted from them.
  const scene = stage.getScene();
  const { model, erdConfig } = stage.getContent();
  const movable = [...scene.boxes, ...scene.annotations];
  const selected = new Set(stage.getSelection().itemIds);
  // An item outside the selection moves alone and leaves the selected ones where they are.
  const ids = selected.has(pressed.id) ? selected : new Set([pressed.id]);
  const containers = scene.containers.filter(({ id }) => ids.has(id));
  const members = groupByContainer(movable, model);
  // A set, so that a box that is selected and also lies in a carried container is moved once, not
  // twice.
  const carried = new Set([...ids, ...containers.flatMap(({ id }) => members.get(id)?.map((item) => item.id) ?? [])]);
  const affected = findAffectedItems(scene, carried);
  // Lines get no position of their own: `moveItems` works them out from the items that they belong
  // to.
  const carriedItems = affected.filter((item) => item.kind !== 'line');
  // The container that holds the pressed item, or undefined. Letting go inside it is no change of
  // container.
  const ownContainer = [...members].find(([, items]) => items.some(({ id }) => id === pressed.id))?.[0];
  // The smallest x and y that a drag may lead to. If it is 40 and the leftmost item is at 100, an
  // offset of -90 becomes -60. An item that is at 20 already can't go farther left, but it isn't
  // pushed to the right either.
  const lowest = 0.8 * erdConfig.padding;

  /** Nothing is dragged beyond the canvas's left and upper edge. */
  const limitOffset = ({ x, y }: Point): Point => ({
    x: Math.max(x, Math.min(0, lowest - Math.min(...carriedItems.map((item) => item.x)))),
    y: Math.max(y, Math.min(0, lowest - Math.min(...carriedItems.map((item) => item.y)))),
  });
  // One offset holds for all carried items, so they keep their distances even when the edge stops
  // one of them.
  const getMoved = (pointer: Pointer): MovedItems => {
    const { x, y } = limitOffset(getOffset(start, pointer));
    const moves = new Map(carriedItems.map((item) => [item.id, { ...item, x: item.x + x, y: item.y + y }]));
    return moveItems({ affected, scene, moves, measures: erdConfig });
  };
  const findDropTarget = ({ point }: Pointer): SceneContainer | undefined => {
    // Only boxes change their container, and of these neither graph connections nor views.
    if (pressed.kind !== 'box' || pressed.category === 'graphConnection' || 'viewOn' in pressed.item) return undefined;
    // Where containers overlap, the last one in the scene wins. Their edges count as inside.
    return scene.containers.findLast(
      ({ id, x, y, width, height }) =>
        id !== ownContainer && point.x >= x && point.x <= x + width && point.y >= y && point.y <= y + height,
    );
  };
  const stop = (): void => {
    stage.setOverlay(undefined);
    stage.setMoved(undefined);
  };
  // The items that the preview replaces; the set is the same for the whole drag.
  const before = new Set<SceneItem>(affected);

  return {
    cursor: 'grabbing',
    move: (pointer) => {
      const dropArea = findDropTarget(pointer);
      stage.setMoved({ before, now: getMoved(pointer).items });
      // Away from all targets this passes undefined, which removes the mark of the last one.
      stage.setOverlay(dropArea && { dropArea });
    },
    end: (pointer) => {
      stop();
      const { x, y } = limitOffset(getOffset(start, pointer));
      // A drag that came back to its start, or that the canvas edge stopped entirely, changes
      // nothing and isn't reported.
      if (x === 0 && y === 0) return;

      const { items, shapedLines } = getMoved(pointer);
      const target = findDropTarget(pointer);
      // Containers are reported apart from boxes and annotations. Lines are skipped here, as they
      // go with their shapes.
      const getPlaces = (isContainer: boolean): readonly PlacedItem[] =>
        items.flatMap((item) =>
          item.kind !== 'line' && (item.kind === 'container') === isContainer
            ? [{ id: item.id, x: item.x, y: item.y }]
            : [],
        );
      stage.getActions().onMoveBoxes({
        boxes: getPlaces(false),
        containers: getPlaces(true),
        ...(target ? { targetContainerId: target.id } : {}),
        lines: shapedLines.map(getLineShape),
      });
    },
    cancel: stop,
  };
};

/**
 * Fixes a line as it is drawn now: its path and the side at each end, with automatic positioning
 * off so that the shape is kept.
 */
const getLineShape = ({ id, path, start, end }: UIRelationship): LineShape => ({
  relationshipId: id,
  shape: path,
  sides: [start.side, end.side],
  autoPositioning: false,
});

/** Drags an edge or a corner. */
export const startResize = (
  stage: Stage,
  start: Pointer,
  { item, edges }: { item: SceneBox | SceneAnnotation; edges: readonly Side[] },
): Gesture => {
  const scene = stage.getScene();
  const { erdConfig } = stage.getContent();
  const affected = findAffectedItems(scene, new Set([item.id]));
  // Resized from the item as it was at the press, so a width that hit its minimum grows again when
  // the pointer comes back.
  const getArea = (pointer: Pointer): Rectangle => resize(item, edges, getOffset(start, pointer), erdConfig);
  const getMoved = (area: Rectangle): MovedItems =>
    moveItems({ affected, scene, moves: new Map([[item.id, area]]), measures: erdConfig });
  const stop = (): void => stage.setMoved(undefined);
  const before = new Set<SceneItem>(affected);

  return {
    cursor: getResizeCursor(edges),
    move: (pointer) => stage.setMoved({ before, now: getMoved(getArea(pointer)).items }),
    end: (pointer) => {
      const area = getArea(pointer);
      // Worked out from the same area as the box, so that the lines end at its new edges.
      const lines = getMoved(area).shapedLines.map(getLineShape);
      stage.getActions().onResizeBox({ id: item.id, ...area, lines });
      stop();
    },
    cancel: stop,
  };
};

interface SizeLimits {
  readonly collMinWidth: number;
  readonly collMinHeight: number;
}

export const resize = (
  { x, y, width, height }: Rectangle,
  edges: readonly Side[],
  offset: Point,
  limits: SizeLimits,
): Rectangle => {
  // Dragging the left or upper edge outwards gives a negative offset but a larger box, hence the
  // minus: -20 at the left makes it 20 wider. Without an edge in that direction the size stays.
  const wider = edges.includes('left') ? -offset.x : edges.includes('right') ? offset.x : 0;
  const higher = edges.includes('top') ? -offset.y : edges.includes('bottom') ? offset.y : 0;
  const nextWidth = Math.max(limits.collMinWidth, width + wider);
  const nextHeight = Math.max(limits.collMinHeight, height + higher);

  // The opposite edge stays in place even at the minimum. With x 100, width 200 and a minimum of
  // 150, dragging the left edge 80 to the right gives width 150 and x 150: the right edge is still
  // at 300.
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
  // Top left and bottom right share one diagonal: there both tests are true or both are false. The
  // other two corners get the other cursor.
  return edges.includes('top') === edges.includes('left') ? 'nwse-resize' : 'nesw-resize';
};

/** Moves a section of a line; from then on the line keeps the shape that it was given. */
export const startLineDrag = (
  stage: Stage,
  start: Pointer,
  { item, section }: { item: SceneLine; section: number },
): Gesture => {
  // A copy of the line as it was at the press, with one section shifted; the scene's own line
  // isn't changed.
  const getLine = (pointer: Pointer): SceneLine => ({
    ...item,
    ...changeRelationshipPosition(item, { sectionIndex: section, offset: getOffset(start, pointer) }),
  });
  const stop = (): void => stage.setMoved(undefined);
  const before = new Set<SceneItem>([item]);

  return {
    move: (pointer) => stage.setMoved({ before, now: [getLine(pointer)] }),
    end: (pointer) => {
      const line = getLine(pointer);
      // Compared by identity: a line that still has its old path is not reported and so isn't
      // fixed in its shape.
      if (line.path !== item.path) stage.getActions().onReshapeLine(getLineShape(line));
      stop();
    },
    cancel: stop,
  };
};

/** Draws a relationship from a row to another entity: to one of its fields, or between them. */
export const startConnection = (
  stage: Stage,
  { item, row, side }: { item: SceneBox; row: number; side: 'left' | 'right' },
): Gesture => {
  const from = getRowTarget(item, row);
  const getLine = ({ point: pointer }: Pointer): Path => {
    const point = getLineEnd(stage.getHit(pointer), item, pointer);
    // The height of the middle of the row, less what the rows are scrolled by.
    const y = item.y + rowsTop + getRowTop(item.list, row) - item.scroll + rowHeight / 2;
    const [left, right] = [item.x, item.x + item.width];
    // The line leaves the box on the side where the pointer is; while the pointer is within the
    // box's width, on the side where the drag began.
    const isRight = point.x > right || (point.x >= left && side === 'right');
    const start = { x: isRight ? right : left, y };
    // Out of the box first: the line would hide its rows.
    const middle = isRight
      ? Math.max(right + minSectionLength, (right + point.x) / 2)
      : Math.min(left - minSectionLength, (left + point.x) / 2);
    // Out, up or down, and across. With the box's right side at 300 and the end at 500, the bend
    // is at 400, halfway, unless `minSectionLength` asks for more room beside the box.
    return [start, { x: middle, y }, { x: middle, y: point.y }, point];
  };
  const findGoal = ({ point }: Pointer): ConnectionGoal | undefined => {
    const hit = stage.getHit(point);
    if (hit.kind !== 'box') return undefined;
    if (hit.item.id !== item.id) return getConnectionGoal(hit, point);

    // A copy of a field beside itself would make no sense: in its own entity it is joined with another one.
    const index = getDropRow(hit);
    // In its own entity only another row is a goal; the header and the row of the start give none.
    // Paths are compared joined, since equal ones may be different arrays.
    const toPath = index === undefined ? undefined : item.list.rows[index]?.path;
    return toPath && toPath.join() !== from.path.join() ? { toPath, mark: getDropMark(hit, 'inside') } : undefined;
  };
  const stop = (): void => stage.setOverlay(undefined);

  return {
    cursor: 'crosshair',
    // The mark adds the area or line of the goal to the overlay. Without a goal, spreading
    // undefined adds nothing.
    move: (pointer) => stage.setOverlay({ newLine: getLine(pointer), ...findGoal(pointer)?.mark }),
    end: (pointer) => {
      stop();
      const found = findGoal(pointer);
      if (!found) return;
      // The mark is for the overlay only and must not get into the action.
      const { mark: _mark, ...goal } = found;
      stage.getActions().onConnect({ ...goal, fromPath: from.path, isAlternative: pointer.isAdditive });
    },
    cancel: stop,
  };
};

/** Over another box the line ends at its side, where it will stand: it would hide the name that one aims at. */
const getLineEnd = (hit: Hit, from: SceneBox, point: Point): Point => {
  // Over the paper, its own box or an anchor the line ends right at the pointer.
  if (hit.kind !== 'box' || hit.item.id === from.id || hit.part.name === 'anchor') return point;
  const { x, width } = hit.item;

  // The side that faces the start, judged by the two centres: with one at 200 and the other box
  // from 400 to 500, the line ends at 400.
  return { x: from.x + from.width / 2 < x + width / 2 ? x : x + width, y: point.y };
};

/**
 * Without `insertIndex` the path is the goal itself; with it, the path is the parent and the index
 * a place among its children.
 */
interface ConnectionGoal extends Pick<NewConnection, 'toPath' | 'insertIndex'> {
  readonly mark: OverlayContent;
}

/** Dropped on a field, it ends there. Between two, or on the header, the field is still to be found or made. */
const getConnectionGoal = (hit: BoxHit, point: Point): ConnectionGoal => {
  const index = getDropRow(hit);
  const { item } = hit;
  const path = index === undefined ? undefined : item.list.rows[index]?.path;
  const onWhole = getDropMark(hit, 'inside');
  // Beside the rows, as on the header, the entity as a whole is the goal.
  if (index === undefined || !path) return { toPath: [item.id], mark: onWhole };

  const distance = point.y - (item.y + rowsTop + getRowTop(item.list, index) - item.scroll);
  // The upper and lower fifth of a row mean the gap beside it. If a row were 20 high, a distance
  // between 4 and 16 would mean the field itself.
  const edge = rowHeight / 5;
  if (distance > edge && distance < rowHeight - edge) return { toPath: path, mark: onWhole };

  const parentPath = path.slice(0, -1);
  // Same depth and same parent. Rows of nested fields stand between siblings and must not be
  // counted.
  const isSibling = (row: FieldRow): boolean =>
    row.path.length === path.length && parentPath.every((id, place) => row.path[place] === id);
  // An index among the siblings, not among the shown rows. With the rows a, a.b, a.c and d, the
  // place of d is 1, not 3; a drop below it inserts at 2.
  const place = item.list.rows.slice(0, index).filter(isSibling).length;
  // The middle has been dealt with above, so what is beyond the upper fifth here is in the lower
  // one.
  return distance > edge
    ? { toPath: parentPath, insertIndex: place + 1, mark: getDropMark(hit, 'bottom') }
    : { toPath: parentPath, insertIndex: place, mark: getDropMark(hit, 'top') };
};

type BoxHit = Extract<Hit, { kind: 'box' }>;

/**
 * The toggle counts as part of its row, so a drop on it is not taken for one on the whole box.
 */
const getDropRow = ({ part }: BoxHit): number | undefined =>
  part.name === 'row' || part.name === 'toggle' ? part.row : undefined;

const getDropArea = (hit: BoxHit): Rectangle => {
  const row = getDropRow(hit);
  const { x, y, width, list, scroll } = hit.item;
  if (row === undefined) return hit.item;

  // A little larger than the row, by 2 at each side and 3 above and below, so that the frame
  // doesn't cover its text.
  return { x: x - 2, y: y + rowsTop + getRowTop(list, row) - scroll - 3, width: width + 4, height: rowHeight + 6 };
};

/** Drags a field to another place, in its own entity or in another one. */
export const startFieldDrag = (stage: Stage, { item, row }: { item: SceneBox; row: number }): Gesture => {
  const { path } = getRowTarget(item, row);
  const { name, type } = item.list.getTexts(row);
  const text = `${name}   ${type}`;
  const stop = (): void => stage.setOverlay(undefined);
  // The first place that the actions allow is taken. The preview and the drop both ask here, so
  // what is marked is what will happen.
  const findDrop = (pointer: Pointer): FieldDropPlace | undefined =>
    findFieldPlaces(stage, pointer.point).find(({ place }) => stage.getActions().canDropField({ path, ...place }));

  return {
    cursor: 'grabbing',
    move: (pointer) => stage.setOverlay({ ...findDrop(pointer)?.mark, dragged: { ...pointer.point, text } }),
    end: (pointer) => {
      const drop = findDrop(pointer);
      stop();
      if (!drop) return;
      // The key held at the end decides between copying and moving.
      stage.getActions().onDropField({ path, ...drop.place, isCopy: pointer.isAdditive });
    },
    cancel: stop,
  };
};

interface FieldDropPlace {
  readonly place: FieldPlace;
  readonly mark: OverlayContent;
}

/** Where a field may be meant to go that is let go at a point: likelier places first, each as the diagram shows it. */
export const findFieldPlaces = (stage: Pick<Stage, 'getHit'>, point: Point): readonly FieldDropPlace[] => {
  const hit = stage.getHit(point);
  if (hit.kind !== 'box') return [];
  const index = getDropRow(hit);
  const row = index === undefined ? undefined : hit.item.list.rows[index];
  // Without a row under the point the only candidate is the box itself, with its id as the path.
  if (index === undefined || !row)
    return [{ place: { position: 'inside', targetPath: [hit.item.id] }, mark: getDropMark(hit, 'inside') }];

  return getDropPositions(hit, index, point).map((position) => ({
    place: { position, targetPath: row.path },
    mark: getDropMark(hit, position),
  }));
};

const getDropPositions = ({ item }: BoxHit, index: number, point: Point): readonly DropPosition[] => {
  const row = item.list.rows[index];
  const distance = point.y - (item.y + rowsTop + getRowTop(item.list, index) - item.scroll);
  // Below an unfolded row its children begin: what is dropped there would not stand there.
  const side = row?.isExpanded || distance < rowHeight / 2 ? 'top' : 'bottom';
  // The middle half of the row. At a row height of 20 a distance of 12 gives 'inside' and then
  // 'bottom'; 17 gives 'bottom' alone.
  const isInMiddle = distance > rowHeight / 4 && distance < (3 * rowHeight) / 4;

  // The side stays as the second choice, in case the field can't be taken inside. A row whose
  // `isExpanded` is set, to true or false, offers the side alone.
  return isInMiddle && row?.isExpanded === undefined ? ['inside', side] : [side];
};

/**
 * A target as a whole is marked as an area, a gap as a line at the row's upper or lower edge.
 */
const getDropMark = (hit: BoxHit, position: DropPosition): OverlayContent => {
  const row = getDropRow(hit);
  const { x, y, width, list, scroll } = hit.item;
  if (row === undefined || position === 'inside') return { dropArea: getDropArea(hit) };
  const level = y + rowsTop + getRowTop(list, row) - scroll + (position === 'bottom' ? rowHeight : 0);

  return {
    dropLine: [
      { x: x + 2, y: level },
      { x: x + width - 2, y: level },
    ],
  };
};

/**
 * Scrolls the rows of a box by dragging. The rows move faster than the pointer, by the ratio of
 * their full height to the visible one: with 600 of rows in a space of 200, 10 units of dragging
 * scroll by 30.
 */
export const startRowScroll = (stage: Stage, start: Pointer, box: SceneBox): Gesture => {
  const share = getRowsHeight(box.list) / (box.height - rowsTop);
  // Rounded first and then kept between 0 and the scroll range, so dragging beyond the ends has no
  // effect.
  const scrollTo = (scroll: number): void =>
    stage.scrollRows(box.id, Math.max(0, Math.min(getScrollRange(box), Math.round(scroll))));

  return {
    move: ({ point }) => scrollTo(box.scroll + (point.y - start.point.y) * share),
    end: () => {},
    // Each move has already scrolled the rows, so a cancel has to set the old position again,
    // while `end` has nothing to do.
    cancel: () => scrollTo(box.scroll),
  };
};
