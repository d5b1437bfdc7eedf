/*
 * Turns key presses into the calls that pointer gestures also end in: selecting, opening, moving,
 * resizing, reordering and connecting. The returned handler first asks what has the focus; a
 * focused box, or a row in it, goes to `pressKey`, and anything else goes to `pressKeyOutside`.
 * Both answer whether they used the key, and an unused key passes on to the page untouched.
 * Nothing here changes the scene itself: results leave through `stage.getActions()`, `stage.focus`
 * and `stage.editName`. The one state kept between presses is `connection`, the relationship line
 * that the first R begins and the second R or Escape ends.
 */
import type { Point, Rectangle } from '../layout/record.ts';
import { getRowTop, rowHeight, rowsTop } from '../scene/boxGeometry.ts';
import { getRowKey } from '../scene/fieldRows.ts';
import type { SceneAnnotation, SceneBox, SceneContainer } from '../scene/sceneItems.ts';
import { findAffectedItems, moveItems } from '../scene/moveItems.ts';
import type { Gesture, GestureStage, Pointer } from './gesture.ts';
import { startConnection, startMove, startResize } from './gestures.tsx';
import type { FocusedName } from './nameList.tsx';
import { findNeighbour, type Direction } from './neighbours.ts';
import type { OverlayContent } from './paintOverlay.tsx';
import { getItemTarget, getRowTarget, getTarget } from './targets.ts';
import { toCanvas } from './view.ts';

/** What the keyboard needs beside what gestures have. */
export interface KeyboardStage extends GestureStage<OverlayContent> {
  readonly getFocused: () => FocusedName | undefined;
  /**
   * Without a row the box itself gets the focus; that is how Escape, and Up from the first row,
   * lead out of the rows.
   */
  readonly focus: (boxId: string, row?: number) => void;
  readonly editName: (boxId: string, row?: number) => void;
}

const directions: Readonly<Record<string, Direction>> = {
  ArrowLeft: 'left',
  ArrowRight: 'right',
  ArrowUp: 'up',
  ArrowDown: 'down',
};

interface ConnectionEnd {
  readonly path: readonly string[];
  readonly box: SceneBox;
  readonly row: number | undefined;
  readonly isAlternative: boolean;
}

/** Gestures are told where a pointer would be. */
const getPointer = (point: Point): Pointer => ({ place: point, point, isAdditive: false, isShiftHeld: false });

/**
 * Counted in canvas units, since it is added to the places and sizes of boxes, so a step looks
 * larger on the screen when the view is zoomed in.
 */
const step = 10;
const steps: Readonly<Record<Direction, readonly [x: number, y: number]>> = {
  left: [-step, 0],
  right: [step, 0],
  up: [0, -step],
  down: [0, step],
};

/**
 * Everything that the pointer does, by keyboard. Arrows go from box to box, Enter into its rows and Escape out again;
 * with Alt they move the box, with Alt and Shift they resize it. F2 renames, R begins a relationship and ends it.
 */
