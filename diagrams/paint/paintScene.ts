import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import { getSymbolTitle } from '../scene/referredSymbols.ts';
import type { SceneAnnotation, SceneBox, SceneContainer, SceneItem } from '../scene/sceneItems.ts';
import { annotationPadding, countHiddenRows, getTextLines, noteLineHeight } from '../scene/boxGeometry.ts';
import { wrapText } from '../scene/wrapText.ts';
import { readableZoom } from '../scene/hitTest.ts';
import { getColorText } from '../scene/sceneBoxes.ts';
import { paintIcon } from './icons.ts';
import { paintBox } from './paintBox.ts';
import { paintFarBoxes } from './paintFar.ts';
import { paintLines, paintSelectedNames } from './paintLines.ts';
import { paintScrolled } from './paintScrolled.ts';
import { getReadableScale, paintStyled, paintText, smallestText } from './paintText.ts';
import { switchToCanvasUnits, switchToScreenPixels, toReadingZoom, type Picture, type Sheet } from './pen.ts';
import { getBoxTheme, getShades } from './theme.ts';
import { fonts } from '../scene/fonts.ts';
import type { Rectangle } from '../../model/layout.ts';
import type { TextRuler } from '../scene/textRuler.ts';

/** The zoom levels from which details are painted. Below them, they are too small to be read. */
const steps = { bars: 0.22, marks: 0.28, rows: readableZoom, lineNames: 0.5 };

export interface PaintSettings {
  /** Up to this zoom, boxes are simplified, even if their details could be read. */
  readonly sketchyZoom?: number;
  /** The box that shows its buttons without being selected. */
  readonly activeBoxId?: string;
  readonly describeHiddenRows?: (count: number) => string;
}

/** Paints items in the given order, from back to front. */
export const paintItems = (picture: Picture, items: readonly SceneItem[], settings: PaintSettings = {}): void => {
  const { pen, view, theme, highlights, lineNames } = picture;
  const isNear = view.zoom >= steps.rows && view.zoom > (settings.sketchyZoom ?? 0);
  const containers = items.filter((item) => item.kind === 'container');
  const lines = items.filter((item) => item.kind === 'line');
  const boxes = bringToFront(
    items.filter((item) => item.kind === 'box'),
    highlights.items,
  );
  const annotations = items.filter((item) => item.kind === 'annotation');
  const isBehind = ({ look, symbol }: SceneAnnotation): boolean =>
    symbol.type === 'rectangle' && look.layer === 'behind';

  pen.fontKerning = 'none';
  pen.textAlign = 'left';
  switchToCanvasUnits(picture);
  for (const annotation of annotations.filter(isBehind)) paintAnnotation(picture, annotation);
  for (const container of containers) paintContainer(picture, container);
  for (const annotation of annotations) {
    if (annotation.symbol.type === 'rectangle' && !isBehind(annotation)) paintAnnotation(picture, annotation);
  }
  const findName = view.zoom >= steps.lineNames ? lineNames?.find(lines) : undefined;
  paintLines(picture, { lines, showsMarks: view.zoom >= steps.marks, findName });
  const readPicture = toReadingZoom(picture);
  for (const container of containers) paintContainerName(readPicture, container);

  if (isNear) {
    for (const box of boxes) {
      const isActive = highlights.items.has(box.id) || box.id === settings.activeBoxId;
      const hidden = countHiddenRows(box);
      const note = hidden > 0 ? settings.describeHiddenRows?.(hidden) : undefined;
      const ownPicture = box.isDimmed ? { ...picture, theme: getBoxTheme(theme, box) } : picture;
      paintBox(ownPicture, box, { shades: getShades(theme, box.color), isActive, note });
    }
  } else if (boxes.length > 0) {
    // With all details, overlapping boxes can be seen and there are only a few. So each box is painted completely
    // before the next one.
    const layers = view.zoom >= steps.rows ? boxes.map((box) => [box]) : [boxes];
    for (const layer of layers) {
      paintFarBoxes(picture, { boxes: layer, showsBars: view.zoom >= steps.bars, lines });
    }
    switchToCanvasUnits(picture);
  }
  for (const annotation of annotations) {
    if (annotation.symbol.type === 'rectangle') paintRectangleName(picture, annotation, 'enlarged');
    else paintAnnotation(picture, annotation);
  }
  if (findName) paintSelectedNames(picture, lines, findName);
};

/** Moves selected boxes in front of those that overlap them. */
const bringToFront = (boxes: readonly SceneBox[], selected: ReadonlySet<string>): readonly SceneBox[] => {
  const front = selected.size > 0 ? boxes.filter(({ id }) => selected.has(id)) : [];
  return front.length > 0 ? [...boxes.filter(({ id }) => !selected.has(id)), ...front] : boxes;
};

