import { createBreather, inSlices, type Sliced } from '../../../common/breathe.ts';
import { enlarge, getOverlap } from '../../../diagrams/geometry/rectangles.ts';
import type { Rectangle, Size } from '../../../model/layout.ts';
import { joinChanges, type Change, type Grid } from '../../../diagrams/scene/grid.ts';
import { fontRuler as ruler } from '../../../diagrams/scene/fonts.ts';
import { paintGround } from '../../../diagrams/paint/paintScene.ts';
import { clipTo, type Sheet } from '../../../diagrams/paint/pen.ts';
import type { Theme } from '../../../diagrams/paint/theme.ts';
import { fitView, getSight, type View } from '../../../diagrams/view.ts';
import { createCanvasPen, type CanvasPen } from './canvasPen.tsx';
import { createFrameLimit } from './frameLimit.ts';

interface MovedLook<Item> {
  readonly before: ReadonlySet<Item>;
  readonly now: readonly Item[];
}

/** What the layers paint. */
export interface Painting<Item> {
  readonly grid: Pick<Grid<Item>, 'find' | 'count'>;
  /** All of them, from back to front. */
  readonly items: readonly Item[];
  readonly boundaries: Rectangle | undefined;
  /** Paints some of the items on whatever is there already. */
  readonly paint: (sheet: Sheet<CanvasPen>, items: readonly Item[]) => void;
}

interface Stock<Item> extends Painting<Item> {
  readonly theme: Theme;
}

/** Paints what changes with every frame of a gesture, above the rest. */
type Overlay = (picture: Sheet<CanvasPen>) => void;

/**
 * The canvases of a diagram, from back to front. `whole` holds the entire diagram, `still` what is in sight and doesn't
 * move, `moving` what a gesture changes. The view is a plain record beside them: input changes it, one frame draws it.
 */
export interface Layers<Item> {
  /** The second argument says how its scene differs from the one before. */
  readonly setStock: (stock: Stock<Item>, changed: Change) => void;
  readonly getView: () => View;
  readonly setView: (view: View) => void;
  readonly getSize: () => Size;
  /** Items that a gesture changes, and how they look now. */
  readonly setMoved: (moved: MovedLook<Item> | undefined) => void;
  readonly setOverlay: (overlay: Overlay | undefined) => void;
  /** Whether the picture is complete: sharp, and nothing waits to be painted. */
  readonly isSharp: () => boolean;
  readonly dispose: () => void;
}

/** Slides have to end before the picture is made sharp again. */
const restTime = 100;
const levels = [0.1, 0.25, 0.3, 0.45, 0.6, 1];

