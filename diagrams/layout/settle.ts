import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ErdBox, ErdLayout, Point, Rectangle } from '../../model/layout.ts';
import { findFreePlaces } from '../geometry/freePlaces.ts';
import { contains, enlarge, getBoundaries, intersects, moveBy } from '../geometry/rectangles.ts';
import { moveBoxesOn, moveContainersOn } from './boxes.ts';
import {
  frameGap,
  getAllBoxesFromDbLevel,
  getContainerBoxes,
  getContainerRectangle,
  groupByContainer,
  noContainer,
} from './containers.ts';
import { getContainerInset } from './putPosition.ts';
import { pack } from '../geometry/pack.ts';

interface SettleRequest extends Document {
  readonly diagramId?: Id | undefined;
  /** Boxes and containers that are on the diagram, but not yet at a place of their own. */
  readonly ids: readonly Id[];
  readonly near: Point;
}

/**
 * Moves newcomers, as they stand to one another, to the nearest place where they cover nothing. Members of a container
 * go beside its other members, and what its frame would grow over moves aside. Nothing else is put on a frame.
 */
export const settle = (request: SettleRequest): ErdLayout => {
  const { model, layout, diagramId, near } = request;
  const ids = new Set(request.ids);
  const isNew = ({ id }: { readonly id: Id }): boolean => ids.has(id);
  const boxes = getAllBoxesFromDbLevel(layout, diagramId);
  const containers = getContainerBoxes(layout, diagramId).map((box) => ({ ...emptyFrame, ...box }));
  // Rectangles are there to lie behind other things.
  const isGround = ({ id }: ErdBox): boolean => indexById(model.decorativeSymbols).get(id)?.type === 'rectangle';
  const getUnits = (isIncluded: (box: ErdBox) => boolean): readonly Unit[] =>
    createUnits(groupByContainer(boxes.filter(isIncluded), model), containers.filter(isIncluded));

  let units = getUnits((box) => !isNew(box) && !isGround(box));
  const homes = new Set(units.filter(({ isFrame }) => isFrame).map(({ id }) => id));
  const newcomers = getUnits(isNew);
  for (const { id, members } of newcomers)
    if (homes.has(id)) units = join({ units, id, joining: gather(members), near });

  const free = newcomers.filter(({ id }) => !homes.has(id));
  const area = getBoundaries(free);
  if (area) {
    const grounds = boxes.filter((box) => !isNew(box) && isGround(box));
    const [place = near] = findFreePlaces({ size: area, obstacles: [...units, ...grounds], near, gap: boxGap });
    units = [...units, ...free.map((unit) => moveUnit(unit, { x: place.x - area.x, y: place.y - area.y }))];
  }
  const moved = moveBoxesOn(
    layout,
    units.flatMap(({ members }) => members),
    diagramId,
  );
  return moveContainersOn(
    moved,
    units.filter(({ isFrame, members }) => isFrame && members.length === 0),
    diagramId,
  );
};

/** Room for a line with its marks. */
const boxGap = 80;
const emptyFrame = { width: erdConfig.container.width, height: erdConfig.container.height };

/** What moves as a whole: a container with its members, or a box that lies in none. */
interface Unit extends ErdBox {
  readonly isFrame: boolean;
  readonly members: readonly ErdBox[];
}

const createUnits = (groups: ReadonlyMap<Id, readonly ErdBox[]>, containers: readonly ErdBox[]): readonly Unit[] => [
  ...containers.filter(({ id }) => !groups.has(id)).map((box) => ({ ...box, isFrame: true, members: [] })),
  ...[...groups].flatMap(([id, members]) =>
    id === noContainer ? members.map((box) => ({ ...box, isFrame: false, members: [box] })) : [enclose(id, members)],
  ),
];

const enclose = (id: Id, members: readonly ErdBox[]): Unit => ({
  id,
  ...(getContainerRectangle(members, erdConfig) ?? { x: 0, y: 0, ...emptyFrame }),
  isFrame: true,
  members,
});

const moveUnit = (unit: Unit, offset: Point): Unit => ({
  ...moveBy(unit, offset),
  members: unit.members.map((box) => moveBy(box, offset)),
});

/** Boxes that come from all over the diagram would stretch their new container over all of it. */
const gather = (boxes: readonly ErdBox[]): readonly ErdBox[] => {
  const { width = 0, height = 0 } = getBoundaries(boxes) ?? {};
  const needed = boxes.reduce((sum, box) => sum + (box.width + boxGap) * (box.height + boxGap), 0);
  return width * height > 4 * needed ? pack(boxes, boxGap) : boxes;
};

interface Joining {
  readonly units: readonly Unit[];
  /** Of the container. */
  readonly id: Id;
  readonly joining: readonly ErdBox[];
  readonly near: Point;
}

/** A container's first members stand in a row, even if its neighbours have to move for that. */
const membersInFirstRow = 3;
const placesToTry = 50;

const join = ({ units, id, joining, near }: Joining): readonly Unit[] => {
  const home = indexById(units).get(id);
  const area = getBoundaries(joining);
  if (!home || !area) return units;

  const others = units.filter((unit) => unit !== home);
  const inside = enlarge(home, -getContainerInset(erdConfig));
  const start = home.members.length > 0 && contains(inside, near) ? near : { x: inside.x, y: inside.y };
  const grow = (place: Point): Unit => {
    const offset = { x: place.x - area.x, y: place.y - area.y };
    return enclose(id, [...home.members, ...joining.map((box) => moveBy(box, offset))]);
  };
  const places: Point[] = [];
  for (const place of findFreePlaces({ size: area, obstacles: home.members, near: start, gap: boxGap })) {
    if (places.push(place) === placesToTry || home.members.length < membersInFirstRow) break;
  }
  const disturbsNobody = (place: Point): boolean => {
    const grown = grow(place);
    return !others.some((other) => isPushed({ other, before: home, now: grown }));
  };
  const grown = grow(places.find(disturbsNobody) ?? places[0] ?? start);

  return [grown, ...makeRoom(others, { before: home, now: grown })];
};

interface Growth {
  readonly before: Rectangle;
  readonly now: Unit;
}

/** What a person has put on top of each other, or close together, stays so. */
const isPushed = ({ other, before, now }: Growth & { readonly other: Rectangle }): boolean =>
  !intersects(other, before) &&
  (intersects(other, now) ||
    (intersects(other, enlarge(now, frameGap / 2)) && !intersects(other, enlarge(before, frameGap / 2))));

/** Moves whatever an area has grown over to the right or down, and so on with what that meets there. */
const makeRoom = (units: readonly Unit[], growth: Growth): readonly Unit[] => {
  const moved = [...units];
  const pushing = [growth];
  // The list grows while it is walked. Its end is certain only with a limit.
  for (const { before, now } of pushing) {
    if (pushing.length > 4 * units.length) break;
    const { id } = now;
    for (const [index, other] of moved.entries()) {
      if (other.id === id || !isPushed({ other, before, now })) continue;
      const isBelow = other.y >= before.y + before.height && other.x < before.x + before.width;
      const offset = isBelow
        ? { x: 0, y: now.y + now.height + frameGap - other.y }
        : { x: now.x + now.width + frameGap - other.x, y: 0 };
      const pushed = moveUnit(other, offset);
      moved[index] = pushed;
      pushing.push({ before: other, now: pushed });
    }
  }
  return moved;
};
