import { memoizeWith } from '../../common/memoize.ts';
import type { Size } from '../../model/layout.ts';
import { getKeyColumn, getRowOffset, headerHeight, rowHeight, rowIndent } from '../scene/boxGeometry.ts';
import type { SceneBox } from '../scene/sceneItems.ts';
import type { TextRuler } from '../scene/textRuler.ts';
import { switchToScreenPixels, type Picture } from './pen.ts';
import { getShades } from './theme.ts';
import { fonts } from '../scene/fonts.ts';

/**
 * Paints simplified boxes: two rectangles on whole pixels, and the name if it can be read. All rectangles are painted
 * first, since switching between shapes and texts is slow.
 */
interface FarRequest {
  readonly boxes: readonly SceneBox[];
  /** Whether fields are shown as bars. */
  readonly showsBars: boolean;
}

export const paintFarBoxes = (picture: Picture, { boxes, showsBars }: FarRequest): void => {
  const { pen, theme, view, pixelRatio, highlights } = picture;
  const scale = view.zoom * pixelRatio;
  const findName = createNaming(picture, showsBars);
  const shiftX = Math.round(view.x * pixelRatio);
  const shiftY = Math.round(view.y * pixelRatio);
  switchToScreenPixels(picture);

  const places = boxes.map((box) => {
    const left = Math.round(box.x * scale) - shiftX;
    const top = Math.round(box.y * scale) - shiftY;
    const width = Math.max(2, Math.round(box.width * scale));
    const height = Math.max(2, Math.round(box.height * scale));
    const name = findName(box, { width, height });
    // The header contains the name. If there are bars below it, all headers have the same height.
    const least = Math.max(name ? getNameHeight(name) * pixelRatio : 2, showsBars ? 12 * pixelRatio : 2);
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
  readonly name: FarName | undefined;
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

/** Changing the font takes longer than painting a text. */
const paintNames = ({ pen, theme, pixelRatio }: Picture, places: readonly Place[]): void => {
  pen.fillStyle = theme.text;
  for (const [size, alike] of Map.groupBy(places, ({ name }) => name?.size)) {
    if (size === undefined) continue;
    pen.font = fonts.title.replace(/\d+px/, `${size * pixelRatio}px`);
    for (const { left, top, name } of alike)
      for (const [index, line] of name?.lines.entries() ?? [])
        pen.fillText(line, left + 3 * pixelRatio, top + (index * lineHeight + 1) * size * pixelRatio);
  }
};

/** A name that is wrapped to the width of its box. Sizes are in pixels of the window. */
interface FarName {
  readonly lines: readonly string[];
  readonly size: number;
}

const lineHeight = 1.15;
const titleSize = 13;
const smallest = 8;
/** The font sizes to try. Above bars, names have the same size in most boxes. */
const sizes = { alone: [12, 11, 10, 9, smallest], aboveBars: [9, smallest] };

const getNameHeight = ({ lines, size }: FarName): number => 3 + lines.length * lineHeight * size;

const createNaming = ({ view, pixelRatio, ruler }: Picture, showsBars: boolean) => {
  const isUsual = hasRoom(ruler, usualWidth * view.zoom - 4);
  return (box: SceneBox, size: Size): FarName | undefined =>
    size.height / pixelRatio >= (isUsual ? 8 : 11)
      ? fitName(box, ruler, size.width / pixelRatio - 4, size.height / pixelRatio, showsBars)
      : undefined;
};

/** The width of most boxes. As soon as these show names, lower ones do as well. */
const usualWidth = 200;

/** Whether enough can be read of a name that is cut. */
const hasRoom = (ruler: TextRuler, width: number): boolean =>
  (width * titleSize) / smallest >= ruler.measure('nam…', 'title');

/**
 * Chooses the largest size for which all words fit. If there is none, the name is cut at the end of a line: names are
 * read from their beginning, and a word that is broken looks like two.
 */
const fitName = memoizeWith(
  ({ title }: SceneBox, ruler: TextRuler, width: number, height: number, showsBars: boolean): FarName | undefined => {
    const words = title.match(/[\p{Lu}\d]*[^\p{Lu}\s_.-]*[\s_.-]*/gu)?.filter(Boolean) ?? [];
    const wrapAt = (size: number) => {
      const room = (width * titleSize) / size;
      const lines = wrap(words, ruler, room);
      return { room, lines, firstToCut: lines.findIndex((line) => ruler.measure(line, 'title') > room) };
    };
    for (const size of showsBars ? sizes.aboveBars : sizes.alone) {
      const { lines, firstToCut } = wrapAt(size);
      if (firstToCut === -1 && getNameHeight({ size, lines }) <= height) return { size, lines };
    }

    const { room, lines, firstToCut } = wrapAt(smallest);
    const most = Math.max(1, Math.floor((height - 3) / (smallest * lineHeight)));
    if (firstToCut === -1 && lines.length <= most) return { lines, size: smallest };
    if (!hasRoom(ruler, width)) return undefined;
    const last = firstToCut === -1 ? most - 1 : Math.min(most - 1, firstToCut);
    return { lines: [...lines.slice(0, last), ruler.cut(lines.slice(last).join(''), 'title', room)], size: smallest };
  },
);

/** Breaks a name between its words. One that is too wide has a line of its own. */
const wrap = (words: readonly string[], ruler: TextRuler, room: number): readonly string[] => {
  const lines: string[] = [];
  let left = 0;
  for (const word of words) {
    const width = ruler.measure(word, 'title');
    if (width > left) {
      lines.push('');
      left = room;
    }
    lines[lines.length - 1] += word;
    left -= width;
  }
  return lines;
};