export const createLayers = <Item,>(host: HTMLElement, onView: (view: View) => void): Layers<Item> => {
  const whole = addCanvas(host, 'whole', { alpha: false });
  const still = addCanvas(host, 'still', { alpha: false });
  const above = addCanvas(host, 'moving');

  const limit = createFrameLimit();

  let stock: Stock<Item> | undefined;
  let view: View = { x: 0, y: 0, zoom: 1 };
  let size: Size = { width: 0, height: 0 };
  let pixelRatio = 1;
  let moved: MovedLook<Item> | undefined;
  /** Few things are painted anew in each frame, with the moved ones among them, just as they will stand. */
  let isMovedInStill = false;
  let overlay: Overlay | undefined;

  /** What the canvases no longer show as it is. */
  let stale: Change = 'nothing';
  let staleInWhole: Change = 'everything';
  let isViewMoved = false;
  let isOverlayChanged = false;
  let isMoved = false;
  let isSliding = false;
  let frame = 0;
  let restTimer = 0;
  let idle = 0;
  let warming = 0;
  let isDisposed = false;
  /** The views that the canvases were painted for. */
  let wholeView: View | undefined;
  let stillView: View = view;

  const request = (): void => {
    if (frame === 0 && size.width > 0) frame = requestAnimationFrame(draw);
  };

  const draw = (time: number): void => {
    frame = 0;
    if (!stock) return;
    const sight = getSight(view, size);
    const things = stock.grid.count(sight);
    isMovedInStill = things < limit.get() / 5;
    const isEdited = stale !== 'nothing';
    const isNewPicture = stale === 'everything' || (isEdited && (isViewMoved || isSliding || moved !== undefined));
    const mustRepaint = isNewPicture || (isMoved && isMovedInStill) || (isViewMoved && things < limit.get());
    limit.noteFrame(time, isViewMoved && !isEdited ? things : undefined);

    if (mustRepaint) {
      paintStill(stock.grid.find(sight));
    } else if (typeof stale === 'object') {
      paintPart(still, view, stale);
    } else if (isViewMoved) {
      isSliding = true;
      place(still, stillView);
      clearTimeout(restTimer);
      restTimer = window.setTimeout(sharpen, restTime);
    }
    if (wholeView) place(whole, wholeView);
    if (isOverlayChanged || isMoved || (hasOverlay() && (isViewMoved || isEdited))) paintOverlay();
    stale = 'nothing';
    isMoved = false;
    isViewMoved = false;
    isOverlayChanged = false;
  };

  const sharpen = (): void => {
    stale = 'everything';
    request();
  };

  const getPicture = (canvas: Layer, from: Stock<Item>, shown: View): Sheet<CanvasPen> => ({
    pen: canvas.pen,
    view: shown,
    size,
    pixelRatio,
    theme: from.theme,
    ruler,
  });

  const paint = (canvas: Layer, shown: View, items: readonly Item[]): void => {
    if (!stock) return;
    const picture = getPicture(canvas, stock, shown);
    paintGround(picture);
    stock.paint(picture, items);
  };

  /** What an edit changed, with all that reaches into its place. Around it the picture stays as it is. */
  const paintPart = (canvas: Layer, shown: View, area: Rectangle): void => {
    if (!stock) return;
    const reach = outreach * (1 + 1 / shown.zoom);
    canvas.pen.save();
    clipTo({ pen: canvas.pen, view: shown, pixelRatio }, enlarge(area, reach));
    // An import changes all, and most of that is out of sight.
    const seen = getOverlap(enlarge(area, 2 * reach), enlarge(getSight(shown, size), reach));
    if (seen) paint(canvas, shown, stock.grid.find(seen));
    canvas.pen.restore();
  };

  const paintStill = (things: readonly Item[]): void => {
    paint(still, view, getStillItems(things));
    stillView = view;
    isSliding = false;
    clearTimeout(restTimer);
    still.element.style.transform = '';
  };

  const getStillItems = (things: readonly Item[]): readonly Item[] => {
    if (!moved) return things;
    const { before, now } = moved;
    const rest = things.filter((item) => !before.has(item));

    return isMovedInStill ? [...rest, ...now] : rest;
  };

  const hasOverlay = (): boolean => overlay !== undefined || (moved !== undefined && !isMovedInStill);

  const place = ({ element }: Layer, painted: View): void => {
    const scale = view.zoom / painted.zoom;
    const x = painted.x * scale - view.x;
    const y = painted.y * scale - view.y;
    element.style.transform = `matrix(${scale}, 0, 0, ${scale}, ${x}, ${y})`;
  };

  const paintOverlay = (): void => {
    if (!stock) return;
    above.element.style.visibility = hasOverlay() ? 'visible' : 'hidden';
    if (!hasOverlay()) return;
    above.pen.setTransform(1, 0, 0, 1, 0, 0);
    above.pen.clearRect(0, 0, Math.ceil(size.width * pixelRatio), Math.ceil(size.height * pixelRatio));
    const picture = getPicture(above, stock, view);
    if (moved && !isMovedInStill) stock.paint(picture, moved.now);
    overlay?.(picture);
  };

  /** Only diagrams that are too large for one frame ever show it. */
  const paintWholeWhenIdle = (): void => {
    cancelIdleCallback(idle);
    idle = requestIdleCallback(
      () => {
        if (!stock || size.width === 0) return;
        const isSmall = stock.items.length < limit.get() / 2;
        if (isSmall) return;
        const fitted = fitView(stock.boundaries, size);
        if (typeof staleInWhole === 'object' && wholeView && isSameView(fitted, wholeView)) {
          paintPart(whole, wholeView, staleInWhole);
        } else {
          paint(whole, fitted, stock.items);
        }
        wholeView = fitted;
        staleInWhole = 'nothing';
        place(whole, wholeView);
      },
      { timeout: 2000 },
    );
  };

  /**
   * The first picture at each level of detail takes longest. So each is made once, small, where nobody sees it, and box
   * by box: one may have thousands of rows.
   */
  function* warmUp(): Sliced<void> {
    if (!stock) return;
    const pen = createCanvasPen(document.createElement('canvas'));
    const { paint: paintSome, items: all } = stock;
    const items = all.length > 100 ? [...all.slice(0, 50), ...all.slice(-50)] : all;
    for (const zoom of levels) {
      const picture = { ...getPicture(whole, stock, { x: 0, y: 0, zoom }), pen };
      paintGround(picture);
      for (const item of items) {
        if (isDisposed) return;
        paintSome(picture, [item]);
        yield;
      }
    }
  }

  const resize = (): void => {
    const { clientWidth: width, clientHeight: height } = host;
    if (width === size.width && height === size.height && pixelRatio === devicePixelRatio) return;
    size = { width, height };
    pixelRatio = devicePixelRatio;
    limit.reset(pixelRatio);
    for (const { element } of [whole, still, above]) {
      element.width = Math.round(width * pixelRatio);
      element.height = Math.round(height * pixelRatio);
    }
    wholeView = undefined;
    stale = 'everything';
    paintWholeWhenIdle();
    // Now, not in the next frame: a canvas is empty after its size has changed.
    cancelAnimationFrame(frame);
    draw(performance.now());
  };
  const observer = new ResizeObserver(resize);
  observer.observe(host);
  resize();

  return {
    setStock: (next, changed) => {
      const change = stock?.theme === next.theme ? changed : 'everything';
      if (!stock) warming = requestIdleCallback(() => void inSlices(warmUp(), createBreather()));
      stock = next;
      if (change === 'nothing') return;
      stale = joinChanges(stale, change);
      staleInWhole = joinChanges(staleInWhole, change);
      paintWholeWhenIdle();
      request();
    },
    getView: () => view,
    setView: (next) => {
      if (isSameView(next, view)) return;
      view = next;
      isViewMoved = true;
      request();
      onView(view);
    },
    getSize: () => size,
    setMoved: (next) => {
      if (!next && !moved) return;
      // The first step takes the items out of the picture, the last one puts them back.
      if (!next || !moved) stale = 'everything';
      moved = next;
      isMoved = true;
      request();
    },
    setOverlay: (next) => {
      if (!next && !overlay) return;
      overlay = next;
      isOverlayChanged = true;
      request();
    },
    isSharp: () => stock !== undefined && frame === 0 && !isSliding && stale === 'nothing',
    dispose: () => {
      isDisposed = true;
      observer.disconnect();
      cancelAnimationFrame(frame);
      cancelIdleCallback(idle);
      cancelIdleCallback(warming);
      clearTimeout(restTimer);
      for (const { element } of [whole, still, above]) element.remove();
    },
  };
};

/** How far marks and names may stand out of what they belong to: in canvas units, and as much again in pixels. */
const outreach = 24;

const isSameView = (one: View, other: View): boolean =>
  one.x === other.x && one.y === other.y && one.zoom === other.zoom;

interface Layer {
  readonly element: HTMLCanvasElement;
  readonly pen: CanvasPen;
}

const addCanvas = (host: HTMLElement, name: string, settings?: CanvasRenderingContext2DSettings): Layer => {
  const element = document.createElement('canvas');
  element.dataset['layer'] = name;
  element.setAttribute('aria-hidden', 'true');
  element.style.cssText = 'position: absolute; inset: 0; width: 100%; height: 100%; transform-origin: 0 0';
  host.append(element);
  const pen = createCanvasPen(element, settings);

  return { element, pen };
};
