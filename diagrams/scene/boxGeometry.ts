import { memoizeWith } from '../../common/memoize.ts';
import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { Rectangle, Size } from '../../model/layout.ts';
import { hasError, isDimmed, type FieldRows } from './fieldRows.ts';
import type { TextRuler } from './textRuler.ts';
import { measureText, wrapText } from './wrapText.ts';

/** Lengths inside an entity's box, in canvas units. */
export const boxBorder = 1;
export const headerHeight = 30;
export const rowHeight = 18;
export const rowIndent = 14;
export const rowPadding = 8;
export const toggleWidth = 15;
const smallestKeyColumn = 28;
const keyGap = 6;
const signWidth = 13;
const titleRoom = 121;

/** Where the rows begin, from the upper edge of the box. */
export const rowsTop = boxBorder + headerHeight;

/** From the first row's upper edge to a row's. The line below the keys takes one unit. */
export const getRowTop = ({ lastKeyRow }: FieldRows, index: number): number =>
  index * rowHeight + (lastKeyRow >= 0 && index > lastKeyRow ? 1 : 0);

/** From the upper edge of a box to one of its rows, as far as they are scrolled now. */
export const getRowOffset = (
  { list, scroll }: { readonly list: FieldRows; readonly scroll: number },
  index: number,
): number => rowsTop + getRowTop(list, index) - scroll;

/** The place of a row on the canvas, also where the box is too low to show it. */
export const getRowArea = (
  box: Rectangle & { readonly list: FieldRows; readonly scroll: number },
  index: number,
): Rectangle => ({ x: box.x, y: box.y + getRowOffset(box, index), width: box.width, height: rowHeight });

export const getRowsHeight = (list: FieldRows): number => list.rows.length * rowHeight + (list.lastKeyRow >= 0 ? 1 : 0);

/** The row at a distance below the first row's upper edge. */
export const getRowAt = (list: FieldRows, distance: number): number | undefined => {
  const beforeLine = Math.floor(distance / rowHeight);
  const index =
    list.lastKeyRow >= 0 && beforeLine > list.lastKeyRow ? Math.floor((distance - 1) / rowHeight) : beforeLine;

  return index >= 0 && index < list.rows.length ? index : undefined;
};

/** How far the rows of a box can be scrolled. */
export const getScrollRange = ({ height, list }: { readonly height: number; readonly list: FieldRows }): number =>
  Math.max(0, getRowsHeight(list) - (height - headerHeight - 2 * boxBorder));

/** How many rows a box has no room for, wherever they are scrolled. One that lacks its lower edge can be read. */
export const countHiddenRows = (box: Parameters<typeof getScrollRange>[0]): number =>
  Math.min(box.list.rows.length, Math.ceil((getScrollRange(box) - 3) / rowHeight));

interface RowWidths {
  /** The width of the widest key marks, with what stands before them. */
  readonly keys: number;
  readonly marks: number;
  /** The width of names and types, with their indents. */
  readonly content: number;
}

/** In one pass, which keeps no text: hundreds of boxes may have thousands of rows each, most of which are never seen. */
const measureRows = memoizeWith((list: FieldRows, ruler: TextRuler): RowWidths => {
  let keys = 0;
  let marks = 0;
  let content = 0;
  for (const [index, { depth, isExpanded }] of list.rows.entries()) {
    const texts = list.readTexts(index);
    const toggle = isExpanded === undefined ? 0 : toggleWidth - keyGap;
    if (texts.keys) keys = Math.max(keys, ruler.measure(texts.keys, 'key') + toggle);
    if (texts.marks) marks = Math.max(marks, ruler.measure(texts.marks, 'key'));
    const name = ruler.measure(texts.name.replace(/ +/g, ' '), 'name');
    content = Math.max(content, depth * rowIndent + name + rowPadding + ruler.measure(texts.type, 'type'));
  }
  return { keys, marks, content };
});

/** The names of a box begin below each other, behind its widest key marks. */
export const getKeyColumn = (list: FieldRows, ruler: TextRuler): number => {
  const { keys } = measureRows(list, ruler);
  return keys === 0 ? smallestKeyColumn : Math.max(smallestKeyColumn, Math.ceil(rowPadding + keys + keyGap));
};

/** Behind the types: the room of the widest mark, none when no field has one. */
export const getMarkColumn = (list: FieldRows, ruler: TextRuler): number => {
  const { marks } = measureRows(list, ruler);
  return marks === 0 ? 0 : Math.ceil(marks + rowPadding);
};

interface BoxContent {
  readonly list: FieldRows;
  readonly title: string;
  readonly description?: string;
}

/** The size in which a box shows all its rows and cuts no text. */
export const calculateSize = ({ list, title, description }: BoxContent, ruler: TextRuler): Size => {
  if (list.rows.length === 0 && description) return calculateDescriptionSize(title, description, ruler);

  const keyColumn = getKeyColumn(list, ruler);
  const signs = list.rows.some((row) => isDimmed(row) || hasError(row)) ? signWidth : 0;
  const rowWidth = measureRows(list, ruler).content + keyColumn + 20 + signs + getMarkColumn(list, ruler);
  const titleWidth = ruler.measure(title, 'title') + titleRoom;

  return {
    width: Math.ceil(Math.max(erdConfig.collMinWidth + 1, rowWidth, titleWidth)),
    height: getRowsHeight(list) + headerHeight + 2 * boxBorder,
  };
};

const descriptionWidth = 240;

/** An entity without fields shows what it is described as. */
const calculateDescriptionSize = (title: string, text: string, ruler: TextRuler): Size => {
  const width = Math.ceil(Math.max(descriptionWidth, ruler.measure(title, 'title') + titleRoom));
  const lines = wrapText({ text, room: width - 2 * rowPadding, ruler });
  const height = rowsTop + lines.length * noteLineHeight + rowPadding;

  return { width, height: Math.min(annotationHeight.most, height) };
};

const annotationWidth = { least: 150, most: 400, room: 25 };
const annotationHeight = { least: 50, most: 600, room: 50 };
export const noteLineHeight = 16;

/** The size in which an annotation shows its text without becoming wider than is good to read. */
export const calculateAnnotationSize = (text: string, ruler: TextRuler, fixedWidth?: number): Size => {
  const width = fixedWidth ?? fit(Math.ceil(measureText(text, ruler)), annotationWidth);
  const textHeight = wrapText({ text, room: width - 2 * annotationPadding, ruler }).length * noteLineHeight;
  // Three lines are just below the least height, and with their edges above it.
  const leastWithEdges = Math.min(annotationHeight.most, textHeight + annotationEdges);

  return { width, height: Math.max(fit(textHeight, annotationHeight), leastWithEdges) };
};

export const annotationPadding = 10;
/** Above the first line and below the last. */
const annotationEdges = 12;

const fit = (length: number, { least, most, room }: typeof annotationWidth): number =>
  length < least ? least : Math.min(most, length + room);
