/*
 * Paints a box from back to front: the frame, the header, and then the rows or the description
 * inside a scrolled area. Positions are in units of the diagram, and the zoom serves to leave out
 * details, to enlarge the name and to find the rows in sight. The steps share one pen, so each
 * sets the colours and fonts it needs, and changes to alignment or scale are undone before the
 * next step. Widths come from the picture's ruler, and fitted row texts are kept between frames.
 */
import { memoizeWith } from '../../common/memoize.ts';
import { getLostNames } from '../../model/systemData.ts';
import {
  boxBorder,
  getKeyColumn,
  getMarkColumn,
  getRowAt,
  getRowOffset,
  getScrollRange,
  getTextLines,
  headerHeight,
  noteLineHeight,
  rowHeight,
  rowIndent,
  rowPadding,
  rowsTop,
  toggleWidth,
} from '../scene/boxGeometry.ts';
import { hasError, isDimmed } from '../scene/fieldRows.ts';
import { buttonSize, getShownButtons, scrollBarWidth } from '../scene/hitTest.ts';
import type { SceneBox } from '../scene/sceneItems.ts';
import type { TextRuler } from '../scene/textRuler.ts';
import { paintIcon } from './icons.ts';
import { paintScrolled } from './paintScrolled.ts';
import { getReadableScale, paintStyled, paintText } from './paintText.ts';
import type { Pen, Picture } from './pen.ts';
import type { Shades } from './theme.ts';
import { fonts } from '../scene/fonts.ts';

/** Paints a box with all details: header, rows, key marks and types. */

interface BoxLook {
  readonly shades: Shades;
  /** Whether the box shows its buttons, because it is selected or under the pointer. */
  readonly isActive: boolean;
  /** A text at the end of the header. */
  readonly note: string | undefined;
}

const radius = 5;
const titleSize = 13;

export const paintBox = (picture: Picture, box: SceneBox, look: BoxLook): void => {
  paintFrame(picture, box, look);
  paintHeader(picture, box, look);
  const { x, y, width, height } = box;
  // The area leaves out the border at the sides and at the bottom, so that scrolled content
  // doesn't paint over it.
  const area = { x: x + 1, y: y + rowsTop, width: width - 2, height: height - rowsTop - boxBorder };
  // In the smallest size, a box only shows its header.
  if (area.height <= 0) return;
  paintScrolled(picture, box, area, () => {
    // Rows take precedence: a description is painted only in a box without rows.
    if (box.list.rows.length > 0) paintRows(picture, box);
    else if (box.description) paintDescription(picture, box);
  });
};

/**
 * The border isn't stroked. A larger shape is filled first, and the inside is painted over it, so
 * the order of the fills matters. Normally 1 unit remains visible as the border. In a selected box
 * the outer shape is 1 unit larger on each side, which leaves a ring of 2.
 */
const paintFrame = ({ pen, theme, view, highlights }: Picture, box: SceneBox, { shades }: BoxLook): void => {
  const { id, x, y, width, height } = box;
  const isSelected = highlights.items.has(id);
  const fill = view.zoom < smallestRoundZoom ? fillPlain : fillRounded;
  if (view.zoom >= smallestRoundZoom) {
    // The shadow ends 1.5 units below the box, and the frame painted next covers the rest of it.
    pen.fillStyle = theme.shadow;
    fill(pen, [x, y + 1, width, height + 0.5], radius);
  }
  pen.fillStyle = isSelected ? theme.accent : shades.border;
  if (isSelected) fill(pen, [x - 1, y - 1, width + 2, height + 2], radius + 1);
  else fill(pen, [x, y, width, height], radius);
  pen.fillStyle = theme.box;
  fill(pen, [x + 1, y + 1, width - 2, height - 2], radius - 1);
};

type Area = readonly [x: number, y: number, width: number, height: number];

/** Below this zoom, round corners can't be seen, and rectangles are painted much faster. */
const smallestRoundZoom = 0.6;

