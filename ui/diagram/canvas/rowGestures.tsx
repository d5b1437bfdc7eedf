import { isAddedInReference } from '../../../model/referenceDiff.ts';
import { isSamePath } from '../../../modelling/itemPaths.ts';
import { minSectionLength, type Path } from '../../../diagrams/geometry/line.ts';
import type { Point, Rectangle } from '../../../model/layout.ts';
import { getRowOffset, rowHeight } from '../../../diagrams/scene/boxGeometry.ts';
import type { FieldRow } from '../../../diagrams/scene/fieldRows.ts';
import { canBeJoined, getRowBeside, type Hit } from '../../../diagrams/scene/hitTest.ts';
import { getRowText } from '../../../diagrams/scene/rowText.ts';
import type { SceneBox } from '../../../diagrams/scene/sceneItems.ts';
import type { DropPosition, FieldPlace, NewConnection } from '../../../diagrams/actions.ts';
import { isFieldDraggingPossible } from '../../../diagrams/tree/dropPlaces.ts';
import type { Gesture, Pointer } from '../stage/gesture.ts';
import type { GestureStage, OverlayContent } from './gesture.ts';
import { getRowTarget } from './targets.ts';

/** Gestures that lead from a row to another one: drawing relationships, and dragging fields. */

/** Draws a relationship from a row to another entity: to one of its fields, or between them. */
export const startConnection = (
  stage: GestureStage,
  { item, row, side }: { item: SceneBox; row: number; side: 'left' | 'right' },
): Gesture => {
  const from = getRowTarget(item, row);
  const getLine = ({ point: pointer }: Pointer): Path => {
    const y = item.y + getRowOffset(item, row) + rowHeight / 2;
    const goal = getGoalBox(stage.getHit(pointer));
    if (goal && isAboveOrBelow(item, goal)) return goRound({ from: item, goal, side }, [y, pointer.y]);
    const point = goal ? { x: item.x < goal.x ? goal.x : goal.x + goal.width, y: pointer.y } : pointer;
    const left = item.x;
    const right = item.x + item.width;
    const isRight = point.x > right || (point.x >= left && side === 'right');
    const start = { x: isRight ? right : left, y };
    // Out of the box first: the line would hide its rows.
    const middle = isRight
      ? Math.max(right + minSectionLength, (right + point.x) / 2)
      : Math.min(left - minSectionLength, (left + point.x) / 2);
    return [start, { x: middle, y }, { x: middle, y: point.y }, point];
  };
  const getMarks = (pointer: Pointer): OverlayContent => {
    const newLine = getLine(pointer);
    const [start = pointer.point] = newLine;
    const [from, to] = stage.getActions().nameEnds(pointer.isAdditive);
    const endNames = [
      { ...start, text: from },
      { ...pointer.point, text: to },
    ];
    return { newLine, endNames };
  };
  const findGoal = ({ point, isAdditive }: Pointer): ConnectionGoal | undefined => {
    const hit = stage.getHit(point);
    if (hit.kind !== 'box' || !canBeJoined(hit.item)) return undefined;
    if (hit.item.id !== item.id) return getConnectionGoal(hit, point);

    // A copy of a field beside itself would make no sense: in its own entity it is joined with another one.
    const index = getDropRow(hit, point);
    const toPath = index === undefined ? undefined : item.list.rows[index]?.path;
    if (index === undefined && stage.getActions().canReferToOwnTable(from.path, isAdditive))
      return { toPath: [item.id], mark: { dropArea: item } };
    const isOther = index !== undefined && toPath && !isSamePath(toPath, from.path);
    return isOther ? { toPath, mark: markRow(item, index) } : undefined;
  };
  const stop = (): void => stage.setOverlay(undefined);

  return {
    cursor: 'crosshair',
    move: (pointer) => {
      const hit = stage.getHit(pointer.point);
      const goal = findGoal(pointer);
      // On a view, or mostly on the header of its own table, a line would promise a relationship that isn't made.
      const isFutile = !goal && hit.kind === 'box';
      stage.setOverlay({ ...(!isFutile && getMarks(pointer)), ...goal?.mark });
    },
    end: (pointer) => {
      stop();
      const hit = stage.getHit(pointer.point);
      const isView = hit.kind === 'box' && hit.item.category === 'view';
      // Whoever means a view is told why it can't be joined.
      const found = isView ? { toPath: [hit.item.id], mark: undefined } : findGoal(pointer);
      if (!found) return;
      const { mark: _mark, ...goal } = found;
      stage.connect({ ...goal, fromPath: from.path, isAlternative: pointer.isAdditive });
    },
    cancel: stop,
  };
};

/** The line ends at the side of the box, where it will stand: otherwise it would hide the name that one aims at. */
const getGoalBox = (hit: Hit): SceneBox | undefined =>
  hit.kind === 'box' && hit.part.name !== 'anchor' ? hit.item : undefined;

const isAboveOrBelow = (one: Rectangle, other: Rectangle): boolean =>
  one.x < other.x + other.width && other.x < one.x + one.width;

interface Ends {
  readonly from: Rectangle;
  readonly goal: Rectangle;
  readonly side: 'left' | 'right';
}

/** Such boxes have no sides that face each other: the line goes from one side to the same one. */
const goRound = ({ from, goal, side }: Ends, [startY, endY]: readonly [number, number]): Path => {
  const [start, end] = [from, goal].map(({ x, width }) => (side === 'left' ? x : x + width)) as [number, number];
  const edge = side === 'left' ? Math.min(start, end) - minSectionLength : Math.max(start, end) + minSectionLength;
  return [
    { x: start, y: startY },
    { x: edge, y: startY },
    { x: edge, y: endY },
    { x: end, y: endY },
  ];
};

