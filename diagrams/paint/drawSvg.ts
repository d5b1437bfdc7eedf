import { getDrawing, type DrawingRequest } from '../drawing.ts';
import { fontRuler as ruler } from '../scene/fonts.ts';
import { getColorText } from '../scene/sceneBoxes.ts';
import { SvgPen } from './svgPen.ts';
import { themes, withGround, type Theme } from './theme.ts';

interface SvgRequest extends DrawingRequest {
  readonly theme?: Theme;
  /** Of the file's width and height. All details are drawn at any scale. */
  readonly scale?: number;
}

/** A whole diagram of any kind as the text of an SVG file, painted as a window paints it at 100 %. */
export const drawSvg = (request: SvgRequest): string => {
  const { area, paint } = getDrawing(request);
  const theme = withGround(request.theme ?? themes.light, getColorText(request.layout.erdBackgroundColor));
  const pen = new SvgPen(area);

  pen.fillStyle = theme.canvas;
  pen.fillRect(area.x, area.y, area.width, area.height);
  paint({ pen, view: { x: area.x, y: area.y, zoom: 1 }, size: area, pixelRatio: 1, theme, ruler });

  return pen.print(request.scale);
};
