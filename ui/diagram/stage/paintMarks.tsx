/*
 * Draws the marks of a gesture in canvas units, the later ones over the earlier ones, and the
 * labels last. Stroke colour and line width are set on the pen once and carry over from mark to
 * mark, so the order of the steps matters. Labels change the pen's transform too, and put
 * everything back.
 */
import type { Path } from '../../../diagrams/geometry/line.ts';
import { trace } from '../../../diagrams/paint/paintLines.ts';
import { switchToCanvasUnits, type Sheet } from '../../../diagrams/paint/pen.ts';
import { fonts } from '../../../diagrams/scene/fonts.ts';
import type { Point } from '../../../model/layout.ts';
import type { CanvasPen } from './canvasPen.tsx';
import type { Marks } from './gesture.ts';

/** What gestures and keys show on every kind of diagram. */
export const paintMarks = (picture: Sheet<CanvasPen>, marks: Marks): void => {
  const { pen, view, theme } = picture;
  const { focus, dropArea, dropLine, newLine, endNames = [], frame, dragged } = marks;
  // At zoom 2 this is 0.5, so a line of 2 * pixel stays 2 wide on the screen.
  const pixel = 1 / view.zoom;
  switchToCanvasUnits(picture);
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
    // Without this, the outline of the frame and the labels would be dashed too.
    pen.setLineDash([]);
  }
  if (frame) {
    pen.fillStyle = theme.hover;
    pen.lineWidth = pixel;
    pen.fillRect(frame.x, frame.y, frame.width, frame.height);
    pen.strokeRect(frame.x, frame.y, frame.width, frame.height);
  }
  for (const name of endNames) paintDragged(picture, name);
  if (dragged) paintDragged(picture, dragged);
};

/** Paints what is dragged as large as at 100 %, whatever the zoom. */
const paintDragged = (
  { pen, view, theme, ruler }: Sheet<CanvasPen>,
  { x, y, text }: Point & { readonly text: string },
): void => {
  // Each label moves and scales the pen: without save and restore, the next one would start from
  // there.
  pen.save();
  pen.translate(x, y);
  pen.scale(1 / view.zoom, 1 / view.zoom);
  // Comes after the scaling, so the label keeps the same distance from its point at every zoom.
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

const strokePath = ({ pen }: Sheet<CanvasPen>, path: Path): void => {
  pen.beginPath();
  trace(pen, path);
  pen.stroke();
};
