import type { Rectangle } from '../../model/layout.ts';
import { getCellRange } from './cells.ts';
import { getStretches, laneReach, mostOthers, type Stretch, touching } from './lanes.ts';
import type { Path } from './line.ts';

/**
 * Finds the sections that run beside a line without checking all lines. Each one is stored in the cells that it
 * crosses.
 */

const bandWidth = 64;
const bandLength = 1024;

type Place = Pick<Stretch, 'isUpright' | 'place' | 'from' | 'to'>;

export interface LaneIndex {
  /** Adds a line. The rank lets callers ignore some of the lines. */
  readonly add: (path: Path, rank?: number) => void;
  readonly remove: (path: Path) => void;
  readonly findBeside: (place: Place, isMeant?: (other: Stretch) => boolean) => readonly Stretch[];
  /** Finds the sections in one direction that run through an area, or very near to it. */
  readonly findThrough: (area: Rectangle, isUpright: boolean) => readonly Stretch[];
  /** Visits all lines that may need another place when this one is added or removed. */
  readonly visitAround: (path: Path, visit: (other: Stretch) => void) => void;
}

export const indexLanes = (): LaneIndex => {
  const stretches = new Map<Path, readonly Stretch[]>();
  const cells = new Map<number, Set<Stretch>>();
  const getKey = (isUpright: boolean, band: number, cell: number): number =>
    (band * 2 ** 22 + cell) * 2 + (isUpright ? 1 : 0);
  const listKeys = ({ isUpright, place, from, to }: Stretch): readonly number[] => {
    const [band] = getCellRange(place, place, bandWidth);
    const [first, last] = getCellRange(from, to, bandLength);
    return Array.from({ length: last - first + 1 }, (_, count) => getKey(isUpright, band, first + count));
  };
  const visitNear = (
    { isUpright, place, from, to }: Place,
    reach: number,
    isEnough: (other: Stretch) => boolean,
  ): void => {
    const [first, last] = getCellRange(from - touching, to + touching, bandLength);
    const [firstBand, lastBand] = getCellRange(place - reach, place + reach, bandWidth);
    for (let band = firstBand; band <= lastBand; band += 1) {
      for (let cell = first; cell <= last; cell += 1) {
        for (const other of cells.get(getKey(isUpright, band, cell)) ?? []) {
          const isNear =
            Math.abs(other.place - place) < reach && other.from < to + touching && other.to > from - touching;
          // A long section is stored in several cells, but must only be returned once.
          const isFirst = isNear && cell === Math.max(first, getCellRange(other.from, other.to, bandLength)[0]);
          if (isFirst && isEnough(other)) return;
        }
      }
    }
  };

  return {
    add: (path, rank = 0) => {
      const all = getStretches(path, rank);
      stretches.set(path, all);
      for (const stretch of all) {
        for (const key of listKeys(stretch)) {
          const found = cells.get(key);
          if (found) found.add(stretch);
          else cells.set(key, new Set([stretch]));
        }
      }
    },
    remove: (path) => {
      for (const stretch of stretches.get(path) ?? []) {
        for (const key of listKeys(stretch)) cells.get(key)?.delete(stretch);
      }
      stretches.delete(path);
    },
    findBeside: (stretch, isMeant) => {
      const found: Stretch[] = [];
      visitNear(stretch, laneReach, (other) => {
        if (!isMeant || isMeant(other)) found.push(other);
        return found.length > mostOthers;
      });
      return found;
    },
    findThrough: ({ x, y, width, height }, isUpright) => {
      const found: Stretch[] = [];
      const through = isUpright
        ? { isUpright, place: x + width / 2, from: y, to: y + height }
        : { isUpright, place: y + height / 2, from: x, to: x + width };
      visitNear(through, (isUpright ? width : height) / 2, (other) => {
        found.push(other);
        return false;
      });
      return found;
    },
    visitAround: (path, visit) => {
      for (const stretch of getStretches(path)) {
        // Sections may have been moved to other lanes since, so their places and ends may differ by that distance.
        const longer = { ...stretch, from: stretch.from - laneReach, to: stretch.to + laneReach };
        visitNear(longer, 2 * laneReach, (other) => {
          if (other.isInner) visit(other);
          return false;
        });
      }
    },
  };
};
