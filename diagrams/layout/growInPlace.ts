import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ErdBox, ErdLayout, Rectangle, Size } from '../../model/layout.ts';
import { enlarge, intersects } from '../geometry/rectangles.ts';
import { changeBoxes } from './boxes.ts';
import { createContainerFinder, frameGap, getAllBoxesFromDbLevel } from './containers.ts';
import { type Diagram, findUnits, isGround } from './units.ts';

/**
 * Gives boxes new sizes as far as there is room, so that nothing has to move and nothing gets covered. A box scrolls
 * through the rows that it has no room for.
 */
export const growInPlace = (diagram: Diagram, sizes: ReadonlyMap<Id, Partial<Size>>): ErdLayout => {
  const { model, layout, diagramId } = diagram;
  const boxes = getAllBoxesFromDbLevel(layout, diagramId).filter((box) => !isGround(model, box));
  const frames = findUnits(diagram, () => true).filter(({ isFrame }) => isFrame);
  const findContainer = createContainerFinder(model);
  const grown = new Map<Id, ErdBox>();
  const findNear = indexByCell([...boxes.map((box) => ({ ...box, ...sizes.get(box.id) })), ...frames]);

  for (const box of boxes.filter(({ id }) => sizes.has(id))) {
    const wanted = { ...box, ...sizes.get(box.id) };
    const home = findContainer(box.id);
    const obstacles = findNear(enlarge(wanted, 2 * frameGap))
      .filter((id) => id !== box.id && id !== home)
      .flatMap((id) => {
        const other = grown.get(id) ?? indexById(boxes).get(id) ?? indexById(frames).get(id);
        // A frame grows with its member, and keeps room around it.
        const gap = home && findContainer(id) !== home ? frameGap : frameGap / 2;
        return other && !intersects(other, box) ? [{ other, gap }] : [];
      });
    grown.set(
      box.id,
      obstacles.reduce((limited, { other, gap }) => stopBefore({ box, wanted: limited, other, gap }), wanted),
    );
  }
  return changeBoxes(layout, new Map([...grown].map(([id, { width, height }]) => [id, { width, height }])), diagramId);
};

interface Meeting {
  readonly box: ErdBox;
  readonly wanted: ErdBox;
  readonly other: Rectangle;
  readonly gap: number;
}

const stopBefore = ({ box, wanted, other, gap }: Meeting): ErdBox => {
  if (!intersects(other, { ...wanted, width: wanted.width + gap, height: wanted.height + gap })) return wanted;

  const limit = (side: keyof Size, room: number) => Math.min(wanted[side], Math.max(box[side], room - gap));
  return other.y >= box.y + box.height
    ? { ...wanted, height: limit('height', other.y - box.y) }
    : { ...wanted, width: limit('width', other.x - box.x) };
};

const cellSize = 1024;

/** Finds those that may touch an area, without a look at all of them. */
const indexByCell = (boxes: readonly ErdBox[]): ((area: Rectangle) => readonly Id[]) => {
  const entries = boxes.flatMap((box) => listCells(box).map((cell) => ({ cell, id: box.id })));
  const byCell = Map.groupBy(entries, ({ cell }) => cell);

  return (area) => [...new Set(listCells(area).flatMap((cell) => byCell.get(cell)?.map(({ id }) => id) ?? []))];
};

const listCells = ({ x, y, width, height }: Rectangle): readonly string[] =>
  listSteps(x, width).flatMap((column) => listSteps(y, height).map((row) => `${column} ${row}`));

/** A damaged file may give a box any size. */
const mostSteps = 200;

const listSteps = (start: number, length: number): readonly number[] => {
  const [first, last] = [Math.floor(start / cellSize), Math.floor((start + length) / cellSize)];
  return Array.from({ length: Math.min(last - first + 1, mostSteps) }, (_, index) => first + index);
};
