import type { Id } from '../../model/ids.ts';
import type { Point, Rectangle } from '../../model/layout.ts';
import { createCellIndex } from '../geometry/cells.ts';
import {
  endRoom,
  findFreeStretches,
  getPlaceArea,
  getUsualPlace,
  listCovered,
  listNamePlaces,
  nameGap,
  type NamePlace,
  type Stretch,
} from '../geometry/label.ts';
import { getMarkAreas, markReach } from '../geometry/marks.ts';
import { superclassSymbolRadius as symbolRadius } from '../geometry/nestingRoutes.ts';
import { enlarge, getBoundaries, getPointBoundaries, intersects } from '../geometry/rectangles.ts';
import { fontRuler as ruler } from './fonts.ts';
import { getLanes } from './knownLanes.ts';
import { indexBoxes, type Scene } from './scene.ts';
import type { SceneLine } from './sceneItems.ts';

/** The name of a line, with its place. */
export interface LineName extends Point {
  readonly text: string;
  readonly rotate: number;
  readonly covered: readonly Rectangle[];
}

export type FindName = (line: SceneLine) => LineName | undefined;
type FindAreas = (area: Rectangle) => readonly Rectangle[];
type PlacedNames = ReadonlyMap<SceneLine, LineName | undefined>;

/** The lines and boxes between which names are placed. */
type NamedScene = Pick<Scene, 'lines' | 'boxes'>;

/** The places of the names of lines. Names never cover each other or a box. */
export interface LineNames {
  /**
   * Returns a function that finds the name of a line. A name gets its place when its line is first visible, and keeps
   * it. Names without enough room are left out. While lines are moved, their names are placed between the others.
   */
  readonly find: (lines: readonly SceneLine[]) => FindName;
  readonly placed: PlacedNames;
  readonly scene: NamedScene;
  /** The area with all names that were moved, added or removed since the previous diagram. */
  readonly changed: Rectangle | 'nothing';
}

interface NameArea extends Rectangle {
  readonly lineId: Id;
}

export const createLineNames = ({ lines, boxes }: NamedScene, before?: LineNames): LineNames => {
  const own = new Set(lines);
  const findBoxes = indexBoxes(boxes);
  const areas = createCellIndex<NameArea>();
  const placed = new Map<SceneLine, LineName | undefined>();
  const setName = (line: SceneLine, name: LineName | undefined): void => {
    placed.set(line, name);
    for (const area of name?.covered ?? []) areas.add({ ...area, lineId: line.id });
  };
  const place = (line: SceneLine, findNames: FindAreas, all = [lines]): LineName | undefined =>
    placeName(line, {
      findObstacles: (area) => [
        ...findBoxes(area),
        ...findNames(area),
        ...all.flatMap((each) => findMarks(each, area)),
      ],
      findLines: (area, areUpright) => all.flatMap((each) => findLines(each, area, areUpright)),
    });

  const former = before?.scene ?? { lines: [], boxes: [] };
  const newLines = subtract(lines, former.lines);
  const gone = [...subtract(former.boxes, boxes), ...subtract(former.lines, lines).map(getSurroundings)];
  const findInTheWay: FindAreas = (area) => [
    ...findBoxes(area),
    ...findMarks(newLines, area),
    ...findLines(newLines, area, isUpright(area)),
  ];
  const hasMoreRoom = (line: SceneLine): boolean => gone.some((area) => intersects(area, getSurroundings(line)));
  const displaced: [SceneLine, LineName | undefined][] = [];
  for (const [line, name] of before?.placed ?? []) {
    if (!own.has(line)) continue;
    if (name ? isFree(name, findInTheWay) : !hasMoreRoom(line)) setName(line, name);
    else displaced.push([line, name]);
  }
  const changed = displaced.flatMap(([line, name]) => {
    setName(line, place(line, areas.find));
    return [...(name?.covered ?? []), ...(placed.get(line)?.covered ?? [])];
  });

  return {
    placed,
    scene: { lines, boxes },
    changed: getBoundaries(changed) ?? 'nothing',
    find: (shown) => {
      for (const line of shown) if (own.has(line) && !placed.has(line)) setName(line, place(line, areas.find));
      const moving = shown.filter((line) => !own.has(line));
      if (moving.length === 0) return (line) => placed.get(line);

      const ids = new Set(moving.map(({ id }) => id));
      const moved = new Map<SceneLine, LineName | undefined>();
      for (const line of moving) {
        const others = [...moved.values()].flatMap((name) => name?.covered ?? []);
        const findNames: FindAreas = (area) => [
          ...areas.find(area).filter(({ lineId }) => !ids.has(lineId)),
          ...others,
        ];
        moved.set(line, place(line, findNames, [lines, moving]));
      }
      return (line) => placed.get(line) ?? moved.get(line);
    },
  };
};

const subtract = <Item>(items: readonly Item[], others: readonly Item[]): readonly Item[] => {
  const known = new Set(others);
  return items.filter((item) => !known.has(item));
};

/** Returns the area in which the name of a line may be. */
const getSurroundings = ({ path }: SceneLine): Rectangle =>
  enlarge(getPointBoundaries(path) ?? { x: 0, y: 0, width: 0, height: 0 }, endRoom);

