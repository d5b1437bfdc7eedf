import type { ErdLayout, Point, Rectangle } from '../../model/layout.ts';
import { createCellIndex } from '../geometry/cells.ts';
import { isSamePoint } from '../geometry/line.ts';
import { enlarge, intersects, isInside, isSameRectangle, moveBy } from '../geometry/rectangles.ts';
import { type Area, type ChangedDiagram, findAreas, surround } from './areas.ts';
import { changeBoxes, moveBoxesOn, moveContainersOn } from './boxes.ts';
import { frameGap } from './containers.ts';
import type { Diagram } from './units.ts';

/**
 * Whatever has grown or appeared on a diagram pushes aside what it newly touches, just far enough: to the right or down,
 * and what that touches in turn. What was on top of each other before stays so. The stored boxes of containers with
 * members must be adapted afterwards.
 */
export const makeRoom = (diagram: ChangedDiagram): ErdLayout => {
  const areas = findAreas(diagram);
  const grown = areas.filter(({ was, now }) => !isInside(now, was));
  if (grown.length === 0) return diagram.layout;

  const stood = new Map(areas.map((area) => [area, area.now]));
  if (!pushAside(areas, grown)) return diagram.layout;
  return placeAreas(
    diagram,
    areas.filter((area) => area.now !== stood.get(area)),
  );
};

const placeAreas = ({ layout, diagramId }: Diagram, moved: readonly Area[]): ErdLayout => {
  if (moved.length === 0) return layout;
  const toPlace = ({ id, now: { x, y } }: Area) => ({ id, x, y });
  const rectangles = moved.filter(({ kind }) => kind === 'rectangle');
  const boxes = [...rectangles, ...moved.filter(({ kind }) => kind === 'box')];
  const sizes = new Map(rectangles.map(({ id, now: { width, height } }) => [id, { width, height }]));
  const empty = moved.filter(({ kind, held }) => kind === 'frame' && held.length === 0);
  const placed = moveBoxesOn(changeBoxes(layout, sizes, diagramId), boxes.map(toPlace), diagramId);
  return moveContainersOn(placed, empty.map(toPlace), diagramId);
};

/** No diagram needs as many steps, unless a damaged file has its boxes in impossible places. */
const mostStepsPerArea = 100;

/** Returns whether all have found a place. */
const pushAside = (areas: readonly Area[], grown: readonly Area[]): boolean => {
  const members = Map.groupBy(areas, ({ group }) => group);
  const order = areas.toSorted((one, other) => countGroups(other) - countGroups(one) || compareCorners(one, other));
  const ranks = new Map(order.map((area, rank) => [area, rank]));
  const waiting = new Set(grown);
  let next = 0;
  const wait = (area: Area): void => {
    waiting.add(area);
    next = Math.min(next, ranks.get(area) ?? 0);
  };

  const cells = createCellIndex<Rectangle & { readonly area: Area }>();
  const put = (area: Area, now: Rectangle): void => {
    area.now = now;
    cells.add({ ...now, area });
    wait(area);
  };
  for (const area of areas) cells.add({ ...area.now, area });

  const move = (area: Area, offset: Point): void => {
    put(area, moveBy(area.now, offset));
    for (const member of members.get(area) ?? []) move(member, offset);
  };

  let steps = 0;
  while (next < order.length && steps < mostStepsPerArea * areas.length) {
    const area = order[next];
    next += 1;
    if (!area || !waiting.delete(area)) continue;
    steps += 1;
    const now = surround(area);
    if (!isSameRectangle(now, area.now)) put(area, now);

    for (const { area: other } of cells.find(enlarge(area.now, frameGap))) {
      const push = findPush(area, other);
      if (!push) continue;
      move(push.area, push.offset);
      for (let { group } = push.area; group; { group } = group) wait(group);
      if (push.area === area) break;
    }
  }
  return waiting.size === 0;
};

const countGroups = ({ group }: Area): number => (group ? 1 + countGroups(group) : 0);

const compareCorners = ({ was: one }: Area, { was: other }: Area): number => one.x + one.y - other.x - other.y;

interface Push {
  readonly area: Area;
  readonly offset: Point;
}

/**
 * Returns what has to be moved if these two have come together. The one that was to the right of the other, or below it,
 * is moved further.
 */
const findPush = (one: Area, other: Area): Push | undefined => {
  if (!areTouching(one, other) || isLeftToGroups(one, other)) return undefined;

  const [tree, otherTree] = [one, other].map(({ group }) => (group?.kind === 'tree' ? group : undefined));
  if (!tree && !otherTree) return pushOnward(one, other) ?? pushOnward(other, one) ?? pushOff(one, other);

  // Two trees, or a tree and what stands between its boxes, could push each other for ever: only one of them is moved.
  const isFirst = tree && otherTree ? compareCorners(tree, otherTree) < 0 : tree !== undefined;
  const [fixed, moved] = isFirst ? [one, other] : [other, one];
  return { area: (isFirst ? otherTree : tree) ?? moved, offset: getShorter(getWays(fixed, moved)) };
};

