/*
 * Puts a tree on the stage and keeps the picture, the names for assistive tools, the view and the
 * marks in step with the latest props. `show` comes first: until then `getProps` throws, while the
 * area getters simply find nothing. Pointer and keys get a small `treeStage` through which they
 * read the props and change marks and focus; what they select goes out through the actions and
 * comes back as new props. Nodes are matched by their path key wherever the tree may have been
 * replaced in between.
 */
import { memoizeWith } from '../../../common/memoize.ts';
import { enlarge, intersects } from '../../../diagrams/geometry/rectangles.ts';
import { getPathKey } from '../../../diagrams/tree/branches.ts';
import { getNameRoom, hasOwnName } from '../../../diagrams/tree/nodeParts.ts';
import { paintTree } from '../../../diagrams/tree/paintTree.ts';
import { findNode, type TreeNode } from '../../../diagrams/tree/tree.ts';
import { keepNodeInPlace, jumpToNode, revealNode } from '../../../diagrams/tree/treeViews.ts';
import type { Rectangle } from '../../../model/layout.ts';
import type { DiagramKind, StageTools } from '../stage/kind.tsx';
import type { BoxName } from '../stage/nameList.tsx';
import { paintTreeMarks } from './paintTreeMarks.tsx';
import { createTreeKeys } from './treeKeys.tsx';
import { createTreePointing } from './treePointer.tsx';
import type { TreeMarks, TreeProps, TreeStage } from './treeStage.ts';

/** The fields of one object as a tree, on the stage. */
export const treeKind: DiagramKind<TreeProps, TreeNode> = (stage) => {
  const { host, names } = stage;
  let props: TreeProps | undefined;
  let marks: TreeMarks = {};

  const getProps = (): TreeProps => {
    if (!props) throw new Error('The tree has not been shown yet');
    return props;
  };

  const show = (next: TreeProps): void => {
    // The new props are stored before the early return, so that handlers use the newest actions
    // even when nothing has to be painted again.
    const before = props;
    props = next;
    if (before?.tree === next.tree && before.selection === next.selection && before.color === next.color) return;

    if (before && before.tree !== next.tree) {
      // The node that should not jump when the tree changes: the one under the pointer, or, with
      // the keyboard in use or nothing hovered, the one that was selected before.
      const node = (stage.isKeyboardUsed() ? undefined : marks.hover?.node) ?? before.selection.anchor;
      stage.setView(
        keepNodeInPlace(stage.getView(), { before: before.tree, now: next.tree, node, pane: stage.getSize() }),
      );
      // The marks hold nodes of the tree that is gone. They are dropped only now, as the hovered
      // one was needed above.
      marks = {};
    }
    stage.setPainting(getPainting(next), 'everything');
    names.show(() => getNames(next), next.selection.nodes.map(getKey));
    const selected = next.selection.anchor;
    const selectedBefore = before?.selection.anchor;
    if (before && selected && next.calledFor && next.calledFor !== before.calledFor) {
      stage.setView(jumpToNode(stage.getView(), selected, stage.getSize()));
    }
    // Keys are compared, not nodes: in a new tree the same field is another object, and that alone
    // should not move the view.
    if (before && selected && getKey(selected) !== (selectedBefore && getKey(selectedBefore))) {
      // What is pressed stays under the pointer, or a second click and a drag would go astray.
      if (stage.isKeyboardUsed() || marks.hover?.node !== selected) bringIntoSight(selected);
      // The focus follows the selection only if it is on the stage already, so a selection made
      // elsewhere doesn't take the keyboard away from there.
      if (host.contains(document.activeElement) && !stage.near.contains(document.activeElement)) focus(selected);
    }
    showMarks();
  };

  const getFocused = (): TreeNode | undefined => props?.tree.byKey.get(names.getFocused()?.boxId ?? '');

  const showMarks = (): void => {
    const focused = stage.isKeyboardUsed() && getFocused();
    // The focus is marked only while the keyboard is in use. With no marks at all the overlay is
    // removed instead of being painted empty.
    const shown = { ...marks, ...(focused && { focus: focused }) };
    stage.setOverlay(Object.keys(shown).length > 0 ? (sheet) => paintTreeMarks(sheet, shown) : undefined);
  };

  const bringIntoSight = (node: TreeNode): void => stage.setView(revealNode(stage.getView(), node, stage.getSize()));

  const focus = (node: TreeNode): void => {
    host.focus({ preventScroll: true });
    names.focus(getKey(node));
    if (stage.isKeyboardUsed()) bringIntoSight(node);
    showMarks();
  };

  const editName = (node: TreeNode | undefined): boolean => {
    // With false the caller knows that nothing was opened, and the key that asked for it is left
    // to others.
    if (!node || !hasOwnName(node)) return false;
    bringIntoSight(node);
    // The field begins 2 before the name and is at least 80 wide. For a node at x 100 with width
    // 200 and a name at 120 it gets 100 + 200 - 120 - 6 = 174.
    const { x, y, height } = getNameRoom(node);
    stage.editName({
      key: getKey(node),
      name: node.face.name,
      choices: getProps().actions.getNameChoices(node),
      area: { x: x - 2, y, height, width: Math.max(80, node.x + node.width - x - 6) },
      isTitle: node.face.shape === 'root',
      // The actions are read when the name is given, not when the field opens: the props may have
      // changed meanwhile.
      onRename: (name) => getProps().actions.rename(node, name),
      restoreFocus: () => focus(node),
    });
    return true;
  };

  const treeStage: TreeStage = {
    getProps,
    setMarks: (next) => {
      marks = next;
      showMarks();
    },
    getCurrent: () => getFocused() ?? getProps().selection.anchor,
    focus,
    editName,
  };

  return {
    show,
    pointing: createTreePointing(stage, treeStage),
    pressKey: createTreeKeys(stage, treeStage),
    showFocus: showMarks,
    getArea: (key) => props?.tree.byKey.get(key),
    getSelectedArea: () => props?.selection.anchor,
    showsSelected: () => props?.selection.anchor !== undefined,
    editNameAt: (path) => editName(findNode(getProps().tree, path)),
    extras: {},
  };
};

