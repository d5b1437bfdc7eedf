import type { Rectangle, Size } from '../../model/layout.ts';
import type { TextRuler } from '../scene/textRuler.ts';
import type { Highlights } from '../scene/highlights.ts';
import type { LineNames } from '../scene/lineNames.ts';
import type { Theme } from './theme.ts';
import type { View } from '../view.ts';

/** The functions of a canvas that diagrams use. They can also be used to write an SVG file. */
export interface Pen {
  /** Only colours are used, although a canvas also accepts gradients. */
  fillStyle: string | object;
  strokeStyle: string | object;
  lineWidth: number;
  lineCap: 'butt' | 'round' | 'square';
  lineJoin: 'miter' | 'round' | 'bevel';
  /** The opacity from 0 to 1 for everything that is painted afterwards. */
  globalAlpha: number;
  font: string;
  textAlign: 'left' | 'right' | 'center' | 'start' | 'end';
  /** Kerning is disabled, since texts are measured by adding the widths of letters. */
  fontKerning?: 'none' | 'auto' | 'normal';

  save(): void;
  restore(): void;
  setTransform(a: number, b: number, c: number, d: number, e: number, f: number): void;
  translate(x: number, y: number): void;
  scale(x: number, y: number): void;
  rotate(angle: number): void;

  /** Sets the lengths of dashes and gaps. An empty list gives a continuous line. */
  setLineDash(lengths: number[]): void;

  beginPath(): void;
  moveTo(x: number, y: number): void;
  lineTo(x: number, y: number): void;
  quadraticCurveTo(viaX: number, viaY: number, x: number, y: number): void;
  bezierCurveTo(firstX: number, firstY: number, secondX: number, secondY: number, x: number, y: number): void;
  closePath(): void;
  arc(x: number, y: number, radius: number, from: number, to: number): void;
  arcTo(x: number, y: number, toX: number, toY: number, radius: number): void;
  rect(x: number, y: number, width: number, height: number): void;
  roundRect(x: number, y: number, width: number, height: number, radii: number | number[]): void;
  fill(): void;
  stroke(): void;
  clip(): void;

  fillRect(x: number, y: number, width: number, height: number): void;
  fillText(text: string, x: number, y: number): void;
  /** @param outline a path in the notation of SVG */
  strokeOutline(outline: string): void;
  /** @returns whether the image was available */
  drawImageAt(address: string, area: Rectangle): boolean;
}

/** The data for painting a picture of any kind of diagram. */
export interface Sheet<ItsPen extends Pen = Pen> {
  readonly pen: ItsPen;
  readonly view: View;
  /** The size in pixels of the page. */
  readonly size: Size;
  /** The number of screen pixels for each pixel of the page. */
  readonly pixelRatio: number;
  /** The zoom at which a picture is read, if it has more details than that shows: names of containers are as large as it needs. */
  readonly readingZoom?: number | undefined;
  readonly theme: Theme;
  readonly ruler: TextRuler;
}

/** A picture of entities and their relationships. */
export interface Picture<ItsPen extends Pen = Pen> extends Sheet<ItsPen> {
  readonly highlights: Highlights;
  /** Undefined if lines show no names. */
  readonly lineNames: LineNames | undefined;
}

/** The same picture for names that are read at its reading zoom. Everything stays at its place. */
export const toReadingZoom = <ItsPicture extends Sheet>(picture: ItsPicture): ItsPicture => {
  const { view, pixelRatio, readingZoom = view.zoom } = picture;
  const share = readingZoom / view.zoom;
  if (share >= 1) return picture;
  return {
    ...picture,
    view: { x: view.x * share, y: view.y * share, zoom: readingZoom },
    pixelRatio: pixelRatio / share,
  };
};

/** Sets the transformation for coordinates of the canvas, as the view shows them. */
export const switchToCanvasUnits = ({ pen, view, pixelRatio }: Pick<Sheet, 'pen' | 'view' | 'pixelRatio'>): void => {
  const scale = view.zoom * pixelRatio;
  pen.setTransform(scale, 0, 0, scale, -Math.round(view.x * pixelRatio), -Math.round(view.y * pixelRatio));
};

/**
 * Limits all changes to this area until the pen is restored. It consists of whole pixels, since its edge would be
 * visible otherwise.
 */
export const clipTo = (place: Pick<Sheet, 'pen' | 'view' | 'pixelRatio'>, area: Rectangle): void => {
  const { pen, view, pixelRatio } = place;
  const scale = view.zoom * pixelRatio;
  const left = Math.floor(area.x * scale);
  const top = Math.floor(area.y * scale);
  const right = Math.ceil((area.x + area.width) * scale);
  const bottom = Math.ceil((area.y + area.height) * scale);
  switchToScreenPixels(place);
  pen.beginPath();
  pen.rect(left - Math.round(view.x * pixelRatio), top - Math.round(view.y * pixelRatio), right - left, bottom - top);
  pen.clip();
};

/** Sets the transformation for whole pixels of the screen. */
export const switchToScreenPixels = ({ pen }: Pick<Sheet, 'pen'>): void => pen.setTransform(1, 0, 0, 1, 0, 0);
