import type { Drawing } from '../drawing.ts';
import { fontRuler as ruler } from '../scene/fonts.ts';
import { SvgPen } from './svgPen.ts';
import type { Theme } from './theme.ts';

export interface SvgLook {
  readonly theme: Theme;
  /** The scale of the file's width and height. It doesn't affect the level of detail. */
  readonly scale?: number | undefined;
  /** The picture has the details that a window shows at this zoom. */
  readonly detailZoom?: number | undefined;
  /** The scale at which it will be read. */
  readonly readingZoom?: number | undefined;
  /** A prefix for ids, so that several pictures can be on the same page. */
  readonly idPrefix?: string;
}

/** Writes an area of a drawing as an SVG file. */
export const writeSvg = (
  { area, paint }: Pick<Drawing, 'area' | 'paint'>,
  { theme, scale = 1, detailZoom: zoom = 1, readingZoom, idPrefix }: SvgLook,
): string => {
  const { x, y, width, height } = area;
  const shown = { x: x * zoom, y: y * zoom, width: width * zoom, height: height * zoom };
  const pen = new SvgPen(shown, idPrefix);
  pen.fillStyle = theme.canvas;
  pen.fillRect(shown.x, shown.y, shown.width, shown.height);
  paint({ pen, view: { x: shown.x, y: shown.y, zoom }, size: shown, pixelRatio: 1, readingZoom, theme, ruler });

  return pen.print(scale / zoom);
};

/**
 * Returns a picture as a file of its own, which can't use the page's font. A smaller size makes sure that texts don't run
 * into each other if another font is wider.
 */
export const toSvgFile = (svg: string): string => svg.replace(' style="', `$&${fontAdjustment}`);

const fontAdjustment = 'font-size-adjust:0.49;';

/** Whether a file begins as such a picture does. */
export const isSvgFile = (text: string): boolean => text.startsWith('<svg') && text.includes(fontAdjustment);
