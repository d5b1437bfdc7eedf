/*
 * Paints tree nodes from faces that are already measured, either in full or as plain rectangles
 * for a small zoom. A full node gets its frame first, then the content for its shape, and last the
 * button for its children, so that later parts lie on top. The places come from the same functions
 * as hit testing. Font, colour, alignment and dashes are state of the shared pen, so the order of
 * calls matters.
 */
import { assertNever } from '../../common/assertNever.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Rectangle } from '../../model/layout.ts';
import { enlarge, getCentre } from '../geometry/rectangles.ts';
import { paintIcon, type IconName } from '../paint/icons.ts';
import type { Pen, Sheet } from '../paint/pen.ts';
import { getShades } from '../paint/theme.ts';
import { fontRuler as ruler, fonts } from '../scene/fonts.ts';
import type { TextStyle } from '../scene/textRuler.ts';
import { nodeMeasures } from './faces.ts';
import { getCrossArea, getFrame, getNameRoom, getNameStyle, getTypeArea } from './nodeParts.ts';
import type { TreeNode } from './tree.ts';

export interface TreePicture extends Sheet {
  /** The colour of the tree's object. */
  readonly color: string;
  /**
   * Nodes are found by identity, so the set must hold nodes of the very tree that is painted.
   */
  readonly selected: ReadonlySet<TreeNode>;
}

/** Paints a node with all details. */
export const paintNode = (picture: TreePicture, node: TreeNode): void => {
  paintFrame(picture, node);
  switch (node.face.shape) {
    case 'root':
      paintRoot(picture, node);
      break;
    case 'field':
      paintField(picture, node);
      break;
    case 'choice':
    case 'condition':
    case 'part':
      paintConstruct(picture, node);
      break;
    // A new shape without a case here is reported by the type checker.
    default:
      assertNever(node.face.shape);
  }
  // Undefined means that the node has no button, while false means that its children are hidden.
  if (node.isExpanded !== undefined) paintCross(picture, node);
};

/**
 * Paints simplified nodes as rectangles, with a bar instead of the name. Nodes never overlap, so all of them are
 * painted with one colour before the next.
 */
export const paintFarNodes = (picture: TreePicture, nodes: readonly TreeNode[]): void => {
  const { pen, view, theme, selected } = picture;
  // One pixel of the screen in the tree's units: at a zoom of 0.1 it is 10.
  const pixel = 1 / view.zoom;
  let present = '';
  // Changing the colour takes longer than filling a few pixels.
  const setColor = (color: string): void => {
    if (color !== present) pen.fillStyle = present = color;
  };

  for (const node of nodes) {
    setColor(getColors(picture, node).border);
    // A selected node stays at least two pixels high, so it can be found at any zoom.
    pen.fillRect(node.x, node.y, node.width, selected.has(node) ? Math.max(node.height, 2 * pixel) : node.height);
  }
  // A line of 30 that is less than 4 pixels high shows only the border colour. At a zoom of 0.1,
  // 30 < 40 stops here; at 0.2, 30 ≥ 20 goes on, but 30 < 35 stops before the bars.
  if (nodeMeasures.lineHeight < 4 * pixel) return;
  for (const node of nodes) {
    setColor(getColors(picture, node).ground);
    pen.fillRect(node.x + pixel, node.y + pixel, node.width - 2 * pixel, node.height - 2 * pixel);
  }
  if (nodeMeasures.lineHeight < 7 * pixel) return;
  setColor(theme.strongLine);
  for (const { x, y, width, face } of nodes) {
    // The bar assumes 6 for each character instead of measuring the name, and keeps 12 free on
    // both sides.
    if (face.shape === 'field') pen.fillRect(x + 12, y + 12, Math.min(width - 24, 6 * face.name.length), 6);
  }
};