/**
 * `corner` may be a list, which starts at the upper left and goes clockwise. The header uses it to
 * round its upper corners only.
 */
const fillRounded = (pen: Pen, area: Area, corner: number | number[]): void => {
  pen.beginPath();
  pen.roundRect(...area, corner);
  pen.fill();
};

/**
 * Has no corner parameter, but can still stand in for `fillRounded`, since an additional argument
 * is ignored.
 */
const fillPlain = (pen: Pen, area: Area): void => pen.fillRect(...area);

const paintHeader = (picture: Picture, box: SceneBox, { shades, isActive, note = '' }: BoxLook): void => {
  const { pen, theme, view, ruler } = picture;
  const { x, y, width, category, title } = box;
  const corner = radius - 1;
  // In a very low box the header is cut to the inner height, so that it doesn't cover the lower
  // border.
  const height = Math.min(headerHeight, box.height - 2 * boxBorder);
  pen.fillStyle = shades.strip;
  if (view.zoom < smallestRoundZoom) pen.fillRect(x + 1, y + 1, width - 2, height);
  else fillRounded(pen, [x + 1, y + 1, width - 2, height], [corner, corner, 0, 0]);
  pen.fillStyle = shades.header;
  // Starts 3 units below the strip and ends at the same height, so those 3 units stay visible as a
  // coloured edge at the top.
  pen.fillRect(x + 1, y + 4, width - 2, height - 3);

  const middle = y + boxBorder + headerHeight / 2 + 1;
  const buttons = isActive ? getShownButtons(box, view.zoom) : [];
  const buttonsStart = x + width - 4 - buttons.length * buttonSize;
  // The factor by which the name is enlarged to stay readable when zoomed out. It is 1 if nothing
  // needs to change.
  const share = getReadableScale(titleSize, view.zoom);
  const nameWidth = share * ruler.measure(title, 'title');
  // An enlarged name takes the place of the icon if it needs it, whether there are buttons or not: it doesn't move.
  const hasIcon = share === 1 || nameWidth <= width - 37;
  const nameStart = hasIcon ? 29 : 8;
  if (hasIcon) {
    // If the box has no icon of its own, or the pen reports that it didn't draw the image, the
    // icon of the category takes the same place.
    const hasImage = box.icon && pen.drawImageAt(box.icon.icon, { x: x + 9, y: middle - 7, width: 14, height: 14 });
    if (!hasImage) paintIcon(pen, category, { x: x + 9, y: middle - 7, size: 14, color: theme.text });
  }
  // Without buttons and beside an icon, this is width - 4 - 29 - 4 = width - 37, the same limit
  // that decides on the icon above. A box 240 wide has 203 units for its name.
  const roomForName = buttonsStart - x - nameStart - 4;
  const noteWidth = ruler.measure(note, 'type') + rowPadding;
  // A narrow box has no room for both the note and the buttons.
  const isNoted = note !== '' && (buttons.length === 0 || nameWidth + noteWidth <= roomForName);
  if (isNoted) {
    pen.font = fonts.type;
    pen.fillStyle = theme.secondary;
    pen.fillText(note, buttonsStart - noteWidth, middle + 4);
  }
  pen.fillStyle = getLostNames(box.item).length > 0 ? theme.error : theme.text;
  // The ruler measures the name at its normal size, so the room is divided by the scale. With 203
  // units and a scale of 1.5, the text is cut to about 135.
  const text = ruler.cutInside(title, 'title', (isNoted ? roomForName - noteWidth : roomForName) / share);
  pen.save();
  // The origin moves to the start of the baseline before scaling, so the name grows from there.
  // The offset grows with it, which keeps the name centred on the line of the icon.
  pen.translate(x + nameStart, middle + 4.5 * share);
  pen.scale(share, share);
  paintStyled(picture, { text, x: 0, y: 0, style: 'title', fontStyle: box.fontStyle });
  pen.restore();
  for (const [index, button] of buttons.entries()) {
    const left = buttonsStart + index * buttonSize;
    paintIcon(pen, button, { x: left + 6, y: middle - 8, size: 16, color: theme.icon });
  }
};

