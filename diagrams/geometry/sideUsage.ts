/*
 * Decides where on the side of a box a line ends, so that lines sharing a side are spread out and
 * sorted by where they lead. `getSideUsage` enters both ends of every line and then sorts the
 * sides, and `calcSideDelta` finds a line's place in such a list. Places are remembered by list,
 * so a list must not change once it has been used.
 */
import type { Id } from '../../model/ids.ts';
import type { Side } from '../../model/layout.ts';
import { isHorizontalSide, type RelationshipEnd, type UIRelationship } from './line.ts';

/** Lists the lines on each side of each box, in their order. */

interface SideEntry {
  readonly relationshipId: Id;
  /** The position of the line's other end. Lines are sorted by it, so that they don't cross. */
  readonly position: number;
}

type SideUsage = Readonly<Record<`${Side}SideUsage`, readonly SideEntry[]>>;
export type SideUsageMap = Readonly<Record<Id, SideUsage>>;

type Line = Pick<UIRelationship, 'id' | 'start' | 'end'>;

export const getSideUsage = (lines: readonly Line[]): SideUsageMap => {
  const usage: Record<Id, Record<`${Side}SideUsage`, SideEntry[]>> = {};
  const enter = (end: RelationshipEnd, other: RelationshipEnd, relationshipId: Id): void => {
    const sides = (usage[end.id] ??= { topSideUsage: [], leftSideUsage: [], rightSideUsage: [], bottomSideUsage: [] });
    sides[`${end.side}SideUsage`].push({ relationshipId, position: calcDefiningPoint(other, end.side) });
  };
  for (const { id, start, end } of lines) {
    enter(start, end, id);
    enter(end, start, id);
  }

  return sortSides(usage);
};

/**
 * Along the top and bottom, the horizontal centre of the other box counts. On the left and right
 * it is the height of the other end's row, or the middle of its box.
 */
const calcDefiningPoint = (other: RelationshipEnd, side: Side): number =>
  isHorizontalSide(side) ? other.x + other.width / 2 : other.y + (other.anchor ?? other.height / 2);

const sortSides = (usage: SideUsageMap): SideUsageMap =>
  Object.fromEntries(
    Object.entries(usage).map(([id, { topSideUsage, leftSideUsage, rightSideUsage, bottomSideUsage }]) => [
      id,
      {
        topSideUsage: topSideUsage.toSorted(compareEntries),
        leftSideUsage: leftSideUsage.toSorted(compareEntries),
        rightSideUsage: rightSideUsage.toSorted(compareEntries),
        bottomSideUsage: bottomSideUsage.toSorted(compareEntries),
      },
    ]),
  );

/**
 * Lines with equal positions are sorted by id, so their order doesn't depend on the order in which
 * they were entered.
 */
const compareEntries = (one: SideEntry, other: SideEntry): number =>
  one.position - other.position || one.relationshipId.localeCompare(other.relationshipId);

/**
 * Returns the distance of a line from the side's first corner. Lines of fields end at their rows, and the others are
 * distributed evenly.
 */
export const calcSideDelta = (end: RelationshipEnd, usage: SideUsageMap, relationshipId: Id): number => {
  if (end.anchor !== undefined && !isHorizontalSide(end.side)) return end.anchor;

  const length = isHorizontalSide(end.side) ? end.width : end.height;
  const entries = usage[end.id]?.[`${end.side}SideUsage`] ?? [];
  const place = getPlaces(entries).get(relationshipId);

  // Three lines on a side of 100 end at 25, 50 and 75. A line that isn't listed ends in the
  // middle.
  return place === undefined ? length / 2 : Math.round((length * (place + 1)) / (entries.length + 1));
};

/**
 * The keys are weak, so the places can be collected together with their list.
 */
const places = new WeakMap<readonly SideEntry[], ReadonlyMap<Id, number>>();

const getPlaces = (entries: readonly SideEntry[]): ReadonlyMap<Id, number> => {
  const known = places.get(entries) ?? new Map(entries.map(({ relationshipId }, place) => [relationshipId, place]));
  places.set(entries, known);

  return known;
};
