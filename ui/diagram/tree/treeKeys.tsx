import { getTypeArea } from '../../../diagrams/tree/nodeParts.ts';
import { findNeighbour, type Step } from '../../../diagrams/tree/selectNodes.ts';
import type { TreeNode } from '../../../diagrams/tree/tree.ts';
import { toScreen } from '../../../diagrams/view.ts';
import type { Point, Rectangle } from '../../../model/layout.ts';
import type { StageTools } from '../stage/kind.tsx';
import type { TreeStage } from './treeStage.ts';

const steps: Readonly<Partial<Record<string, Step>>> = {
  ArrowLeft: 'left',
  ArrowRight: 'right',
  ArrowUp: 'up',
  ArrowDown: 'down',
  Home: 'first',
  End: 'last',
};

/**
 * Everything that the pointer can do in a tree. The arrows select; with Shift they select a range, and with Ctrl they
 * only move on, so that Ctrl+Space can add a node farther away.
 */
export const createTreeKeys = (stage: StageTools<TreeNode>, { getProps, getCurrent, focus, editName }: TreeStage) => {
  const walk = (step: Step, { shiftKey, ctrlKey, metaKey }: KeyboardEvent): void => {
    const { tree, actions } = getProps();
    const current = getCurrent();
    const next = current ? findNeighbour(current, step) : tree.root;
    if (!next) return;
    const isAlong = next.parent === current?.parent;
    if (!ctrlKey && !metaKey) actions.select(next, shiftKey && isAlong ? 'range' : 'one');
    // After the selection has been shown, which takes the focus to where a range began.
    queueMicrotask(() => focus(next));
  };

  const act = (node: TreeNode, { key, shiftKey, ctrlKey, metaKey }: KeyboardEvent): boolean => {
    const { actions, selection } = getProps();
    if (key === ' ') actions.select(node, ctrlKey || metaKey ? 'toggle' : 'one');
    else if (ctrlKey || metaKey) return false;
    else if (key === 'Enter' && shiftKey) openDropdown(node);
    else if (key === 'Enter' || key === 'F2') return editName(node);
    else if (key === (node.isExpanded ? '-' : '+')) actions.toggle(node);
    else if (key === '*') actions.expandAll();
    else if (key === 'Escape' && selection.nodes.length > 1) actions.select(node);
    else return false;
    return true;
  };

  const openDropdown = (node: TreeNode): void => {
    const { actions } = getProps();
    actions.select(node);
    actions.openDropdown({ node, place: getPlaceBelow(stage, getTypeArea(node)), isByKeyboard: true });
  };

  const pressKey = (event: KeyboardEvent): void => {
    const step = steps[event.key];
    const node = getCurrent();
    if (event.altKey) return;
    if (step) walk(step, event);
    else if (!node || !act(node, event)) return;
    event.preventDefault();
    event.stopPropagation();
  };

  // While the focus is in no control, only on the page around, the arrows are the tree's.
  const pressOutside = (event: KeyboardEvent): void => {
    if (event.target !== stage.host && (event.target as Node).contains(stage.host) && steps[event.key]) pressKey(event);
  };
  document.addEventListener('keydown', pressOutside, { signal: stage.signal });

  return pressKey;
};

/** Where in the window a menu opens that belongs to something on the canvas. */
export const getPlaceBelow = ({ host, getView }: StageTools<TreeNode>, { x, y, height }: Rectangle): Point => {
  const { left, top } = host.getBoundingClientRect();
  const place = toScreen(getView(), { x, y: y + height });
  return { x: left + place.x, y: top + place.y };
};
