import type { Drawing } from '../drawing.ts';
import { fontRuler as ruler } from '../scene/fonts.ts';
import { SvgPen } from './svgPen.ts';
import type { Theme } from './theme.ts';

export interface SvgLook {
  readonly theme: Theme;
  /** The scale of the file's width and height. All details are drawn at any scale. */
  readonly scale?: number | undefined;
  /** Keeps apart the ids of pictures that stand in one page. */
  readonly idPrefix?: string;
}

/** An area of a drawing as the text of an SVG file, painted as a window paints it at 100 %. */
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