const isUpright = ({ width, height }: Rectangle): boolean => height > width;

const findLines = (lines: Scene['lines'], area: Rectangle, areUpright: boolean): readonly Rectangle[] =>
  getLanes(lines)
    .index.findThrough(enlarge(area, nameGap), areUpright)
    .map(({ place, from, to }) =>
      areUpright
        ? { x: place, y: from, width: 0, height: to - from }
        : { x: from, y: place, width: to - from, height: 0 },
    );

/**
 * Finds the marks of lines that cross an area. A name must not hide them: without a part of its mark, a line would show
 * another cardinality.
 */
const findMarks = (lines: Scene['lines'], area: Rectangle): readonly Rectangle[] =>
  getLanes(lines)
    .index.findThrough(enlarge(area, markReach), !isUpright(area))
    .flatMap(({ path, isInner }) => (isInner ? [] : getMarkAreas(path)));

interface Surroundings {
  /** Finds the items that names must not cover. */
  readonly findObstacles: FindAreas;
  /** Finds the lines in one direction that would run through a name. */
  readonly findLines: (area: Rectangle, areUpright: boolean) => readonly Rectangle[];
}

/** With less room than this, a name would be cut too much to be useful. */
const leastRoom = 50;
/** The distance from the middle of a place within which most names have enough room. */
const usualReach = 300;

/** Returns the whole name if it fits anywhere beside the line, or otherwise as much of it as possible. */
const placeName = (line: SceneLine, { findObstacles, findLines }: Surroundings): LineName | undefined => {
  const { name, path, lineType, role } = line;
  if (!name) return undefined;
  if (role === 'superclass') return placeBesideSymbol(line);

  const findAlong: FindAreas = (area) => [...findObstacles(area), ...findLines(area, isUpright(area))];
  const findAll: FindAreas = (area) => [...findAlong(area), ...findLines(area, !isUpright(area))];
  const isOblique = lineType === 'Oblique';
  const usual = getUsualPlace(path, isOblique);
  if (usual && usual.width - 2 * endRoom >= ruler.measure(name, 'label')) {
    const written = writeName(name, usual, [0, usual.width]);
    if (isFree(written, findAll)) return written;
  }

  const places = listNamePlaces(path, isOblique);
  const clear = findRoom({ name, places, findObstacles: findAll, reaches: [usualReach] });
  if (clear?.text === name) return clear;
  // A line that crosses a name only gets a small gap. One that runs along it would be hidden over the whole length of
  // the name, and nobody could follow it. So a name without another place is left out.
  return findRoom({ name, places, findObstacles: findAlong });
};

const isFree = ({ covered }: LineName, findAreas: FindAreas): boolean =>
  covered.every((area) => !findAreas(area).some((other) => intersects(enlarge(area, nameGap), other)));

interface RoomRequest {
  readonly name: string;
  readonly places: readonly NamePlace[];
  readonly findObstacles: FindAreas;
  /** The distances from the middle of each place that are searched, one after another. */
  readonly reaches?: readonly number[];
}

const findRoom = ({
  name,
  places,
  findObstacles,
  reaches = [usualReach, Infinity],
}: RoomRequest): LineName | undefined => {
  const width = ruler.measure(name, 'label');
  let best: { readonly place: NamePlace; readonly stretch: Stretch; readonly room: number } | undefined;
  for (const reach of reaches) {
    for (const place of places) {
      const middle = place.width / 2;
      if (reach === Infinity && middle <= usualReach) continue;
      const within: Stretch = [Math.max(endRoom, middle - reach), Math.min(place.width - endRoom, middle + reach)];
      const area = getPlaceArea(place, within);
      const obstacles = findObstacles(area).filter((obstacle) => intersects(area, obstacle));
      for (const stretch of findFreeStretches(place, within, obstacles)) {
        const room = stretch[1] - stretch[0];
        if (room >= Math.min(width, leastRoom) && room > (best?.room ?? 0)) best = { place, stretch, room };
      }
      if (best && best.room >= width) return writeName(name, best.place, best.stretch);
    }
  }
  return best && writeName(name, best.place, best.stretch);
};

/** Places a name as near to the middle of the place as possible. */
const writeName = (name: string, place: NamePlace, [from, to]: Stretch): LineName => {
  const text = ruler.cutInside(name, 'label', to - from);
  const width = ruler.measure(text, 'label');
  const start = Math.max(from, Math.min(to - width, (place.width - width) / 2));
  const { x, y, rotate } = place;

  return {
    text,
    x: x + start * Math.cos(rotate),
    y: y + start * Math.sin(rotate),
    rotate,
    covered: listCovered(place, [start, start + width]),
  };
};

/** Returns the place of a name that must be visible, even if it covers other items. */
export const placeOnTop = ({ name, path, lineType }: SceneLine): LineName | undefined => {
  const place = getUsualPlace(path, lineType === 'Oblique');
  return place && writeName(name, place, [-Infinity, Infinity]);
};

const placeBesideSymbol = ({ name, path }: SceneLine): LineName | undefined => {
  const end = path.at(-1);
  if (!end) return undefined;
  const place = { x: end.x + 1.5 * symbolRadius, y: end.y - 2, rotate: 0, width: ruler.measure(name, 'label') };
  return writeName(name, place, [0, place.width]);
};
