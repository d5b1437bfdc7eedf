import type { Id } from '../../model/ids.ts';
import { indexLanes, type LaneIndex } from '../geometry/laneIndex.ts';
import type { SceneLine } from './sceneItems.ts';
import { hasOwnRoute } from './sceneLines.ts';

/** Where all lines of a diagram run is handed on from edit to edit: gathered anew, it would cost more than most edits. */

type Lines = readonly SceneLine[];

interface Alignment {
  /** -1 for a new line. */
  readonly getFormerPlace: (place: number) => number;
  /** The lines that are no more. */
  readonly gone: readonly number[];
}

/** Finds the lines again that are still there, in the same order: one that has moved up in the list counts as new. */
export const alignLines = (lines: Lines, before: Lines): Alignment => {
  let places: ReadonlyMap<Id, number> | undefined;
  const findPlace = (id: Id): number => {
    // If two lines have one id, the first one counts.
    places ??= new Map(before.map((line, place) => [line.id, place] as const).toReversed());
    return places.get(id) ?? -1;
  };
  const formerPlaces: number[] = [];
  const gone: number[] = [];
  let next = 0;
  for (const { id } of lines) {
    const place = before[next]?.id === id ? next : findPlace(id);
    if (place < next) {
      formerPlaces.push(-1);
      continue;
    }
    formerPlaces.push(place);
    while (next < place) gone.push(next++);
    next += 1;
  }
  while (next < before.length) gone.push(next++);

  return { getFormerPlace: (place) => formerPlaces[place] ?? -1, gone };
};

/**
 * The lanes of all lines, and the rank of each by its place in the list: lines of a higher rank move for those of a
 * lower one.
 */
interface Lanes {
  readonly index: LaneIndex;
  readonly ranks: readonly number[];
}

/** The rank of lines with a shape of their own. */
export const firstRank = -1;

const knownLanes = new WeakMap<Lines, Lanes>();

export const storeLanes = (lines: Lines, lanes: Lanes): void => void knownLanes.set(lines, lanes);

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

/**
 * Changes the lanes of the former lines into those of the present ones, which saves most of the work. The former lines
 * have none afterwards.
 */
export const reuseLanes = (before: Lines, lines: Lines, { getFormerPlace }: Alignment): Lanes => {
  const { index, ranks } = getLanes(before);
  const next = rankLines(lines.map((_, place) => ranks[getFormerPlace(place)]));
  if (!next) return createLanes(lines.map((_, place) => before[getFormerPlace(place)]));

  knownLanes.delete(before);
  return { index, ranks: next };
};

/** New lines get ranks between those of their neighbours. After very many in one place, there are none left. */
const rankLines = (known: readonly (number | undefined)[]): readonly number[] | undefined => {
  const ranks: number[] = [];
  let last = firstRank;
  let newLines = 0;
  const rankNew = (end: number): boolean => {
    const step = (end - last) / (newLines + 1);
    for (; newLines > 0; newLines -= 1) {
      const rank = last + step;
      if (rank <= last || rank >= end) return false;
      ranks.push(rank);
      last = rank;
    }
    return true;
  };
  for (const rank of known) {
    if (rank === undefined) {
      newLines += 1;
      continue;
    }
    if (!rankNew(rank)) return undefined;
    ranks.push(rank);
    last = rank;
  }
  return rankNew(last + newLines + 1) ? ranks : undefined;
};
