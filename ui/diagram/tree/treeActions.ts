/*
 * Turns what is done in a tree into reads of the window's state and into thunks for its store.
 * Questions, such as which names or carried fields there are, are answered from the state at the
 * moment of the call, so an answer can change between two calls. Selecting works on the tree that
 * is shown just then, and a drop first ends the drag and then places the fields. The dropdown is
 * opened by a callback of the caller, not through the store.
 */
import type { TreeDrop } from '../../../diagrams/tree/dropPlaces.ts';
import { getSelectedObjectsOnDTD, toSelectedItem } from '../../../diagrams/tree/selectNodes.ts';
import type { TreeNode } from '../../../diagrams/tree/tree.ts';
import type { IdPath } from '../../../model/ids.ts';
import { fieldCategories } from '../../../model/itemKinds.ts';
import type { Point } from '../../../model/layout.ts';
import { isSamePath } from '../../../modelling/itemPaths.ts';
import { rowsDragged } from '../../browser/navigationPane.ts';
import { getNameChoices, renameRow, type SelectionMode } from '../../browser/rowActions.ts';
import { dropFieldsInto } from '../../editing/fields/pasteFields.ts';
import { setSelectedObject, setSelectedObjects } from '../../editing/selection/selectObjects.ts';
import { isSelectionInSight } from '../../frame/commands/selectionInSight.ts';
import { contextMenuOpened } from '../../frame/menus/contextMenu.ts';
import { isOnlyShown } from '../../frame/readOnlyMode.ts';
import type { Thunk, WindowStore } from '../../store/store.ts';
import { findDroppedFields } from '../page/dropFields.ts';
import { expandAllNodeDTD, toggleTreeNode } from './collapseNodes.ts';
import { getNodeDropdown } from './nodeDropdown.ts';
import { getNodeSelection, getShownTree } from './shownTree.ts';

export interface NodeDropdown {
  readonly node: TreeNode;
  /** In the window. */
  readonly place: Point;
  readonly isByKeyboard: boolean;
}

/** What a person does in a tree. Places are in the window. */
export interface TreeActions {
  readonly select: (node: TreeNode, mode?: SelectionMode) => void;
  readonly toggle: (node: TreeNode) => void;
  readonly expandAll: () => void;
  readonly getNameChoices: (node: TreeNode) => readonly string[] | undefined;
  readonly rename: (node: TreeNode, name: string) => void;
  readonly hasDropdown: (node: TreeNode) => boolean;
  readonly openDropdown: (dropdown: NodeDropdown) => void;
  readonly openMenu: (node: TreeNode, place: Point) => void;
  /** The fields that are on their way from the object browser. */
  readonly getCarriedFields: () => readonly IdPath[];
  readonly canTake: (parent: TreeNode, paths: readonly IdPath[]) => boolean;
  readonly drop: (drop: FieldDrop) => void;
}

interface FieldDrop extends TreeDrop {
  readonly paths: readonly IdPath[];
  readonly isCopy: boolean;
}

export const createTreeActions = (
  { dispatch, getState }: Pick<WindowStore, 'dispatch' | 'getState'>,
  openDropdown: TreeActions['openDropdown'],
): TreeActions => ({
  select: (node, mode = 'one') => dispatch(selectNode(node, mode)),
  toggle: (node) => dispatch(toggleTreeNode(node)),
  expandAll: () => dispatch(expandAllNodeDTD),
  getNameChoices: (node) => getNameChoices(getState(), node),
  rename: (node, name) => dispatch(renameRow(toSelectedItem(node), name)),
  hasDropdown: (node) => getNodeDropdown(getState(), node).length > 0,
  // Asked again here, because the keyboard comes this way without asking `hasDropdown` first: on a
  // node without choices nothing opens.
  openDropdown: (dropdown) => getNodeDropdown(getState(), dropdown.node).length > 0 && openDropdown(dropdown),
  openMenu: (node, place) => dispatch(openMenu(node, place)),
  getCarriedFields: () => {
    const { draggedItems } = getState().navigationPane;
    // One dragged item of another category makes the whole drag unfit for a tree. With nothing
    // dragged `every` holds as well, and the result is the same empty list.
    return draggedItems.every(({ category }) => fieldCategories.has(category))
      ? draggedItems.map(({ path }) => path)
      : [];
  },
  // In read-only mode the answer is no before any field is looked up. Otherwise the drop is tried
  // as 'inside' the parent: the answer is about the parent, not about a place between two of its
  // children.
  canTake: ({ path }, paths) =>
    !isOnlyShown(getState()) &&
    findDroppedFields(getState(), paths, { targetPath: path, position: 'inside' }) !== undefined,
  drop: (drop) => dispatch(finishDropping(drop)),
});

const selectNode = (node: TreeNode, mode: SelectionMode): Thunk =>
  function selectNodeAction(dispatch, getState) {
    const tree = getShownTree(getState());
    // Without a shown tree there is nothing along which a range could be measured, so the node is
    // selected alone, whatever the mode.
    if (!tree || mode === 'one') return dispatch(setSelectedObject(node));

    const before = getNodeSelection(tree, getState().selection);
    const { nodes, anchor } = getSelectedObjectsOnDTD(before, node, mode);
    // The same array means that nothing changed, so nothing is dispatched. This compares identity,
    // not content.
    if (nodes === before.nodes) return;
    // Where no anchor is left, the node that was just pressed stands in for it.
    const lastSelectedElement = toSelectedItem(anchor ?? node);
    dispatch(setSelectedObjects({ selectedObjects: nodes.map(toSelectedItem), lastSelectedElement }));
  };

/** The commands work on the selection: what the pointer is on belongs to it, or becomes it. */
const openMenu = (node: TreeNode, place: Point): Thunk =>
  function openTreeMenuAction(dispatch, getState) {
    // Compared by path: selected items are records of their own, not the nodes of the tree.
    const isAmongSeveral = getState().selection.selectedObjects.some(({ path }) => isSamePath(path, node.path));
    if (!isAmongSeveral || !isSelectionInSight()) dispatch(setSelectedObject(node));
    dispatch(contextMenuOpened({ ...place, category: node.category, isOnTree: true }));
  };

const finishDropping = ({ parent, next, paths, isCopy }: FieldDrop): Thunk =>
  function dropFieldsAction(dispatch) {
    // The drag ends before the fields are placed, also for one that came from the object browser.
    dispatch(rowsDragged([]));
    // The index is the place of `next` among the parent's fields; without a `next` it is
    // undefined.
    dispatch(dropFieldsInto({ paths, targetPath: parent.path, targetIndex: next?.place, isCopy }));
  };
