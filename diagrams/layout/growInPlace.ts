import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { Id } from '../../model/ids.ts';
import type { ErdBox, ErdLayout, Size } from '../../model/layout.ts';
import { indexByCell } from '../geometry/cells.ts';
import { enlarge, getBoundaries, intersects, isSameRectangle } from '../geometry/rectangles.ts';
import { changeBoxes } from './boxes.ts';
import { createContainerFinder, frameGap, getAllBoxesFromDbLevel } from './containers.ts';
import { getContainerInset } from './putPosition.ts';
import { type Diagram, findUnits, isGround } from './units.ts';

/**
 * Enlarges boxes as far as there is free room, so that nothing is moved or covered. The rows of a box that stays too
 * low can be scrolled.
 */
export const growInPlace = (diagram: Diagram, sizes: ReadonlyMap<Id, Partial<Size>>): ErdLayout => {
  const { model, layout, diagramId } = diagram;
  const boxes = getAllBoxesFromDbLevel(layout, diagramId).filter((box) => !isGround(model, box));
  const frames = findUnits(diagram, () => true).filter(({ isFrame }) => isFrame);
  const findContainer = createContainerFinder(model);
  const inset = getContainerInset(erdConfig);
  const resize = (box: ErdBox): ErdBox => ({ ...box, ...sizes.get(box.id) });
  const surround = (frame: ErdBox, members: readonly ErdBox[]): ErdBox => ({
    ...frame,
    ...getBoundaries([frame, ...members.map((member) => enlarge(member, inset))]),
  });
  const findNear = indexByCell([
    ...boxes.map(resize),
    ...frames.map((each) => surround(each, each.members.map(resize))),
  ]);
  const areas = new Map<Id | undefined, ErdBox>([...boxes, ...frames].map((area) => [area.id, area]));
  // Items that the area already touches aren't obstacles: the box itself, its container or its members, and those that
  // a person has placed there.
  const grow = (box: ErdBox, wanted: ErdBox): ErdBox =>
    findNear(enlarge(wanted, gap))
      .flatMap(({ id }) => areas.get(id) ?? [])
      .filter((other) => !intersects(other, box))
      .reduce((limited, other) => stopBefore({ box, wanted: limited, other }), wanted);

  const grown = new Map<Id, Size>();
  for (const box of boxes.filter(({ id }) => sizes.has(id))) {
    let { width, height } = grow(box, resize(box));
    const home = areas.get(findContainer(box.id));
    if (home) {
      // A container grows along a whole side, so it may touch items that are far from the box itself.
      const wanted = surround(home, [{ ...box, width, height }]);
      const frame = isSameRectangle(wanted, home) ? home : grow(home, wanted);
      width = Math.min(width, frame.x + frame.width - inset - box.x);
      height = Math.min(height, frame.y + frame.height - inset - box.y);
      areas.set(home.id, frame);
    }
    areas.set(box.id, { ...box, width, height });
    grown.set(box.id, { width, height });
  }
  return changeBoxes(layout, grown, diagramId);
};

const gap = frameGap / 2;

const stopBefore = ({ box, wanted, other }: Readonly<Record<'box' | 'wanted' | 'other', ErdBox>>): ErdBox => {
  if (!intersects(other, { ...wanted, width: wanted.width + gap, height: wanted.height + gap })) return wanted;

  const limit = (side: keyof Size, room: number) => Math.min(wanted[side], Math.max(box[side], room - gap));
  return other.y >= box.y + box.height
    ? { ...wanted, height: limit('height', other.y - box.y) }
    : { ...wanted, width: limit('width', other.x - box.x) };
};
