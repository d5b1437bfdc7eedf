/*
 * Joins the parts of a diagram on the host element: it builds the scene from the content, hands it
 * to the layers for painting and to the name list for focus, and turns events into gestures and
 * actions. `show` must come before input has an effect; from then on the path is content to scene
 * to grid and stock, and back out through `props.actions`. The selection belongs to the caller,
 * while scroll positions, hover, the current press and timers are kept in the closure. Because the
 * scene is replaced as a whole, gestures and the keyboard get functions that read the present one
 * rather than the scene itself. `dispose` ends the listeners and timers.
 */
import type { Id } from '../../../model/ids.ts';
import type { Point, Rectangle, Size } from '../layout/record.ts';
import { calculateSize, getRowTop, getScrollRange, rowHeight, rowsTop } from '../scene/boxGeometry.ts';
import { getRowKey } from '../scene/fieldRows.ts';
import { createGrid } from '../scene/grid.ts';
import { getHighlights, noSelection, type DiagramSelection } from '../scene/highlights.ts';
import { hitTest, readableZoom, type Hit } from '../scene/hitTest.ts';
import { createScene, emptyScene, type DiagramContent, type Scene } from '../scene/scene.ts';
import { createTextRuler, type TextRuler } from '../scene/textRuler.ts';
import type { DiagramActions, DiagramTarget } from './actions.ts';
import type { Gesture, Pointer } from './gesture.ts';
import {
  getResizeCursor,
  startConnection,
  startFieldDrag,
  startFrame,
  startLineDrag,
  startMove,
  startPan,
  startResize,
  startRowScroll,
} from './gestures.tsx';
import { createKeyboard, type KeyboardStage } from './keyboard.tsx';
import { createLayers } from './layers.tsx';
import { createNameList, type DescribeBox } from './nameList.tsx';
import { isEmptyOverlay, paintOverlay, type OverlayContent } from './paintOverlay.tsx';
import { getItemTarget, getRowTarget, getTarget } from './targets.ts';
import { createLetterMeasure, readTheme, type Theme } from './theme.tsx';
import { fitView, reveal, toCanvas, zoomAt, type View } from './view.ts';

/** Everything that a diagram shows. */
export interface StageProps {
  readonly content: DiagramContent;
  readonly selection: DiagramSelection;
  /** Off: pressing the empty canvas moves the view. On: it draws a frame that selects. */
  readonly isPointerMode: boolean;
  readonly showsLineNames: boolean;
  readonly sketchyZoom?: number;
  /** Boxes whose size should follow their content. */
  readonly boxesToFit?: readonly Id[];
  readonly actions: DiagramActions;
}

/** A name that is being edited: what it names, its text, and its place on the canvas. */
export interface NameEdit {
  readonly target: DiagramTarget;
  readonly name: string;
  readonly area: Rectangle;
  readonly isTitle: boolean;
}

export interface Stage {
  readonly show: (props: StageProps) => void;
  readonly getView: () => View;
  readonly setView: (view: View) => void;
  readonly fit: () => void;
  readonly reveal: (itemId: Id) => void;
  readonly getSize: () => Size;
  /** Where the diagram is in the window. */
  readonly getPlace: () => DOMRect;
  /**
   * Takes a place in pixels from the host's top left corner, unlike the inner `getHit`, which
   * takes a point on the canvas.
   */
  readonly getHit: (place: Point) => Hit;
  readonly getScene: () => Scene;
  readonly editName: (itemId: Id, row?: number) => void;
  readonly focus: (boxId: Id, row?: number) => void;
  readonly isSharp: () => boolean;
  readonly dispose: () => void;
}

interface StageSettings {
  readonly host: HTMLElement;
  readonly label: string;
  readonly describeBox: DescribeBox;
  readonly onEditName: (edit: NameEdit | undefined) => void;
  /** The layer of what one types into; it follows the view. */
  readonly near: HTMLElement;
}

/**
 * Milliseconds, as is the next one.
 */
const viewRestTime = 150;
/**
 * Used for two things that must agree: how soon a second press has to follow to open something,
 * and how long renaming waits to be sure that no second press comes.
 */
