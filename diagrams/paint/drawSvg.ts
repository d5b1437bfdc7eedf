import { getDrawing, type DrawingRequest } from '../drawing.ts';
import { getColorText } from '../scene/sceneBoxes.ts';
import { themes, withGround } from './theme.ts';
import { writeSvg, type SvgLook } from './writeSvg.ts';

/** A whole diagram of any kind as the text of an SVG file. Empty where there is nothing to see. */
export const drawSvg = (request: DrawingRequest & Partial<SvgLook>): string => {
  const drawing = getDrawing(request);
  if (drawing.isEmpty) return '';

  const theme = withGround(request.theme ?? themes.light, getColorText(request.layout.erdBackgroundColor));
  return writeSvg(drawing, { ...request, theme });
};
