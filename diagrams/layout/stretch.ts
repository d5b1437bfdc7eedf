import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ErdBox, ErdLayout } from '../../model/layout.ts';
import { changeBoxes } from './boxes.ts';
import { getAllBoxesFromDbLevel } from './containers.ts';
import { type Diagram, findUnits, isGround, moveUnit, placeUnits, toUnit } from './units.ts';

/**
 * Makes room for many boxes that have grown at once. Boxes that were to the right of another, or below it, keep at
 * least their distance. So the diagram keeps its shape, and nothing is covered.
 * @param before the layout before they grew
 */
export const stretchDiagram = (diagram: Diagram, before: ErdLayout): ErdLayout => {
  const boxes = indexById(getAllBoxesFromDbLevel(diagram.layout, diagram.diagramId));
  const units = findUnits({ ...diagram, layout: before }, () => true).flatMap((unit) =>
    unit.members.length > 0 ? unit.members.map(toUnit) : [unit],
  );
  const rectangles = units.filter((unit) => isGround(diagram.model, unit));
  const findShifts = (start: 'x' | 'y', size: 'width' | 'height') => {
    const spans = units.map((unit): Span => {
      const growth = Math.max(0, (boxes.get(unit.id) ?? unit)[size] - unit[size]);
      return { id: unit.id, start: unit[start], end: unit[start] + unit[size], growth };
    });
    const ends = rectangles.map((unit): Span => {
      const end = unit[start] + unit[size];
      return { id: getEndId(unit), start: end, end, growth: 0 };
    });
    return shiftAlong([...spans, ...ends]);
  };
  const right = findShifts('x', 'width');
  const down = findShifts('y', 'height');
  const resize = (box: ErdBox): ErdBox => ({ ...(boxes.get(box.id) ?? box), x: box.x, y: box.y });
  const findStretch = (shifts: ReadonlyMap<Id, number>, box: ErdBox): number =>
    (shifts.get(getEndId(box)) ?? 0) - (shifts.get(box.id) ?? 0);
  const sizes = new Map(
    rectangles.map((box) => [
      box.id,
      { width: box.width + findStretch(right, box), height: box.height + findStretch(down, box) },
    ]),
  );

  return placeUnits(
    { ...diagram, layout: changeBoxes(diagram.layout, sizes, diagram.diagramId) },
    units.map((unit) =>
      moveUnit(
        { ...unit, members: unit.members.map(resize) },
        { x: right.get(unit.id) ?? 0, y: down.get(unit.id) ?? 0 },
      ),
    ),
  );
};

/** The ends of rectangles are moved like boxes, so that they still surround the same items. */
const getEndId = ({ id }: ErdBox): Id => `end of ${id}`;

interface Span {
  readonly id: Id;
  readonly start: number;
  readonly end: number;
  readonly growth: number;
}

/** Moves each interval as far as the ends of those before it. */
const shiftAlong = (spans: readonly Span[]): ReadonlyMap<Id, number> => {
  const ending = spans.toSorted((first, second) => second.end - first.end);
  const shifts = new Map<Id, number>();
  let shift = 0;
  for (const { id, start } of spans.toSorted((first, second) => first.start - second.start)) {
    for (let next = ending.at(-1); next && next.end <= start; next = ending.at(-1)) {
      shift = Math.max(shift, (shifts.get(next.id) ?? 0) + next.growth);
      ending.pop();
    }
    shifts.set(id, shift);
  }
  return shifts;
};
