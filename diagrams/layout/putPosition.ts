import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import { indexById } from '../../model/indexById.ts';
import type { ErdBox, ErdMeasures, Point } from '../../model/layout.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { toCanvas, type View } from '../view.ts';

/** The places where the search for a free place begins, which is done in `moveToFreePlaces.ts`. */

const distanceFromEdge = 20;

/** Returns a point near the upper left corner of the visible part. */
export const getPositionInTheView = (view: View): Point => {
  const { x, y } = toCanvas(view, { x: distanceFromEdge, y: distanceFromEdge });
  return { x: Math.max(erdConfig.padding, Math.round(x)), y: Math.max(erdConfig.padding, Math.round(y)) };
};

/** Returns the nearest point on the canvas. Beyond its upper or left edge, a box couldn't be reached completely. */
export const moveOntoCanvas = ({ x, y }: Point): Point => {
  const inset = getContainerInset(erdConfig);
  return { x: Math.max(inset, Math.round(x)), y: Math.max(inset, Math.round(y)) };
};

/** Returns the place for the box of a graph connection, between the boxes that it connects. */
export const getGraphConnectionRelativePosition = (
  { parentCollection = '', childCollection = '' }: Pick<RelationshipRecord, 'parentCollection' | 'childCollection'>,
  boxes: readonly ErdBox[],
): Point | undefined => {
  const [parent, child] = [parentCollection, childCollection].map((id) => indexById(boxes).get(id));
  if (!parent || !child) return undefined;

  const getMiddle = (axis: 'x' | 'y', size: 'width' | 'height'): number => {
    const [near, far] = child[axis] < parent[axis] ? [child, parent] : [parent, child];
    return Math.round((near[axis] + near[size] + far[axis]) / 2);
  };
  return { x: getMiddle('x', 'width'), y: getMiddle('y', 'height') };
};

/** Returns the distance between a container's edge and its members. */
export const getContainerInset = ({ padding }: Pick<ErdMeasures, 'padding'>): number => 0.8 * padding;
