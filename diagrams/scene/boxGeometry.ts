import { memoizeWith } from '../../common/memoize.ts';
import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { Rectangle, Size } from '../../model/layout.ts';
import { hasError, isDimmed, type FieldRows } from './fieldRows.ts';
import { fontRuler } from './fonts.ts';
import type { SceneAnnotation, SceneBox } from './sceneItems.ts';
import type { TextRuler } from './textRuler.ts';
import { measureText, type TextLine, wrapText } from './wrapText.ts';

/** The sizes inside of an entity's box, in canvas units. */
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

/** The distance from the upper edge of the box to the first row. */
export const rowsTop = boxBorder + headerHeight;

/** Returns the distance from the first row's upper edge to a row. The line below the keys takes one unit. */
export const getRowTop = ({ lastKeyRow }: FieldRows, index: number): number =>
  index * rowHeight + (lastKeyRow >= 0 && index > lastKeyRow ? 1 : 0);

/** Returns the distance from the upper edge of a box to a row at the present scroll position. */
export const getRowOffset = (
  { list, scroll }: { readonly list: FieldRows; readonly scroll: number },
  index: number,
): number => rowsTop + getRowTop(list, index) - scroll;

/** Returns the area of a row on the canvas, even if the box is too low to show it. */
export const getRowArea = (
  box: Rectangle & { readonly list: FieldRows; readonly scroll: number },
  index: number,
): Rectangle => ({ x: box.x, y: box.y + getRowOffset(box, index), width: box.width, height: rowHeight });

export const getRowsHeight = (list: FieldRows): number => list.rows.length * rowHeight + (list.lastKeyRow >= 0 ? 1 : 0);

/** Returns the row at this distance below the first row's upper edge. */
export const getRowAt = (list: FieldRows, distance: number): number | undefined => {
  const beforeLine = Math.floor(distance / rowHeight);
  const index =
    list.lastKeyRow >= 0 && beforeLine > list.lastKeyRow ? Math.floor((distance - 1) / rowHeight) : beforeLine;

  return index >= 0 && index < list.rows.length ? index : undefined;
};

type ScrolledBox = Pick<SceneBox, 'width' | 'height' | 'list' | 'description'>;
type Scrolled = ScrolledBox | SceneAnnotation;

/** Returns the height of what a box or a note holds: its rows, or its text. */
export const getContentHeight = (item: Scrolled): number => {
  if ('list' in item && (item.list.rows.length > 0 || !item.description)) return getRowsHeight(item.list);
  const lines = getTextLines(item, fontRuler).length * noteLineHeight;
  return lines + ('list' in item ? rowPadding - boxBorder : leastAnnotationEdges);
};

/** Returns the wrapped text of a note, or of an entity that shows its description instead of rows. */
export const getTextLines = (item: Scrolled, ruler: TextRuler): readonly TextLine[] =>
  'list' in item
    ? wrapText({ text: item.description ?? '', room: item.width - 2 * rowPadding, ruler })
    : wrapText({ text: item.text, room: item.width - 2 * annotationPadding, ruler, fontStyle: item.fontStyle });

/** Returns the largest scroll position of a box or a note. */
export const getScrollRange = (item: Scrolled): number => {
  if ('symbol' in item && item.symbol.type === 'rectangle') return 0;
  const edges = 'list' in item ? headerHeight + 2 * boxBorder : 0;
  return Math.max(0, getContentHeight(item) - (item.height - edges));
};

/**
 * Returns the number of rows that don't fit into a box, at any scroll position. A row that only lacks its lower edge
 * counts as visible.
 */
export const countHiddenRows = (box: ScrolledBox): number =>
  Math.min(box.list.rows.length, Math.ceil((getScrollRange(box) - 3) / rowHeight));

interface RowWidths {
  /** The width of the widest key marks, with the space before them. */
  readonly keys: number;
  readonly marks: number;
  /** The width of names and types, with their indentation. */
  readonly content: number;
}

/**
 * Measures the rows in a single pass without storing texts: hundreds of boxes may have thousands of rows each, most of
 * which are never shown.
 */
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

/** Returns the width of the column for key marks, so that the names of a box begin at the same place. */
export const getKeyColumn = (list: FieldRows, ruler: TextRuler): number => {
  const { keys } = measureRows(list, ruler);
  return keys === 0 ? smallestKeyColumn : Math.max(smallestKeyColumn, Math.ceil(rowPadding + keys + keyGap));
};

/** Returns the width of the column for marks after the types, which is 0 if no field has any. */
export const getMarkColumn = (list: FieldRows, ruler: TextRuler): number => {
  const { marks } = measureRows(list, ruler);
  return marks === 0 ? 0 : Math.ceil(marks + rowPadding);
};

interface BoxContent {
  readonly list: FieldRows;
  readonly title: string;
  readonly description?: string;
  /** The entity and its present size, if it has a box. */
  readonly item?: { readonly properties?: readonly unknown[] | undefined };
  readonly width?: number;
  readonly height?: number;
}

/** Returns the size in which a box shows all its rows without cutting texts. */
export const calculateSize = (content: BoxContent, ruler: TextRuler): Size => {
  const { list, title, description } = content;
  if (list.rows.length === 0 && description) return calculateDescriptionSize({ ...content, description }, ruler);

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

/**
 * Returns the size for an entity that shows its description instead of fields. If it only hides these, it doesn't grow:
 * whoever wants to see less would have neighbours pushed aside.
 */
const calculateDescriptionSize = (
  { title, description, item, width: present, height: presentHeight }: BoxContent & { readonly description: string },
  ruler: TextRuler,
): Size => {
  const hidesFields = present && presentHeight && item?.properties?.length;
  const usual = hidesFields ? Math.min(descriptionWidth, present) : descriptionWidth;
  const width = Math.ceil(Math.max(usual, ruler.measure(title, 'title') + titleRoom));
  const lines = wrapText({ text: description, room: width - 2 * rowPadding, ruler });
  const height = rowsTop + lines.length * noteLineHeight + rowPadding;

  return { width, height: Math.min(hidesFields ? presentHeight : annotationHeight.most, height) };
};

const annotationWidth = { least: 150, most: 400, room: 25 };
const annotationHeight = { least: 50, most: 600, room: 50 };
export const noteLineHeight = 16;

/** Returns the size in which an annotation shows its text, with a limited width for better reading. */
export const calculateAnnotationSize = (
  text: string,
  ruler: TextRuler,
  {
    width: fixedWidth,
    fontStyle,
  }: { readonly width?: number | undefined; readonly fontStyle?: readonly string[] | undefined } = {},
): Size => {
  const width = fixedWidth ?? fit(Math.ceil(measureText(text, ruler, fontStyle)), annotationWidth);
  const textHeight = wrapText({ text, room: width - 2 * annotationPadding, ruler, fontStyle }).length * noteLineHeight;
  // Three lines are slightly lower than the least height, but exceed it together with their margins.
  const leastWithEdges = Math.min(annotationHeight.most, textHeight + annotationEdges);

  return { width, height: Math.max(fit(textHeight, annotationHeight), leastWithEdges) };
};

export const annotationPadding = 10;
/** The margins above the first line and below the last. */
const annotationEdges = 12;
/** With less, the last line would touch the border. */
const leastAnnotationEdges = 7;

const fit = (length: number, { least, most, room }: typeof annotationWidth): number =>
  length < least ? least : Math.min(most, length + room);
