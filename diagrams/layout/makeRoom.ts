import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ErdBox, ErdLayout, Rectangle } from '../../model/layout.ts';
import { indexByCell } from '../geometry/cells.ts';
import { enlarge, getBoundaries, intersects, isSameRectangle } from '../geometry/rectangles.ts';
import { frameGap, getAllBoxesFromDbLevel, getContainerBoxes } from './containers.ts';
import { enclose, findUnits, isGround, moveUnit, placeUnits, toUnit, type Diagram, type Unit } from './units.ts';

export interface GrownDiagram extends Diagram {
  /** The layout before boxes and their containers have grown. */
  readonly before: ErdLayout;
  readonly ids: readonly Id[];
  /** Whether a box or an empty container may be moved, because the application has placed it. */
  readonly mayMove: (box: ErdBox) => boolean;
}

/** If more boxes grow at once, the diagram has a different content, and should be arranged again. */
const mostGrowing = 10;

/**
 * Moves items that were covered when boxes adapted to their content. Nothing is moved if this would affect items that a
 * person has placed, or marked with a rectangle: the person sees the overlap, and can choose what to move.
 */
export const uncover = (diagram: GrownDiagram): ErdLayout => {
  const { model, layout, before, diagramId, ids } = diagram;
  if (ids.length > mostGrowing || !isAnythingCovered(diagram)) return layout;

  const growing = new Set(ids);
  const former = indexById(getAllBoxesFromDbLevel(before, diagramId).filter(({ id }) => growing.has(id)));
  const shrink = (box: ErdBox): ErdBox => {
    const { width, height } = former.get(box.id) ?? box;
    return { ...box, width, height };
  };
  const shrinkUnit = (unit: Unit): Rectangle =>
    unit.isFrame ? enclose(unit.id, unit.members.map(shrink)) : shrink(unit);
  const pushFrom = (units: readonly Unit[], now: Unit, was: Rectangle): readonly Unit[] =>
    makeRoom(
      units.map((unit) => (unit.id === now.id ? now : unit)),
      { before: was, now },
    );

  const unmoved = findUnits(diagram, (box) => !isGround(model, box));
  let units = unmoved;
  for (const id of ids) {
    const home = units.find(({ members }) => members.some((box) => box.id === id));
    const box = home?.members.find((member) => member.id === id);
    if (!home || !box) continue;
    const members = pushFrom(home.members.map(toUnit), toUnit(box), shrink(box)).flatMap((unit) => unit.members);
    units = pushFrom(units, home.isFrame ? enclose(home.id, members) : home, shrinkUnit(home));
  }

  const grounds = getAllBoxesFromDbLevel(layout, diagramId).filter((box) => isGround(model, box));
  const isFree = (box: ErdBox): boolean => diagram.mayMove(box) && !grounds.some((ground) => intersects(ground, box));
  const places = indexById(getParts(units));
  const moved = getParts(unmoved).filter((box) => !isSameRectangle(box, places.get(box.id)));
  return moved.every(isFree) ? placeUnits(diagram, units) : layout;
};

interface GrownTree extends Diagram {
  /** The layout before the tree was arranged. */
  readonly before: ErdLayout;
  readonly rootId: Id;
  /** Returns the root of the tree that contains a box, or the box itself if it isn't in a tree. */
  readonly findRoot: (id: Id) => Id;
}