const slowClickTime = 500;
/**
 * Measured in screen pixels, so the hand has the same leeway at whatever zoom.
 */
const dragDistance = 3;

export const createStage = ({ host, near, label, describeBox, onEditName }: StageSettings): Stage => {
  const grid = createGrid();
  // Has to exist before the keyboard stage below, which takes functions from it.
  const names = createNameList(host, label, describeBox);
  let props: StageProps | undefined;
  let scene: Scene = emptyScene;
  let theme: Theme = readTheme(host);
  let ruler: TextRuler = createTextRuler(createLetterMeasure(theme));
  // Scroll positions by box id. They live outside the scene because it is built anew whenever
  // content, scroll or theme changes.
  let scrolls: ReadonlyMap<Id, number> = new Map();
  let viewTimer = 0;

  const layers = createLayers(host, (view) => {
    // The matrix scales first and shifts afterwards, so `view.x` and `view.y` are in scaled
    // pixels: at zoom 2 and `view.x` 100, canvas x 80 lands on 160 - 100 = 60.
    near.style.transform = `matrix(${view.zoom}, 0, 0, ${view.zoom}, ${-view.x}, ${-view.y})`;
    clearTimeout(viewTimer);
    // Each change restarts the wait, so a long pan or zoom places the names and reports the view
    // once, after 150 ms of rest. The callback asks `layers` for the view, which by then has been
    // assigned even if the first change came while it was being created.
    viewTimer = window.setTimeout(() => {
      names.place(layers.getView());
      props?.actions.onView(layers.getView());
    }, viewRestTime);
  });
  host.append(near);

  /** What the overlay shows besides a gesture. */
  let hover: OverlayContent['hover'];
  let gestureOverlay: OverlayContent | undefined;
  let press: Press | undefined;

  // A change of selection or mode alone keeps the scene and spares measuring and layout. `props`
  // is set first since the steps below read it, and the names come after the scene they list.
  const show = (next: StageProps): void => {
    const isSceneKept = props && isSameContent(props.content, next.content);
    props = next;
    if (!isSceneKept) updateScene();
    updateStock();
    names.show(scene, next.selection);
    fitBoxes();
  };

  const updateScene = (): void => {
    if (!props) return;
    scene = createScene(props.content, { ruler, scrolls });
    grid.update([...scene.containers, ...scene.lines, ...scene.boxes, ...scene.annotations]);
    // The hovered box is an object of the old scene. It is looked up again by id, or dropped if it
    // has gone; otherwise the overlay would show its former place.
    const hovered = hover && scene.boxes.find(({ id }) => id === hover?.box.id);
    hover = hover && hovered ? { ...hover, box: hovered } : undefined;
  };

  const updateStock = (): void => {
    if (!props) return;
    // Depends on both scene and selection, so this runs on every `show`, even when the scene was
    // kept.
    const highlights = getHighlights(scene, props.selection);
    const settings = props.sketchyZoom === undefined ? {} : { sketchyZoom: props.sketchyZoom };
    layers.setStock({ scene, grid, highlights, theme, ruler, showsLineNames: props.showsLineNames, settings });
    updateOverlay();
  };

  const fitBoxes = (): void => {
    const ids = new Set(props?.boxesToFit);
    if (ids.size === 0) return;
    // Sizes are worked out now, from the scene just shown, while the report goes out in a
    // microtask. As long as the caller keeps passing ids, each `show` reports them again.
    const sizes = scene.boxes.filter(({ id }) => ids.has(id)).map((box) => ({ id: box.id, ...calculateSize(box, ruler) }));
    // After the window has taken in what it has just been told.
    queueMicrotask(() => props?.actions.onFitBoxes(sizes));
  };

  const updateOverlay = (): void => {
    // The focus frame appears just when the browser would show one, which is mostly after keyboard
    // use and not after a click.
    const focused = host.querySelector(':focus-visible') ? names.getFocused() : undefined;
    const focus = focused && getArea(focused.boxId, focused.row);
    // A gesture's overlay takes the place of the hover, while the focus stays unless the gesture
    // brings its own.
    const content = { ...(focus ? { focus } : {}), ...(gestureOverlay ?? (hover ? { hover } : {})) };
    layers.setOverlay(isEmptyOverlay(content) ? undefined : (picture) => paintOverlay(picture, content));
  };

  // With a row, the area of that row in the box, as far up as the box is scrolled; without one,
  // the whole item. Containers and annotations have no rows, so a row is ignored for them. An
  // unknown id gives undefined.
  const getArea = (itemId: Id, row?: number): Rectangle | undefined => {
    const box = scene.boxes.find(({ id }) => id === itemId);
    if (!box || row === undefined) return box ?? [...scene.containers, ...scene.annotations].find(({ id }) => id === itemId);

    return { x: box.x, y: box.y + rowsTop + getRowTop(box.list, row) - box.scroll, width: box.width, height: rowHeight };
  };

  const getHit = (point: Point): Hit => {
    const activeBoxId = hover?.box.id;
    return hitTest({ grid, point, zoom: layers.getView().zoom, ...(activeBoxId ? { activeBoxId } : {}) });
  };

  const scrollRows = (boxId: Id, scroll: number): void => {
    // A new map each time, so the one that an earlier scene was built with stays as it was. The
    // value is not limited here; `onWheel` and `showRow` bring it into range first.
    scrolls = new Map(scrolls).set(boxId, scroll);
    updateScene();
    updateStock();
  };

  const focus = (boxId: Id, row?: number): void => {
    const box = scene.boxes.find(({ id }) => id === boxId);
    // Comes before `getArea`, because scrolling builds a new scene and the row's area depends on
    // the new scroll.
    if (box && row !== undefined) showRow(boxId, row);
    names.focus(boxId, row);
    const area = getArea(boxId, row);
    if (area) layers.setView(reveal(layers.getView(), area, layers.getSize()));
    updateOverlay();
  };

  const showRow = (boxId: Id, row: number): void => {
    const box = scene.boxes.find(({ id }) => id === boxId);
    if (!box || getScrollRange(box) === 0) return;
    const top = getRowTop(box.list, row);
    const room = box.height - rowsTop - 1;
    // Scrolls as little as needed. Say rows are 20 high and the room is 100: a row from 110 to 130
    // at scroll 0 gives 130 - 100 = 30, and a row at 20 under scroll 50 gives 20. The outer
    // minimum lets the row's top win when the room is smaller than a row.
    const scroll = Math.min(top, Math.max(box.scroll, top + rowHeight - room));
    if (scroll !== box.scroll) scrollRows(boxId, scroll);
  };

  const editName = (itemId: Id, row?: number): void => {
    const item = [...scene.boxes, ...scene.containers, ...scene.annotations].find(({ id }) => id === itemId);
    const area = getArea(itemId, row);
    // An id that the scene doesn't have is passed over silently.
    if (!item || !area) return;
    if (item.kind === 'box' && row !== undefined) {
      const field = item.list.rows[row];
      // The input begins where the field's name does: after the border, the key column and 14 for
      // each level of nesting. With a key column of 20 and depth 2 that is 1 + 20 + 28 = 49.
      const start = 1 + item.keyColumn + (field?.depth ?? 0) * 14;
      const place = { ...area, x: area.x + start, width: area.width - start };
      onEditName({ target: getRowTarget(item, row), name: field?.name ?? '', area: place, isTitle: false });
    } else {
      const name = item.kind === 'annotation' ? item.symbol.name : item.title;
      // Never narrower than 80, even if that reaches beyond the item: an item 100 wide would leave
      // 70 and gets 80.
      const place = { x: area.x + 26, y: area.y + 5, width: Math.max(80, area.width - 30), height: 22 };
      onEditName({ target: getItemTarget(item), name, area: place, isTitle: true });
    }
  };

  // Serves the pointer gestures as well as the keyboard, so both work on the same state. Scene,
  // content, selection and actions are read at the time of the call, as `show` may replace them in
  // the middle of a gesture.
  const keyboardStage: KeyboardStage = {
    getScene: () => scene,
    getContent: () => getProps().content,
    getSelection: () => props?.selection ?? noSelection,
    getView: layers.getView,
    setView: layers.setView,
    getHit,
    setOverlay: (overlay) => {
      // Kept apart from the hover; passing undefined lets the hover show again.
      gestureOverlay = overlay;
      updateOverlay();
    },
    setHidden: layers.setHidden,
    scrollRows,
    getActions: () => getProps().actions,
    getFocused: names.getFocused,
    focus,
    editName,
  };

  const getProps = (): StageProps => {
    // Reached when something asks for content or actions before the first `show`; the event
    // handlers check `props` themselves.
    if (!props) throw new Error('The diagram has not been shown yet');
    return props;
  };

  const getPointer = (event: MouseEvent): Pointer => {
    // `place` is in pixels from the host's corner and `point` is the same spot on the canvas.
    // Distances of the hand are taken from the first, hits from the second.
    const { left, top } = host.getBoundingClientRect();
    const place = { x: event.clientX - left, y: event.clientY - top };

    return {
      place,
      point: toCanvas(layers.getView(), place),
      isAdditive: event.ctrlKey || event.metaKey,
      isShift: event.shiftKey,
    };
  };

  /** A press, until the pointer is let go: a click, or a gesture from its first step on. */
  interface Press {
    readonly pointerId: number;
    readonly start: Pointer;
    readonly hit: Hit;
    /**
     * Whether it was selected before this press, which by itself may select it. A click renames
     * just what had been selected already.
     */
    readonly wasSelected: boolean;
    readonly isSecond: boolean;
    /**
     * Missing until the pointer has gone far enough; a press that ends without one is a click.
     */
    gesture?: Gesture;
  }
  let lastPress: { readonly time: number; readonly path: string } | undefined;
  let renameTimer = 0;

  const onPointerDown = (event: PointerEvent): void => {
    // Presses in the layer of inputs belong to the inputs, for placing the caret or marking text.
    if (!props || near.contains(event.target as Node)) return;
    const start = getPointer(event);
    const hit = getHit(start.point);
    // Whatever the button, a new press calls off a rename that is still waiting.
    clearTimeout(renameTimer);
    if (event.button > 1) return;
    event.preventDefault();
    // Move and release events keep coming here even when the pointer leaves the host, so that a
    // drag can't get stuck.
    host.setPointerCapture(event.pointerId);

    const target = getTarget(hit);
    const path = target.path.join();
    // For the first press the difference is infinite and so never short enough. The path must
    // match too: two quick presses on different things are two first presses.
    const isSecond = event.timeStamp - (lastPress?.time ?? -Infinity) < slowClickTime && lastPress?.path === path;
    // Forgotten after a second press, so a third quick one counts as a first again and doesn't
    // open twice.
    lastPress = isSecond ? undefined : { time: event.timeStamp, path };
    const wasSelected = isSelected(target, props.selection);
    press = { pointerId: event.pointerId, start, hit, wasSelected, isSecond };
    // The middle button pans at once, without the distance that a drag needs, and selects nothing.
    if (event.button === 1) {
      press.gesture = startPan(keyboardStage, start);
      return;
    }
    // These parts act on the box without selecting or focusing it.
    if (hit.kind === 'box' && (hit.part.name === 'button' || hit.part.name === 'anchor' || hit.part.name === 'scrollBar')) return;
    if (hit.kind === 'box') names.focus(hit.item.id);
    // Pressing something already selected leaves the selection alone, so that several items can be
    // dragged together.
    if (!wasSelected || start.isAdditive) props.actions.onSelect(target, { isAdditive: start.isAdditive });
  };

  const onPointerMove = (event: PointerEvent): void => {
    if (!props) return;
    const pointer = getPointer(event);
    if (!press) {
      updateHover(pointer);
      return;
    }
    if (!press.gesture) {
      const { place } = press.start;
      // A hand that shakes by (2, 2) has gone 2.83 and still clicks; (3, 0) is 3 and begins a
      // gesture.
      if (Math.hypot(pointer.place.x - place.x, pointer.place.y - place.y) < dragDistance) return;
      // Begins from where the press was, not from here, so the first three pixels are not lost.
      // Buttons and toggles give no gesture, and their press stays a click.
      press.gesture = startGesture(press);
      hover = undefined;
    }
    host.style.cursor = press.gesture?.cursor ?? '';
    press.gesture?.move(pointer);
  };

  const startGesture = ({ hit, start }: Press): Gesture | undefined => {
    switch (hit.kind) {
      case 'canvas':
        return props?.isPointerMode ? startFrame(keyboardStage, start) : startPan(keyboardStage, start);
      case 'container':
        return startMove(keyboardStage, start, hit.item);
      case 'line':
        return startLineDrag(keyboardStage, start, hit);
      case 'annotation':
        return hit.edges
          ? startResize(keyboardStage, start, { item: hit.item, edges: hit.edges })
          : startMove(keyboardStage, start, hit.item);
      case 'box':
        return startBoxGesture(hit, start);
    }
  };

  const startBoxGesture = ({ item, part }: Extract<Hit, { kind: 'box' }>, start: Pointer): Gesture | undefined => {
    switch (part.name) {
      case 'edge':
        return startResize(keyboardStage, start, { item, edges: part.edges });
      case 'row':
        return startFieldDrag(keyboardStage, { item, row: part.row });
      case 'anchor':
        return startConnection(keyboardStage, { item, row: part.row });
      case 'scrollBar':
        return startRowScroll(keyboardStage, start, item);
      case 'button':
      case 'toggle':
        return undefined;
      case 'header':
      case 'body':
        return startMove(keyboardStage, start, item);
    }
  };

  const onPointerUp = (event: PointerEvent): void => {
    const ended = press;
    // Cleared before the gesture ends, so whatever its actions set off finds no press under way.
    press = undefined;
    if (!ended || !props) return;
    host.style.cursor = '';
    const pointer = getPointer(event);
    if (ended.gesture) ended.gesture.end(pointer);
    else if (event.button === 0) click(ended, event);
    updateHover(pointer);
  };

  const click = ({ hit, wasSelected, isSecond, start }: Press, event: PointerEvent): void => {
    // With Ctrl or Cmd the press has already changed the selection, and opening or renaming would
    // get in the way.
    if (!props || start.isAdditive) return;
    const { actions } = props;
    const target = getTarget(hit);
    // The order matters: buttons and toggles come first, so that two quick presses on a toggle
    // switch it twice instead of opening the box.
    if (hit.kind === 'box' && hit.part.name === 'button') {
      actions.onPressButton(hit.part.button, target, { x: event.clientX, y: event.clientY });
    } else if (hit.kind === 'box' && hit.part.name === 'toggle') {
      const row = hit.item.list.rows[hit.part.row];
      if (row) actions.onToggleRow(getRowKey(row.path), !row.isExpanded);
    } else if (isSecond) {
      // Comes before renaming, because at a second press the item has usually been selected by the
      // first.
      actions.onOpen(target);
    } else if (wasSelected && layers.getView().zoom >= readableZoom) {
      const row = hit.kind === 'box' && hit.part.name === 'row' ? hit.part.row : undefined;
      // The canvas and lines have no name to edit in place.
      const itemId = hit.kind === 'canvas' || hit.kind === 'line' ? undefined : hit.item.id;
      // A second press within this time means something else.
      if (itemId) renameTimer = window.setTimeout(() => editName(itemId, row), slowClickTime);
    }
  };

  // Escape and a `pointercancel` from the browser both end here; the gesture is cancelled and not
  // ended with a result.
  const cancelGesture = (): void => {
    press?.gesture?.cancel();
    press = undefined;
    host.style.cursor = '';
  };

  const updateHover = ({ point }: Pointer): void => {
    const hit = getHit(point);
    host.style.cursor = getCursor(hit, props?.isPointerMode ?? true);
    host.title = getTooltip(hit);
    const row = hit.kind === 'box' && 'row' in hit.part ? hit.part.row : undefined;
    if (hit.kind !== 'box' && !hover) return;
    // Compares the box by identity, which works because `updateScene` renews the hovered box.
    // Moving about within one row thus repaints nothing.
    if (hit.kind === 'box' && hover?.box === hit.item && hover.row === row) return;
    // A selected box doesn't get the hover buttons.
    const isChosen = hit.kind === 'box' && (props?.selection.itemIds.includes(hit.item.id) ?? false);
    hover = hit.kind === 'box' ? { box: hit.item, showsButtons: !isChosen, ...(row === undefined ? {} : { row }) } : undefined;
    updateOverlay();
  };

  const onWheel = (event: WheelEvent): void => {
    event.preventDefault();
    const view = layers.getView();
    const { place, point, isAdditive } = getPointer(event);
    // Some browsers and mice count in lines; a line is taken as 16 pixels.
    const unit = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? 16 : 1;
    // Shift turns a vertical wheel sideways, unless the browser has already done so and delivers a
    // `deltaX`.
    const [deltaX, deltaY] = event.shiftKey && event.deltaX === 0 ? [event.deltaY * unit, 0] : [event.deltaX * unit, event.deltaY * unit];
    if (isAdditive) {
      // The exponent makes steps reversible: -100 enlarges by about 1.4 and +100 brings back the
      // same zoom. `place` is handed on so that the zoom centres on the pointer.
      layers.setView(zoomAt(view, place, view.zoom * Math.exp(-deltaY / 300)));
    } else {
      const hit = press ? undefined : getHit(point);
      // Rows scroll just in a selected box, and not during a press; elsewhere the wheel moves the
      // view, so panning across the diagram doesn't get caught by boxes on the way.
      const box = hit?.kind === 'box' && props?.selection.itemIds.includes(hit.item.id) ? hit.item : undefined;
      const range = box ? getScrollRange(box) : 0;
      // At either end of its range the box still takes the wheel, and the view stays put.
      if (box && range > 0) scrollRows(box.id, Math.max(0, Math.min(range, box.scroll + deltaY)));
      else layers.setView({ ...view, x: view.x + deltaX, y: view.y + deltaY });
    }
    // The canvas has moved under a resting pointer, so a running gesture is told its new point,
    // worked out from the changed view.
    press?.gesture?.move(getPointer(event));
  };

  const onContextMenu = (event: MouseEvent): void => {
    if (!props || near.contains(event.target as Node)) return;
    event.preventDefault();
    // Button 2 means the mouse asked, and what lies under it counts. Otherwise the menu key was
    // used, and the menu is for the focused box or row, if there is one.
    const focused = event.button === 2 ? undefined : names.getFocused();
    const box = focused && scene.boxes.find(({ id }) => id === focused.boxId);
    const hit = getHit(getPointer(event).point);
    const target = box ? (focused.row === undefined ? getItemTarget(box) : getRowTarget(box, focused.row)) : getTarget(hit);
    // A target within the selection keeps it, so the menu can act on several items.
    if (!isSelected(target, props.selection)) props.actions.onSelect(target, { isAdditive: false });
    props.actions.onContextMenu(target, { x: event.clientX, y: event.clientY });
  };

  const onDragFromOutside = (event: DragEvent): void => {
    if (!props) return;
    const { point, isAdditive } = getPointer(event);
    const kind = event.type === 'drop' ? 'drop' : 'over';
    const isAllowed = props.actions.onDragFromOutside({ kind, target: getTarget(getHit(point)), point, isCopy: isAdditive });
    // The browser permits a drop just where `dragover` was prevented; on the drop itself this
    // keeps it from opening what was dropped.
    if (isAllowed) event.preventDefault();
  };

  const pressKey = createKeyboard(keyboardStage);
  const onKeyDown = (event: KeyboardEvent): void => {
    if (near.contains(event.target as Node)) return;
    // During a press Escape belongs to the gesture and reaches neither the selection nor a line
    // begun by keyboard.
    if (event.key === 'Escape' && press) cancelGesture();
    else pressKey(event);
  };

  const refreshTheme = (): void => {
    // Theme, ruler, scene and stock build on one another in this order: text is measured in the
    // theme's fonts, and the scene is laid out with those measures.
    theme = readTheme(host);
    ruler = createTextRuler(createLetterMeasure(theme));
    updateScene();
    updateStock();
  };

  // One signal takes off all the listeners below at once in `dispose`.
  const stop = new AbortController();
  const listen = { signal: stop.signal };
  host.addEventListener('pointerdown', onPointerDown, listen);
  host.addEventListener('pointermove', onPointerMove, listen);
  host.addEventListener('pointerup', onPointerUp, listen);
  host.addEventListener('pointercancel', cancelGesture, listen);
  host.addEventListener('pointerleave', () => {
    if (press || !hover) return;
    hover = undefined;
    updateOverlay();
  }, listen);
  // Needs `passive: false`, as `onWheel` prevents the page from scrolling or zooming.
  host.addEventListener('wheel', onWheel, { ...listen, passive: false });
  host.addEventListener('contextmenu', onContextMenu, listen);
  host.addEventListener('dragover', onDragFromOutside, listen);
  host.addEventListener('drop', onDragFromOutside, listen);
  host.addEventListener('keydown', onKeyDown, listen);
  host.addEventListener('focusin', updateOverlay, listen);
  host.addEventListener('focusout', () => queueMicrotask(updateOverlay), listen);
  matchMedia('(prefers-color-scheme: dark)').addEventListener('change', refreshTheme, listen);
  const appearance = new MutationObserver(refreshTheme);
  appearance.observe(document.documentElement, { attributes: true, attributeFilter: ['data-appearance', 'class', 'style'] });
  // Text measured before its font has loaded has the widths of a substitute, so everything is
  // measured again afterwards, unless the stage was disposed of meanwhile.
  void Promise.all(Object.values(theme.fonts).map((font) => document.fonts.load(font))).then(() => {
    if (!stop.signal.aborted) refreshTheme();
  });

  return {
    show,
    getView: layers.getView,
    setView: layers.setView,
    fit: () => layers.setView(fitView(scene.boundaries, layers.getSize())),
    reveal: (itemId) => {
      const area = getArea(itemId);
      if (area) layers.setView(reveal(layers.getView(), area, layers.getSize()));
    },
    getSize: layers.getSize,
    getPlace: () => host.getBoundingClientRect(),
    getHit: (place) => getHit(toCanvas(layers.getView(), place)),
    getScene: () => scene,
    editName,
    focus,
    isSharp: layers.isSharp,
    // Call it once the diagram is no longer needed. The timers are cleared too, or a waiting one
    // could still report a view or open an editor.
    dispose: () => {
      stop.abort();
      appearance.disconnect();
      clearTimeout(viewTimer);
      clearTimeout(renameTimer);
      names.element.remove();
      layers.dispose();
    },
  };
};

