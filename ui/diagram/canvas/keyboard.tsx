import { isSamePath } from '../../../modelling/itemPaths.ts';
import { getPointsDistance } from '../../../diagrams/geometry/line.ts';
import { getCentre } from '../../../diagrams/geometry/rectangles.ts';
import type { Point } from '../../../model/layout.ts';
import { getRowOffset, rowHeight, rowsTop } from '../../../diagrams/scene/boxGeometry.ts';
import { canBeJoined } from '../../../diagrams/scene/hitTest.ts';
import { findRow, getRowKey } from '../../../diagrams/scene/fieldRows.ts';
import type { DiagramTarget } from '../../../diagrams/actions.ts';
import type { DiagramSelection } from '../../../diagrams/scene/highlights.ts';
import type { SceneAnnotation, SceneBox, SceneContainer } from '../../../diagrams/scene/sceneItems.ts';
import type { Gesture, Pointer } from '../stage/gesture.ts';
import type { GestureStage } from './gesture.ts';
import { resize, getMovedTogether } from './gestures.tsx';
import type { FocusedName } from '../stage/nameList.tsx';
import { directions, findNeighbour, steps, type Direction } from '../stage/neighbours.ts';
import { startConnection } from './rowGestures.tsx';
import { getItemTarget, getRowTarget, getTarget } from './targets.ts';
import type { DiagramTexts } from './texts.ts';
import { toCanvas } from '../../../diagrams/view.ts';

/** What the keyboard needs beside what gestures have. */
export interface KeyboardStage extends GestureStage {
  readonly getFocused: () => FocusedName | undefined;
  readonly focus: (boxId: string, row?: number) => void;
  readonly getTexts: () => DiagramTexts;
  readonly say: (text: string) => void;
  /** Returns false where the diagram shows no name that could be edited. */
  readonly editName: (boxId: string, row?: number) => boolean;
  readonly findItem: (id: string) => Stop | undefined;
  /** Forgets that a line has just been drawn, and returns whether it was so. */
  readonly leaveNewLine: () => boolean;
}

/** Where the focus can be. */
export type Stop = SceneBox | SceneContainer | SceneAnnotation;

interface Keyboard {
  readonly pressKey: (event: KeyboardEvent) => void;
  /** Leads the relationship that is being drawn to what has the focus now: a click gives it to a box, too. */
  readonly showConnection: () => void;
}

interface ConnectionEnd {
  readonly path: readonly string[];
  readonly box: SceneBox;
  readonly row: number | undefined;
  readonly isAlternative: boolean;
}

/** Gestures are told of a pointer, so keys have one at the middle of what they mean. */
const getPointer = (point: Point): Pointer => ({ place: point, point, isAdditive: false, isShiftHeld: false });

/**
 * Everything that the pointer does, by keyboard. Arrows go from box to box, and to notes and containers; Enter into a
 * box's rows and Escape out again; with Alt they move it, with Alt and Shift they resize it. F2 renames, R begins a
 * relationship and ends it. L selects one line of the box after the other.
 */
