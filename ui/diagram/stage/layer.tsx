import { enlarge, getOverlap } from '../../../diagrams/geometry/rectangles.ts';
import { paintGround } from '../../../diagrams/paint/paintScene.ts';
import { clipTo, type Sheet } from '../../../diagrams/paint/pen.ts';
import type { Theme } from '../../../diagrams/paint/theme.ts';
import { fontRuler as ruler } from '../../../diagrams/scene/fonts.ts';
import type { Grid } from '../../../diagrams/scene/grid.ts';
import { getSight, type View } from '../../../diagrams/view.ts';
import type { Rectangle, Size } from '../../../model/layout.ts';
import { createCanvasPen, type CanvasPen } from './canvasPen.tsx';

/** One canvas of a diagram. */
export interface Layer {
  readonly element: HTMLCanvasElement;
  readonly pen: CanvasPen;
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

/** A painting in its colours, and what of it is in sight. */
export interface ShownPainting<Item> extends Painting<Item> {
  readonly theme: Theme;
  readonly view: View;
  readonly size: Size;
  readonly pixelRatio: number;
}

/** How far marks and names may stand out of what they belong to: in canvas units, and as much again in pixels. */
const outreach = 24;

export const addLayer = (host: HTMLElement, name: string, settings?: CanvasRenderingContext2DSettings): Layer => {
  const element = document.createElement('canvas');
  element.dataset['layer'] = name;
  element.setAttribute('aria-hidden', 'true');
  element.style.cssText = 'position: absolute; inset: 0; width: 100%; height: 100%; transform-origin: 0 0';
  host.append(element);
  const pen = createCanvasPen(element, settings);

  return { element, pen };
};

export const getSheet = <Item,>(pen: CanvasPen, shown: ShownPainting<Item>): Sheet<CanvasPen> => {
  const { view, size, pixelRatio, theme } = shown;
  return { pen, view, size, pixelRatio, theme, ruler };
};

/** Paints the ground, and some of the items on it. */
export const paintLayer = <Item,>({ pen }: Layer, shown: ShownPainting<Item>, items: readonly Item[]): void => {
  const sheet = getSheet(pen, shown);
  paintGround(sheet);
  shown.paint(sheet, items);
};

/** Paints what an edit changed, with all that reaches into its place. Around it the picture stays as it is. */
export const paintPart = <Item,>(layer: Layer, shown: ShownPainting<Item>, area: Rectangle): void => {
  const { pen } = layer;
  const { view, size, pixelRatio } = shown;
  const reach = outreach * (1 + 1 / view.zoom);
  pen.save();
  clipTo({ pen, view, pixelRatio }, enlarge(area, reach));
  // An import changes all, and most of that is out of sight.
  const seen = getOverlap(enlarge(area, 2 * reach), enlarge(getSight(view, size), reach));
  if (seen) paintLayer(layer, shown, shown.grid.find(seen));
  pen.restore();
};

/** Moves a picture that was painted for one view to where another one shows it. */
export const slideLayer = ({ element }: Layer, { from, to }: Readonly<Record<'from' | 'to', View>>): void => {
  const scale = to.zoom / from.zoom;
  const x = from.x * scale - to.x;
  const y = from.y * scale - to.y;
  element.style.transform = `matrix(${scale}, 0, 0, ${scale}, ${x}, ${y})`;
};
