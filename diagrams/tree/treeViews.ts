import type { Rectangle, Size } from '../../model/layout.ts';
import { getCentre, intersects } from '../geometry/rectangles.ts';
import { getSight, reveal, type View } from '../view.ts';
import { findNode, type Tree, type TreeNode } from './tree.ts';

interface Showing {
  readonly pane: Size;
  /** The last view of the tree, which may have changed since. */
  readonly stored: View | undefined;
  readonly selected: TreeNode | undefined;
}

const margin = 40;

/**
 * Returns the first view of a tree. It is shown from its top at 100 % with the root visible, whatever its size, so that
 * it can be read.
 */
export const getFirstView = ({ root, nodes, boundaries }: Tree, { pane, stored, selected }: Showing): View => {
  const withRoot = root.y + root.height + 3 * margin - pane.height;
  const fresh = { x: -margin, y: Math.round(Math.max(boundaries.y - margin, withRoot)), zoom: 1 };
  const view = stored && nodes.some((node) => intersects(node, getSight(stored, pane))) ? stored : fresh;

  return selected && selected !== root ? jumpToNode(view, selected, pane) : view;
};

/** The height of the tabs and of the zoom bar, which cover the lower end of the pane. */
const barsHeight = 36;

/** Moves the view as little as possible to show a node, while a person moves through the tree with keys. */
export const revealNode = (view: View, node: Rectangle, pane: Size): View =>
  reveal(view, node, { ...pane, height: pane.height - barsHeight });

/** Shows a node that was selected elsewhere in the middle of the pane, unless it is visible already. */
export const jumpToNode = (view: View, node: Rectangle, pane: Size): View => {
  const revealed = revealNode(view, node, pane);
  const y = Math.round(getCentre(node).y * view.zoom - pane.height / 2);
  return revealed.y === view.y ? revealed : { ...revealed, y };
};

interface Regrowth {
  readonly before: Tree;
  readonly now: Tree;
  /** The current node of the previous tree. */
  readonly node: TreeNode | undefined;
  readonly pane: Size;
}

/**
 * Keeps the current node at its place on the screen when the tree grows or shrinks, unless the edit has moved the node,
 * or a tree that fits into the pane would partly disappear.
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