/** What was closer together than this before only has to stay apart. */
const closest = frameGap / 2;

const areTouching = (one: Area, other: Area): boolean =>
  one !== other &&
  haveMet(one, other) &&
  !isWithin(one, other) &&
  !isWithin(other, one) &&
  !(one.group?.kind === 'tree' && one.group === other.group);

/** Whether two areas have come together. Those that were on top of each other, or close together, may stay so. */
export const haveMet = (one: Moved, other: Moved): boolean =>
  intersects(enlarge(one.now, closest), other.now) &&
  !wereTogether(one, other) &&
  (intersects(one.now, other.now) || !areNear(one, other));

type Moved = Pick<Area, 'was' | 'now'> & Partial<Pick<Area, 'stood'>>;

const wereTogether = (one: Moved, other: Moved): boolean =>
  !isNew(one) &&
  !isNew(other) &&
  (intersects(one.was, other.was) || (isInPlace(one) && isInPlace(other) && intersects(...getFormer(one, other))));

/** What is pushed aside is put on top of nothing, wherever it has been. */
const isInPlace = ({ was, now }: Moved): boolean => isSamePoint(was, now);

type Places = readonly [Rectangle, Rectangle];

/**
 * Returns the places that two areas had before. Those that have only become smaller, and stayed where they were, may
 * come as close together again as they have been.
 */
const getFormer = (one: Moved, other: Moved): Places =>
  (one.stood ?? []).reduce<Places>(
    (closer, place, moment) => {
      const otherPlace = other.stood?.[moment];
      const stood = place && otherPlace && ([place, otherPlace] as const);
      return stood && getDistance(stood) < getDistance(closer) ? stood : closer;
    },
    [one.was, other.was],
  );

const getDistance = ([one, other]: Places): number =>
  Math.max(
    other.x - one.x - one.width,
    one.x - other.x - other.width,
    other.y - one.y - one.height,
    one.y - other.y - other.height,
  );

const isNew = ({ was }: Moved): boolean => was.width === 0;

const areNear = (one: Moved, other: Moved): boolean => getDistance(getFormer(one, other)) < closest;

const isWithin = ({ group }: Area, other: Area): boolean =>
  group !== undefined && (group === other || isWithin(group, other));

/**
 * Whether others settle it: the outermost groups that were apart are moved as a whole. Where containers or trees were on
 * top of each other, only the boxes and rectangles in them keep clear of each other.
 */
const isLeftToGroups = (one: Area, other: Area): boolean => {
  const groups = listGroups(one).filter((group) => !isWithin(other, group));
  const otherGroups = listGroups(other).filter((group) => !isWithin(one, group));
  const isSettledBy = (first = one, second = other): boolean | undefined =>
    wereTogether(first, second) ? undefined : first !== one || second !== other;
  return (
    isSettledBy(groups.at(-1), otherGroups.at(-1)) ??
    (!isBox(one) || !isBox(other) || isSettledBy(groups.findLast(isBox), otherGroups.findLast(isBox)) === true)
  );
};

/** Lists the item itself first, and then its groups. */
const listGroups = (area: Area): readonly Area[] => [area, ...(area.group ? listGroups(area.group) : [])];

const isBox = ({ kind, held }: Area): boolean =>
  kind === 'box' || kind === 'rectangle' || (kind === 'frame' && held.length === 0);

const pushOnward = (pushing: Area, area: Area): Push | undefined => {
  const [was, areaWas] = getFormer(pushing, area);
  const isBeside = areaWas.x >= was.x + was.width;
  const isBelow = areaWas.y >= was.y + was.height;
  const [right, down] = getWays(pushing, area);
  if (!isBeside && !isBelow) return undefined;
  return { area, offset: isBeside && isBelow ? getShorter([right, down]) : isBeside ? right : down };
};

/** What has appeared on top of another makes way itself. */
const pushOff = (one: Area, other: Area): Push => {
  const [fixed, area] = isNew(one) ? [other, one] : [one, other];
  return { area, offset: getShorter(getWays(fixed, area)) };
};

/** Returns the moves to the right and down after which the second area keeps its former distance, or enough of it. */
const getWays = (fixed: Area, moved: Area): readonly [Point, Point] => {
  const [fixedWas, movedWas] = getFormer(fixed, moved);
  const getMove = (start: 'x' | 'y', size: 'width' | 'height'): number => {
    const distance = movedWas[start] - fixedWas[start] - fixedWas[size];
    const least = areNear(fixed, moved) ? 0 : closest;
    const gap = isNew(fixed) || isNew(moved) || distance < 0 ? frameGap : Math.max(least, Math.min(distance, frameGap));
    return Math.ceil(fixed.now[start] + fixed.now[size] + gap - moved.now[start]);
  };
  return [
    { x: getMove('x', 'width'), y: 0 },
    { x: 0, y: getMove('y', 'height') },
  ];
};

const getShorter = ([right, down]: readonly [Point, Point]): Point => (down.y < right.x ? down : right);
