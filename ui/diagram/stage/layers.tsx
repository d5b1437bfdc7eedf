import { createBreather, inSlices } from '../../../common/breathe.ts';
import { joinChanges, type Change } from '../../../diagrams/scene/grid.ts';
import type { Sheet } from '../../../diagrams/paint/pen.ts';
import type { Theme } from '../../../diagrams/paint/theme.ts';
import { getSight, isSameView, type View } from '../../../diagrams/view.ts';
import type { Size } from '../../../model/layout.ts';
import type { CanvasPen } from './canvasPen.tsx';
import { createFrameLimit } from './frameLimit.ts';
import { addLayer, getSheet, paintLayer, paintPart, slideLayer, type Painting, type ShownPainting } from './layer.tsx';
import { warmUp } from './warmUp.tsx';
import { createWholeLayer } from './wholeLayer.tsx';

interface MovedLook<Item> {
  readonly before: ReadonlySet<Item>;
  readonly now: readonly Item[];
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

export const createLayers = <Item,>(host: HTMLElement, onView: (view: View) => void): Layers<Item> => {
  const limit = createFrameLimit();
  const stop = new AbortController();

  let stock: Stock<Item> | undefined;
  let view: View = { x: 0, y: 0, zoom: 1 };
  let size: Size = { width: 0, height: 0 };
  let pixelRatio = 1;
  const getShown = (): ShownPainting<Item> | undefined => stock && { ...stock, view, size, pixelRatio };

  const whole = createWholeLayer(host, { limit, getShown });
  const still = addLayer(host, 'still', { alpha: false });
  const above = addLayer(host, 'moving');

  let moved: MovedLook<Item> | undefined;
  /** Few things are painted anew in each frame, with the moved ones among them, just as they will stand. */
  let isMovedInStill = false;
  let overlay: Overlay | undefined;

  /** What the canvases no longer show as it is. */
  let stale: Change = 'nothing';
  let isViewMoved = false;
  let isOverlayChanged = false;
  let isMoved = false;
  let isSliding = false;
  let frame = 0;
  let restTimer = 0;
  let warming = 0;
  /** The view that the still canvas was painted for. */
  let stillView: View = view;

  const request = (): void => {
    if (frame === 0 && size.width > 0) frame = requestAnimationFrame(draw);
  };

  const draw = (time: number): void => {
    frame = 0;
    const shown = getShown();
    if (!shown) return;
    const sight = getSight(view, size);
    const things = shown.grid.count(sight);
    isMovedInStill = things < limit.get() / 5;
    const isEdited = stale !== 'nothing';
    const isNewPicture = stale === 'everything' || (isEdited && (isViewMoved || isSliding || moved !== undefined));
    const mustRepaint = isNewPicture || (isMoved && isMovedInStill) || (isViewMoved && things < limit.get());
    limit.recordFrame(time, isViewMoved && !isEdited ? things : undefined);

    if (mustRepaint) paintStill(shown, shown.grid.find(sight));
    else if (typeof stale === 'object') paintPart(still, shown, stale);
    else if (isViewMoved) slideStill();
    whole.showAt(view);
    if (isOverlayChanged || isMoved || (hasOverlay() && (isViewMoved || isEdited))) paintOverlay(shown);
    stale = 'nothing';
    isMoved = false;
    isViewMoved = false;
    isOverlayChanged = false;
  };

  const paintStill = (shown: ShownPainting<Item>, things: readonly Item[]): void => {
    paintLayer(still, shown, getStillItems(things));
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

  /** Too much is in sight to paint it in each frame: what is there already moves, and is painted once it rests. */
  const slideStill = (): void => {
    isSliding = true;
    slideLayer(still, { from: stillView, to: view });
    whole.prepare();
    clearTimeout(restTimer);
    restTimer = window.setTimeout(() => {
      stale = 'everything';
      request();
    }, restTime);
  };

  const hasOverlay = (): boolean => overlay !== undefined || (moved !== undefined && !isMovedInStill);

  const paintOverlay = (shown: ShownPainting<Item>): void => {
    const { element, pen } = above;
    element.style.visibility = hasOverlay() ? 'visible' : 'hidden';
    if (!hasOverlay()) return;
    pen.setTransform(1, 0, 0, 1, 0, 0);
    pen.clearRect(0, 0, Math.ceil(size.width * pixelRatio), Math.ceil(size.height * pixelRatio));
    const sheet = getSheet(pen, shown);
    if (moved && !isMovedInStill) shown.paint(sheet, moved.now);
    overlay?.(sheet);
  };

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
    stale = 'everything';
    whole.clear();
    // Now, not in the next frame: a canvas is empty after its size has changed.
    cancelAnimationFrame(frame);
    draw(performance.now());
  };
  const observer = new ResizeObserver(resize);
  observer.observe(host);
  resize();

  const warmUpLater = (): void => {
    warming = requestIdleCallback(() => {
      const shown = getShown();
      if (shown) void inSlices(warmUp(shown, stop.signal), createBreather());
    });
  };

  return {
    setStock: (next, changed) => {
      const change = stock?.theme === next.theme ? changed : 'everything';
      if (!stock) warmUpLater();
      stock = next;
      if (change === 'nothing') return;
      stale = joinChanges(stale, change);
      whole.change(change);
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
    getSize: () => {
      // The observer only tells a new size with the next frame.
      resize();

      return size;
    },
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
      stop.abort();
      observer.disconnect();
      cancelAnimationFrame(frame);
      cancelIdleCallback(warming);
      clearTimeout(restTimer);
      whole.dispose();
      for (const { element } of [still, above]) element.remove();
    },
  };
};
