import type { Point, Rectangle } from '../../model/layout.ts';
import { isStructureType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isCalledByRole } from '../../modelling/names/ownNames.ts';
import { isReferenceToPolyglot } from '../../modelling/references/referenceKinds.ts';
import { contains, enlarge } from '../geometry/rectangles.ts';
import { fontRuler as ruler } from '../scene/fonts.ts';
import { getMarksWidth, getNameStart, nodeMeasures } from './faces.ts';
import type { Tree, TreeNode } from './tree.ts';

/** The places of a node's parts, which painting and searching by position use. */

export interface TreeHit {
  readonly node: TreeNode;
  readonly part: 'cross' | 'name' | 'type' | 'body';
}

export const hitTree = ({ nodes }: Tree, point: Point): TreeHit | undefined => {
  for (const node of nodes) {
    if (point.y < node.y || point.y > node.y + node.height) continue;
    if (node.isExpanded !== undefined && contains(enlarge(getCrossArea(node), 4), point)) {
      return { node, part: 'cross' };
    }
    if (contains(node, point)) return { node, part: findPart(node, point) };
  }
  return undefined;
};

const findPart = (node: TreeNode, point: Point): TreeHit['part'] => {
  if (!isBox(node)) return 'body';
  if (node.face.type && contains(getTypeArea(node), point)) return 'type';
  const room = getNameRoom(node);
  const width = Math.min(room.width, ruler.measure(node.face.name, getNameStyle(node)));
  return contains({ ...room, width }, point) ? 'name' : 'body';
};

const isBox = ({ face }: TreeNode): boolean => face.shape === 'field' || face.shape === 'root';

export const getNameStyle = ({ face }: TreeNode): 'title' | 'name' => (face.shape === 'root' ? 'title' : 'name');

export const getCrossArea = ({ x, y, width, height }: Rectangle): Rectangle => ({
  x: x + width - 3,
  y: y + height / 2 - 5,
  width: 10,
  height: 10,
});

const textHeight = 20;

const getTextTop = ({ y, face }: TreeNode): number =>
  y + (face.shape === 'root' ? nodeMeasures.rootHeight + 2 : nodeMeasures.lineHeight) / 2 - textHeight / 2;

export const getTypeArea = (node: TreeNode): Rectangle => {
  const width = ruler.measure(node.face.type, 'type') + 8;
  return {
    x: node.x + node.width - nodeMeasures.endPadding + 4 - width,
    y: getTextTop(node),
    width,
    height: textHeight,
  };
};

/** Returns the area that is available for the name. */
export const getNameRoom = (node: TreeNode): Rectangle => {
  const x = node.x + getNameStart(node.face);
  return { x, y: getTextTop(node), width: getTypeArea(node).x - getMarksWidth(node.face) - x, height: textHeight };
};

/** Returns the painted shape. For constructs of a schema, it is lower than the node. */
export const getFrame = (node: TreeNode): Rectangle & { readonly radius: number } => {
  const { x, y, width, height, face, item } = node;
  if (isBox(node)) return { x, y, width, height, radius: 5 };
  if (face.shape === 'condition') return { x, y, width, height, radius: item.type === 'conditional' ? 10 : height / 2 };
  return { x, y: y + height / 2 - 12, width, height: 24, radius: 12 };
};

/**
 * Whether the node has a name of its own. Items of arrays and alternatives are named by their role, and fields inside
 * of a reference are named in its definition.
 */
export const hasOwnName = (node: TreeNode): boolean => {
  const { item, category, isInReference } = node;
  const isNamed = !isCalledByRole(item) && !isStructureType(item);
  return isBox(node) && category !== 'definitions' && isNamed && (!isInReference || isInPolyglotReference(node));
};

/** Whether the node is inside of a polyglot reference. Only these store differences from their definition. */
export const isInPolyglotReference = ({ parent }: TreeNode): boolean =>
  parent !== undefined && (parent.definition ? isReferenceToPolyglot(parent.item) : isInPolyglotReference(parent));
