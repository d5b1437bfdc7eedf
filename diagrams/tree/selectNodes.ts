import type { SelectedItem } from '../../model/selectedItem.ts';
import { isReferenceToPolyglot } from '../../modelling/references/referenceKinds.ts';
import type { TreeNode } from './tree.ts';

export type Step = 'left' | 'right' | 'up' | 'down' | 'first' | 'last';

/** To the parent, to the first child that is shown, or along the siblings. Nothing where the way ends. */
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
  /** From here on a range is selected. */
  readonly anchor: TreeNode | undefined;
}

/**
 * What a click with Ctrl ("toggle") or Shift ("range") leaves selected. Only siblings can be selected together, since
 * commands work on all of them at once.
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
