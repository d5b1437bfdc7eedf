import type { TreeItem } from '../../model/field.ts';
import type { Point, Rectangle } from '../../model/layout.ts';
import { isMovable } from '../../modelling/edits/placeRules.ts';
import { isReferenceToPolyglot } from '../../modelling/references/referenceKinds.ts';
import { isDualityView } from '../../modelling/views/joins.ts';
import { isAddedInReference } from '../../model/referenceDiff.ts';
import { contains, getBoundaries, getCentre } from '../geometry/rectangles.ts';
import { isInPolyglotReference } from './nodeParts.ts';
import type { Tree, TreeNode } from './tree.ts';

export const isNodeDraggingPossible = ({ root }: Tree, { item, parent, isInReference }: TreeNode): boolean => {
  if (!parent) return false;
  if (isAddedInReference(item)) return !parent.isInReference || isAddedInReference(parent.item);
  return !root.isDerived && isFieldDraggingPossible(root.item, { field: item, isInReference });
};

/**
 * Whether a field can be dragged. The fields of a definition can only be moved in the definition itself, and not in
 * references to it.
 */
export const isFieldDraggingPossible = (
  owner: TreeItem,
  { field, isInReference }: { readonly field: TreeItem; readonly isInReference: boolean },
): boolean => !isInReference && isMovable(field) && !isDualityView(owner);

export interface TreeDrop {
  readonly parent: TreeNode;
  /** Whether the fields are dropped on the parent itself, or among its children. */
  readonly area: 'parent' | 'children';
  /** The child before which the fields are added. Undefined for the last position. */
  readonly next: TreeNode | undefined;
}

interface DropQuestion {
  readonly point: Point;
  /** Whether the model allows the fields in this parent. */
  readonly canTake: (parent: TreeNode) => boolean;
  /**
   * The node that was under the pointer before. It is preferred, since the result would otherwise flicker at its edge.
   */
  readonly hovered?: TreeNode | undefined;
}

const margin = 15;
const hold = 10;

/** Finds the place for dragged fields. The area of a node itself has priority over that of the children around it. */
export const findTreeDrop = ({ nodes }: Tree, { point, canTake, hovered }: DropQuestion): TreeDrop | undefined => {
  let among: TreeNode | undefined;
  for (const parent of nodes) {
    if (!parent.parent && contains(parent, point) && canTake(parent))
      return { parent, area: 'parent', next: undefined };
    const column = getChildrenArea(parent);
    if (!column || !contains(column, point)) continue;

    const { children } = parent;
    const inside = children.find(
      (child, index) =>
        contains(getOwnArea(children, index, { column, isHovered: child === hovered }), point) &&
        isOpenToFields(child) &&
        canTake(child),
    );
    if (inside) return { parent: inside, area: 'parent', next: undefined };
    // Where the margins of two families overlap, the one with the nearer members is used.
    const isNearer = !among || getDistance(parent, point) < getDistance(among, point);
    if (isNearer && isOpenToFields(parent) && canTake(parent)) among = parent;
  }

  return (
    among && { parent: among, area: 'children', next: among.children.find((child) => getCentre(child).y > point.y) }
  );
};

const isOpenToFields = (node: TreeNode): boolean =>
  node.definition ? isReferenceToPolyglot(node.item) : !node.isInReference || isInPolyglotReference(node);

const getChildrenArea = ({ children }: TreeNode): Rectangle | undefined => {
  const area = getBoundaries(children);
  return area && { ...area, y: area.y - margin, height: area.height + 2 * margin };
};

const getDistance = ({ children }: TreeNode, { y }: Point): number => {
  const first = children[0];
  const last = children.at(-1);
  return first && last ? Math.max(0, first.y - y, y - last.y - last.height) : Infinity;
};

/** Returns the area of a node itself. It is smaller near the siblings, so that fields can be dropped between them. */
const getOwnArea = (
  siblings: readonly TreeNode[],
  index: number,
  { column, isHovered }: { readonly column: Rectangle; readonly isHovered: boolean },
): Rectangle => {
  const [before, node = column, after] = [siblings[index - 1], siblings[index], siblings[index + 1]];
  const inset = isHovered ? margin - hold : margin;
  const end = node.y + node.height;
  // Without this limit, a node would have a very large area if its sibling is far away.
  const top = before ? Math.max(node.y, (before.y + before.height + node.y) / 2 + inset) : node.y;
  const bottom = after ? Math.min(end, (end + after.y) / 2 - inset) : end;
  return { x: node.x, y: top, width: column.width, height: bottom - top };
};
