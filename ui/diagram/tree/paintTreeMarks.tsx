/*
 * Paints over the tree what belongs to the pointer's work: the node it is on, the nodes that are
 * lifted, and the place of a drop. The order matters, as later marks cover earlier ones. All
 * painters share one pen, so each sets the colours it needs and must leave no dashes behind.
 */
import { enlarge } from '../../../diagrams/geometry/rectangles.ts';
import { switchToCanvasUnits, type Sheet } from '../../../diagrams/paint/pen.ts';
import type { TreeDrop } from '../../../diagrams/tree/dropPlaces.ts';
import { getCrossArea, getFrame, getTypeArea } from '../../../diagrams/tree/nodeParts.ts';
import { traceRounded } from '../../../diagrams/tree/paintNode.ts';
import { beginLinks, traceLink } from '../../../diagrams/tree/paintTree.ts';
import { columnGap, type TreeNode } from '../../../diagrams/tree/tree.ts';
import type { Rectangle } from '../../../model/layout.ts';
import type { CanvasPen } from '../stage/canvasPen.tsx';
import { paintMarks } from '../stage/paintMarks.tsx';
import type { TreeMarks } from './treeStage.ts';

export const paintTreeMarks = (sheet: Sheet<CanvasPen>, { hover, lifted = [], drop, ...marks }: TreeMarks): void => {
  switchToCanvasUnits(sheet);
  if (hover) paintHover(sheet, hover);
  for (const node of lifted) paintLifted(sheet, node);
  if (drop) paintDrop(sheet, drop);
  paintMarks(sheet, marks);
};

const paintHover = ({ pen, theme }: Sheet, { node, part, isOffered }: NonNullable<TreeMarks['hover']>): void => {
  const veil = (area: Rectangle, radius: number): void => {
    traceRounded(pen, area, radius);
    pen.fill();
  };
  const frame = getFrame(node);
  pen.fillStyle = theme.hover;
  if (part === 'cross') veil(enlarge(getCrossArea(node), 5), 6);
  else veil(frame, frame.radius);
  if (isOffered) veil(getTypeArea(node), 3);
};

const paintLifted = ({ pen, theme }: Sheet, node: TreeNode): void => {
  const frame = getFrame(node);
  // The fill reaches 1.5 beyond the frame, so that it also covers the node's outline. The dashed
  // line is then drawn 0.5 inside the frame.
  pen.fillStyle = theme.canvas;
  traceRounded(pen, enlarge(frame, 1.5), frame.radius);
  pen.fill();
  pen.strokeStyle = theme.strongLine;
  pen.lineWidth = 1;
  pen.setLineDash([4, 3]);
  traceRounded(pen, enlarge(frame, -0.5), frame.radius);
  pen.stroke();
  // Dashes left on would also show in the link and the outlines that are painted next.
  pen.setLineDash([]);
};

/** A link from the new parent to the place that the fields would take. */
const paintDrop = (sheet: Sheet, drop: TreeDrop): void => {
  const { pen, theme, view } = sheet;
  const frame = getFrame(drop.parent);
  const slot = getSlot(drop);
  // The line is 2 units wide, but never thinner than 2 on the screen: at zoom 0.5 it takes 2 / 0.5
  // = 4 units, at zoom 2 it stays at 2.
  beginLinks(sheet, theme.accent, Math.max(2, 2 / view.zoom));
  const { parent } = drop;
  // If the parent can be expanded, the link starts 8 further out, past its cross.
  const crossReach = parent.isExpanded === undefined ? 0 : 8;
  traceLink(sheet, { ...parent, width: parent.width + crossReach }, slot);
  pen.stroke();
  traceRounded(pen, frame, frame.radius);
  pen.stroke();
  pen.fillStyle = theme.accent;
  traceRounded(pen, slot, 2);
  pen.fill();
};

/**
 * The slot is a bar 4 high. Before a next node at y 100 it starts at 94; after a last child at y
 * 100 with height 20, at 122. A parent without visible children gets it one column further,
 * centred: at y 100 with height 20 it spans 108 to 112.
 */
const getSlot = ({ parent, next }: TreeDrop): Rectangle => {
  const { x, y, width, height, children } = parent;
  const beside = next ?? children.at(-1);
  if (!beside) return { x: x + width + columnGap, y: y + height / 2 - 2, width: 60, height: 4 };
  return { x: beside.x, y: next ? next.y - 6 : beside.y + beside.height + 2, width: beside.width, height: 4 };
};
