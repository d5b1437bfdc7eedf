import { joinChanges, type Change } from '../../../diagrams/scene/grid.ts';
import { fitView, isSameView, type View } from '../../../diagrams/view.ts';
import type { FrameLimit } from './frameLimit.ts';
import { addLayer, paintLayer, paintPart, slideLayer, type Layer, type ShownPainting } from './layer.tsx';

/** The entire diagram, behind what is painted for the view. Only diagrams that are too large for one frame show it. */
export interface WholeLayer extends Layer {
  /** Paints what has changed as soon as the window has nothing else to do. */
  readonly change: (changed: Change) => void;
  /** The canvas has another size, and is empty. */
  readonly clear: () => void;
  readonly showAt: (view: View) => void;
  /** The picture is needed now, since a frame turned out to take longer than expected. */
  readonly prepare: () => void;
  readonly dispose: () => void;
}

export const createWholeLayer = <Item,>(
  host: HTMLElement,
  { limit, getShown }: { readonly limit: FrameLimit; readonly getShown: () => ShownPainting<Item> | undefined },
): WholeLayer => {
  const layer = addLayer(host, 'whole', { alpha: false });
  let stale: Change = 'everything';
  let paintedView: View | undefined;
  let idle = 0;

  const paint = (): void => {
    idle = 0;
    const shown = getShown();
    if (!shown || shown.size.width === 0 || shown.items.length < limit.get() / 2) return;

    const view = fitView(shown.boundaries, shown.size);
    if (typeof stale === 'object' && paintedView && isSameView(view, paintedView)) {
      paintPart(layer, { ...shown, view }, stale);
    } else {
      paintLayer(layer, { ...shown, view }, shown.items);
    }
    paintedView = view;
    stale = 'nothing';
    showAt(shown.view);
  };

  const showAt = (view: View): void => {
    // A canvas is black until something is painted.
    layer.element.style.visibility = paintedView ? 'visible' : 'hidden';
    if (paintedView) slideLayer(layer, { from: paintedView, to: view });
  };

  const change = (changed: Change): void => {
    stale = joinChanges(stale, changed);
    cancelIdleCallback(idle);
    idle = requestIdleCallback(paint, { timeout: 2000 });
  };

  return {
    ...layer,
    change,
    clear: () => {
      paintedView = undefined;
      change('everything');
    },
    showAt,
    prepare: () => {
      if (!paintedView && idle === 0) change('nothing');
    },
    dispose: () => {
      cancelIdleCallback(idle);
      layer.element.remove();
    },
  };
};