const getColors = ({ theme, color, selected }: TreePicture, node: TreeNode) => {
  const { shape, style } = node.face;
  const shades = getShades(theme, color);
  // Selection comes first, so it also hides colours that the target has set.
  if (selected.has(node)) {
    return { border: theme.accent, ground: shape === 'root' ? shades.header : theme.accentBackground };
  }
  if (shape !== 'field') return { border: shades.border, ground: shades.header };
  // Fields of a referenced definition have the colour of the canvas, so that they look flat.
  const ground = node.isInReference ? theme.canvas : theme.box;
  // A style of the target has priority over the flat look inside references.
  return { border: style.stroke ?? theme.strongLine, ground: style.fill ?? ground };
};

export const traceRounded = (pen: Pen, { x, y, width, height }: Rectangle, radius: number | number[]): void => {
  pen.beginPath();
  pen.roundRect(x, y, width, height, radius);
};

/** Paints filled shapes on top of each other, which are faster than outlines, and sharp at any zoom. */
const paintFrame = (picture: TreePicture, node: TreeNode): void => {
  const { radius, ...area } = getFrame(node);
  const { pen, selected } = picture;
  const { border, ground } = getColors(picture, node);
  const { strokeWidth = 1, strokeDasharray = [] } = node.face.style;
  const isSelected = selected.has(node);
  // A selected node gets a solid border even if its style is dashed.
  const isDashed = strokeDasharray.length > 0 && !isSelected;
  const fill = (color: string, outset: number): void => {
    pen.fillStyle = color;
    // The radius shrinks with the area, so the corners of border and ground stay parallel: for a
    // width of 2, a radius of 5 becomes 3.
    traceRounded(pen, enlarge(area, outset), Math.max(0, radius + outset));
    pen.fill();
  };

  // The border is what the smaller ground leaves uncovered. When selected, it reaches from 1
  // outside to 1 inside. A dashed border must not be filled, or its gaps would have the same
  // colour.
  if (!isDashed) fill(border, isSelected ? 1 : 0);
  fill(ground, isSelected ? -1 : -strokeWidth);
  if (!isDashed) return;
  pen.strokeStyle = border;
  pen.lineWidth = strokeWidth;
  pen.setLineDash([...strokeDasharray]);
  // A line is centred on its path, so moving the path inwards by half the width keeps the dashes
  // inside the frame.
  traceRounded(pen, enlarge(area, -strokeWidth / 2), radius);
  pen.stroke();
  // The pen is shared, so later outlines would be dashed without this.
  pen.setLineDash([]);
};

/**
 * Draws nothing itself; the font and colour stay set for the texts that follow.
 */
const write = (pen: Pen, style: TextStyle, color: string): void => {
  pen.font = fonts[style];
  pen.fillStyle = color;
};

const baseline = 14;

const paintField = (picture: TreePicture, node: TreeNode): void => {
  const { pen, theme } = picture;
  const { x, width, face } = node;
  const room = getNameRoom(node);
  // The marks follow the end of the painted name, which may have been cut. The star still uses the
  // font of the name, so it has to come before the keys.
  let end = paintName(picture, node);
  if (face.isRequired) {
    pen.fillStyle = theme.secondary;
    pen.fillText('*', end + 2, room.y + baseline);
    // The same 8 that getMarksWidth reserves for the star.
    end += 8;
  }
  if (face.keys) {
    write(pen, 'key', theme.key);
    pen.fillText(face.keys, end + nodeMeasures.gap, room.y + baseline - 0.5);
  }

  // This also sets the font and colour for the details below, and the sample keeps the font.
  // Moving it after them would change their look.
  paintType(picture, node);
  for (const [index, detail] of face.details.entries()) {
    // Details start below the name and may run under the type up to the end padding. They are cut
    // only here, as measuring limits just the node's width.
    const text = ruler.cut(detail, 'type', x + width - nodeMeasures.endPadding - room.x + 1);
    pen.fillText(text, room.x, room.y + baseline + (index + 1) * nodeMeasures.detailHeight + 1);
  }
  pen.fillStyle = theme.relationship;
  pen.fillText(face.sample, x + nodeMeasures.padding, room.y + baseline - 0.5);
};

/**
 * Paints the name.
 * @returns where it ends
 */
