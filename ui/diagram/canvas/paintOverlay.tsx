/*
 * Paints the passing layer over the diagram: the hovered box in its active look, the veil and dots
 * of the hovered row, then the marks of gestures and focus. All of it comes from one content
 * object, of which undefined parts count as absent.
 */
import { getRowOffset, rowHeight, rowsTop } from '../../../diagrams/scene/boxGeometry.ts';
import { canBeJoined, getAnchorDistance, readableZoom } from '../../../diagrams/scene/hitTest.ts';
import type { OverlayContent } from './gesture.ts';
import { paintItems, type PaintSettings } from '../../../diagrams/paint/paintScene.ts';
import { switchToCanvasUnits, type Picture } from '../../../diagrams/paint/pen.ts';
import { paintMarks } from '../stage/paintMarks.tsx';
import type { CanvasPen } from '../stage/canvasPen.tsx';

export const isEmptyOverlay = (content: OverlayContent): boolean =>
  Object.values(content).every((part) => part === undefined);

export const paintOverlay = (picture: Picture<CanvasPen>, content: OverlayContent, settings: PaintSettings): void => {
  const { view } = picture;
  const { hover } = content;
  // A box that is already highlighted isn't painted a second time here.
  const isButtonless = hover && !picture.highlights.items.has(hover.box.id);
  if (isButtonless && view.zoom >= readableZoom) {
    paintItems(picture, [hover.box], { ...settings, activeBoxId: hover.box.id });
  }
  // The veil and marks below are given in canvas units, so this has to come before them.
  switchToCanvasUnits(picture);
  if (hover && view.zoom >= readableZoom) paintHover(picture, hover);
  paintMarks(picture, content);
};

/** A veil over the row, and beside it the dots from which relationships are drawn. */
const paintHover = (
  { pen, theme, view }: Picture<CanvasPen>,
  { box, row, hasDots }: NonNullable<OverlayContent['hover']>,
): void => {
  if (row === undefined) return;
  const { x, y, width, height } = box;
  const level = y + getRowOffset(box, row);
  // A row that is scrolled partly out of sight gets a veil just for its visible part, and none
  // when nothing of it is left.
  const top = Math.max(y + rowsTop, level);
  const bottom = Math.min(y + height - 1, level + rowHeight);
  if (bottom <= top) return;

  pen.fillStyle = theme.hover;
  pen.fillRect(x + 1, top, width - 2, bottom - top);
  if (!hasDots || !canBeJoined(box)) return;
  // Zoomed out, the dots keep their size on the page: at zoom 0.5 the radius is 7 canvas units,
  // which is 3.5 pixels. Above zoom 1 they grow with the boxes.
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
