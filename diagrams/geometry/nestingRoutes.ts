import type { Rectangle, Side } from '../../model/layout.ts';
import { minSectionLength, type Path } from './line.ts';
import { getCentre } from './rectangles.ts';

/**
 * The length of the common line from a superclass, which ends in a half circle. The lines to all subclasses begin
 * there.
 */
const stemLength = 46;
const forkDepth = 70;
export const superclassSymbolRadius = 12;

export const getSuperclassPath = (superclass: Rectangle): Path => {
  const { x } = getCentre(superclass);
  const y = superclass.y + superclass.height;
  return [
    { x, y },
    { x, y: y + stemLength },
  ];
};

/** Returns the path to a subclass. It doesn't depend on other subclasses, so moving a box only changes its own line. */
export const getSubclassPath = (superclass: Rectangle, subclass: Rectangle): Path => {
  const { x } = getCentre(superclass);
  const bottom = superclass.y + superclass.height;
  const start = { x, y: bottom + stemLength };
  const middle = getCentre(subclass);
  if (subclass.y >= start.y + minSectionLength) {
    const y = Math.min(bottom + forkDepth, subclass.y - minSectionLength / 2);
    const end = { x: middle.x, y: subclass.y };
    // A step of a few pixels would look like a mistake.
    return Math.abs(x - end.x) < minSectionLength ? [start, { x, y: end.y }] : [start, { x, y }, { x: end.x, y }, end];
  }
  // The subclass is too close for a fork between the boxes.
  if (subclass.y >= bottom && x > subclass.x && x < subclass.x + subclass.width) {
    return [
      { x, y: subclass.y > start.y ? start.y : bottom },
      { x, y: subclass.y },
    ];
  }

  // If the subclass is beside or above its superclass, the line ends at its side.
  const y = bottom + forkDepth;
  const right = subclass.x + subclass.width;
  const room = minSectionLength;
  const isToRight = subclass.x >= superclass.x + superclass.width + 2 * room;
  const isToLeft = right <= superclass.x - 2 * room;
  const lane = isToRight
    ? subclass.x - room
    : Math.max(right, isToLeft ? right : superclass.x + superclass.width) + room;
  return [
    start,
    { x, y },
    { x: lane, y },
    { x: lane, y: middle.y },
    { x: isToRight ? subclass.x : right, y: middle.y },
  ];
};

/**
 * Returns opposite sides, however near the boxes are, and prefers those in the direction of the tree. Returns undefined
 * if the boxes overlap.
 */
export const chooseNestedSides = (
  parent: Rectangle,
  child: Rectangle,
  isSideways: boolean,
): readonly [Side, Side] | undefined => {
  const above = parent.y + parent.height <= child.y ? (['bottom', 'top'] as const) : undefined;
  const below = child.y + child.height <= parent.y ? (['top', 'bottom'] as const) : undefined;
  const before = parent.x + parent.width <= child.x ? (['right', 'left'] as const) : undefined;
  const behind = child.x + child.width <= parent.x ? (['left', 'right'] as const) : undefined;

  return isSideways ? (before ?? behind ?? above ?? below) : (above ?? below ?? before ?? behind);
};
