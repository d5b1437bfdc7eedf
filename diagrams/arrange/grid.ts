import type { Id } from '../../model/ids.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import type { ErdBox } from '../../model/layout.ts';
import type { PlacedBox } from './arrange.ts';

/** Room for lines and their marks between columns, and between the boxes of one column. */
export const columnGap = 85;
export const rowGap = 70;
/** About the shape of a screen. */
const widthToHeight = 1.6;

/**
 * Arranges boxes in columns of even height. Boxes that are connected come after each other, so that they stand near.
 */
export const arrangeInGrid = (
  boxes: readonly ErdBox[],
  relationships: readonly RelationshipRecord[],
): readonly PlacedBox[] => {
  const sorted = sortByConnections(boxes, relationships);
  const area = boxes.reduce((sum, { width, height }) => sum + (width + columnGap) * (height + rowGap), 0);
  const columnHeight = Math.sqrt(area / widthToHeight);
  const placed: PlacedBox[] = [];
  let x = 0;
  let y = 0;
  let columnWidth = 0;
  for (const { id, width, height } of sorted) {
    const isFull = y > 0 && y + height / 2 > columnHeight;
    if (isFull) {
      x += columnWidth + columnGap;
      y = 0;
      columnWidth = 0;
    }
    placed.push({ id, x, y });
    y += height + rowGap;
    columnWidth = Math.max(columnWidth, width);
  }

  return placed;
};

/** Group by group of connected boxes, the largest first; in each from the box with most relationships outwards. */
const sortByConnections = (
  boxes: readonly ErdBox[],
  relationships: readonly RelationshipRecord[],
): readonly ErdBox[] => {
  const neighbours = new Map<Id, Set<Id>>(boxes.map(({ id }) => [id, new Set()]));
  for (const { parentCollection = '', childCollection = '' } of relationships) {
    if (parentCollection === childCollection) continue;
    neighbours.get(parentCollection)?.add(childCollection);
    neighbours.get(childCollection)?.add(parentCollection);
  }
  const byId = new Map(boxes.map((box) => [box.id, box]));
  const countOf = (id: Id): number => neighbours.get(id)?.size ?? 0;
  const mostFirst = (ids: Iterable<Id>): readonly Id[] =>
    [...ids].toSorted((one, other) => countOf(other) - countOf(one));
  const seen = new Set<Id>();

  const groups = mostFirst(byId.keys()).flatMap((start) => {
    if (seen.has(start)) return [];
    seen.add(start);
    const group = [start];
    // The list grows while it is walked.
    for (const id of group) {
      for (const neighbour of mostFirst(neighbours.get(id) ?? [])) {
        if (seen.has(neighbour)) continue;
        seen.add(neighbour);
        group.push(neighbour);
      }
    }

    return [group];
  });

  return groups
    .toSorted((one, other) => other.length - one.length)
    .flat()
    .flatMap((id) => byId.get(id) ?? []);
};
