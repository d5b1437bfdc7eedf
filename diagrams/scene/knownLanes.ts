import type { Id } from '../../model/ids.ts';
import { indexLanes, type LaneIndex } from '../geometry/laneIndex.ts';
import type { SceneLine } from './sceneItems.ts';
import { hasOwnRoute } from './sceneLines.ts';

/** The lanes of all lines are reused after an edit, since collecting them again would take longer than most edits. */

type Lines = readonly SceneLine[];

interface Alignment {
  /** Returns the previous index of a line, or -1 for a new one. */
  readonly getFormerPlace: (place: number) => number;
  /** The indexes of removed lines. */
  readonly gone: readonly number[];
}

/** Finds the lines that still exist in the same order. A line that has moved up in the list counts as new. */
export const alignLines = (lines: Lines, before: Lines): Alignment => {
  let places: ReadonlyMap<Id, number> | undefined;
  const findPlace = (id: Id): number => {
    // If two lines have the same id, the first one is used.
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
 * The lanes of all lines, with the rank of each line by its index. Lines with a higher rank avoid those with a lower
 * one.
 */
interface Lanes {
  readonly index: LaneIndex;
  readonly ranks: readonly number[];
}

/** The rank of lines with a fixed route. */
export const firstRank = -1;

const knownLanes = new WeakMap<Lines, Lanes>();

export const storeLanes = (lines: Lines, lanes: Lanes): void => void knownLanes.set(lines, lanes);

export const getLanes = (lines: Lines): Lanes => {
  const lanes = knownLanes.get(lines) ?? createLanes(lines);
  knownLanes.set(lines, lanes);

  return lanes;
};

export const canChangeLane = (line: SceneLine): boolean => !hasOwnRoute(line) && line.lineType !== 'Oblique';

const createLanes = (lines: readonly (SceneLine | undefined)[]): Lanes => {
  const index = indexLanes();
  for (const [place, line] of lines.entries()) {
    if (line && hasOwnRoute(line)) index.add(line.path, firstRank);
    else if (line && canChangeLane(line)) index.add(line.path, place);
  }
  return { index, ranks: [...lines.keys()] };
};

/**
 * Changes the lanes of the previous lines into those of the present ones, which saves most of the work. The previous
 * lines have no lanes afterwards.
 */
export const reuseLanes = (before: Lines, lines: Lines, { getFormerPlace }: Alignment): Lanes => {
  const { index, ranks } = getLanes(before);
  const next = rankLines(lines.map((_, place) => ranks[getFormerPlace(place)]));
  if (!next) return createLanes(lines.map((_, place) => before[getFormerPlace(place)]));

  knownLanes.delete(before);
  return { index, ranks: next };
};

/**
 * Gives new lines ranks between those of their neighbours. After very many new lines in the same place, there are none
 * left.
 */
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