/**
 * Compares by identity, one level deep, so content changed in place goes unnoticed and callers
 * must pass new objects. Keys of both are joined, so a part that is present in just one of them
 * counts as a change.
 */
const isSameContent = (one: DiagramContent, other: DiagramContent): boolean =>
  (Object.keys({ ...one, ...other }) as (keyof DiagramContent)[]).every((key) => one[key] === other[key]);

const isSelected = ({ category, path }: DiagramTarget, selection: DiagramSelection): boolean => {
  // Items and relationships are known by the first part of the path, but a field by its whole
  // path, since fields of one box share that first part.
  const [id = ''] = path;
  if (category === 'field') return selection.fieldPath?.join() === path.join();
  if (category === 'relationship') return selection.relationshipIds.includes(id);

  return selection.itemIds.includes(id);
};

const getCursor = (hit: Hit, isPointerMode: boolean): string => {
  // An empty string takes the inline cursor away, and the style sheet's applies again.
  if (hit.kind === 'canvas') return isPointerMode ? '' : 'grab';
  if (hit.kind === 'annotation') return hit.edges ? getResizeCursor(hit.edges) : '';
  if (hit.kind !== 'box') return '';
  const { part } = hit;
  if (part.name === 'edge') return getResizeCursor(part.edges);

  return part.name === 'anchor' ? 'crosshair' : '';
};

/** Names that were cut stand whole in the tooltip. */
const getTooltip = (hit: Hit): string => {
  // The host has a single title for the whole canvas, so it is set anew as the pointer moves, and
  // an empty one shows no tooltip.
  if (hit.kind === 'line') return hit.item.name;
  if (hit.kind === 'container') return '';
  if (hit.kind !== 'box') return '';
  const row = 'row' in hit.part ? hit.item.list.rows[hit.part.row] : undefined;

  return row ? `${row.name}   ${row.type}` : hit.item.title;
};