interface ConnectionGoal extends Pick<NewConnection, 'toPath' | 'insertIndex'> {
  readonly mark: OverlayContent;
}

/** How near to the border between two rows one has to be to mean a place for a new field, and not one of the rows. */
const borderReach = 2;

/** Dropped on a field, it ends there. Between two, or on the header, the field is still to be found or made. */
const getConnectionGoal = (hit: BoxHit, point: Point): ConnectionGoal => {
  const index = getDropRow(hit, point);
  const { item } = hit;
  const path = index === undefined ? undefined : item.list.rows[index]?.path;
  if (index === undefined || !path) return { toPath: [item.id], mark: { dropArea: item } };

  const distance = point.y - item.y - getRowOffset(item, index);
  const isAbove = distance < borderReach;
  const isOnRow = !isAbove && distance <= rowHeight - borderReach;
  // A definition gets no new field because one of the tables that show it is joined.
  if (isOnRow || item.list.rows[index]?.isInReference) return { toPath: path, mark: markRow(item, index) };

  const parentPath = path.slice(0, -1);
  const isSibling = (row: FieldRow): boolean =>
    row.path.length === path.length && parentPath.every((id, place) => row.path[place] === id);
  const place = item.list.rows.slice(0, index).filter(isSibling).length;
  return {
    toPath: parentPath,
    insertIndex: isAbove ? place : place + 1,
    // The frame tells that the table gets a new field.
    mark: { ...markBorder(item, index, isAbove ? 'top' : 'bottom'), dropArea: item },
  };
};

type BoxHit = Extract<Hit, { kind: 'box' }>;

/** The row under a point, also where an edge or the scroll bar of the box lies above it. */
const getDropRow = ({ item, part }: BoxHit, point: Point): number | undefined => {
  if (part.name === 'row' || part.name === 'toggle') return part.row;
  return part.name === 'edge' || part.name === 'scrollBar' ? getRowBeside(item, point) : undefined;
};

/** Drags a field to another place, in its own entity or in another one. Some fields make sense only where they are. */
export const startFieldDrag = (
  stage: GestureStage,
  { item, row }: { item: SceneBox; row: number },
): Gesture | undefined => {
  const pressed = item.list.rows[row];
  const canLeave = pressed && (isAddedInReference(pressed.field) || isFieldDraggingPossible(item.item, pressed));
  if (!canLeave) return undefined;

  const { path } = getRowTarget(item, row);
  const text = getRowText(item.list, row);
  const stop = (): void => stage.setOverlay(undefined);
  const findDrop = (pointer: Pointer): FieldDropPlace | undefined =>
    findFieldPlaces(stage, pointer.point).find(({ place }) => stage.getActions().canDropField({ path, ...place }));

  return {
    cursor: 'grabbing',
    move: (pointer) => stage.setOverlay({ ...findDrop(pointer)?.mark, dragged: { ...pointer.point, text } }),
    end: (pointer) => {
      const drop = findDrop(pointer);
      stop();
      if (!drop) return;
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
export const findFieldPlaces = (stage: Pick<GestureStage, 'getHit'>, point: Point): readonly FieldDropPlace[] => {
  const hit = stage.getHit(point);
  if (hit.kind !== 'box') return [];
  const { item } = hit;
  const index = getDropRow(hit, point);
  const row = index === undefined ? undefined : item.list.rows[index];
  if (index === undefined || !row) {
    const last = item.list.rows.length - 1;
    const lastField = item.list.rows.findLast(({ path }) => path.length === 2);
    // Only the header means the beginning.
    return lastField && point.y > item.y + getRowOffset(item, last)
      ? [{ place: { position: 'bottom', targetPath: lastField.path }, mark: markBorder(item, last, 'bottom') }]
      : [{ place: { position: 'inside', targetPath: [item.id] }, mark: { dropArea: item } }];
  }

  return getDropPositions(hit, index, point).map((position) => ({
    place: { position, targetPath: row.path },
    mark: position === 'inside' ? markRow(item, index) : markBorder(item, index, position),
  }));
};

const getDropPositions = ({ item }: BoxHit, index: number, point: Point): readonly DropPosition[] => {
  const row = item.list.rows[index];
  const distance = point.y - item.y - getRowOffset(item, index);
  // Below an unfolded row its children begin: what is dropped there would not stand there.
  const side = row?.isExpanded || distance < rowHeight / 2 ? 'top' : 'bottom';
  const isInMiddle = distance > rowHeight / 4 && distance < (3 * rowHeight) / 4;

  return isInMiddle && row?.isExpanded === undefined ? ['inside', side] : [side];
};

const markRow = (box: SceneBox, row: number): OverlayContent => {
  const { x, y, width } = box;
  return { dropArea: { x: x - 2, y: y + getRowOffset(box, row) - 3, width: width + 4, height: rowHeight + 6 } };
};

const markBorder = (box: SceneBox, row: number, position: 'top' | 'bottom'): OverlayContent => {
  const { x, y, width } = box;
  const level = y + getRowOffset(box, row) + (position === 'bottom' ? rowHeight : 0);

  return {
    dropLine: [
      { x: x + 2, y: level },
      { x: x + width - 2, y: level },
    ],
  };
};
