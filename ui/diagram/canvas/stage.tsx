/*
 * Keeps one diagram alive in its host element: new props become a scene, the scene becomes a stock
 * for the layers, and the layers paint it. Pointer and keyboard code work through one shared
 * object of getters and setters, and what they want changed goes out through the actions, to come
 * back with the next props. Scroll positions, hover, the overlay of a running gesture and the
 * question whether the keyboard is in use live here, in variables of one closure. Show has to be
 * called before anything that needs content or actions, and dispose ends all listening.
 */
import { rememberLast } from '../../../common/memoize.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { findInLists, indexById } from '../../../model/indexById.ts';
import { isSamePath } from '../../../modelling/itemPaths.ts';
import { getCentre } from '../../../diagrams/geometry/rectangles.ts';
import { isSwitchedOn } from '../../../diagrams/layout/displayOptions.ts';
import type { Point, Rectangle, Size } from '../../../model/layout.ts';
import { getRowArea, getRowTop, getScrollRange, rowHeight, rowsTop } from '../../../diagrams/scene/boxGeometry.ts';
import { findRow } from '../../../diagrams/scene/fieldRows.ts';
import { findSizes, hasFixedWidth } from '../../../diagrams/scene/findSizes.ts';
import { createGrid, type Change } from '../../../diagrams/scene/grid.ts';
import { getHighlights, noSelection, type DiagramSelection } from '../../../diagrams/scene/highlights.ts';
import { hitTest, readableZoom, type Hit } from '../../../diagrams/scene/hitTest.ts';
import {
  createScene,
  emptyScene,
  getItemBoundaries,
  type DiagramContent,
  type Scene,
} from '../../../diagrams/scene/scene.ts';
import type { SceneAnnotation, SceneBox, SceneContainer } from '../../../diagrams/scene/sceneItems.ts';
import { fontRuler as ruler, fonts } from '../../../diagrams/scene/fonts.ts';
import type { DiagramActions } from '../../../diagrams/actions.ts';
import { loadEntityImages } from './canvasPen.tsx';
import type { OverlayContent } from './gesture.ts';
import { createKeyboard } from './keyboard.tsx';
import { createLayers } from './layers.tsx';
import { createNameList } from './nameList.tsx';
import { findPaintedName, type NameEdit } from './nameEdit.ts';
import { isEmptyOverlay, paintOverlay } from './paintOverlay.tsx';
import type { PaintSettings } from '../../../diagrams/paint/paintScene.ts';
import { listenToPointer, type PointerStage } from './pointer.tsx';
import type { DiagramTexts } from './texts.ts';
import { themes, withGround, type Theme } from '../../../diagrams/paint/theme.ts';
import { fitView, reveal, toCanvas, toScreen, zoomAt, type View } from '../../../diagrams/view.ts';

/** Everything that a diagram shows. */
export interface StageProps {
  /**
   * Its properties are compared by identity, so a change has to come as a new object; one made in
   * place would leave the old scene standing.
   */
  readonly content: DiagramContent;
  readonly selection: DiagramSelection;
  /** On: dragging on the empty canvas selects with a frame. Off: it moves the view. */
  readonly isPointerMode: boolean;
  readonly showsLineNames: boolean;
  /** Of the canvas, in place of the usual one. */
  readonly groundColor?: string | undefined;
  /** Up to this zoom boxes are drawn as a sketch, even if their texts could be read. */
  readonly sketchyZoom?: number;
  /** Boxes whose size should follow their content. */
  readonly boxesToFit?: readonly Id[];
  readonly actions: DiagramActions;
}

/**
 * One diagram on the page: the scene that it was last given, the view, and all that listens. Whatever is painted in a
 * frame is decided in `layers.tsx`.
 */
