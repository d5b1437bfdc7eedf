import type { Rectangle, Size } from '../../model/layout.ts';
import { getCentre, intersects } from '../geometry/rectangles.ts';
import { getSight, reveal, type View } from '../view.ts';
import { findNode, type Tree, type TreeNode } from './tree.ts';

interface Showing {
  readonly pane: Size;
  /** As the tree was left. It may have changed since. */
  readonly stored: View | undefined;
  readonly selected: TreeNode | undefined;
}

const margin = 40;

/** A tree is for reading: it opens at its true size at its top, with the root in sight, however large it is. */
export const getFirstView = ({ root, nodes, boundaries }: Tree, { pane, stored, selected }: Showing): View => {
  const withRoot = root.y + root.height + 3 * margin - pane.height;
  const fresh = { x: -margin, y: Math.round(Math.max(boundaries.y - margin, withRoot)), zoom: 1 };
  const view = stored && nodes.some((node) => intersects(node, getSight(stored, pane))) ? stored : fresh;

  return selected && selected !== root ? jumpToNode(view, selected, pane) : view;
};

/** The page tabs and the zoom bar float over the foot of the pane. */
const barsHeight = 36;

/** Moves the view as little as possible, for a person who walks through the tree. */
export const revealNode = (view: View, node: Rectangle, pane: Size): View =>
  reveal(view, node, { ...pane, height: pane.height - barsHeight });

/**
 * For a node that was selected elsewhere: shows it half-way down, among its neighbours, unless it is in sight already.
 */
export const jumpToNode = (view: View, node: Rectangle, pane: Size): View => {
  const revealed = revealNode(view, node, pane);
  const y = Math.round(getCentre(node).y * view.zoom - pane.height / 2);
  return revealed.y === view.y ? revealed : { ...revealed, y };
};

interface Regrowth {
  readonly before: Tree;
  readonly now: Tree;
  /** The one of the former tree that a person is at. */
  readonly node: TreeNode | undefined;
  readonly pane: Size;
}

/**
 * When a tree grows or shrinks, all of it moves. The node that a person is at stays where it is on the screen, unless
 * the edit moved it, or a tree that has room in the pane would leave it.
 */
export const keepNodeInPlace = (view: View, { before, now, node = before.root, pane }: Regrowth): View => {
  const same = findNode(now, node.path);
  if (same?.place !== node.place)
    return node.parent ? keepNodeInPlace(view, { before, now, node: node.parent, pane }) : view;

  const held = { ...view, y: view.y + (same.y - node.y) * view.zoom };
  const wasWhole = reveal(view, before.boundaries, pane).y === view.y;
  const hasRoom = now.boundaries.height * view.zoom < pane.height - 2 * margin;
  return wasWhole && hasRoom ? { ...held, y: reveal(held, now.boundaries, pane).y } : held;
};
