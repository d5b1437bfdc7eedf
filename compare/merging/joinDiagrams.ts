import { getBoundaries, intersects } from '../../diagrams/geometry/rectangles.ts';
import { moveBoxesOn, moveContainersOn } from '../../diagrams/layout/boxes.ts';
import { createContainerFinder, getAllBoxesFromDbLevel, getContainerBoxes } from '../../diagrams/layout/containers.ts';
import { settle } from '../../diagrams/layout/settle.ts';
import { findUnits, isGround, type Diagram } from '../../diagrams/layout/units.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { indexById, type ItemIndex } from '../../model/indexById.ts';
import type { ErdBox, ErdLayout, Point, Rectangle } from '../../model/layout.ts';

interface Versions {
  /** Of the version that both sides come from. */
  readonly base: ErdLayout;
  /** Keeps its diagrams where both have moved as much. */
  readonly first: Document;
  readonly second: Document;
}

/**
 * Each diagram stays as whoever has moved more in it has left it, and what the other one has moved or added goes to its
 * own place there if that is free; if not, a moved box stays, and a new one goes to the nearest free place.
 */
export const joinDiagrams = ({ model, layout }: Document, versions: Versions): ErdLayout =>
  [undefined, ...(layout.diagramViews ?? []).map(({ id }) => id)].reduce(
    (joined: ErdLayout, diagramId) => joinDiagram({ model, layout: joined, diagramId }, versions),
    layout,
  );

const joinDiagram = (diagram: Diagram, { base, first, second }: Versions): ErdLayout => {
  const { model, diagramId } = diagram;
  const before = indexPlaces(base, diagramId);
  const hasMoved = ({ id, x, y }: Place): boolean => {
    const former = before.get(id);
    return former !== undefined && (former.x !== x || former.y !== y);
  };
  const sides = [first, second].map((side) => {
    const places = indexPlaces(side.layout, diagramId);
    const moved = indexById([...places.values()].filter(hasMoved));
    return { places, moved, findContainer: createContainerFinder(side.model) };
  });
  // Only one of them may have this diagram.
  const [host, guest = host] = sides
    .filter(({ places }) => places.size > 0)
    .toSorted((one, other) => other.moved.size - one.moved.size);
  if (!host || !guest) return diagram.layout;

  const findContainer = createContainerFinder(model);
  // Put into another container, a box is as new there as one that was added.
  const isNew = ({ id }: Identified): boolean => !host.places.has(id) || host.findContainer(id) !== findContainer(id);
  const boxes = [...indexPlaces(diagram.layout, diagramId).values()];
  const isComing = (box: Place): boolean => isNew(box) || (guest.moved.has(box.id) && !host.moved.has(box.id));
  const coming = new Set(boxes.filter(isComing).map(({ id }) => id));
  const [shifts, guestShifts] = [findShifts(before, host), findShifts(before, guest)];
  const followContainer = (box: Place): Place => {
    const container = findContainer(box.id);
    const shift = shifts.get(container);
    // As far as the guest has moved the container, too, the box has gone already.
    const { x, y } = guestShifts.get(container) ?? { x: 0, y: 0 };
    return shift ? { ...box, x: box.x + shift.x - x, y: box.y + shift.y - y } : box;
  };
  const place = (layout: ErdLayout, placed: readonly Identified[]): ErdLayout => {
    const places = placed.flatMap((box) => {
      const own = coming.has(box.id) ? guest.places.get(box.id) : undefined;
      if (!own) return host.places.get(box.id) ?? [];
      return isNew(box) ? followContainer(own) : own;
    });
    return moveContainersOn(moveBoxesOn(layout, places, diagramId), places, diagramId);
  };

  let layout = place(diagram.layout, boxes);
  if (coming.size === 0) return layout;
  const former = [first, second].map((version) => {
    const units = findUnits({ ...version, diagramId }, (box) => !isGround(model, box));
    return indexById([...units, ...units.flatMap(({ members }) => members)]);
  });
  for (;;) {
    const covering = findCovering({ ...diagram, layout }, coming, former);
    const staying = covering.filter((box) => !isNew(box));
    if (staying.length === 0) {
      const near = getBoundaries(covering);
      return near ? settle({ ...diagram, layout, ids: covering.map(({ id }) => id), near }) : layout;
    }
    // Others may have come to where they stay.
    for (const { id } of staying) coming.delete(id);
    layout = place(layout, staying);
  }
};

interface Identified {
  readonly id: Id;
}

type Place = Identified & Point;

const indexPlaces = (layout: ErdLayout, diagramId: Id | undefined): ReadonlyMap<Id, Place> =>
  new Map(
    [...getAllBoxesFromDbLevel(layout, diagramId), ...getContainerBoxes(layout, diagramId)].map((box) => [box.id, box]),
  );

interface Side {
  readonly places: ReadonlyMap<Id, Place>;
  readonly findContainer: (id: Id) => Id | undefined;
}

/**
 * How far each container has been moved with all that was in it: as far as the box that was moved least. What is new in
 * there comes along, or the container would reach back to where it was.
 */
const findShifts = (
  before: ReadonlyMap<Id, Place>,
  { places, findContainer }: Side,
): ReadonlyMap<Id | undefined, Point> => {
  const shifts = new Map<Id | undefined, Point>();
  for (const { id, x, y } of places.values()) {
    const [former, container] = [before.get(id), findContainer(id)];
    if (!former || container === undefined) continue;
    const shift = { x: x - former.x, y: y - former.y };
    const least = shifts.get(container);
    if (!least || Math.hypot(shift.x, shift.y) < Math.hypot(least.x, least.y)) shifts.set(container, shift);
  }
  return shifts;
};

/** The coming boxes that lie over something, or let the frame of their container grow over it, as in neither version. */
const findCovering = (
  diagram: Diagram,
  coming: ReadonlySet<Id>,
  former: readonly ItemIndex<ErdBox>[],
): readonly ErdBox[] => {
  const isAbove = (box: ErdBox): boolean => !isGround(diagram.model, box);
  const units = findUnits(diagram, isAbove);
  const boxes = units.flatMap(({ members }) => members);
  const staying = indexById(findUnits(diagram, (box) => isAbove(box) && !coming.has(box.id)));
  const covers = (one: ErdBox, other: ErdBox): boolean =>
    one.id !== other.id &&
    intersects(one, other) &&
    !former.some((boxes) => areOver(boxes.get(one.id), boxes.get(other.id)));

  return units.flatMap((unit) => {
    const parts = unit.members.length > 0 ? unit.members : [unit];
    const newcomers = parts.filter(({ id }) => coming.has(id));
    if (newcomers.length === 0) return [];

    const before = staying.get(unit.id);
    if (units.some((other) => covers(unit, other) && !areOver(before, other))) {
      // A new container takes its place with what is in it.
      return unit.isFrame && coming.has(unit.id) ? [unit, ...newcomers] : newcomers;
    }
    // Frames that have always met may have gaps where boxes don't meet yet.
    return newcomers.filter((box) => boxes.some((other) => covers(box, other)));
  });
};

const areOver = (one: Rectangle | undefined, other: Rectangle | undefined): boolean =>
  one !== undefined && other !== undefined && intersects(one, other);
