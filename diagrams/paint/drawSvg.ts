import { getDrawing, type DrawingRequest } from '../drawing.ts';
import { getColorText } from '../scene/sceneBoxes.ts';
import { themes, withGround } from './theme.ts';
import { writeSvg, type SvgLook } from './writeSvg.ts';

/** Draws a whole diagram of any kind as an SVG file. The text is empty if there is nothing to draw. */
export const drawSvg = (request: DrawingRequest & Partial<SvgLook>): string => {
  const drawing = getDrawing(request);
  if (drawing.isEmpty) return '';

  const theme = withGround(request.theme ?? themes.light, getColorText(request.layout.erdBackgroundColor));
  return writeSvg(drawing, { ...request, theme });
};
