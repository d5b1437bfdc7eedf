import type { Size } from '../../model/layout.ts';
import { intersects } from '../geometry/rectangles.ts';
import { getSight, reveal, type View } from '../view.ts';
import type { Tree, TreeNode } from './tree.ts';

interface Showing {
  readonly pane: Size;
  /** As the tree was left. It may have changed since. */
  readonly kept: View | undefined;
  readonly selected: TreeNode | undefined;
}

const margin = 40;

/** A tree is for reading: it opens at its true size with the root at the left, however large it is. */
export const getFirstView = ({ root, nodes, boundaries }: Tree, { pane, kept, selected }: Showing): View => {
  const top = boundaries.y - margin;
  const bottom = boundaries.y + boundaries.height + 2 * margin - pane.height;
  const aroundRoot = root.y + root.height / 2 - pane.height / 2;
  const fresh = { x: -margin, y: Math.round(Math.max(top, Math.min(aroundRoot, bottom))), zoom: 1 };
  const view = kept && nodes.some((node) => intersects(node, getSight(kept, pane))) ? kept : fresh;

  return selected && selected !== root ? reveal(view, selected, pane) : view;
};