const paintName = ({ pen, theme }: TreePicture, node: TreeNode): number => {
  const style = getNameStyle(node);
  const { x, y, width } = getNameRoom(node);
  const name = ruler.cut(node.face.name, style, width);
  const hasError = Object.values(node.item.error ?? {}).some(isMarked);
  // An error has priority over the paler colour of a deactivated item.
  write(pen, style, hasError ? theme.error : node.item.isActivated === false ? theme.relationship : theme.text);
  pen.fillText(name, x, y + baseline);

  // The underline is at least 12 long, so an error is visible even if the name is empty.
  const length = ruler.measure(name, style);
  // The error is also underlined, since not everybody sees the colour.
  if (hasError) pen.fillRect(x, y + baseline + 3, Math.max(length, 12), 1);
  return x + length;
};

/**
 * A list counts as an error only if one of its entries is set, so an empty list doesn't.
 */
const isMarked = (error: unknown): boolean => (Array.isArray(error) ? error.some(Boolean) : Boolean(error));

/** The type is aligned at its end, so that types stay in line if another font is used. */
const paintType = ({ pen, theme }: TreePicture, node: TreeNode): void => {
  const { x, y, width } = getTypeArea(node);
  write(pen, 'type', theme.secondary);
  // Other texts are placed by their left edge, so the alignment is set back right after this one.
  pen.textAlign = 'right';
  pen.fillText(node.face.type, x + width - 4, y + baseline);
  pen.textAlign = 'left';
};

const rootIcons: Partial<Record<ItemCategory, IconName>> = {
  view: 'view',
  graphConnection: 'graphConnection',
  definitions: 'definitions',
};

/** Paints the root like the header of the object's box. */
const paintRoot = (picture: TreePicture, node: TreeNode): void => {
  const { pen, theme, color } = picture;
  const { x, y, width } = node;
  const { strip, header } = getShades(theme, color);
  pen.fillStyle = strip;
  traceRounded(pen, { x: x + 1, y: y + 1, width: width - 2, height: 8 }, [4, 4, 0, 0]);
  pen.fill();
  // Covers the lower part of the strip, of which 3 remain visible at the top. The rest of the
  // header is already filled by the frame.
  pen.fillStyle = header;
  pen.fillRect(x + 1, y + 4, width - 2, 6);
  paintIcon(pen, rootIcons[node.category] ?? 'collection', { x: x + 10, y: y + 12, size: 14, color: theme.text });
  paintName(picture, node);
  paintType(picture, node);
};

const paintConstruct = (picture: TreePicture, node: TreeNode): void => {
  const { pen, theme } = picture;
  const { width, face, item } = node;
  const centre = getCentre(node);

  const isPart = face.shape === 'part';
  const style = isPart ? 'name' : 'key';
  // Trimming removes the separating spaces if the name or the sample is empty.
  const name = item.type === 'conditional' ? 'if…' : isPart ? `${face.name}  ${face.sample}`.trim() : face.name;
  const text = ruler.cut(name, style, width - 6);
  write(pen, style, item.isActivated === false ? theme.secondary : theme.text);
  pen.fillText(text, centre.x - 1 - ruler.measure(text, style) / 2, centre.y + 3.5);
};

/** Paints the button for children: a plus if they are hidden, otherwise a minus. */
const paintCross = ({ pen, theme, selected }: TreePicture, node: TreeNode): void => {
  const area = getCrossArea(node);
  const { x, y } = area;
  // An odd size lets a bar of 1 lie exactly in the middle, as 5 + 1 + 5 = 11.
  const square = { ...area, width: 11, height: 11 };
  const ink = selected.has(node) ? theme.accent : theme.relationship;
  pen.fillStyle = ink;
  traceRounded(pen, square, 3);
  pen.fill();
  // Filling the inside leaves a ring of 1, so the minus stands in an outlined square and the plus
  // in a solid one.
  if (node.isExpanded) {
    pen.fillStyle = theme.box;
    traceRounded(pen, enlarge(square, -1), 2);
    pen.fill();
  }
  pen.fillStyle = node.isExpanded ? theme.icon : theme.box;
  pen.fillRect(x + 3, y + 5, 5, 1);
  if (!node.isExpanded) pen.fillRect(x + 5, y + 3, 1, 5);
};
