import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { Id } from '../../model/ids.ts';
import type { ErdBox, ErdLayout, Point, Rectangle } from '../../model/layout.ts';
import { findFreePlaces } from '../geometry/freePlaces.ts';
import { pack } from '../geometry/pack.ts';
import { contains, enlarge, getBoundaries, moveBy } from '../geometry/rectangles.ts';
import { getAllBoxesFromDbLevel } from './containers.ts';
import { haveMet, makeRoom } from './makeRoom.ts';
import { getContainerInset } from './putPosition.ts';
import { enclose, findUnits, isGround, moveUnit, placeUnits, type Diagram, type Unit } from './units.ts';

interface FreePlaceRequest extends Diagram {
  /** Boxes and containers on the diagram that don't have a final place yet. */
  readonly ids: readonly Id[];
  readonly near: Point;
}

/** The distance between boxes, with room for a line and its marks. */
const boxGap = 80;

/**
 * Moves new boxes together to the nearest place where they cover nothing. Members of a container are placed beside its
 * other members, and items that its frame would cover are moved aside. No other boxes are placed on a frame.
 */
export const moveToFreePlaces = (request: FreePlaceRequest): ErdLayout => {
  const { model, layout, diagramId, near } = request;
  const ids = new Set(request.ids);
  const isNew = ({ id }: ErdBox): boolean => ids.has(id);

  let units = findUnits(request, (box) => !isNew(box) && !isGround(model, box));
  const homes = new Set(units.filter(({ isFrame }) => isFrame).map(({ id }) => id));
  const newUnits = findUnits(request, isNew);
  for (const { id, members } of newUnits) {
    if (homes.has(id)) units = join({ units, id, joining: packScattered(members), near });
  }

  const free = newUnits.filter(({ id }) => !homes.has(id));
  const grounds = getAllBoxesFromDbLevel(layout, diagramId).filter((box) => !isNew(box) && isGround(model, box));
  const area = getBoundaries(free) ?? { ...near, width: 0, height: 0 };
  const [place = near] = findFreePlaces({ size: area, obstacles: [...units, ...grounds], near, gap: boxGap });
  const offset = { x: place.x - area.x, y: place.y - area.y };
  const placed = placeUnits(request, [...units, ...free.map((unit) => moveUnit(unit, offset))]);
  return makeRoom({ ...request, layout: placed, before: layout, newIds: request.ids });
};

/**
 * Boxes from different parts of the diagram are moved together, since their new container would otherwise be as large
 * as the diagram.
 */
const packScattered = (boxes: readonly ErdBox[]): readonly ErdBox[] => {
  const { width = 0, height = 0 } = getBoundaries(boxes) ?? {};
  const needed = boxes.reduce((sum, box) => sum + (box.width + boxGap) * (box.height + boxGap), 0);
  return width * height > 4 * needed ? pack(boxes, { gap: boxGap, shape: 1 }) : boxes;
};

interface Joining {
  readonly units: readonly Unit[];
  /** The id of the container. */
  readonly id: Id;
  readonly joining: readonly ErdBox[];
  readonly near: Point;
}

const placesToTry = 50;

/** Chooses the nearest place that doesn't move any other items, or else the one that moves them the least. */
const join = ({ units, id, joining, near }: Joining): readonly Unit[] => {
  const home = units.find((unit) => unit.id === id);
  const area = getBoundaries(joining);
  if (!home || !area) return units;

  const others = units.filter((unit) => unit !== home);
  const inside = enlarge(home, -getContainerInset(erdConfig));
  const start = home.members.length > 0 && contains(inside, near) ? near : inside;
  let [best, least]: [Unit, number] = [home, Infinity];
  let tried = 0;
  for (const { x, y } of findFreePlaces({ size: area, obstacles: home.members, near: start, gap: boxGap })) {
    const now = enclose(id, [...home.members, ...joining.map((box) => moveBy(box, { x: x - area.x, y: y - area.y }))]);
    const met = others.filter((other) => haveMet({ was: home, now }, { was: other, now: other }));
    const pushed = met.reduce((sum, other) => sum + getWayOut(now, other), 0);
    if (pushed < least) [best, least] = [now, pushed];
    tried += 1;
    if (pushed === 0 || tried === placesToTry) break;
  }
  return [best, ...others];
};

/** How far the other one has to move to the right or down, whichever is shorter. */
const getWayOut = ({ x, y, width, height }: Rectangle, other: Rectangle): number =>
  Math.max(1, Math.min(x + width - other.x, y + height - other.y));
