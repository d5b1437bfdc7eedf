/*
 * Changes which nodes of the tree are collapsed. Each change goes through changeCollapsed, which
 * hands the present list to a function and stores the answer in the layout. A function that has
 * nothing to change must return the very list it was given, since that is how an idle change is
 * recognised. Toggling works on one node, the two commands on the selected nodes that have
 * children.
 */
import {
  addCollapsedNodes,
  collapseAtFirst,
  expandAbove,
  expandBelow,
  expandOneLevel,
  type CollapsedNodes,
} from '../../../diagrams/tree/collapsing.ts';
import type { TreeNode } from '../../../diagrams/tree/tree.ts';
import type { IdPath } from '../../../model/ids.ts';
import { beginsWith } from '../../../modelling/itemPaths.ts';
import { getSelectedItems, setSelectedObject } from '../../editing/selection/selectObjects.ts';
import { toCommands, type Rule } from '../../frame/commands/toCommands.ts';
import { layoutChanged } from '../../store/layout.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { getCollapsedNodes, getNodeSelection, getShownTree } from './shownTree.ts';

/** A node that closes over something selected is selected in its place. */
export const toggleTreeNode = (node: TreeNode): Thunk =>
  function toggleTreeNodeAction(dispatch, getState) {
    // The node is a snapshot from before the dispatch, so after opening it the next line still
    // returns. Where isExpanded is undefined, neither branch does anything.
    if (node.isExpanded === false) dispatch(changeCollapsed((collapsed) => expandOneLevel(collapsed, node)));
    if (!node.isExpanded) return;

    dispatch(changeCollapsed((collapsed) => addCollapsedNodes(collapsed, [node.path])));
    // Only what lies strictly below counts. For the node ['customers', 'address'], a selected
    // ['customers', 'address', 'city'] is below it (3 > 2), but the node itself is not (2 > 2).
    const isBelow = ({ path }: { readonly path: IdPath }): boolean =>
      path.length > node.path.length && beginsWith(path, node.path);
    if (getSelectedItems(getState().selection).some(isBelow)) dispatch(setSelectedObject(node));
  };

export const collapseAllNodeDTD: Thunk = changeCollapsed((collapsed, state) =>
  addCollapsedNodes(collapsed, getSelectedParents(state)),
);

export const expandAllNodeDTD: Thunk = changeCollapsed((collapsed, state) =>
  expandBelow(collapsed, getSelectedParents(state)),
);

export const setInitialCollapsedNodes = (path: IdPath): Thunk =>
  changeCollapsed((collapsed, state) =>
    collapseAtFirst(collapsed, { target: getTarget(state), model: state.mainModel, path }),
  );

/** What was selected elsewhere, or has just been added, shall be seen in the tree with that root. */
export const unfoldToSelected = (root: IdPath): Thunk =>
  changeCollapsed((collapsed, { selection: { selectedObject } }) => {
    // An entity's own definitions lie below it, but in another tree.
    const isOwn = beginsWith(selectedObject.path, root) && selectedObject.category !== 'definitions';
    // Returning the list as it is makes this a thunk without effect.
    return isOwn ? expandAbove(collapsed, selectedObject.path) : collapsed;
  });

/**
 * This must remain a function declaration: the constants above call it while the module loads,
 * when a constant defined here could not be used yet.
 */
function changeCollapsed(change: (collapsed: CollapsedNodes, state: WindowState) => CollapsedNodes): Thunk {
  return function changeCollapsedNodesAction(dispatch, getState) {
    const state = getState();
    const { layout } = state;
    const collapsedNodes = change(getCollapsedNodes(state), state);
    // With nothing stored, both calls still give the same array, because the fallback is a single
    // constant.
    if (collapsedNodes === getCollapsedNodes(state)) return;
    dispatch(layoutChanged({ layout: { ...layout, dtDiagram: { ...layout.dtDiagram, collapsedNodes } } }));
  };
}

const getSelectedParents = (state: WindowState): readonly IdPath[] => {
  const tree = getShownTree(state);
  const { nodes = [] } = tree ? getNodeSelection(tree, state.selection) : {};
  return nodes.filter(({ getChildren }) => getChildren).map(({ path }) => path);
};

const hasChildren: Rule = (_, state) => getSelectedParents(state).length > 0;

/**
 * Tries the change without storing it, and compares by identity as changeCollapsed does. So a
 * command is enabled only if running it would alter the layout.
 */
function changesWith(change: typeof expandBelow): Rule {
  return (_, state) => change(getCollapsedNodes(state), getSelectedParents(state)) !== getCollapsedNodes(state);
}

export const treeCommands = toCommands({
  expandAllNodeDTD: {
    text: 'TOOLBAR___EXPAND_ALL',
    readOnly: [],
    offeredWhen: hasChildren,
    when: changesWith(expandBelow),
    run: expandAllNodeDTD,
  },
  collapseAllNodeDTD: {
    text: 'TOOLBAR___COLLAPSE_ALL',
    readOnly: [],
    offeredWhen: hasChildren,
    when: changesWith(addCollapsedNodes),
    run: collapseAllNodeDTD,
  },
});