export interface Stage {
  /**
   * Can be called as often as the props change. If just the selection or settings differ, the
   * scene is kept.
   */
  readonly show: (props: StageProps) => void;
  readonly getView: () => View;
  readonly setView: (view: View) => void;
  /** Shows the whole diagram. */
  readonly fit: () => void;
  /** Brings a box, container, annotation or line into sight. */
  readonly reveal: (itemId: Id) => void;
  readonly getSize: () => Size;
  /** Zooms without a pointer: what is selected and in sight stays there, or else what is in the middle. */
  readonly zoomTo: (zoom: number) => void;
  /** Where the diagram is in the window. */
  readonly getPlace: () => DOMRect;
  /**
   * Takes a place in pixels of the host, unlike the getHit that gestures use, which takes canvas
   * units.
   */
  readonly getHit: (place: Point) => Hit;
  readonly getScene: () => Scene;
  /** Lets the person type the name of an item or field; not when the diagram doesn't show it. */
  readonly editNameAt: (path: IdPath) => boolean;
  readonly focus: (boxId: Id, row?: number) => void;
  /** A person works in the diagram, not beside it. */
  readonly hasFocus: () => boolean;
  readonly isSharp: () => boolean;
  readonly dispose: () => void;
}

interface StageSettings {
  readonly host: HTMLElement;
  /** Holds what one types into; it follows the view. */
  readonly near: HTMLElement;
  readonly texts: DiagramTexts;
  readonly onEditName: (edit: NameEdit | undefined) => void;
}

/**
 * Milliseconds without a change of the view before it is reported. Changes at 0, 100 and 200 lead
 * to one report at 350.
 */
const viewRestTime = 150;
/**
 * Pressing one of these alone, say to add to a selection with the pointer, doesn't bring back the
 * focus ring.
 */
const modifiers: ReadonlySet<string> = new Set(['Control', 'Meta', 'Alt', 'Shift']);