/** Moves items that are covered by a tree of nested entities or by its container. Other trees are moved as a whole. */
export const clearTree = (diagram: GrownTree): ErdLayout => {
  const { model, layout, before, diagramId, rootId, findRoot } = diagram;
  const toTrees = (boxes: readonly ErdBox[]): readonly Unit[] =>
    [...Map.groupBy(boxes, ({ id }) => findRoot(id))].flatMap(([id, members]) => {
      const area = getBoundaries(members);
      return area ? { ...area, id, isFrame: false, members } : [];
    });
  const spread = (units: readonly Unit[]): readonly Unit[] => {
    const now = indexById(units).get(rootId);
    const root = indexById(now?.members).get(rootId);
    return now && root && now.members.length > 1 ? makeRoom(units, { before: root, now }) : units;
  };

  const units = findUnits(diagram, (box) => !isGround(model, box));
  const home = units.find(({ members }) => indexById(members).has(rootId));
  if (!home) return layout;

  const { frames = [], loose = [] } = Object.groupBy(units, ({ isFrame }) => (isFrame ? 'frames' : 'loose'));
  const all = [...frames, ...toTrees(getParts(loose))];
  if (!home.isFrame) return placeUnits(diagram, spread(all));

  const now = enclose(home.id, getParts(spread(toTrees(home.members))));
  const was = { ...home, ...indexById(getContainerBoxes(before, diagramId)).get(home.id) };
  const others = all.filter((unit) => unit !== home);
  return placeUnits(diagram, [now, ...makeRoom(others, { before: was, now })]);
};

const getParts = (units: readonly Unit[]): readonly ErdBox[] =>
  units.flatMap((unit) => (unit.members.length > 0 ? unit.members : [unit]));

/**
 * Whether anything is covered. This is rarely the case, and much faster to find out than sorting thousands of boxes
 * into their containers.
 */
export const isAnythingCovered = ({
  layout,
  before,
  diagramId,
}: Pick<GrownDiagram, 'layout' | 'before' | 'diagramId'>): boolean => {
  const getAreas = (from: ErdLayout): readonly ErdBox[] => [
    ...getAllBoxesFromDbLevel(from, diagramId),
    ...getContainerBoxes(from, diagramId).map((box) => ({ width: 0, height: 0, ...box })),
  ];
  const areas = getAreas(layout);
  const former = getAreas(before);

  const growths = areas.flatMap((now, place): readonly Growth[] => {
    const was = former[place];
    return was?.id === now.id && (now.width > was.width || now.height > was.height) ? [{ before: was, now }] : [];
  });
  if (growths.length === 0) return false;
  const findNear = indexByCell(areas);
  return growths.some((growth) => findNear(enlarge(growth.now, frameGap / 2)).some((other) => isPushed(other, growth)));
};

interface Growth {
  readonly before: Rectangle;
  readonly now: ErdBox;
}

/**
 * Whether a growing area has reached another item. Items that were on top of each other, or close together, have been
 * placed so by a person and stay.
 */
export const isPushed = (other: ErdBox, { before, now }: Growth): boolean =>
  other.id !== now.id &&
  intersects(other, enlarge(now, frameGap / 2)) &&
  !intersects(other, before) &&
  (intersects(other, now) || !intersects(other, enlarge(before, frameGap / 2)));

/** Moves all items that an area covers to the right or down, and then the ones that these cover. */
export const makeRoom = (units: readonly Unit[], growth: Growth): readonly Unit[] => {
  const moved = [...units];
  const pushing = [growth];
  // Moved items are added to the list during the loop, so it needs a limit.
  for (const push of pushing) {
    if (pushing.length > 4 * units.length) break;
    const { before, now } = push;
    // If an item was moved again, its previous place doesn't affect others any more.
    if (push !== growth && !moved.some((unit) => unit === now)) continue;
    for (const [index, other] of moved.entries()) {
      const unmoved = units[index] ?? other;
      // Two items that were moved to the same place are separated again. Only a person may place items on top of each
      // other.
      const isInTheWay = other === unmoved ? isPushed(other, push) : other !== now && intersects(other, now);
      if (other.id === growth.now.id || !isInTheWay) continue;
      const down = { x: 0, y: now.y + now.height + frameGap - other.y };
      const right = { x: now.x + now.width + frameGap - other.x, y: 0 };
      const isBelow = other.y >= before.y + before.height;
      const isBeside = other.x >= before.x + before.width;
      const pushed = moveUnit(other, (isBelow === isBeside ? down.y < right.x : isBelow) ? down : right);
      moved[index] = pushed;
      pushing.push({ before: unmoved, now: pushed });
    }
  }
  return moved;
};