const paintRows = (picture: Picture, box: SceneBox): void => {
  const [first, last] = getRowsInSight(picture, box);
  const top = (index: number): number => box.y + getRowOffset(box, index);
  // The backgrounds come first, since they would otherwise cover the texts.
  paintRowGrounds(picture, box, { first, last, top });
  paintRowTexts(picture, box, { first, last, top });
};

interface RowRange {
  readonly first: number;
  readonly last: number;
  readonly top: (index: number) => number;
}

/** Returns the visible rows. A box may have thousands, so the others aren't painted. */
const getRowsInSight = ({ view, size }: Picture, { y, height, list, scroll }: SceneBox): readonly [number, number] => {
  // `view.y` is in pixels of the screen: 500 at a zoom of 0.5 means 1000 units. The result is
  // measured from the top of the box's rows.
  const sightTop = view.y / view.zoom - y - rowsTop;
  const sightBottom = sightTop + size.height / view.zoom;
  // Limits the sight to the box and then adds the scroll position, since rows are counted from the
  // top of the whole list.
  const from = Math.max(0, sightTop) + scroll;
  const to = Math.min(height - rowsTop, sightBottom) + scroll;
  const lastRow = list.rows.length - 1;

  // If the sight starts below the last row, the first index is one past the end, so the loops over
  // the rows don't run at all.
  return [getRowAt(list, from) ?? (from < 0 ? 0 : lastRow + 1), getRowAt(list, to) ?? lastRow];
};

const paintRowGrounds = ({ pen, theme, highlights }: Picture, box: SceneBox, { first, last, top }: RowRange): void => {
  const { id, x, width, list } = box;
  const lit = highlights.rows.get(id);
  pen.fillStyle = theme.accentBackground;
  for (const row of lit ?? []) if (row >= first && row <= last) pen.fillRect(x + 1, top(row), width - 2, rowHeight);
  for (const row of highlights.selectedRows.get(id) ?? []) {
    pen.fillStyle = theme.accentBackground;
    pen.fillRect(x + 1, top(row), width - 2, rowHeight);
    // A selected row also gets a bar of 2 units at its left edge, which tells it from rows that
    // are merely lit.
    pen.fillStyle = theme.accent;
    pen.fillRect(x + 1, top(row), 2, rowHeight);
  }
  pen.fillStyle = theme.line;
  for (let row = first; row <= last; row += 1) {
    // A line follows the last key row and each field that asks for a divider. It lies at the lower
    // end of the row.
    const isDivided = row === list.lastKeyRow || list.rows[row]?.field.hasERDDivider;
    if (isDivided) pen.fillRect(x + 1, top(row) + rowHeight, width - 2, 1);
  }
};

/**
 * Goes through the rows once for each font: names, then types, then keys and marks. So the font is
 * set three times, however many rows there are.
 */
