import type { Path } from '../../../diagrams/geometry/line.ts';
import type { Point } from '../../../model/layout.ts';
import { getRowOffset, rowHeight, rowsTop } from '../../../diagrams/scene/boxGeometry.ts';
import { getAnchorDistance, readableZoom } from '../../../diagrams/scene/hitTest.ts';
import type { OverlayContent } from './gesture.ts';
import { trace } from '../../../diagrams/paint/paintLines.ts';
import { paintItems, type PaintSettings } from '../../../diagrams/paint/paintScene.ts';
import { switchToCanvasUnits, type Picture } from '../../../diagrams/paint/pen.ts';
import { fonts } from '../../../diagrams/scene/fonts.ts';
import type { CanvasPen } from './canvasPen.tsx';

export const isEmptyOverlay = (content: OverlayContent): boolean =>
  Object.values(content).every((part) => part === undefined);

export const paintOverlay = (picture: Picture<CanvasPen>, content: OverlayContent, settings: PaintSettings): void => {
  const { pen, view, theme } = picture;
  const pixel = 1 / view.zoom;
  const { hover, focus, dropArea, dropLine, newLine, frame, dragged } = content;
  const isButtonless = hover && !picture.highlights.items.has(hover.box.id);
  if (isButtonless && view.zoom >= readableZoom) {
    paintItems(picture, [hover.box], { ...settings, activeBoxId: hover.box.id });
  }
  switchToCanvasUnits(picture);
  if (hover && view.zoom >= readableZoom) paintHover(picture, hover);

  pen.strokeStyle = theme.accent;
  pen.lineWidth = 2 * pixel;
  if (focus) {
    pen.beginPath();
    const distance = 3 * pixel;
    pen.roundRect(focus.x - distance, focus.y - distance, focus.width + 2 * distance, focus.height + 2 * distance, 7);
    pen.stroke();
  }
  if (dropLine) strokePath(picture, dropLine);
  if (newLine) strokePath(picture, newLine);
  if (dropArea) {
    pen.setLineDash([6 * pixel, 4 * pixel]);
    pen.strokeRect(dropArea.x + 3, dropArea.y + 3, dropArea.width - 6, dropArea.height - 6);
    pen.setLineDash([]);
  }
  if (frame) {
    pen.fillStyle = theme.hover;
    pen.lineWidth = pixel;
    pen.fillRect(frame.x, frame.y, frame.width, frame.height);
    pen.strokeRect(frame.x, frame.y, frame.width, frame.height);
  }
  if (dragged) paintDragged(picture, dragged);
};

/** As large as at 100 %, whatever the zoom. */
const paintDragged = (
  { pen, view, theme, ruler }: Picture<CanvasPen>,
  { x, y, text }: Point & { readonly text: string },
): void => {
  pen.save();
  pen.translate(x, y);
  pen.scale(1 / view.zoom, 1 / view.zoom);
  pen.translate(15, 15);
  pen.beginPath();
  pen.roundRect(0, 0, ruler.measure(text, 'name') + 16, 24, 5);
  pen.fillStyle = theme.box;
  pen.strokeStyle = theme.accent;
  pen.lineWidth = 1;
  pen.fill();
  pen.stroke();
  pen.fillStyle = theme.text;
  pen.font = fonts.name;
  pen.fillText(text, 8, 16);
  pen.restore();
};

const strokePath = ({ pen }: Picture<CanvasPen>, path: Path): void => {
  pen.beginPath();
  trace(pen, path);
  pen.stroke();
};

/** A veil over the row, and beside it the dots from which relationships are drawn. */
const paintHover = (
  { pen, theme, view }: Picture<CanvasPen>,
  { box, row, hasDots }: NonNullable<OverlayContent['hover']>,
): void => {
  if (row === undefined) return;
  const { x, y, width, height } = box;
  const level = y + getRowOffset(box, row);
  const top = Math.max(y + rowsTop, level);
  const bottom = Math.min(y + height - 1, level + rowHeight);
  if (bottom <= top) return;

  pen.fillStyle = theme.hover;
  pen.fillRect(x + 1, top, width - 2, bottom - top);
  if (!hasDots) return;
  const scale = Math.min(1, view.zoom);
  const distance = getAnchorDistance(view.zoom);
  pen.lineWidth = 1.5 / scale;
  pen.strokeStyle = theme.accent;
  pen.fillStyle = theme.box;
  for (const centre of [x - distance, x + width + distance]) {
    pen.beginPath();
    pen.arc(centre, (top + bottom) / 2, 3.5 / scale, 0, 2 * Math.PI);
    pen.fill();
    pen.stroke();
  }
};
