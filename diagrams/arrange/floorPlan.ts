import type { Id } from '../../model/ids.ts';
import type { ErdBox, Rectangle } from '../../model/layout.ts';
import { getPointsDistance } from '../geometry/line.ts';
import { getBoundaries, getCentre, moveBy } from '../geometry/rectangles.ts';
import type { Link } from './grid.ts';
import { createFixedRandom } from './shortenLines.ts';

/**
 * A plan for the places of containers, which is made before their boxes are arranged. It divides the screen into two
 * parts again and again, so that the shape of each container and its neighbours are known.
 */
export type FloorPlan = ErdBox | { readonly axis: 'x' | 'y'; readonly halves: readonly FloorPlan[] };

interface Need {
  readonly id: Id;
  readonly area: number;
}

/**
 * Creates the plan.
 * @param links one for each line between two containers
 * @param shape the ratio of width to height of all rooms together
 */
export const createFloorPlan = (needs: readonly Need[], links: readonly Link[], shape: number): FloorPlan => {
  const height = Math.sqrt(sumAreas(needs) / shape);
  const screen = { x: 0, y: 0, width: height * shape, height };
  const ties = [...Map.groupBy(links, (link) => link.toSorted().join('\n')).values()];
  const judge = (order: readonly Need[]) => {
    const plan = divide(order, screen);
    return { order, plan, length: measureLines(plan, ties) };
  };

  let best = judge(sortByConnections(needs, links));
  const random = createFixedRandom();
  const pick = (): number => Math.floor(random() * needs.length);
  const tries = ties.length === 0 ? 0 : Math.min(8 * needs.length ** 2, effort / (needs.length + ties.length));
  for (let count = 0; count < tries; count += 1) {
    const from = pick();
    const to = pick();
    const tried = judge(best.order.toSpliced(from, 1).toSpliced(to, 0, ...best.order.slice(from, from + 1)));
    if (tried.length <= best.length) best = tried;
  }
  return best.plan;
};

/**
 * The number of containers and connections that are compared in the search for a better order. This takes a few
 * hundredths of a second.
 */
const effort = 50_000;

/**
 * Returns the total length of all lines between containers. They are grouped by the two containers that they connect.
 */
const measureLines = (plan: FloorPlan, ties: readonly (readonly Link[])[]): number => {
  const middles = new Map(getRooms(plan).map((room) => [room.id, getCentre(room)]));
  return ties.reduce((sum, lines) => {
    const [from, to] = (lines[0] ?? []).map((id) => middles.get(id));
    return sum + (from && to ? lines.length * getPointsDistance(from, to) : 0);
  }, 0);
};

export const getRooms = (plan: FloorPlan): readonly ErdBox[] =>
  'halves' in plan ? plan.halves.flatMap(getRooms) : [plan];

/** Places the containers in the order of the plan, with their actual sizes. */
export const placeByFloorPlan = <Frame extends ErdBox>(
  plan: FloorPlan,
  frames: ReadonlyMap<Id, Frame>,
  gap: number,
): readonly Frame[] => {
  if (!('halves' in plan)) return [frames.get(plan.id) ?? []].flat() as readonly Frame[];

  const [first = [], second = []] = plan.halves.map((half) => placeByFloorPlan(half, frames, gap));
  const { width = 0, height = 0 } = getBoundaries(first) ?? {};
  const offset = plan.axis === 'x' ? { x: width + gap, y: 0 } : { x: 0, y: height + gap };
  return [...first, ...second.map((frame) => moveBy(frame, offset))];
};

const sumAreas = (needs: readonly Need[]): number => needs.reduce((sum, { area }) => sum + area, 0);

/** Sorts the containers: the largest first, and then always the one with the most lines to the previous ones. */
const sortByConnections = (needs: readonly Need[], links: readonly Link[]): readonly Need[] => {
  const linksOf = Map.groupBy([...links, ...links.map(([one, other]): Link => [other, one])], ([own]) => own);
  const bySize = needs.toSorted((one, other) => other.area - one.area);
  const ties = new Map(bySize.filter(({ id }) => linksOf.has(id)).map((need) => [need.id, { need, count: 0 }]));
  const sorted: Need[] = [];
  while (ties.size > 0) {
    const { need } = [...ties.values()].reduce((best, each) => (each.count > best.count ? each : best));
    sorted.push(need);
    ties.delete(need.id);
    for (const [, other] of linksOf.get(need.id) ?? []) {
      const tie = ties.get(other);
      if (tie) tie.count += 1;
    }
  }
  return [...sorted, ...bySize.filter(({ id }) => !linksOf.has(id))];
};

const divide = (needs: readonly Need[], room: Rectangle): FloorPlan => {
  if (needs.length <= 1) return { ...room, id: needs[0]?.id ?? '' };

  const total = sumAreas(needs);
  let before = 0;
  const middle = needs.findIndex(({ area }) => (before += area) - area / 2 > total / 2);
  const first = needs.slice(0, Math.max(1, middle));
  const second = needs.slice(Math.max(1, middle));
  const [axis, size] = room.width >= room.height ? (['x', 'width'] as const) : (['y', 'height'] as const);
  const cut = (room[size] * sumAreas(first)) / total;

  return {
    axis,
    halves: [
      divide(first, { ...room, [size]: cut }),
      divide(second, { ...room, [axis]: room[axis] + cut, [size]: room[size] - cut }),
    ],
  };
};
