import type { Rectangle, Side } from '../../model/layout.ts';
import { minSectionLength, type Path } from './line.ts';
import { getCentre } from './rectangles.ts';

/** A superclass has one stem, which ends in a half circle. The lines to all its subclasses fork from there. */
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

/** The path depends on no other subclass, so a box that moves takes only its own line along. */
export const getSubclassPath = (superclass: Rectangle, subclass: Rectangle): Path => {
  const { x } = getCentre(superclass);
  const bottom = superclass.y + superclass.height;
  const start = { x, y: bottom + stemLength };
  const middle = getCentre(subclass);
  if (subclass.y >= start.y + minSectionLength) {
    const y = Math.min(bottom + forkDepth, subclass.y - minSectionLength / 2);
    const end = { x: middle.x, y: subclass.y };
    // A step of a few pixels would look like a fault.
    return Math.abs(x - end.x) < minSectionLength ? [start, { x, y: end.y }] : [start, { x, y }, { x: end.x, y }, end];
  }
  // The subclass is so near below that there is no room for a fork.
  if (subclass.y >= bottom && x > subclass.x && x < subclass.x + subclass.width) {
    return [
      { x, y: subclass.y > start.y ? start.y : bottom },
      { x, y: subclass.y },
    ];
  }

  // Beside or above its superclass, it is entered from the side.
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

/** Facing sides, however near the boxes are, and those of the tree's direction first. None where the boxes overlap. */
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
