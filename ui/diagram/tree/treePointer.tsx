/*
 * Translates presses, hovering, menus and drags over a tree into actions and marks. A press finds
 * the node and its part, may select at once, and returns what a click or a drag would do next;
 * where no node is hit, the paper answers and a drag moves the view. Drags that begin in the tree
 * and those from outside share one drop finder, which remembers the last place. Props are read
 * anew for each event, as the tree can be replaced between two of them.
 */
import { rememberLast } from '../../../common/memoize.ts';
import { findTreeDrop, isNodeDraggingPossible, type TreeDrop } from '../../../diagrams/tree/dropPlaces.ts';
import { hasOwnName, hitTree, type TreeHit } from '../../../diagrams/tree/nodeParts.ts';
import { readableTreeZoom } from '../../../diagrams/tree/paintTree.ts';
import { getPathKey } from '../../../diagrams/tree/branches.ts';
import type { TreeNode } from '../../../diagrams/tree/tree.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { Point } from '../../../model/layout.ts';
import { startPan, type Gesture, type Pointer } from '../stage/gesture.ts';
import type { Pointing, Pressed, StageTools } from '../stage/kind.tsx';
import { getPlaceBelow } from './treeKeys.tsx';
import type { TreeStage } from './treeStage.ts';

/** What the pointer does in a tree. */
export const createTreePointing = (stage: StageTools<TreeNode>, tree: TreeStage): Pointing => {
  const { getProps, setMarks } = tree;
  const { host } = stage;
  const findDrop = createDropFinder(tree);

  /** From far a node has no parts. */
  const getHit = (point: Point): TreeHit | undefined => {
    // Outside pointer mode nothing is ever hit, so that a press on a node counts as one on the
    // paper and moves the view.
    const hit = getProps().isPointerMode ? hitTree(getProps().tree, point) : undefined;
    return hit && stage.getView().zoom < readableTreeZoom ? { ...hit, part: 'body' } : hit;
  };

  const pressPaper = (start: Pointer): Pressed => {
    host.focus({ preventScroll: true });
    const { selection, actions } = getProps();
    return {
      key: '',
      startGesture: () => startPan(stage, start),
      // A click on the paper reduces several selected nodes to the anchor. A single selected node
      // stays as it is.
      click: () => void (selection.nodes.length > 1 && selection.anchor && actions.select(selection.anchor)),
    };
  };

  const pressNode = (start: Pointer, { node, part }: TreeHit): Pressed => {
    const { selection, actions } = getProps();
    const key = `${getPathKey(node.path)} ${part}`;
    const mode = start.isAdditive ? 'toggle' : start.isShiftHeld ? 'range' : 'one';
    // Folding leaves selection and focus alone, and a drag that begins on the cross does nothing.
    if (part === 'cross') return { key, startGesture: () => undefined, click: () => void actions.toggle(node) };

    // What is selected together stays so until it is known that it isn't dragged.
    const isAmongSeveral = selection.nodes.length > 1 && selection.nodes.includes(node);
    // Has to be read before the press selects the node: otherwise the first click on a name would
    // already open it for editing.
    const wasAlone = !selection.isOffered && selection.nodes.length === 1 && selection.nodes[0] === node;
    if (mode !== 'one' || !isAmongSeveral) actions.select(node, mode);
    tree.focus(node);
    return {
      key,
      // Only the body can be dragged. A node out of several takes all of them along, any other one
      // goes alone.
      startGesture: () =>
        part === 'body' ? startDrag(tree, findDrop, isAmongSeveral ? selection.nodes : [node]) : undefined,
      click: ({ isSecond, place }) => {
        // With Ctrl or Shift the press has done everything already.
        if (mode !== 'one') return undefined;
        // It was no drag, so the selection that the press had spared now shrinks to this node.
        if (isAmongSeveral) actions.select(node);
        if (part === 'type') actions.openDropdown({ node, place, isByKeyboard: false });
        if (part === 'name' && (isSecond || wasAlone)) tree.editName(node);
        if (part === 'body' && isSecond) actions.toggle(node);
        return undefined;
      },
    };
  };

  // Node and part come as separate arguments because the hit itself can be a new object at each
  // move and would not be recognised as the last one.
  const showHover = rememberLast((node: TreeNode | undefined, part: TreeHit['part'] | undefined): void => {
    const { tree: shown, actions, isPointerMode } = getProps();
    if (!node || !part) {
      host.title = '';
      host.style.cursor = isPointerMode ? '' : 'grab';
      return setMarks({});
    }
    const isOffered = part === 'type' && actions.hasDropdown(node);
    const cursors = {
      cross: 'pointer',
      type: isOffered ? 'pointer' : '',
      name: hasOwnName(node) ? 'text' : '',
      body: isNodeDraggingPossible(shown, node) ? 'grab' : '',
    };
    const { name, type } = node.face;
    // Name and type stand in the first line, the description in the second. `trim` removes the gap
    // when one of the two is missing.
    host.title = [`${name}   ${type}`.trim(), node.item.description].filter(Boolean).join('\n');
    host.style.cursor = cursors[part];
    setMarks({ hover: { node, part, isOffered } });
  });

  return {
    press: (start) => {
      const hit = getHit(start.point);
      return hit ? pressNode(start, hit) : pressPaper(start);
    },
    hover: (pointer) => {
      const hit = pointer && getHit(pointer.point);
      showHover(hit?.node, hit?.part);
    },
    openMenu: ({ point, place, isByKey }) => {
      const { tree: shown, actions } = getProps();
      // The tree is asked directly, not through `getHit`, so the menu finds its node outside
      // pointer mode too. Beside all nodes it belongs to the root.
      const node = (isByKey ? tree.getCurrent() : hitTree(shown, point)?.node) ?? shown.root;
      actions.openMenu(node, isByKey ? getPlaceBelow(stage, node) : place);
    },
    dragFromOutside: ({ kind, point, isAdditive: isCopy }) => {
      const { actions } = getProps();
      const paths = actions.getCarriedFields();
      const drop = paths.length > 0 ? findDrop(point, paths) : undefined;
      // Marks are shown only while the drag is over the tree; a drop and any other kind of event
      // clear them.
      setMarks(kind === 'over' ? { drop } : {});
      if (drop && kind === 'drop') actions.drop({ ...drop, paths, isCopy });
      // Undefined tells the caller that nothing here takes what is carried.
      return drop && (isCopy ? 'copy' : 'move');
    },
    dragAway: () => setMarks({}),
  };
};

