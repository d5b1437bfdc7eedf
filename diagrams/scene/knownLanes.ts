import { indexLanes, type LaneIndex } from '../geometry/laneIndex.ts';
import type { SceneLine } from './sceneItems.ts';
import { hasOwnRoute } from './sceneLines.ts';

/** Where all lines of a diagram run is handed on from edit to edit: gathered anew, it would cost more than most edits. */

type Lines = readonly SceneLine[];

interface Alignment {
  /** -1 for a new line. */
  readonly getFormerPlace: (place: number) => number;
  /** Where the former lines begin and end that are no more, and the new ones. */
  readonly gone: readonly [number, number];
  readonly come: readonly [number, number];
}

/** Edits add or delete lines in one place, or in few: what lies between counts as new. */
export const alignLines = (lines: Lines, before: Lines): Alignment => {
  const growth = lines.length - before.length;
  const isAligned = (place: number, former: number): boolean =>
    lines[place] === before[former] || lines[place]?.id === before[former]?.id;
  let start = 0;
  while (start < Math.min(lines.length, before.length) && isAligned(start, start)) start += 1;
  let end = lines.length;
  while (end > start && end - growth > start && isAligned(end - 1, end - 1 - growth)) end -= 1;

  return {
    getFormerPlace: (place) => (place < start ? place : place >= end ? place - growth : -1),
    gone: [start, end - growth],
    come: [start, end],
  };
};

/** Where all lines run, and by their places how they rank: who has a higher rank gives way. */
interface Lanes {
  readonly index: LaneIndex;
  readonly ranks: readonly number[];
}

/** Of lines with a shape of their own. */
export const firstRank = -1;

const knownLanes = new WeakMap<Lines, Lanes>();

export const keepLanes = (lines: Lines, lanes: Lanes): void => void knownLanes.set(lines, lanes);

export const getLanes = (lines: Lines): Lanes => {
  const lanes = knownLanes.get(lines) ?? createLanes(lines);
  knownLanes.set(lines, lanes);

  return lanes;
};

export const canGiveWay = (line: SceneLine): boolean => !hasOwnRoute(line) && line.lineType !== 'Oblique';

const createLanes = (lines: readonly (SceneLine | undefined)[]): Lanes => {
  const index = indexLanes();
  for (const [place, line] of lines.entries()) {
    if (line && hasOwnRoute(line)) index.add(line.path, firstRank);
    else if (line && canGiveWay(line)) index.add(line.path, place);
  }
  return { index, ranks: [...lines.keys()] };
};

/** Gives away the lanes of former lines, to be changed into those of the present ones: that spares most of the work. */
export const takeLanes = (before: Lines, lines: Lines, { getFormerPlace, come: [start, end] }: Alignment): Lanes => {
  // Between others there is no rank for a new one.
  if (start < end && end < lines.length) return createLanes(lines.map((_, place) => before[getFormerPlace(place)]));

  const { index, ranks } = getLanes(before);
  knownLanes.delete(before);
  if (start === end && lines.length === before.length) return { index, ranks };
  const next = (ranks.at(-1) ?? firstRank) + 1;
  return { index, ranks: lines.map((_, place) => ranks[getFormerPlace(place)] ?? next + place) };
};