const dotDistance = 20;

/** Paints the background with its dots, which get fewer and disappear at smaller zooms. */
export const paintGround = (picture: Sheet): void => {
  const { pen, view, size, pixelRatio, theme } = picture;
  switchToScreenPixels(picture);
  pen.fillStyle = theme.canvas;
  // Any part of a pixel that is left out would be black.
  const width = Math.ceil(size.width * pixelRatio);
  const height = Math.ceil(size.height * pixelRatio);
  pen.fillRect(0, 0, width, height);
  if (view.zoom < 0.5) return;

  const scale = view.zoom * pixelRatio;
  const distance = dotDistance * scale;
  const dot = Math.max(1, Math.round(1.5 * pixelRatio));
  const start = (scroll: number): number => distance / 2 - ((scroll * pixelRatio) % distance) - distance;
  // The dots are painted as vertical stripes, which are covered again between the rows: thousands of single dots would
  // take most of a frame.
  pen.fillStyle = theme.dot;
  for (let x = start(view.x); x < width; x += distance) pen.fillRect(Math.round(x), 0, dot, height);
  pen.fillStyle = theme.canvas;
  for (let y = start(view.y) - distance; y < height; y += distance) {
    pen.fillRect(0, Math.round(y) + dot, width, Math.round(y + distance) - Math.round(y) - dot);
  }
};

const containerRadius = 9;

const paintContainer = ({ pen, theme, view, highlights }: Picture, container: SceneContainer): void => {
  const { id, x, y, width, height, color } = container;
  const isSelected = highlights.items.has(id);
  const shades = getShades(theme, color);
  pen.fillStyle = shades.container;
  pen.strokeStyle = isSelected ? theme.accent : shades.containerBorder;
  pen.lineWidth = (isSelected ? 2 : 1) / Math.min(1, view.zoom);
  pen.beginPath();
  pen.roundRect(x + 0.5, y + 0.5, width - 1, height - 1, containerRadius);
  pen.fill();
  pen.stroke();
};

/** Returns the scale of a container's name. */
const getNameScale = (zoom: number): number => getReadableScale(12, zoom);

/**
 * Whether an enlarged name is above the container, where it doesn't cover boxes, and in front of the container above.
 */
const isNameAbove = (zoom: number): boolean => getNameScale(zoom) > 2.5;

const paintContainerName = (picture: Picture, container: SceneContainer): void => {
  const { pen, theme, view, ruler } = picture;
  const { x, y, width, height, title, fontStyle } = container;
  const share = getNameScale(view.zoom);
  if (share * 24 > height) return;
  const isAbove = isNameAbove(view.zoom);
  // Between containers that are close together, there is only room for the text.
  const iconRoom = isAbove ? 0 : 22;
  const room = width / share - (isAbove ? 4 : 50);
  // Names with the same beginning would all be cut to the same few letters.
  if (room < 65 && ruler.measure(title, 'bold') > room) return;

  pen.save();
  if (isAbove) pen.translate(x + 2 * share, y - 7 * share);
  else pen.translate(x + 10 * share, y + 15 * share);
  pen.scale(share, share);
  // Lines have a gap here, so that none strikes the name through.
  const text = ruler.cut(title, 'bold', room);
  pen.fillStyle = isAbove ? theme.canvas : getShades(theme, container.color).container;
  pen.fillRect(-2, -9, iconRoom + ruler.measure(text, 'bold') + 4, 17);
  if (!isAbove) paintIcon(pen, 'container', { x: 0, y: -8, size: 16, color: theme.icon });
  pen.fillStyle = theme.secondary;
  paintStyled(picture, { text, x: iconRoom, y: 4, style: 'bold', fontStyle });
  pen.restore();
};

const paintAnnotation = (picture: Picture, annotation: SceneAnnotation): void => {
  if (annotation.symbol.type === 'rectangle') paintRectangle(picture, annotation);
  else paintNote(picture, annotation);
};

const paintRectangle = (picture: Picture, annotation: SceneAnnotation): void => {
  const { pen, theme, view, highlights } = picture;
  const { id, x, y, width, height, look } = annotation;
  const { rectangle } = erdConfig.decorativeSymbol;
  pen.fillStyle = getColorText(look.color) ?? rectangle.colors.background;
  pen.fillRect(x, y, width, height);
  const isSelected = highlights.items.has(id);
  if (look.border || isSelected) {
    pen.strokeStyle = isSelected ? theme.accent : (getColorText(look.borderColor) ?? rectangle.colors.border);
    pen.lineWidth = (isSelected ? 2 : 1) / Math.min(1, view.zoom);
    pen.beginPath();
    pen.rect(x, y, width, height);
    pen.stroke();
  }
  paintRectangleName(picture, annotation, 'usual');
};