export const createKeyboard = (stage: KeyboardStage): ((event: KeyboardEvent) => void) => {
  /** Where a relationship begins that is being drawn. */
  let connection: { readonly path: readonly string[]; readonly line: Gesture } | undefined;

  // The functions below stand after this return and still work, because function declarations are
  // hoisted.
  return (event) => {
    const focused = stage.getFocused();
    // A focused name whose box is no longer in the scene finds nothing here, and the key is then
    // treated as if the diagram itself had the focus.
    const box = focused && stage.getScene().boxes.find(({ id }) => id === focused.boxId);
    if (focused && box ? pressKey(event, box, focused.row) : pressKeyOutside(event)) {
      event.preventDefault();
      event.stopPropagation();
      // Runs after the key has done its work, because that may have moved the focus, and the end
      // of the line has to follow it.
      showConnection();
    }
  };

  /** The line leads from where it begins to what has the focus now. */
  function showConnection(): void {
    const { boxId, row } = stage.getFocused() ?? {};
    const box = stage.getScene().boxes.find(({ id }) => id === boxId);
    if (!connection || !box) return;
    // The line ends halfway down the space above the rows for a box, or halfway down the row. Rows
    // slide up as the box scrolls, so `box.scroll` is taken off.
    const middle =
      row === undefined ? rowsTop / 2 : rowsTop + getRowTop(box.list, row) - box.scroll + rowHeight / 2;
    connection.line.move(getPointer({ x: box.x + box.width / 2, y: box.y + middle }));
  }

  // Answers whether the key was used. Arrows are settled before the switch, so the cases there
  // need not think of Alt.
  function pressKey(event: KeyboardEvent, box: SceneBox, row: number | undefined): boolean {
    const direction = directions[event.key];
    if (direction && event.altKey)
      return row === undefined ? changeBox(box, direction, event.shiftKey) : moveField(box, row, direction);
    if (direction) return row === undefined ? goToBox(box, direction, event) : goToRow(box, row, direction);

    const target = row === undefined ? getItemTarget(box) : getRowTarget(box, row);
    const actions = stage.getActions();
    switch (event.key) {
      case 'Enter':
        if (event.ctrlKey || event.metaKey) actions.onOpen(target);
        else if (row === undefined && box.list.rows.length > 0) selectRow(box, 0);
        return true;
      case ' ':
        actions.onSelect(target, { isAdditive: event.ctrlKey || event.metaKey });
        return true;
      case 'F2':
        stage.editName(box.id, row);
        return true;
      case 'Escape':
        // One Escape undoes one thing: first a line being drawn, then the focus on a row, and at
        // last the selection.
        if (connection) endConnection();
        else if (row === undefined) return selectNothing();
        else stage.focus(box.id);
        return true;
      case 'r':
      case 'R':
        // Ctrl+R and Cmd+R are left to the browser, which reloads the page with them.
        if (event.ctrlKey || event.metaKey) return false;
        connect({ path: target.path, box, row, isAlternative: event.shiftKey });
        return true;
      default:
        return false;
    }
  }

  /** The diagram itself has the focus: keys mean the container or annotation that is selected, or lead to the boxes. */
  function pressKeyOutside(event: KeyboardEvent): boolean {
    const { containers, annotations } = stage.getScene();
    // Just the first selected item counts; with several selected, F2 and Alt with an arrow leave
    // the others alone.
    const [selectedId] = stage.getSelection().itemIds;
    const item = [...containers, ...annotations].find(({ id }) => id === selectedId);
    const direction = directions[event.key];
    if (item && event.key === 'F2') stage.editName(item.id);
    else if (event.key === 'Escape') return selectNothing();
    else if (direction && !event.altKey) return enterBoxes(event);
    else if (direction && item) changeItem(item, direction, event.shiftKey);
    else return false;

    return true;
  }

  /** As a press on the empty canvas does. */
  function selectNothing(): boolean {
    const { itemIds, relationshipIds } = stage.getSelection();
    // With nothing to deselect the key is not used, so an Escape can still reach a listener
    // further out, such as one that closes a surrounding panel.
    if (itemIds.length + relationshipIds.length === 0) return false;
    stage.getActions().onSelect(getTarget({ kind: 'canvas' }), { isAdditive: false });

    return true;
  }

  /** One step of what the pointer would do with it. */
  function changeItem(item: SceneContainer | SceneAnnotation, direction: Direction, isResized: boolean): void {
    // A whole gesture in one go: it starts at the origin and ends one step away, so Alt+Right
    // passes an end point of (10, 0). Containers have no resizing here, and with Shift they stay
    // as they are.
    const [x, y] = steps[direction];
    const start = getPointer({ x: 0, y: 0 });
    if (!isResized) startMove(stage, start, item).end(getPointer({ x, y }));
    else if (item.kind === 'annotation')
      startResize(stage, start, { item, edges: ['right', 'bottom'] }).end(getPointer({ x, y }));
  }

  /** To what is selected, or else to the box nearest to the middle. */
  function enterBoxes({ shiftKey: isAdditive }: KeyboardEvent): boolean {
    const { boxes } = stage.getScene();
    const { width, height } = stage.getSize();
    // The middle of the visible part, turned from screen pixels into canvas units so that it can
    // be compared with the boxes.
    const middle = toCanvas(stage.getView(), { x: width / 2, y: height / 2 });
    const getDistance = (box: SceneBox): number =>
      Math.hypot(box.x + box.width / 2 - middle.x, box.y + box.height / 2 - middle.y);
    const [selectedId] = stage.getSelection().itemIds;
    // A selected box wins over a nearer one. `toSorted` gives a new array; sorting in place would
    // reorder the boxes of the scene.
    const box =
      boxes.find(({ id }) => id === selectedId) ?? boxes.toSorted((a, b) => getDistance(a) - getDistance(b))[0];
    // Without boxes the arrow is not used and the page may scroll with it.
    if (!box) return false;
    stage.focus(box.id);
    stage.getActions().onSelect(getItemTarget(box), { isAdditive });

    return true;
  }

  function connect({ path, box, row = 0, isAlternative }: ConnectionEnd): void {
    // Has to be read before `endConnection`, which forgets it. The first R finds no path and
    // begins a line; the second finds one and reports the relationship. R twice at the same place
    // just drops the line. Shift counts at the second press, since `isAlternative` is taken from
    // that one.
    const fromPath = connection?.path;
    endConnection();
    // For a box without a focused row the line is drawn from row 0, while `path` still names the
    // box itself.
    if (!fromPath) connection = { path, line: startConnection(stage, { item: box, row, side: 'right' }) };
    else if (fromPath.join() !== path.join()) stage.getActions().onConnect({ fromPath, toPath: path, isAlternative });
  }

  function endConnection(): void {
    connection?.line.cancel();
    connection = undefined;
  }

  function goToBox(box: SceneBox, direction: Direction, event: KeyboardEvent): boolean {
    const next = findNeighbour(stage.getScene().boxes, box, direction);
    // At the outermost box the arrow still counts as used, so that the page doesn't scroll.
    if (!next) return true;
    stage.focus(next.id);
    // With Ctrl the focus goes alone, so that boxes which don't stand together can be selected together.
    if (!event.ctrlKey && !event.metaKey)
      stage.getActions().onSelect(getItemTarget(next), { isAdditive: event.shiftKey });

    return true;
  }

  function goToRow(box: SceneBox, index: number, direction: Direction): boolean {
    const row = box.list.rows[index];
    if (direction === 'up' || direction === 'down') {
      const next = direction === 'up' ? index - 1 : index + 1;
      if (next < 0) stage.focus(box.id);
      else if (next < box.list.rows.length) selectRow(box, next);
    } else if (row?.isExpanded === (direction === 'left')) {
      stage.getActions().onToggleRow(getRowKey(row.path), direction === 'right');
    }

    return true;
  }

  function selectRow(box: SceneBox, row: number): void {
    stage.focus(box.id, row);
    stage.getActions().onSelect(getRowTarget(box, row), { isAdditive: false });
  }

  function moveField(box: SceneBox, index: number, direction: Direction): boolean {
    const { rows } = box.list;
    const row = rows[index];
    if (!row || direction === 'left' || direction === 'right') return true;
    // Siblings are rows at the same depth under the same parent, so a field moves past its
    // neighbour's nested rows and never leaves its parent. The first can't go up nor the last
    // down, as no sibling stands there.
    const siblings = rows.filter(({ path }) => path.length === row.path.length && path.at(-2) === row.path.at(-2));
    const target = siblings[siblings.indexOf(row) + (direction === 'up' ? -1 : 1)];
    if (target) {
      const position = direction === 'up' ? 'top' : 'bottom';
      stage.getActions().onDropField({ path: row.path, targetPath: target.path, position, isCopy: false });
    }

    return true;
  }

  function changeBox(box: SceneBox, direction: Direction, isResized: boolean): boolean {
    const [x, y] = steps[direction];
    const scene = stage.getScene();
    const { erdConfig: measures } = stage.getContent();
    // Items stop at this distance from the left and top. With a padding of 10 it is 8, so a box at
    // x 12 that is moved left by 10 lands on 8, not on 2.
    const lowest = 0.8 * measures.padding;
    const selected = new Set(stage.getSelection().itemIds);
    // Moving a box that is selected takes the whole selection along. A box outside the selection
    // moves alone, and resizing concerns the focused box alone.
    const ids = !isResized && selected.has(box.id) ? selected : new Set([box.id]);
    const affected = findAffectedItems(scene, ids);
    const change = (area: Rectangle): Rectangle =>
      isResized
        ? {
            ...area,
            width: Math.max(measures.collMinWidth, area.width + x),
            height: Math.max(measures.collMinHeight, area.height + y),
          }
        : { ...area, x: Math.max(lowest, area.x + x), y: Math.max(lowest, area.y + y) };
    const items = affected.filter((item) => item.kind !== 'line');
    // Lines get no new area of their own; `moveItems` works out their shapes from where the other
    // items will be, and they are reported together with the boxes.
    const moves = new Map(items.map((item) => [item.id, change(item)]));
    const lines = moveItems({ affected, scene, moves, measures }).shapedLines.map(({ id, path, start, end }) => ({
      relationshipId: id,
      shape: path,
      sides: [start.side, end.side] as const,
      autoPositioning: false as const,
    }));

    if (isResized) {
      const { x: left, y: top, width, height } = change(box);
      stage.getActions().onResizeBox({ id: box.id, x: left, y: top, width, height, lines });
    } else {
      const boxes = items.map(({ id }) => ({ id, x: moves.get(id)?.x ?? 0, y: moves.get(id)?.y ?? 0 }));
      stage.getActions().onMoveBoxes({ boxes, containers: [], lines });
    }

    return true;
  }
};