export const createStage = ({ host, near, texts, onEditName }: StageSettings): Stage => {
  const stop = new AbortController();
  const grid = createGrid();
  const names = createNameList(host, texts);
  let props: StageProps | undefined;
  let scene: Scene = emptyScene;
  let theme: Theme = readTheme(host);
  let scrolls: ReadonlyMap<Id, number> = new Map();
  let viewTimer = 0;
  let failureCheck = 0;
  // Items whose failure has been told already. Being weak, the set doesn't keep items alive that
  // the diagram has dropped.
  const reported = new WeakSet<object>();

  /** What the overlay shows when no gesture does. */
  let hover: OverlayContent['hover'];
  let gestureOverlay: OverlayContent | undefined;
  /** The ring shows where the keyboard acts; whoever points doesn't need it. */
  let isKeyboardUsed = true;

  // The element for typing follows the view at once, while the name list and the owner hear of it
  // after a rest. With zoom 2 and view.x 100, the matrix takes x 80 to 2 · 80 − 100 = 60.
  const layers = createLayers(host, (view) => {
    near.style.transform = `matrix(${view.zoom}, 0, 0, ${view.zoom}, ${-view.x}, ${-view.y})`;
    clearTimeout(viewTimer);
    viewTimer = window.setTimeout(() => {
      names.place(layers.getView());
      props?.actions.onView(layers.getView());
    }, viewRestTime);
  });
  host.append(near);

  const show = (next: StageProps): void => {
    const isSceneKept = props && isSameContent(props.content, next.content);
    const before = scene;
    // Has to be read before the props are replaced, or the selection would be compared with
    // itself.
    const selectedBefore = props?.selection.fieldPaths?.at(-1);
    props = next;
    updateStock(isSceneKept ? 'nothing' : updateScene());
    showSelectedRow(selectedBefore);
    fitBoxes(before);
  };

  /** A box with more rows than room scrolls to the field that was selected or added elsewhere. */
  const showSelectedRow = (before: IdPath | undefined): void => {
    const path = props?.selection.fieldPaths?.at(-1);
    // With an unchanged selection nothing scrolls; otherwise each new set of props would undo the
    // scrolling a person did since.
    if (!path || (before && isSamePath(path, before))) return;
    const box = indexById(scene.boxes).get(path[0] ?? '');
    const row = box && findRow(box.list, path);
    if (box && row !== undefined) showRow(box.id, row);
  };

  // Builds the scene anew from the content and the scroll positions, and returns what the grid
  // found changed, for updateStock to pass on to the layers.
  const updateScene = (): Change => {
    if (!props) return 'nothing';
    scene = createScene(props.content, { scrolls, before: scene });
    const changed = grid.update([...scene.containers, ...scene.lines, ...scene.boxes, ...scene.annotations]);
    // The hovered box belongs to the old scene. It is exchanged for the new one with the same id,
    // or the hover ends if the box is gone.
    const hovered = hover && indexById(scene.boxes).get(hover.box.id);
    hover = hover && hovered ? { ...hover, box: hovered } : undefined;
    // Images arrive after the first picture, so everything is painted again once new ones are
    // there, unless the stage was disposed meanwhile.
    void loadEntityImages(scene.boxes).then((isNew) => {
      if (isNew && !stop.signal.aborted) updateStock('everything');
    });
    return changed;
  };

  const updateStock = (changed: Change): void => {
    // Theme and fonts can change before the first show, when there is nothing to paint yet.
    if (!props) return;
    const { selection, showsLineNames } = props;
    const stock = {
      scene,
      grid,
      highlights: getHighlights(scene, selection),
      theme: colorGround(theme, props.groundColor),
      ruler,
      showsLineNames,
      settings: getPaintSettings(),
    };
    layers.setStock(stock, changed);
    // The names come before the overlay, which asks them where the focus is.
    names.show(scene, selection);
    updateOverlay();
    // Several updates in a row share one check: each cancels the one that is still waiting.
    cancelIdleCallback(failureCheck);
    failureCheck = requestIdleCallback(reportFailures);
  };

  const colorGround = rememberLast(withGround);

  const getPaintSettings = (): PaintSettings =>
    props?.sketchyZoom === undefined ? {} : { sketchyZoom: props.sketchyZoom };

  /** After the picture: most texts are read only when they are painted. */
  const reportFailures = (): void => {
    for (const { item, title, list } of scene.boxes) {
      const failure = list.getFailure();
      // An item is remembered by object, not by id. If it comes back as a new object and still
      // fails, that is reported again.
      if (failure === undefined || reported.has(item)) continue;
      reported.add(item);
      props?.actions.onFailure(title, failure);
    }
  };

  // Sizes are handed to the owner and not applied here: the scene changes when they return as new
  // content.
  const fitBoxes = (before: Scene): void => {
    const keepsWidth = (id: Id): boolean => hasFixedWidth(getShown().content, id);
    const sizes = findSizes({ scene, before, boxesToFit: props?.boxesToFit, keepsWidth, ruler });
    // Not before whoever shows the diagram is done with that.
    if (sizes.length > 0) queueMicrotask(() => props?.actions.onFitBoxes(sizes));
  };

  // Puts together focus ring, gesture and hover. A gesture's overlay replaces the hover
  // altogether, while the ring can stand beside either.
  const updateOverlay = (): void => {
    const focused = isKeyboardUsed ? names.getFocused() : undefined;
    const focus = focused && getArea(focused.boxId, focused.row);
    const content = {
      ...(focus ? { focus } : {}),
      ...(gestureOverlay ?? (hover ? { hover: { ...hover, hasDots: hasDots() } } : {})),
    };
    layers.setOverlay(
      isEmptyOverlay(content) ? undefined : (picture) => paintOverlay(picture, content, getPaintSettings()),
    );
  };

  // The area of a row if the item is a box and a row is given, else that of the whole item. Lines
  // aren't looked up here, so their ids give undefined.
  const getArea = (itemId: Id, row?: number): Rectangle | undefined => {
    const item = findItem(itemId);
    return item?.kind === 'box' && row !== undefined ? getRowArea(item, row) : item;
  };

  const findItem = (id: Id): SceneBox | SceneContainer | SceneAnnotation | undefined =>
    findInLists<SceneBox | SceneContainer | SceneAnnotation>([scene.boxes, scene.containers, scene.annotations], id);

  const hasDots = (): boolean => !isSwitchedOn(props?.content.displayOptions, 'hideDragHandles');

  const getHit = (point: Point): Hit => {
    const selected = new Set(props?.selection.itemIds);
    const { zoom } = layers.getView();
    return hitTest({ grid, point, ruler, zoom, selected, hoveredId: hover?.box.id, hasDots: hasDots() });
  };

  const scrollRows = (boxId: Id, scroll: number): void => {
    // The scroll position is part of the scene's boxes, so storing it isn't enough: the scene is
    // built again right away, and callers can read the new one as soon as this returns.
    scrolls = new Map(scrolls).set(boxId, scroll);
    updateStock(updateScene());
  };

  const showRow = (boxId: Id, row: number): void => {
    const box = indexById(scene.boxes).get(boxId);
    if (!box || getScrollRange(box) === 0) return;
    const top = getRowTop(box.list, row);
    const room = box.height - rowsTop - 1;
    // Scrolls as little as possible. With a room of 100, rows 20 high and the row at 300, a scroll
    // of 0 becomes 220 (row at the bottom), 400 becomes 300 (row at the top), and 250 stays.
    const scroll = Math.min(top, Math.max(box.scroll, top + rowHeight - room));
    if (scroll !== box.scroll) scrollRows(boxId, scroll);
  };

  const focus = (boxId: Id, row?: number): void => {
    // Scrolling goes first, because the area of the row is read from the scene that results.
    if (row !== undefined) showRow(boxId, row);
    names.focus(boxId, row);
    const area = getArea(boxId, row);
    // The view moves for the keyboard alone. On a click the box is under the pointer already, and
    // a jump would pull it away.
    if (area && isKeyboardUsed) layers.setView(reveal(layers.getView(), area, layers.getSize()));
    updateOverlay();
  };

  const editName = (itemId: Id, row?: number): boolean => {
    const item = findItem(itemId);
    const painted = item && findPaintedName({ item, row, ruler });
    // Without such an item, or without a painted name to type over, no editing begins.
    if (!painted) return false;

    const giveFocusBack = (): void => {
      host.focus({ preventScroll: true });
      if (item.kind === 'box') focus(itemId, row);
    };
    // The field sits inside an element that is scaled by the zoom. At zoom 0.5 a scale of 2 makes
    // up for that, so the text stays legible; from zoom 1 on the field grows with the diagram.
    onEditName({ ...painted, scale: Math.max(1, 1 / layers.getView().zoom), giveFocusBack });
    return true;
  };

  // Props, scene and hover are handed out through functions since they are replaced again and
  // again; a value copied here would soon be stale. Content and actions throw before the first
  // show, whereas the selection is then simply empty.
  const pointerStage: PointerStage = {
    host,
    near,
    texts,
    getProps: () => props,
    getScene: () => scene,
    getContent: () => getShown().content,
    getSelection: () => props?.selection ?? noSelection,
    getActions: () => getShown().actions,
    getView: layers.getView,
    setView: layers.setView,
    getSize: layers.getSize,
    getHit,
    setMoved: layers.setMoved,
    // Undefined ends the gesture's overlay, and a hover that is still set shows again.
    setOverlay: (overlay) => {
      gestureOverlay = overlay;
      updateOverlay();
    },
    getHover: () => hover,
    setHover: (next) => {
      // A pointer moving over empty ground would otherwise renew the overlay with every move.
      if (!hover && !next) return;
      hover = next;
      updateOverlay();
    },
    scrollRows,
    getFocused: names.getFocused,
    focus,
    editName,
  };

  const getShown = (): StageProps => {
    if (!props) throw new Error('The diagram has not been shown yet');
    return props;
  };

  const refreshTheme = (): void => {
    // Always another object: after fonts have come, no picture may be kept either.
    theme = { ...readTheme(host) };
    updateStock('everything');
  };

  const { signal } = stop;
  const notePointer = (): void => {
    isKeyboardUsed = false;
  };
  const noteKey = ({ key, ctrlKey, metaKey }: KeyboardEvent): void => {
    // Whoever points and undoes or copies with a key doesn't walk through the diagram with it.
    const isShortcut = (ctrlKey || metaKey) && !key.startsWith('Arrow');
    if (!isShortcut && !modifiers.has(key)) isKeyboardUsed = true;
  };
  // Both listen in the capture phase, so that isKeyboardUsed is settled before other handlers move
  // the focus and thereby decide on ring and view.
  host.addEventListener('pointerdown', notePointer, { signal, capture: true });
  host.addEventListener('keydown', noteKey, { signal, capture: true });
  host.addEventListener('focusin', updateOverlay, { signal });
  // When code moves the focus from one element to another, the microtask waits until that code is
  // done, so the ring follows where the focus ended up.
  host.addEventListener('focusout', () => queueMicrotask(updateOverlay), { signal });
  listenToPointer(pointerStage, signal);
  const pressKey = createKeyboard(pointerStage);
  // Keys typed into the name field belong to the text and don't steer the diagram.
  host.addEventListener('keydown', (event) => near.contains(event.target as Node) || pressKey(event), { signal });

  matchMedia('(prefers-color-scheme: dark)').addEventListener('change', refreshTheme, { signal });
  // An observer takes no abort signal, which is why dispose disconnects it separately.
  const appearance = new MutationObserver(refreshTheme);
  appearance.observe(document.documentElement, { attributes: true, attributeFilter: ['data-appearance'] });
  // Nothing waits for the fonts: the diagram can be shown at once, and is painted again if some
  // came later.
  void loadFonts().then((isNew) => {
    if (isNew && !signal.aborted) refreshTheme();
  });

  return {
    show,
    getView: layers.getView,
    setView: layers.setView,
    fit: () => layers.setView(fitView(scene.boundaries, layers.getSize())),
    reveal: (itemId) => {
      const line = scene.lines.find(({ id }) => id === itemId);
      // A line has no area of its own to look up, so its boundaries are worked out. For an unknown
      // id the view stays.
      const area = line ? getItemBoundaries(line) : getArea(itemId);
      if (area) layers.setView(reveal(layers.getView(), area, layers.getSize()));
    },
    getSize: layers.getSize,
    zoomTo: (zoom) => {
      const view = layers.getView();
      const size = layers.getSize();
      const [id] = props?.selection.itemIds ?? [];
      const area = id === undefined ? undefined : getArea(id);
      // Relies on reveal returning the very same view object when the area is in sight already.
      // Just the first selected item is considered.
      if (area && reveal(view, area, size) === view) {
        // Zooming in around the centre can push the edges of the area out of sight, hence the
        // second reveal.
        layers.setView(reveal(zoomAt(view, toScreen(view, getCentre(area)), zoom), area, size));
      } else layers.setView(zoomAt(view, { x: size.width / 2, y: size.height / 2 }, zoom));
    },
    getPlace: () => host.getBoundingClientRect(),
    getHit: (place) => getHit(toCanvas(layers.getView(), place)),
    getScene: () => scene,
    editNameAt: (path) => {
      const [id = ''] = path;
      const box = indexById(scene.boxes).get(id);
      // A path of one id means the item's own name, so the row stays undefined. A field that has
      // no row, such as one in a folded parent, gives -1 and is refused below.
      const row = path.length > 1 ? box?.list.rows.findIndex((each) => isSamePath(each.path, path)) : undefined;
      return row !== -1 && layers.getView().zoom >= readableZoom && editName(id, row);
    },
    focus,
    hasFocus: () => host.contains(document.activeElement),
    isSharp: layers.isSharp,
    dispose: () => {
      // Removes the listeners that were given the signal, and keeps images and fonts that are
      // still loading from painting afterwards.
      stop.abort();
      appearance.disconnect();
      clearTimeout(viewTimer);
      cancelIdleCallback(failureCheck);
      names.dispose();
      near.remove();
      layers.dispose();
    },
  };
};

const readTheme = (host: HTMLElement): Theme => {
  const { colorScheme } = getComputedStyle(host);
  // A computed value of "light dark" leaves the choice to the system. With "dark" alone it is
  // dark, and with "light" or "normal" it is light.
  const followsSystem = colorScheme.includes('light') && colorScheme.includes('dark');
  const isDark = followsSystem ? matchMedia('(prefers-color-scheme: dark)').matches : colorScheme.includes('dark');
  return isDark ? themes.dark : themes.light;
};

/** @returns whether some font had to be loaded first, so that texts painted before are in another */
const loadFonts = async (): Promise<boolean> => {
  const missing = Object.values(fonts).filter((font) => !document.fonts.check(font));
  // Loading side by side means one repaint after the last font, not one for each.
  await Promise.all(missing.map((font) => document.fonts.load(font)));

  return missing.length > 0;
};

/**
 * Takes the keys of both, so a property that just one of them has counts as a change, unless its
 * value is undefined.
 */
const isSameContent = (one: DiagramContent, other: DiagramContent): boolean =>
  (Object.keys({ ...one, ...other }) as (keyof DiagramContent)[]).every((key) => one[key] === other[key]);
