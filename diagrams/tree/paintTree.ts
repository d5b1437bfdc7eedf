import type { Rectangle } from '../../model/layout.ts';
import { enlarge } from '../geometry/rectangles.ts';
import { switchToCanvasUnits } from '../paint/pen.ts';
import { getSight } from '../view.ts';
import { paintFarNodes, paintNode, type TreePicture } from './paintNode.ts';
import { getLinkPath, type Tree, type TreeNode } from './tree.ts';

/** Below this zoom, texts are too small to be read. */
export const readableTreeZoom = 0.39;

/** Paints the visible links and the given nodes. */
export const paintTree = (picture: TreePicture, { nodes }: Tree, painted = nodes): void => {
  const { pen, view, size, theme, selected } = picture;
  const sight = enlarge(getSight(view, size), 12);
  pen.fontKerning = 'none';
  pen.textAlign = 'left';
  switchToCanvasUnits(picture);

  const hairline = Math.max(1, 0.6 / view.zoom);
  const isNear = view.zoom >= readableTreeZoom;
  const parents = nodes.filter((node) => isFamilyInSight(node, sight));
  if (isNear) {
    beginLinks(picture, theme.relationship, hairline);
    for (const parent of parents) traceLinks(picture, parent, sight);
    pen.stroke();
  } else {
    pen.fillStyle = theme.relationship;
    for (const parent of parents) fillFarLinks(picture, parent, { sight, hairline });
  }

  // A highlighted line leads from the root to the selected node.
  beginLinks(picture, theme.accent, 2 * hairline);
  for (const node of getThread(selected)) if (node.parent) traceLink(picture, node.parent, node);
  pen.stroke();

  if (isNear) for (const node of painted) paintNode(picture, node);
  else paintFarNodes(picture, painted);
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

const isFamilyInSight = ({ children }: TreeNode, sight: Rectangle): boolean => {
  const first = children[0];
  const last = children.at(-1);
  return Boolean(first && last && first.y < sight.y + sight.height && last.y + last.height > sight.y);
};

const isLevelWith = ({ y, height }: Rectangle, sight: Rectangle): boolean =>
  y < sight.y + sight.height && y + height > sight.y;

/** The outer two links include the common vertical line. The others only have their horizontal part. */
const traceLinks = (picture: TreePicture, parent: TreeNode, sight: Rectangle): void => {
  const { pen } = picture;
  const { children } = parent;
  for (const [index, child] of children.entries()) {
    if (index === 0 || index === children.length - 1) traceLink(picture, parent, child);
    else if (isLevelWith(child, sight)) {
      const [, , trunk, end] = getLinkPath(parent, child);
      pen.moveTo(trunk.x, end.y + crisp(pen));
      pen.lineTo(end.x, end.y + crisp(pen));
    }
  }
};

/**
 * Paints links as thin rectangles, which is much faster than one path with thousands of lines. Links shorter than two
 * pixels are left out.
 */
const fillFarLinks = (
  { pen, view }: TreePicture,
  parent: TreeNode,
  { sight, hairline }: { readonly sight: Rectangle; readonly hairline: number },
): void => {
  const { children } = parent;
  const [start, , top, { x: end }] = getLinkPath(parent, children[0] ?? parent);
  const [, , bottom] = getLinkPath(parent, children.at(-1) ?? parent);
  pen.fillRect(start.x, start.y, top.x - start.x, hairline);
  pen.fillRect(top.x, top.y, hairline, bottom.y - top.y + hairline);
  if ((end - top.x) * view.zoom < 2) return;
  for (const child of children) {
    if (isLevelWith(child, sight)) pen.fillRect(top.x, child.y + child.height / 2, end - top.x, hairline);
  }
};

/** A line of one pixel must be on a pixel, not between two. */
const crisp = ({ lineWidth }: TreePicture['pen']): number => (lineWidth === 1 ? 0.5 : 0);

const cornerRadius = 6;

export const traceLink = ({ pen }: Pick<TreePicture, 'pen'>, parent: Rectangle, child: Rectangle): void => {
  const [start, , trunk, end] = getLinkPath(parent, child);
  const x = trunk.x + crisp(pen);
  const from = start.y + crisp(pen);
  const to = end.y + crisp(pen);
  const radius = Math.min(cornerRadius, Math.abs(to - from));
  pen.moveTo(start.x, from);
  pen.lineTo(x, from);
  if (radius > 0) pen.arcTo(x, to, end.x, to, radius);
  pen.lineTo(end.x, to);
};
