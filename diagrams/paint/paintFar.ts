import { memoizeWith } from '../../common/memoize.ts';
import type { Rectangle, Size } from '../../model/layout.ts';
import { intersects } from '../geometry/rectangles.ts';
import { countLines } from '../scene/countLines.ts';
import { getKeyColumn, getRowOffset, headerHeight, rowHeight, rowIndent } from '../scene/boxGeometry.ts';
import type { SceneBox, SceneLine } from '../scene/sceneItems.ts';
import type { TextRuler } from '../scene/textRuler.ts';
import { switchToScreenPixels, type Picture } from './pen.ts';
import { getBoxTheme, getShades } from './theme.ts';
import { fonts } from '../scene/fonts.ts';

interface FarRequest {
  readonly boxes: readonly SceneBox[];
  /** Whether fields are shown as bars. */
  readonly showsBars: boolean;
  readonly lines: readonly Pick<SceneLine, 'start' | 'end'>[];
}

/**
 * Paints simplified boxes: two rectangles on whole pixels, and the name if it can be read. All rectangles are painted
 * first, since switching between shapes and texts is slow.
 */
export const paintFarBoxes = (picture: Picture, { boxes, showsBars, lines }: FarRequest): void => {
  const { pen, theme, view, pixelRatio, highlights } = picture;
  const scale = view.zoom * pixelRatio;
  const findName = createNaming(picture);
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
    pen.fillStyle = getBoxTheme(theme, box).box;
    if (isSelected) pen.fillRect(left + 2, top + 2, width - 4, height - 4);
    else pen.fillRect(left + 1, top + header, width - 2, height - header - 1);
  }
  if (showsBars) for (const place of places) paintBars(picture, place);
  paintNames(picture, places);
  // Paper is read at every size: there, such a name would cover what somebody zooms in on.
  if (picture.readingZoom === undefined) paintLandmarks(picture, findLandmarks(picture, places, lines));
};

interface Place {
  readonly box: SceneBox;
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
  readonly header: number;
  readonly name?: FarName | undefined;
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
  pen.font = getFont(pixelRatio);
  for (const { box, left, top, name } of places) {
    pen.fillStyle = getBoxTheme(theme, box).text;
    for (const [index, line] of name?.lines.entries() ?? [])
      pen.fillText(line, left + 3 * pixelRatio, top + (index * lineHeight + 1) * nameSize * pixelRatio);
  }
};

const getFont = (pixelRatio: number): string => fonts.title.replace(/\d+px/, `${nameSize * pixelRatio}px`);

/** A box whose whole name is written over its neighbours. */
interface Landmark extends Rectangle {
  readonly title: string;
  readonly isSelected: boolean;
}

const mostLandmarks = 20;

/** People find their way by the selected boxes and by those with the most lines, so these always have their names. */
const findLandmarks = (
  { pixelRatio, ruler, highlights }: Picture,
  places: readonly Pick<Place, 'box' | 'left' | 'top' | 'name'>[],
  lines: FarRequest['lines'],
): readonly Landmark[] => {
  const counts = countLines(lines);
  // Ranks are looked up once for each box, not for each comparison: this is part of a frame.
  const ranked = places
    .map((place) => ({ place, rank: highlights.items.has(place.box.id) ? Infinity : (counts.get(place.box.id) ?? 0) }))
    .filter(({ rank }) => rank > 1)
    .toSorted((one, other) => (one.rank === other.rank ? 0 : other.rank - one.rank));
  const landmarks: Landmark[] = [];
  for (const { place, rank } of ranked.slice(0, 2 * mostLandmarks)) {
    const { box, left, top, name } = place;
    const isSelected = rank === Infinity;
    const width = ((ruler.measure(box.title, 'title') * nameSize) / titleSize + 6) * pixelRatio;
    const area = { x: left, y: top, width, height: landmarkHeight * pixelRatio };
    if (!isSelected && landmarks.some((other) => intersects(other, area))) continue;
    // A name that has room in its box takes its place from others, but needn't be written twice.
    landmarks.push({ ...area, title: name?.isWhole ? '' : box.title, isSelected });
    if (landmarks.length >= mostLandmarks) break;
  }
  return landmarks.filter(({ title }) => title !== '');
};

const paintLandmarks = ({ pen, theme, pixelRatio }: Picture, landmarks: readonly Landmark[]): void => {
  for (const { x, y, width, height, isSelected } of landmarks) {
    pen.fillStyle = isSelected ? theme.accent : theme.strongLine;
    pen.fillRect(x - 1, y - 1, width + 2, height + 2);
    pen.fillStyle = theme.box;
    pen.fillRect(x, y, width, height);
  }
  pen.fillStyle = theme.text;
  for (const { x, y, title } of landmarks) pen.fillText(title, x + 3 * pixelRatio, y + (nameSize + 1) * pixelRatio);
};

/** A name that is wrapped to the width of its box. */
interface FarName {
  readonly lines: readonly string[];
  readonly isWhole: boolean;
}

const lineHeight = 1.15;
const titleSize = 13;
/** All names have the same size, in pixels of the window. A larger one would only say that its box is wider. */
const nameSize = 9;
const landmarkHeight = nameSize + 5;

const getNameHeight = ({ lines }: Pick<FarName, 'lines'>): number => 3 + lines.length * lineHeight * nameSize;

const createNaming = ({ view, pixelRatio, ruler }: Picture) => {
  const isUsual = hasRoom(ruler, usualWidth * view.zoom - 4);
  return (box: SceneBox, size: Size): FarName | undefined =>
    size.height / pixelRatio >= (isUsual ? 8 : 11)
      ? fitName(box, ruler, size.width / pixelRatio - 4, size.height / pixelRatio)
      : undefined;
};

/** The width of most boxes. As soon as these show names, lower ones do as well. */
const usualWidth = 200;

/** Whether enough can be read of a name that is cut. */
const hasRoom = (ruler: TextRuler, width: number): boolean =>
  (width * titleSize) / nameSize >= ruler.measure('nam…', 'title');

/**
 * Breaks a name between its words. If there is no room for all of them, it is cut at the end of a line: names are read
 * from their beginning, and a word that is broken looks like two.
 */
const fitName = memoizeWith(
  ({ title }: SceneBox, ruler: TextRuler, width: number, height: number): FarName | undefined => {
    const words = title.match(/[\p{Lu}\d]*[^\p{Lu}\s_.-]*[\s_.-]*/gu)?.filter(Boolean) ?? [];
    const room = (width * titleSize) / nameSize;
    const lines = wrap(words, ruler, room);
    const firstToCut = lines.findIndex((line) => ruler.measure(line, 'title') > room);
    const most = Math.max(1, Math.floor((height - 3) / (nameSize * lineHeight)));
    if (firstToCut === -1 && lines.length <= most) return { lines, isWhole: true };
    if (!hasRoom(ruler, width)) return undefined;
    const last = firstToCut === -1 ? most - 1 : Math.min(most - 1, firstToCut);
    return { lines: [...lines.slice(0, last), ruler.cut(lines.slice(last).join(''), 'title', room)], isWhole: false };
  },
);

/** A word that is too wide has a line of its own. */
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
