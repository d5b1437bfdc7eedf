import type { Size } from '../../model/layout.ts';
import { getDrawing, type DrawingRequest } from '../drawing.ts';
import { getColorText } from '../scene/sceneBoxes.ts';
import { themes, withGround } from './theme.ts';
import { writeSvg, type SvgLook } from './writeSvg.ts';

interface SvgRequest extends DrawingRequest, Partial<SvgLook> {
  /** The room on paper: names of containers can be read there without a magnifier. */
  readonly paper?: Size;
}

/** Draws a whole diagram of any kind as an SVG file. The text is empty if there is nothing to draw. */
export const drawSvg = ({ paper, ...request }: SvgRequest): string => {
  const drawing = getDrawing(request);
  if (drawing.isEmpty) return '';

  const theme = withGround(request.theme ?? themes.light, getColorText(request.layout.erdBackgroundColor));
  const { width, height } = drawing.area;
  const readingZoom = paper && Math.min(paper.width / width, paper.height / height);
  return writeSvg(drawing, { readingZoom, ...request, theme });
};