export const createKeyboard = (stage: KeyboardStage): Keyboard => {
  /** Where a relationship begins that is being drawn. */
  let connection: { readonly path: readonly string[]; readonly line: Gesture } | undefined;

  const answerKey = (event: KeyboardEvent): void => {
    // Escape only ends the drawing: the line stays selected, so that Delete can take it away.
    const endsDrawing = stage.leaveNewLine() && event.key === 'Escape';
    const focused = stage.getFocused();
    const item = focused && stage.findItem(focused.boxId);
    // A click selects a row, but gives the focus to its box. And a row that was moved is still selected, elsewhere.
    const getRow = (box: SceneBox) => findSelectedRow(box, stage.getSelection()) ?? focused?.row;
    if (endsDrawing || (item?.kind === 'box' ? pressKey(event, item, getRow(item)) : pressKeyOutside(event, item))) {
      event.preventDefault();
      event.stopPropagation();
      showConnection();
    }
  };
  return { pressKey: answerKey, showConnection };

  function showConnection(): void {
    const { boxId, row } = stage.getFocused() ?? {};
    const box = stage.getScene().boxes.find(({ id }) => id === boxId);
    if (!connection || !box) return;
    const middle = row === undefined ? rowsTop / 2 : getRowOffset(box, row) + rowHeight / 2;
    connection.line.move(getPointer({ x: box.x + box.width / 2, y: box.y + middle }));
  }

  function pressKey(event: KeyboardEvent, box: SceneBox, row: number | undefined): boolean {
    const direction = directions[event.key];
    const line = getSelectedLine(stage.getSelection());
    if (direction && event.altKey) {
      if (line) return true;
      return row === undefined
        ? changeItem(stage, box, direction, event.shiftKey)
        : moveField(stage, box, row, direction);
    }
    if (direction) return row === undefined ? goOn(event, box, direction) : goToRow(stage, box, row, direction);

    const target = row === undefined ? getItemTarget(box) : getRowTarget(box, row);
    const actions = stage.getActions();
    switch (event.key) {
      case 'Enter':
        if (event.ctrlKey || event.metaKey) actions.onOpen(line ?? target);
        else if (row === undefined && box.list.rows.length > 0) selectRow(stage, box, 0);
        return true;
      case ' ':
        actions.onSelect(target, { isAdditive: event.ctrlKey || event.metaKey });
        return true;
      case 'F2':
        // What has no name on the diagram, such as a line, is renamed in its properties.
        return !line && stage.editName(box.id, row);
      case 'Escape':
        // Out of the rows first: a relationship that begins at one of them is to end at another box.
        if (row !== undefined) leaveRows(stage, box);
        else if (connection) endConnection();
        else return selectNothing(stage);
        return true;
      case 'r':
      case 'R':
        if (event.ctrlKey || event.metaKey) return false;
        connect({ path: target.path, box, row, isAlternative: event.shiftKey });
        return true;
      case 'l':
      case 'L':
        if (event.ctrlKey || event.metaKey) return false;
        selectNextLine(stage, box, event.shiftKey);
        return true;
      default:
        return false;
    }
  }

  /** A container or a note has the focus, or the diagram itself: then keys mean the one that is selected. */
  function pressKeyOutside(event: KeyboardEvent, focused: Stop | undefined): boolean {
    const item = focused ?? stage.findItem(stage.getSelection().itemIds[0] ?? '');
    const direction = directions[event.key];
    if (event.key === 'Escape') return selectNothing(stage);
    if (direction && !event.altKey) return focused ? goOn(event, focused, direction) : enterBoxes(stage, event);
    if (!item) return false;
    // After a frame around several boxes, none of them has the focus.
    if (item.kind === 'box')
      return (
        (direction !== undefined || event.key === 'F2') &&
        pressKey(event, item, findSelectedRow(item, stage.getSelection()))
      );

    const line = getSelectedLine(stage.getSelection());
    if (direction) return line !== undefined || changeItem(stage, item, direction, event.shiftKey);
    if (event.key === 'F2') return !line && stage.editName(item.id);
    if (event.key === ' ' && focused)
      stage.getActions().onSelect(getItemTarget(item), { isAdditive: event.ctrlKey || event.metaKey });
    else return false;
    return true;
  }

  function goOn(event: KeyboardEvent, from: Stop, direction: Direction): boolean {
    const { boxes, containers, annotations } = stage.getScene();
    // While a relationship is drawn, only those count where it can end.
    const stops = connection ? boxes.filter(canBeJoined) : [...boxes, ...annotations, ...containers.map(getPlace)];
    const next = findNeighbour(stops, getPlace(from), direction);
    if (!next) return true;
    stage.focus(next.id);
    // With Ctrl the focus goes alone, so that boxes which don't stand together can be selected together.
    if (!event.ctrlKey && !event.metaKey)
      stage.getActions().onSelect(getItemTarget(next), { isAdditive: event.shiftKey });

    return true;
  }

  function connect({ path, box, row = 0, isAlternative }: ConnectionEnd): void {
    if (!canBeJoined(box)) return;
    const fromPath = connection?.path;
    endConnection();
    if (!fromPath) {
      connection = { path, line: startConnection(stage, { item: box, row, side: 'right' }) };
      stage.say(stage.getTexts().describeConnection(path.length > 1 ? box.list.getTexts(row).name : box.title));
    } else if (!isSamePath(fromPath, path)) stage.connect({ fromPath, toPath: path, isAlternative });
  }

  function endConnection(): void {
    connection?.line.cancel();
    connection = undefined;
    stage.say('');
  }
};

/** The keyboard goes from a box through its lines, and the focus stays with the box: keys mean the line then. */
const getSelectedLine = ({ itemIds, relationshipIds: [id] }: DiagramSelection): DiagramTarget | undefined =>
  id !== undefined && itemIds.length === 0 ? { category: 'relationship', path: [id] } : undefined;

/** What a key is about that acts on an object: the selected line, or else what has the focus, or what is selected. */
export const findKeyTarget = (stage: KeyboardStage): DiagramTarget => {
  const focused = stage.getFocused();
  const selection = stage.getSelection();
  const line = getSelectedLine(selection);
  if (line) return line;
  const item = stage.findItem(focused?.boxId ?? selection.itemIds[0] ?? '');
  if (item?.kind === 'box') {
    const row = findSelectedRow(item, selection) ?? focused?.row;
    return row === undefined ? getItemTarget(item) : getRowTarget(item, row);
  }
  return item ? getItemTarget(item) : getTarget({ kind: 'canvas' });
};

/** Selects nothing, as a press on the empty canvas does. */
const selectNothing = (stage: KeyboardStage): boolean => {
  const { itemIds, relationshipIds } = stage.getSelection();
  if (itemIds.length + relationshipIds.length === 0) return false;
  stage.getActions().onSelect(getTarget({ kind: 'canvas' }), { isAdditive: false });

  return true;
};