/**
 * Has to be the key under which `tree.byKey` holds the node, since a focused name is traced back
 * to its node with it.
 */
const getKey = ({ path }: TreeNode): string => getPathKey(path);

/** A walk over all nodes takes less than a grid would to be made after each edit. */
const getPainting = ({ tree, selection, color }: TreeProps): Parameters<StageTools<TreeNode>['setPainting']>[0] => {
  const look = { color, selected: new Set(selection.nodes) };
  const find = (area: Rectangle): readonly TreeNode[] => {
    // Nodes up to 12 beyond the asked area are found too, so that what is painted at their edges
    // isn't cut off.
    const reach = enlarge(area, 12);
    return tree.nodes.filter((node) => intersects(node, reach));
  };
  return {
    grid: { find, count: (area) => find(area).length },
    items: tree.nodes,
    boundaries: tree.boundaries,
    paint: (sheet, nodes) => paintTree({ ...sheet, ...look }, tree, nodes),
  };
};

/** Assistive tools get so many nodes around the selected one: they go on from there. */
const mostNames = 600;

const getNames = ({ tree: { nodes }, selection, requiredText }: TreeProps): readonly BoxName[] => {
  // The selected node stands in the middle of the range: at index 1000 the nodes 700 to 1299 are
  // named. Near the beginning, or without a selected node, it starts at 0; near the end it is
  // shorter.
  const start = Math.max(0, (selection.anchor ? nodes.indexOf(selection.anchor) : 0) - mostNames / 2);
  return nodes.slice(start, start + mostNames).map((node) => getName(node, requiredText));
};

const getName = memoizeWith((node: TreeNode, requiredText: string): BoxName => {
  const { x, y, width, height, face, depth, isExpanded } = node;
  // Empty parts leave no stray comma: a required field without keys reads as name, type and the
  // required text.
  const label = [face.name, face.type, face.keys, face.isRequired && requiredText].filter(Boolean).join(', ');
  // Depth begins at 0 for the root, levels for assistive tools begin at 1.
  return { id: getKey(node), x, y, width, height, label, level: depth + 1, isExpanded };
});
