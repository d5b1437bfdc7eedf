import type { TargetConfigs } from '../../config/target.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Point, Rectangle } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import { getBoundaries, getCentre } from '../geometry/rectangles.ts';
import { findRootBranch, getPathKey, type Branch } from './branches.ts';
import { createFaceReader, type Face, type Reword, type TreeDisplay } from './faces.ts';
import { placeTidily } from './placeTidily.ts';

/**
 * The fields of one object from left to right, with a column for each level. Painting, searching by position and keys
 * only use this.
 */
export interface Tree {
  readonly root: TreeNode;
  /** All nodes, each before its children. */
  readonly nodes: readonly TreeNode[];
  /** The nodes by the keys of their paths. A reference has two paths. */
  readonly byKey: ReadonlyMap<string, TreeNode>;
  readonly boundaries: Rectangle;
}

export interface TreeNode extends Branch, Rectangle {
  readonly face: Face;
  readonly depth: number;
  readonly parent: TreeNode | undefined;
  /** The visible children, from top to bottom. */
  readonly children: readonly TreeNode[];
  /** Undefined if there is nothing to expand. */
  readonly isExpanded: boolean | undefined;
}

export interface TreeRequest {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly display: TreeDisplay;
  /** The path of the root. */
  readonly path: IdPath;
  readonly collapsedNodes?: readonly IdPath[] | undefined;
  /** The number of levels below the root. */
  readonly levels?: number | undefined;
  readonly reword?: Reword;
}

export const columnGap = 30;

type GrowingNode = { -readonly [Key in keyof TreeNode]: Key extends 'children' ? GrowingNode[] : TreeNode[Key] };

/** Creates a tree. Returns undefined if the path is invalid. */
export const createTree = ({
  path,
  collapsedNodes = [],
  levels = Infinity,
  ...source
}: TreeRequest): Tree | undefined => {
  const rootBranch = findRootBranch(source.model, path);
  if (!rootBranch) return undefined;

  const readFace = createFaceReader({ ...source, root: rootBranch });
  const collapsed = new Set(collapsedNodes.map(getPathKey));
  const nodes: GrowingNode[] = [];
  const byKey = new Map<string, TreeNode>();
  const grow = (branch: Branch, parent?: GrowingNode): GrowingNode => {
    const key = getPathKey(branch.path);
    const depth = parent ? parent.depth + 1 : 0;
    const isExpanded = branch.getChildren && depth < levels && !collapsed.has(key);
    const face = readFace(branch);
    const { width, height } = face;
    const node: GrowingNode = { ...branch, face, depth, parent, children: [], isExpanded, x: 0, y: 0, width, height };
    nodes.push(node);
    byKey.set(key, node);
    if (branch.definition) byKey.set(getPathKey(branch.ownPath), node);
    if (isExpanded) node.children = branch.getChildren?.().map((child) => grow(child, node)) ?? [];
    return node;
  };

  const root = grow(rootBranch);
  placeInColumns(nodes);
  placeTidily(root);
  straightenRootLink(root);
  return { root, nodes, byKey, boundaries: getBoundaries(nodes) ?? root };
};

/** Sets the widths of nodes. All fields of a column have the same width, so that their types are aligned. */
const placeInColumns = (nodes: readonly GrowingNode[]): void => {
  const widths: number[] = [];
  for (const { depth, width } of nodes) widths[depth] = Math.max(widths[depth] ?? 0, width);
  for (const node of nodes) {
    const { parent, depth, face } = node;
    if (parent) node.x = parent.x + (widths[depth - 1] ?? 0) + columnGap;
    if (face.shape === 'field') node.width = widths[depth] ?? node.width;
  }
};

const leastBend = 14;

/** Moves the root if its link would be nearly straight, which would look like a mistake. */
const straightenRootLink = (root: GrowingNode): void => {
  const offsets = root.children.map((child) => getCentre(child).y - getCentre(root).y);
  root.y += offsets.find((offset) => Math.abs(offset) < leastBend) ?? 0;
};

export const findNode = ({ byKey }: Tree, path: IdPath): TreeNode | undefined => byKey.get(getPathKey(path));

/**
 * Returns the link from a parent to a child: to the right, along the common vertical line before the child's column,
 * and to the child.
 */
export const getLinkPath = (parent: Rectangle, child: Rectangle): readonly [Point, Point, Point, Point] => {
  const from = parent.y + parent.height / 2;
  const to = child.y + child.height / 2;
  const trunk = child.x - columnGap / 2;
  return [
    { x: parent.x + parent.width, y: from },
    { x: trunk, y: from },
    { x: trunk, y: to },
    { x: child.x, y: to },
  ];
};
