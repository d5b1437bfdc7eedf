import { getBoundaries, intersects } from '../../diagrams/geometry/rectangles.ts';
import { moveBoxesOn } from '../../diagrams/layout/boxes.ts';
import { getAllBoxesFromDbLevel } from '../../diagrams/layout/containers.ts';
import { settle } from '../../diagrams/layout/settle.ts';
import { findUnits, isGround, type Diagram, type Unit } from '../../diagrams/layout/units.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ErdBox, ErdLayout, Rectangle } from '../../model/layout.ts';

// In a merged diagram, boxes may meet that two people have put there. What one of them has put on top of each other stays.

interface Newcomers extends Document {
  /** What was in the diagram before they came. */
  readonly listKnown: (diagramId: Id | undefined) => Iterable<Id>;
  /** How whoever has added them has the diagram. */
  readonly from: ErdLayout;
}

/** Makes new boxes give way that cover others, or let the frame of their container grow over something. */
export const uncover = ({ model, layout, listKnown, from }: Newcomers): ErdLayout =>
  changeEachDiagram(layout, (changed, diagramId) => {
    const diagram = { model, layout: changed, diagramId };
    const known = new Set(listKnown(diagramId));
    const covering = findCovering({ diagram, isComing: ({ id }) => !known.has(id), versions: [from] });
    const near = getBoundaries(covering);
    return near ? settle({ ...diagram, ids: covering.map(({ id }) => id), near }) : changed;
  });

interface Moved extends Document {
  readonly left: ErdLayout;
  readonly right: ErdLayout;
}

/**
 * Two people may have moved different boxes to one place, or one of them has arranged the diagram anew. Whoever has moved
 * more keeps that. What the other one has moved goes back to where it is there, as far as it would cover something.
 */
export const partMoved = ({ model, layout, left, right }: Moved): ErdLayout =>
  changeEachDiagram(layout, (followed, diagramId) => {
    const [ofLeft, ofRight] = [left, right].map((side) => indexById(getAllBoxesFromDbLevel(side, diagramId)));
    if (!ofLeft || !ofRight) return followed;
    const isShared = ({ id }: ErdBox): boolean => ofLeft.has(id) && ofRight.has(id);
    const boxes = getAllBoxesFromDbLevel(followed, diagramId).filter(isShared);
    const [byRight = [], byLeft = []] = [ofLeft, ofRight].map((places) =>
      boxes.filter(({ id, x, y }) => places.get(id)?.x !== x || places.get(id)?.y !== y),
    );
    const [kept, coming] = byLeft.length < byRight.length ? [ofRight, byLeft] : [ofLeft, byRight];

    const away = new Set(coming.map(({ id }) => id));
    let parted = followed;
    // What has gone back may be covered there.
    while (away.size > 0) {
      const diagram = { model, layout: parted, diagramId };
      const isComing = ({ id }: ErdBox): boolean => away.has(id);
      const returning = findCovering({ diagram, isComing, isIncluded: isShared, versions: [left, right] });
      if (returning.length === 0) break;
      const places = returning.flatMap(({ id }) => kept.get(id) ?? []);
      parted = moveBoxesOn(parted, places, diagramId);
      for (const { id } of returning) away.delete(id);
    }
    return parted;
  });

const changeEachDiagram = (
  layout: ErdLayout,
  change: (layout: ErdLayout, diagramId: Id | undefined) => ErdLayout,
): ErdLayout => [undefined, ...(layout.diagramViews ?? []).map(({ id }) => id)].reduce(change, layout);

interface Search {
  readonly diagram: Diagram;
  readonly isComing: (box: ErdBox) => boolean;
  readonly isIncluded?: (box: ErdBox) => boolean;
  /** In which nobody is bothered by what lies over each other. */
  readonly versions: readonly ErdLayout[];
}

const findCovering = ({ diagram, isComing, isIncluded = () => true, versions }: Search): readonly ErdBox[] => {
  const isAbove = (box: ErdBox): boolean => isIncluded(box) && !isGround(diagram.model, box);
  const units = findUnits(diagram, isAbove);
  if (!units.some((unit) => getParts(unit).some(isComing))) return [];

  const former = versions.map((layout) => indexPlaces(findUnits({ ...diagram, layout }, isAbove)));
  const covers = (one: ErdBox, other: ErdBox): boolean =>
    intersects(one, other) &&
    !former.some((places) => {
      const [ofOne, ofOther] = [places.get(one.id), places.get(other.id)];
      return ofOne && ofOther && intersects(ofOne, ofOther);
    });
  const staying = findUnits(diagram, (box) => isAbove(box) && !isComing(box));
  // Two containers may have grown towards each other.
  const others = [...staying, ...units.filter(({ isFrame }) => isFrame)];
  return units.flatMap((unit) => {
    const coming = getParts(unit).filter(isComing);
    if (coming.length === 0) return [];

    const before = staying.find(({ id }) => id === unit.id);
    const isGrownOver = (other: Unit): boolean =>
      other.id !== unit.id && covers(other, unit) && !(before && intersects(other, before));
    // A new container takes its place with what is in it.
    if (others.some(isGrownOver)) return isComing(unit) ? [unit, ...coming] : coming;
    return coming.filter((box) => before?.members.some((other) => covers(other, box)));
  });
};

const getParts = (unit: Unit): readonly ErdBox[] => (unit.members.length > 0 ? unit.members : [unit]);

const indexPlaces = (units: readonly Unit[]): ReadonlyMap<Id, Rectangle> =>
  new Map(units.flatMap((unit) => [unit, ...unit.members].map((box) => [box.id, box] as const)));
