import type { Rectangle } from '../../model/layout.ts';
import { enlarge } from '../geometry/rectangles.ts';
import { switchToCanvasUnits } from '../paint/pen.ts';
import { getSight } from '../view.ts';
import { paintFarNode, paintNode, type TreePicture } from './paintNode.ts';
import { elbow, type Tree, type TreeNode } from './tree.ts';

/** Below it, letters would be specks. */
export const readableTreeZoom = 0.39;

/** Paints the links that are in sight and the given nodes, on whatever is there already. */
export const paintTree = (picture: TreePicture, { nodes }: Tree, painted = nodes): void => {
  const { pen, view, size, theme, selected } = picture;
  const sight = enlarge(getSight(view, size), 12);
  pen.fontKerning = 'none';
  pen.textAlign = 'left';
  switchToCanvasUnits(picture);

  const hairline = Math.max(1, 0.6 / view.zoom);
  beginLinks(picture, theme.relationship, hairline);
  for (const node of nodes) if (node.children.length > 0) traceLinks(picture, node, sight);
  pen.stroke();

  // One thread leads from the root to what is selected.
  beginLinks(picture, theme.accent, 2 * hairline);
  for (const node of getThread(selected)) if (node.parent) traceElbow(picture, node.parent, node);
  pen.stroke();

  const paint = view.zoom >= readableTreeZoom ? paintNode : paintFarNode;
  for (const node of painted) paint(picture, node);
};

export const beginLinks = ({ pen }: Pick<TreePicture, 'pen'>, color: string, width: number): void => {
  pen.strokeStyle = color;
  pen.lineWidth = width;
  pen.lineCap = 'butt';
  pen.lineJoin = 'round';
  pen.beginPath();
};

const getThread = (selected: ReadonlySet<TreeNode>): ReadonlySet<TreeNode> => {
  const thread = new Set(selected);
  for (const { parent } of thread) if (parent) thread.add(parent);
  return thread;
};

/** The outer two links make the trunk. All between are twigs of it. */
const traceLinks = (picture: TreePicture, parent: TreeNode, sight: Rectangle): void => {
  const { pen } = picture;
  const { children } = parent;
  const [first = parent, last = first] = [children[0], children.at(-1)];
  const bottom = sight.y + sight.height;
  if (first.y > bottom || last.y + last.height < sight.y) return;

  traceElbow(picture, parent, first);
  if (last !== first) traceElbow(picture, parent, last);
  for (const child of children) {
    if (child === first || child === last || child.y > bottom || child.y + child.height < sight.y) continue;
    const [, , trunk, end] = elbow(parent, child);
    pen.moveTo(trunk.x, end.y + crisp(pen));
    pen.lineTo(end.x, end.y + crisp(pen));
  }
};

/** A line of one pixel lies on it, not between two. */
const crisp = ({ lineWidth }: TreePicture['pen']): number => (lineWidth === 1 ? 0.5 : 0);

const cornerRadius = 6;

export const traceElbow = ({ pen }: Pick<TreePicture, 'pen'>, parent: Rectangle, child: Rectangle): void => {
  const [start, , trunk, end] = elbow(parent, child);
  const [x, from, to] = [trunk.x + crisp(pen), start.y + crisp(pen), end.y + crisp(pen)];
  const radius = Math.min(cornerRadius, Math.abs(to - from));
  pen.moveTo(start.x, from);
  pen.lineTo(x, from);
  if (radius > 0) pen.arcTo(x, to, end.x, to, radius);
  pen.lineTo(end.x, to);
};
