import type { SelectedItem } from '../../model/selectedItem.ts';
import { isReferenceToPolyglot } from '../../modelling/references/referenceKinds.ts';
import type { TreeNode } from './tree.ts';

export type Step = 'left' | 'right' | 'up' | 'down' | 'first' | 'last';

/** Returns the parent, the first visible child, or a sibling. Undefined if there is none. */
export const findNeighbour = (node: TreeNode, step: Step): TreeNode | undefined => {
  const { parent, children } = node;
  const siblings = parent?.children ?? [];
  const place = siblings.indexOf(node);
  const up = siblings[place - 1];
  const down = siblings[place + 1];
  const first = siblings[0];
  const last = siblings.at(-1);
  return { left: parent, right: children[0], up, down, first, last }[step];
};

export interface NodeSelection {
  readonly nodes: readonly TreeNode[];
  /** The node where a selected range begins. */
  readonly anchor: TreeNode | undefined;
  /** No person has clicked on it here yet. */
  readonly isOffered?: boolean | undefined;
}

/**
 * Returns the selection after a click with Ctrl ("toggle") or Shift ("range"). Only siblings can be selected together,
 * since commands apply to all of them at once.
 */
export const getSelectedObjectsOnDTD = (
  before: NodeSelection,
  clicked: TreeNode,
  mode: 'toggle' | 'range',
): NodeSelection => {
  const { nodes, anchor = nodes[0] } = before;
  const { parent } = clicked;
  if (clicked.isInReference && !isReferenceToPolyglot(parent?.item)) return before;
  if (!parent || !anchor || anchor.parent !== parent) {
    return nodes.length > 1 ? before : { nodes: [clicked], anchor: clicked };
  }

  if (mode === 'range') {
    const places = [anchor, clicked].map((node) => parent.children.indexOf(node));
    return { nodes: parent.children.slice(Math.min(...places), Math.max(...places) + 1), anchor };
  }
  const rest = nodes.filter((node) => node !== clicked);
  if (rest.length === nodes.length) return { nodes: [...nodes, clicked], anchor: clicked };
  return rest.length > 0 ? { nodes: rest, anchor: rest.at(-1) } : before;
};

export const toSelectedItem = ({ category, path }: SelectedItem): SelectedItem => ({ category, path });