type DropFinder = (point: Point, paths: readonly IdPath[]) => TreeDrop | undefined;

const createDropFinder = ({ getProps }: TreeStage): DropFinder => {
  let last: TreeDrop | undefined;
  return (point, paths) => {
    const { tree, actions } = getProps();
    // The parent that was found last is passed on, so the search can take into account where the
    // pointer was a moment ago.
    const hovered = last?.area === 'parent' ? last.parent : undefined;
    last = findTreeDrop(tree, { point, hovered, canTake: (parent) => actions.canTake(parent, paths) });
    return last;
  };
};

const startDrag = (
  { getProps, setMarks }: TreeStage,
  findDrop: DropFinder,
  nodes: readonly TreeNode[],
): Gesture | undefined => {
  const { tree, actions, describeFields } = getProps();
  // One node that can't be dragged keeps all the others back as well.
  if (!nodes.every((node) => isNodeDraggingPossible(tree, node))) return undefined;

  // The fields go in the order in which they stand from top to bottom, not in the order of
  // selecting. `toSorted` leaves the selection's own array untouched.
  const paths = nodes.toSorted((one, other) => one.y - other.y).map(({ ownPath }) => ownPath);
  const text = nodes.length > 1 ? describeFields(nodes.length) : (nodes[0]?.face.name ?? '');
  // After an undo in the middle of it, the nodes are those of another tree.
  const find = (point: Point): TreeDrop | undefined => (getProps().tree === tree ? findDrop(point, paths) : undefined);
  return {
    cursor: 'grabbing',
    move: ({ point, isAdditive }) =>
      setMarks({
        lifted: isAdditive || getProps().tree !== tree ? [] : nodes,
        drop: find(point),
        dragged: { ...point, text },
      }),
    end: ({ point, isAdditive: isCopy }) => {
      // Searched again at the point of letting go. Whether it is a copy also depends on the key
      // that is held then, not at the beginning.
      const drop = find(point);
      setMarks({});
      if (drop) actions.drop({ ...drop, paths, isCopy });
    },
    cancel: () => setMarks({}),
  };
};
