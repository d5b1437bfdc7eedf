import type { Drawing } from '../drawing.ts';
import { fontRuler as ruler } from '../scene/fonts.ts';
import { SvgPen } from './svgPen.ts';
import type { Theme } from './theme.ts';

export interface SvgLook {
  readonly theme: Theme;
  /** The scale of the file's width and height. It doesn't affect the level of detail. */
  readonly scale?: number | undefined;
  /** A prefix for ids, so that several pictures can be on the same page. */
  readonly idPrefix?: string;
}

/** Writes an area of a drawing as an SVG file, with the same details as in a window at 100 %. */
export const writeSvg = (
  { area, paint }: Pick<Drawing, 'area' | 'paint'>,
  { theme, scale, idPrefix }: SvgLook,
): string => {
  const pen = new SvgPen(area, idPrefix);
  pen.fillStyle = theme.canvas;
  pen.fillRect(area.x, area.y, area.width, area.height);
  paint({ pen, view: { x: area.x, y: area.y, zoom: 1 }, size: area, pixelRatio: 1, theme, ruler });

  return pen.print(scale);
};

/**
 * Returns a picture as a file of its own, which can't use the page's font. A smaller size makes sure that texts don't run
 * into each other if another font is wider.
 */
export const toSvgFile = (svg: string): string => svg.replace(' style="', '$&font-size-adjust:0.49;');