/** One step of what the pointer would do with it, except that nothing changes its container on the way. */
const changeItem = (stage: KeyboardStage, item: Stop, direction: Direction, isResized: boolean): boolean => {
  const offset = steps[direction];
  if (!isResized) getMovedTogether(stage, item).moveBy(offset);
  else {
    const { erdConfig } = stage.getContent();
    const { itemIds } = stage.getSelection();
    const items = itemIds.includes(item.id) ? itemIds.flatMap((id) => stage.findItem(id) ?? []) : [item];
    const boxes = items.filter(({ kind }) => kind !== 'container');
    if (boxes.length > 0)
      stage
        .getActions()
        .onResizeBoxes(boxes.map((box) => ({ id: box.id, ...resize(box, ['right', 'bottom'], offset, erdConfig) })));
  }

  return true;
};

/** Goes to what is selected, or else to the box nearest to the middle. */
const enterBoxes = (stage: KeyboardStage, { shiftKey: isAdditive }: KeyboardEvent): boolean => {
  const { boxes } = stage.getScene();
  const { width, height } = stage.getSize();
  const middle = toCanvas(stage.getView(), { x: width / 2, y: height / 2 });
  const getDistance = (box: SceneBox): number => getPointsDistance(getCentre(box), middle);
  const selected = stage.findItem(stage.getSelection().itemIds[0] ?? '');
  const stop =
    selected && selected.kind !== 'container'
      ? selected
      : boxes.toSorted((one, other) => getDistance(one) - getDistance(other))[0];
  if (!stop) return false;
  stage.focus(stop.id);
  stage.getActions().onSelect(getItemTarget(stop), { isAdditive });

  return true;
};

/**
 * A container is met at its name, above its first boxes: in its middle it would stand in the way between them, and at
 * its corner some would be met from nowhere.
 */
const getPlace = (item: Stop): Stop =>
  item.kind === 'container' ? { ...item, width: Math.min(item.width, 200), height: 0 } : item;

const goToRow = (stage: KeyboardStage, box: SceneBox, index: number, direction: Direction): boolean => {
  const row = box.list.rows[index];
  if (direction === 'up' || direction === 'down') {
    const next = direction === 'up' ? index - 1 : index + 1;
    if (next < 0) leaveRows(stage, box);
    else if (next < box.list.rows.length) selectRow(stage, box, next);
  } else if (row?.isExpanded === (direction === 'left')) {
    stage.getActions().onToggleRow(getRowKey(row.path), direction === 'right');
  }

  return true;
};

const leaveRows = (stage: KeyboardStage, box: SceneBox): void => {
  stage.focus(box.id);
  stage.getActions().onSelect(getItemTarget(box), { isAdditive: false });
};

const selectRow = (stage: KeyboardStage, box: SceneBox, row: number): void => {
  stage.focus(box.id, row);
  stage.getActions().onSelect(getRowTarget(box, row), { isAdditive: false });
};

const moveField = (stage: KeyboardStage, box: SceneBox, index: number, direction: Direction): boolean => {
  const { rows } = box.list;
  const row = rows[index];
  if (!row || direction === 'left' || direction === 'right') return true;
  const siblings = rows.filter(({ path }) => path.length === row.path.length && path.at(-2) === row.path.at(-2));
  const place = siblings.indexOf(row);
  const beside = direction === 'up' ? siblings.slice(0, place).toReversed() : siblings.slice(place + 1);
  // All that are selected together move.
  const { fieldPaths = [] } = stage.getSelection();
  const target = beside.find(({ path }) => !fieldPaths.some((selected) => isSamePath(selected, path)));
  if (target) {
    const position = direction === 'up' ? 'top' : 'bottom';
    stage.getActions().onDropField({ path: row.path, targetPath: target.path, position, isCopy: false });
  }

  return true;
};

/** The line to a nested entity is nothing that could be selected. */
const selectNextLine = (stage: KeyboardStage, { id }: SceneBox, isBackwards: boolean): void => {
  const own = stage
    .getScene()
    .lines.filter(({ role, start, end }) => role !== 'nested' && [start.id, end.id].includes(id));
  // Both lines at the box of an edge are one relationship.
  const ids = [...new Set((isBackwards ? own.toReversed() : own).map((line) => line.id))];
  const next = ids[(ids.indexOf(stage.getSelection().relationshipIds[0] ?? '') + 1) % ids.length];
  if (next) stage.getActions().onSelect({ category: 'relationship', path: [next] }, { isAdditive: false });
};

export const findSelectedRow = ({ id, list }: SceneBox, { fieldPaths = [] }: DiagramSelection): number | undefined => {
  const path = fieldPaths.findLast(([boxId]) => boxId === id);
  return path && findRow(list, path);
};