/** From afar, a name is larger, but not wider than usual or than its rectangle. Then it is in front of the box above. */
const paintRectangleName = (
  { pen, theme, view, ruler }: Picture,
  annotation: SceneAnnotation,
  size: 'usual' | 'enlarged',
): void => {
  const { x, width, look, symbol } = annotation;
  const name = getRectangleName(annotation, ruler);
  if (!name || name.fontSize * view.zoom < smallestText !== (size === 'enlarged')) return;

  const fontSize = Math.max(name.fontSize, smallestText / view.zoom);
  const room = (Math.max(width, name.area.width) * erdConfig.decorativeSymbol.rectangle.fontSize) / fontSize;
  if (isTooNarrow(room, getSymbolTitle(symbol), ruler)) return;
  pen.font = fonts.name.replace(/\d+px/, `${fontSize}px`);
  pen.fillStyle = getColorText(look.fontColor) ?? theme.text;
  pen.fillText(ruler.cut(getSymbolTitle(symbol), 'name', room), x, name.area.y + name.fontSize);
};

/** Whether too little could be read of a text that is cut. */
const isTooNarrow = (room: number, text: string, ruler: TextRuler): boolean =>
  room < ruler.measure('nam…', 'name') && ruler.measure(text, 'name') > room;

/** Returns the area for the name of a rectangle, which is above it. */
export const getRectangleName = (
  { x, y, look, symbol }: SceneAnnotation,
  ruler: TextRuler,
): { readonly area: Rectangle; readonly fontSize: number } | undefined => {
  if (symbol.type !== 'rectangle' || !symbol.name) return undefined;
  const usualSize = erdConfig.decorativeSymbol.rectangle.fontSize;
  const fontSize = Number(look.fontSize) || usualSize;
  const height = 1.3 * fontSize + Math.max(2, 0.1 * fontSize);
  const width = (ruler.measure(getSymbolTitle(symbol), 'name') * fontSize) / usualSize;

  return { area: { x, y: y - height, width, height }, fontSize };
};

const paintNote = (picture: Picture, annotation: SceneAnnotation): void => {
  const { pen, theme, view, ruler, highlights } = picture;
  const { id, x, y, width, height, look, fontStyle } = annotation;
  const isSelected = highlights.items.has(id);
  const border = getColorText(look.color);
  pen.fillStyle = theme.note;
  pen.strokeStyle = isSelected ? theme.accent : (border ?? theme.line);
  pen.lineWidth = (isSelected ? 2 : 1) / Math.min(1, view.zoom);
  pen.beginPath();
  pen.roundRect(x + 0.5, y + 0.5, width - 1, height - 1, 3);
  pen.fill();
  pen.stroke();
  pen.fillStyle = theme.secondary;
  if (view.zoom < steps.rows) return paintFarNote(picture, annotation);

  const lines = getTextLines(annotation, ruler);
  const bottom = y + height + noteLineHeight;
  paintScrolled(picture, annotation, { x, y: y + 1, width, height: height - 2 }, () =>
    paintText(picture, { lines, x: x + annotationPadding, y: y + 18 - annotation.scroll, bottom, fontStyle }),
  );
};

/** From afar, the text of a note is larger, and has narrow margins. */
const paintFarNote = (picture: Picture, { x, y, width, height, text, fontStyle }: SceneAnnotation): void => {
  const { pen, view, ruler } = picture;
  const margin = 3;
  const usual = getNameScale(view.zoom);
  const layOut = (share: number) => {
    const room = width / share - 2 * margin;
    return { share, room, lines: wrapText({ text, room, ruler, fontStyle }) };
  };
  const isWhole = ({ share, lines }: ReturnType<typeof layOut>): boolean =>
    11 + (lines.length - 1) * noteLineHeight <= height / share - 2;
  // Rather a whole text that is smaller than its first words: at worst as small as it is when all details are painted.
  const shares = [usual, 0.85 * usual, 0.7 * usual, ...(view.zoom >= steps.marks ? [1] : [])];
  const { share, room, lines } = shares.map(layOut).find(isWhole) ?? layOut(usual);
  if (isTooNarrow(room, text, ruler)) return;

  pen.save();
  pen.translate(x, y);
  pen.scale(share, share);
  paintText(picture, { lines, x: margin, y: 11, bottom: height / share - 2, fontStyle });
  pen.restore();
};
