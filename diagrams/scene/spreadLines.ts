import type { Sliced } from '../../common/breathe.ts';
import { memoize } from '../../common/memoize.ts';
import type { Rectangle } from '../../model/layout.ts';
import type { FindBoxes } from '../geometry/detours.ts';
import { indexLanes, type LaneIndex } from '../geometry/laneIndex.ts';
import { type FindBeside, moveToFreeLanes } from '../geometry/lanes.ts';
import { hasSamePoints, type Path } from '../geometry/line.ts';
import { alignLines, canChangeLane, firstRank, getLanes, storeLanes, reuseLanes } from './knownLanes.ts';
import type { SceneLine } from './sceneItems.ts';
import { hasOwnRoute } from './sceneLines.ts';

/**
 * Separates lines that would run on top of each other. Each line only avoids those before it in the diagram, and
 * those that were shaped by hand. So changes of later lines don't affect it, and while its box is dragged, it has the
 * same route as after the drop.
 */

type Lines = readonly SceneLine[];

interface SpreadRequest {
  readonly findBoxes: FindBoxes;
  /** The previous lines. If nothing has changed nearby, a line stays the same record. */
  readonly before: {
    readonly lines: Lines;
    /** The areas where boxes were added, removed, moved or enlarged since. */
    readonly changedAreas: readonly Rectangle[];
  };
}

/** The lines before they were separated, by the result. */
const usualLines = new WeakMap<Lines, Lines>();
export const getUsualLines = (lines: Lines): Lines => usualLines.get(lines) ?? lines;

export function* spreadLines(lines: Lines, { findBoxes, before }: SpreadRequest): Sliced<Lines> {
  const usualBefore = getUsualLines(before.lines);
  const areSame = lines.length === usualBefore.length && lines.every((line, place) => line === usualBefore[place]);
  if (areSame && before.changedAreas.length === 0) return before.lines;

  const alignment = alignLines(lines, usualBefore);
  const { getFormerPlace, gone } = alignment;
  const { index, ranks } = reuseLanes(before.lines, lines, alignment);
  const changes = trackChanges(index, lines.length);
  const replace = (former: SceneLine | undefined, now: SceneLine | undefined, rank: number): void => {
    if (former === now) return;
    for (const line of [former, now]) if (line) changes.add(line.path);
    if (former) index.remove(former.path);
    if (now) index.add(now.path, rank);
  };

  for (const area of before.changedAreas) changes.add(getOutline(area));
  for (const place of gone) replace(before.lines[place], undefined, 0);
  // First come the lines with a fixed route, which even earlier ones avoid.
  for (const [place, line] of lines.entries()) {
    const former = getFormerPlace(place);
    const usual = usualBefore[former];
    if (usual === line || (canChangeLane(line) && (!usual || canChangeLane(usual)))) continue;
    replace(before.lines[former], hasOwnRoute(line) ? line : undefined, firstRank);
  }
  const spread: SceneLine[] = [];
  for (const [place, line] of lines.entries()) {
    const formerPlace = getFormerPlace(place);
    const rank = ranks[place] ?? 0;
    const former = before.lines[formerPlace];
    const isSame = usualBefore[formerPlace] === line;
    const isKept = former !== undefined && isSame && !changes.isNear(rank);
    if (isKept || !canChangeLane(line)) {
      spread.push(isKept ? former : line);
      continue;
    }
    const moved = moveToLane(line, (stretch) => index.findBeside(stretch, (other) => other.rank < rank), findBoxes);
    if (former && canChangeLane(former) && hasSamePoints(former.path, moved.path)) {
      // Its box may have become higher. For the lines around it, nothing has changed.
      spread.push(isSame ? former : { ...moved, path: former.path });
    } else {
      replace(former, moved, rank);
      spread.push(moved);
    }
    yield;
  }
  usualLines.set(spread, lines);
  storeLanes(spread, { index, ranks });

  return spread;
}

interface Changes {
  /** Adds a line that was added or removed, or the outline of a box. */
  readonly add: (path: Path) => void;
  /** Whether the line with this rank may need another route now. */
  readonly isNear: (rank: number) => boolean;
}

const trackChanges = (index: LaneIndex, lineCount: number): Changes => {
  const near = new Set<number>();
  // If most lines are affected, it is faster to route all lines again.
  const mostNear = lineCount / 2;
  return {
    add: (path) => {
      if (near.size <= mostNear) index.visitAround(path, ({ rank }) => near.add(rank));
    },
    isNear: (rank) => near.size > mostNear || near.has(rank),
  };
};

const getOutline = ({ x, y, width, height }: Rectangle): Path => {
  const right = x + width;
  const bottom = y + height;
  return [
    { x, y },
    { x: right, y },
    { x: right, y: bottom },
    { x, y: bottom },
    { x, y },
  ];
};

interface Surroundings {
  readonly findBoxes: FindBoxes;
  /** All lines of the diagram before the movement. */
  readonly among: Lines;
  /** The moved lines that were shaped by hand. */
  readonly shaped: Lines;
}

/** The same for the few lines that are being moved, while all others stay. */
export const spreadMovingLines = (lines: Lines, { findBoxes, among, shaped }: Surroundings): Lines => {
  const { index, ranks } = getLanes(among);
  const places = getPlaces(among);
  const getPlace = ({ relationship }: SceneLine): number => places.get(relationship) ?? among.length;
  const left = new Set([...lines, ...shaped].map((line) => among[getPlace(line)]?.path));
  const moving = indexLanes();
  for (const { path } of shaped) moving.add(path);

  return lines.map((line) => {
    if (!canChangeLane(line)) return line;
    const rank = ranks[getPlace(line)] ?? Infinity;
    const findBeside: FindBeside = (stretch) => [
      ...index.findBeside(stretch, (other) => other.rank < rank && !left.has(other.path)),
      ...moving.findBeside(stretch),
    ];
    const moved = moveToLane(line, findBeside, findBoxes);
    moving.add(moved.path);
    return moved;
  });
};

const getPlaces = memoize((lines: Lines) => new Map(lines.map(({ relationship }, place) => [relationship, place])));

const movedLines = new WeakMap<SceneLine, SceneLine>();

const moveToLane = (line: SceneLine, findBeside: FindBeside, findBoxes: FindBoxes): SceneLine => {
  const path = moveToFreeLanes(line.path, findBeside, findBoxes);
  if (path === line.path) return line;
  const known = movedLines.get(line);
  if (known && hasSamePoints(known.path, path)) return known;
  const moved = { ...line, path };
  movedLines.set(line, moved);

  return moved;
};