const paintRowTexts = ({ pen, theme, ruler }: Picture, box: SceneBox, { first, last, top }: RowRange): void => {
  const { x, list } = box;
  const baseline = rowHeight / 2 + 4;
  const texts = getRowTexts(box, ruler);

  pen.font = fonts.name;
  pen.fillStyle = theme.text;
  for (let index = first; index <= last; index += 1) {
    const text = texts(index);
    const row = list.rows[index];
    if (!row) continue;
    const isUnusual = isDimmed(row) || hasError(row);
    // An error takes precedence over a dimmed row. The normal colour is set again after the name,
    // because the following rows rely on it.
    if (isUnusual) pen.fillStyle = hasError(row) ? theme.error : theme.secondary;
    pen.fillText(text.name, x + text.nameStart, top(index) + baseline);
    if (isUnusual) pen.fillStyle = theme.text;
    if (row.isExpanded !== undefined) {
      const left = x + text.nameStart - toggleWidth + 4;
      const middle = top(index) + rowHeight / 2;
      pen.fillStyle = theme.icon;
      pen.fillRect(left, middle, 7, 1);
      // The horizontal bar alone is a minus. A collapsed row gets the vertical bar as well, which
      // makes it a plus. Rows whose `isExpanded` is undefined have no toggle.
      if (!row.isExpanded) pen.fillRect(left + 3, middle - 3, 1, 7);
      pen.fillStyle = theme.text;
    }
  }
  pen.font = fonts.type;
  pen.fillStyle = theme.secondary;
  // Texts are aligned at their ends, so that they stay in line if another font is used.
  pen.textAlign = 'right';
  const typeEnd = getTypeEnd(box, ruler);
  for (let index = first; index <= last; index += 1)
    pen.fillText(texts(index).type, x + typeEnd, top(index) + baseline);
  // Keys and marks are placed by their left ends, so the alignment must be reset before them.
  pen.textAlign = 'left';
  pen.font = fonts.key;
  pen.fillStyle = theme.key;
  const marksStart = typeEnd + rowPadding;
  for (let index = first; index <= last; index += 1) {
    const { keys, marks } = list.getTexts(index);
    if (keys) pen.fillText(keys, x + boxBorder + rowPadding, top(index) + baseline - 0.5);
    if (!marks) continue;
    pen.fillStyle = theme.secondary;
    pen.fillText(marks, x + marksStart, top(index) + baseline - 0.5);
    pen.fillStyle = theme.key;
  }
};

interface RowText {
  readonly name: string;
  /**
   * Measured from the left edge of the box, so the text stays valid when the box is only moved.
   */
  readonly nameStart: number;
  readonly type: string;
}

/** Cuts names to the available width. The result is cached, since it is needed for each frame. */
const getRowTexts = memoizeWith((box: SceneBox, ruler: TextRuler): ((index: number) => RowText) => {
  // Filled on demand: a row is measured when it is first painted, so the rows of a long list that
  // never come into sight cost nothing.
  const texts: RowText[] = [];
  return (index) => (texts[index] ??= fitRowText(box, index, ruler));
});

const getRightEdge = (box: SceneBox): number =>
  box.width - boxBorder - rowPadding - (getScrollRange(box) > 0 ? scrollBarWidth : 0);

/**
 * Types end before the column of marks, which starts one `rowPadding` further right.
 */
const getTypeEnd = (box: SceneBox, ruler: TextRuler): number => getRightEdge(box) - getMarkColumn(box.list, ruler);

/**
 * Stands for an index without a row, so that callers needn't check for a missing text.
 */
const noText: RowText = { name: '', nameStart: 0, type: '' };

const fitRowText = (box: SceneBox, index: number, ruler: TextRuler): RowText => {
  const row = box.list.rows[index];
  if (!row) return noText;
  const { name, type } = box.list.getTexts(index);
  // The key column has the same width in all rows, and each level of nesting adds one `rowIndent`.
  const nameStart = boxBorder + getKeyColumn(box.list, ruler) + row.depth * rowIndent;
  const typeStart = getTypeEnd(box, ruler) - ruler.measure(type, 'type');
  // The type keeps its full width and the name gets what is left. The padding between them is
  // needed only if there is a type.
  const room = typeStart - nameStart - (type ? rowPadding : 0);

  return { name: ruler.cut(name, 'name', room), nameStart, type };
};

const paintDescription = (picture: Picture, box: SceneBox): void => {
  const { x, y, height, scroll } = box;
  picture.pen.fillStyle = picture.theme.secondary;
  const lines = getTextLines(box, picture.ruler);
  // The scroll position is subtracted here, so the lines move up as it grows. `bottom` is one line
  // below the box, which leaves room for a line that the lower edge cuts.
  paintText(picture, { lines, x: x + rowPadding, y: y + rowsTop + 14 - scroll, bottom: y + height + noteLineHeight });
};
