import { memoizeWith } from '../../common/memoize.ts';
import type { Size } from '../../model/layout.ts';
import { getKeyColumn, getRowOffset, headerHeight, rowHeight, rowIndent } from '../scene/boxGeometry.ts';
import type { SceneBox } from '../scene/sceneItems.ts';
import type { TextRuler } from '../scene/textRuler.ts';
import { switchToScreenPixels, type Picture } from './pen.ts';
import { getShades } from './theme.ts';
import { fonts } from '../scene/fonts.ts';

/**
 * Boxes as they look from far: two rectangles on whole pixels, and a name where it can be read. All rectangles come
 * first, since changing between shapes and texts is what costs.
 */
interface FarRequest {
  readonly boxes: readonly SceneBox[];
  /** A bar stands for each field. */
  readonly showsBars: boolean;
}

const nameHeight = 9;

export const paintFarBoxes = (picture: Picture, { boxes, showsBars }: FarRequest): void => {
  const { pen, theme, view, pixelRatio, highlights } = picture;
  const scale = view.zoom * pixelRatio;
  const findName = createNaming(picture);
  const [shiftX, shiftY] = [Math.round(view.x * pixelRatio), Math.round(view.y * pixelRatio)];
  switchToScreenPixels(picture);

  const places = boxes.map((box) => {
    const left = Math.round(box.x * scale) - shiftX;
    const top = Math.round(box.y * scale) - shiftY;
    const width = Math.max(2, Math.round(box.width * scale));
    const height = Math.max(2, Math.round(box.height * scale));
    const name = findName(box, { width, height });
    // A header holds the name, and has one height as long as there are bars below it.
    const least = name || showsBars ? 12 * pixelRatio : 2;
    const header = Math.min(height - 1, Math.max(least, Math.round(headerHeight * scale)));

    return { box, left, top, width, height, header, name };
  });
  for (const { box, left, top, width, height, header } of places) {
    const isSelected = highlights.items.has(box.id);
    pen.fillStyle = isSelected ? theme.accent : getShades(theme, box.color).border;
    pen.fillRect(left, top, width, height);
    if (height <= 3 || width <= 3) continue;
    pen.fillStyle = theme.box;
    if (isSelected) pen.fillRect(left + 2, top + 2, width - 4, height - 4);
    else pen.fillRect(left + 1, top + header, width - 2, height - header - 1);
  }
  if (showsBars) for (const place of places) paintBars(picture, place);
  paintNames(picture, places);
};

interface Place {
  readonly box: SceneBox;
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
  readonly header: number;
  readonly name: string;
}

const paintBars = ({ pen, theme, view, pixelRatio, ruler, highlights }: Picture, place: Place): void => {
  const { box, left, top, width, height, header } = place;
  const scale = view.zoom * pixelRatio;
  const lit = highlights.rows.get(box.id);
  const keyColumn = getKeyColumn(box.list, ruler);
  const thickness = Math.max(1, Math.round(rowHeight * scale * 0.35));
  for (const [index, row] of box.list.rows.entries()) {
    const y = Math.round((getRowOffset(box, index) + rowHeight / 2) * scale);
    if (y < header + 1) continue;
    if (y + thickness >= height) break;

    const start = Math.round((keyColumn + row.depth * rowIndent) * scale);
    const length = Math.min(
      width - start - 4,
      Math.round(ruler.measure(box.list.getTexts(index).name, 'name') * scale),
    );
    pen.fillStyle = lit?.has(index) ? theme.accent : theme.strongLine;
    if (length > 0) pen.fillRect(left + start, top + y - (thickness >> 1), length, thickness);
  }
};

const paintNames = ({ pen, theme, pixelRatio }: Picture, places: readonly Place[]): void => {
  pen.font = fonts.title.replace(/\d+px/, `${nameHeight * pixelRatio}px`);
  pen.fillStyle = theme.text;
  for (const { left, top, name } of places) if (name) pen.fillText(name, left + 3 * pixelRatio, top + 9 * pixelRatio);
};

const createNaming = ({ view, pixelRatio, ruler }: Picture) => {
  const share = nameHeight / 13;
  const isUsual = hasRoom(ruler, (usualWidth * view.zoom - 4) / share);
  return (box: SceneBox, { width, height }: Size): string =>
    height < (isUsual ? 8 : 11) * pixelRatio ? '' : getFarName(box, ruler, (width / pixelRatio - 4) / share, isUsual);
};

/** Boxes of this width are everywhere. As soon as they have names, no other box goes without one. */
const usualWidth = 200;

const hasRoom = (ruler: TextRuler, room: number): boolean => room >= ruler.measure('name…', 'title');

/** Where not even four letters fit, it is empty, or ends without "…", which would take the room of two letters. */
const getFarName = memoizeWith((box: SceneBox, ruler: TextRuler, room: number, isUsual: boolean): string => {
  if (hasRoom(ruler, room)) return ruler.cutInside(box.title, 'title', room);
  return isUsual ? ruler.cut(`${box.title}…`, 'title', room + ruler.measure('…', 'title')).replace(/…$/, '') : '';
});
