import { getBoundaries, intersects } from '../../diagrams/geometry/rectangles.ts';
import { moveBoxesOn, moveContainersOn } from '../../diagrams/layout/boxes.ts';
import { createContainerFinder, getAllBoxesFromDbLevel, getContainerBoxes } from '../../diagrams/layout/containers.ts';
import { moveToFreePlaces } from '../../diagrams/layout/moveToFreePlaces.ts';
import { findUnits, isGround, type Diagram } from '../../diagrams/layout/units.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { indexById, type ItemIndex } from '../../model/indexById.ts';
import type { ErdBox, ErdLayout, Point, Rectangle } from '../../model/layout.ts';

export interface Versions {
  /** The common version of both sides. */
  readonly base: Document;
  /** Keeps its diagrams where both sides have moved the same number of boxes. */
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

const joinDiagram = (diagram: Diagram, versions: Versions): ErdLayout => {
  const { model, diagramId } = diagram;
  const [host, guest = host] = rankSides(versions, diagramId);
  if (!host || !guest) return diagram.layout;

  const findContainer = createContainerFinder(model);
  // Put into another container, a box is as new there as one that was added.
  const isNewTo = (side: Side, { id }: Identified): boolean =>
    !side.places.has(id) || side.findContainer(id) !== findContainer(id);
  const isNew = (box: Identified): boolean => isNewTo(host, box);
  const isMoved = ({ id }: Identified): boolean => guest.moved.has(id) && !host.moved.has(id);
  const stay = (box: Place): Place => host.places.get(box.id) ?? box;
  const come = (box: Place): Place => guest.places.get(box.id) ?? stay(box);

  const boxes = [...indexPlaces(diagram.layout, diagramId).values()];
  const coming = new Set(boxes.filter((box) => isNew(box) || isMoved(box)).map(({ id }) => id));
  const shared = boxes.filter((box) => !isNew(box)).map((box) => (isMoved(box) ? come(box) : stay(box)));
  // Boxes of both sides show how far each container was moved.
  const known = shared.filter((box) => !isNewTo(guest, box));
  const shiftWithContainer = createShiftWithContainer({ places: known, former: guest.places, findContainer });
  const added = boxes.filter(isNew).map(come).map(shiftWithContainer);
  const place = (layout: ErdLayout, places: readonly Place[]): ErdLayout =>
    moveContainersOn(moveBoxesOn(layout, places, diagramId), places, diagramId);
  let layout = place(diagram.layout, [...shared, ...added]);
  if (coming.size === 0) return layout;

  const former = [versions.first, versions.second].map((version) => {
    const units = findUnits({ ...version, diagramId }, (box) => !isGround(model, box));
    return indexById([...units, ...units.flatMap(({ members }) => members)]);
  });
  for (;;) {
    const covering = findCovering({ ...diagram, layout }, coming, former);
    const staying = covering.filter((box) => !isNew(box));
    if (staying.length === 0) {
      const near = getBoundaries(covering);
      return near ? moveToFreePlaces({ ...diagram, layout, ids: covering.map(({ id }) => id), near }) : layout;
    }
    // Boxes that went back may cover others now: all are looked at again.
    for (const { id } of staying) coming.delete(id);
    layout = place(layout, staying.map(stay));
  }
};

interface Identified {
  readonly id: Id;
}

type Place = Identified & Point;
type Places = ReadonlyMap<Id, Place>;

interface Side {
  readonly places: Places;
  /** Boxes that stood elsewhere in the common version. */
  readonly moved: ReadonlySet<Id>;
  readonly findContainer: (id: Id) => Id | undefined;
}

/** The versions that have a diagram, first the one in which more was moved. */
const rankSides = ({ base, first, second }: Versions, diagramId: Id | undefined): readonly Side[] => {
  const before = indexPlaces(base.layout, diagramId);
  const hasMoved = ({ id, x, y }: Place): boolean => {
    const former = before.get(id);
    return former !== undefined && (former.x !== x || former.y !== y);
  };
  return [first, second]
    .map(({ model, layout }) => {
      const places = indexPlaces(layout, diagramId);
      const moved = new Set([...places.values()].filter(hasMoved).map(({ id }) => id));
      return { places, moved, findContainer: createContainerFinder(model) };
    })
    .filter(({ places }) => places.size > 0)
    .toSorted((one, other) => other.moved.size - one.moved.size);
};

const indexPlaces = (layout: ErdLayout, diagramId: Id | undefined): Places =>
  new Map(
    [...getAllBoxesFromDbLevel(layout, diagramId), ...getContainerBoxes(layout, diagramId)].map((box) => [box.id, box]),
  );

interface Moves {
  readonly places: readonly Place[];
  readonly former: Places;
  readonly findContainer: Side['findContainer'];
}

/**
 * A box that is new in a container moves with it, as far as the box of that container that moved least: otherwise the
 * container would have to reach back to its old place.
 */
const createShiftWithContainer = ({ places, former, findContainer }: Moves): ((box: Place) => Place) => {
  const shifts = new Map<Id, Point>();
  for (const { id, x, y } of places) {
    const before = former.get(id);
    const container = findContainer(id);
    if (!before || container === undefined) continue;
    const shift = { x: x - before.x, y: y - before.y };
    const least = shifts.get(container);
    if (!least || Math.hypot(shift.x, shift.y) < Math.hypot(least.x, least.y)) shifts.set(container, shift);
  }
  return (box) => {
    const { x, y } = shifts.get(findContainer(box.id) ?? '') ?? { x: 0, y: 0 };
    return { ...box, x: box.x + x, y: box.y + y };
  };
};

/**
 * The arriving boxes that cover something, or stretch the frame of their container over something, unless both lay over
 * each other in one of the versions.
 */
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
      // A new container is moved with its content.
      return unit.isFrame && coming.has(unit.id) ? [unit, ...newcomers] : newcomers;
    }
    // Frames that have always met may have gaps where boxes don't meet yet.
    return newcomers.filter((box) => boxes.some((other) => covers(box, other)));
  });
};

const areOver = (one: Rectangle | undefined, other: Rectangle | undefined): boolean =>
  one !== undefined && other !== undefined && intersects(one, other);
