import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ContainerBox, ErdLayout, Rectangle } from '../../model/layout.ts';
import { isSamePoint } from '../geometry/line.ts';
import { getBoundaries, isInside } from '../geometry/rectangles.ts';
import {
  createBoxFinder,
  getAllBoxesFromDbLevel,
  getContainerBoxes,
  getContainerRectangle,
  groupBoxesByContainer,
} from './containers.ts';
import { findRoot } from './nesting.ts';
import { type Diagram, isGround } from './units.ts';

/** What keeps clear of others on a diagram: a box, or a group that is moved as a whole. */
export interface Area {
  readonly id: Id;
  readonly kind: 'box' | 'rectangle' | 'tree' | 'frame';
  /** The place before the change. What has just appeared was a point. */
  readonly was: Rectangle;
  /** The place in each of the roomier layouts. Undefined if it has been moved since. */
  readonly stood: readonly (Rectangle | undefined)[];
  now: Rectangle;
  /** The smallest group that it stands in and moves with. */
  group?: Area;
  /** What a group surrounds. */
  readonly held: Area[];
}

export interface ChangedDiagram extends Diagram {
  /** The layout before the change. */
  readonly before: ErdLayout;
  /** Layouts before boxes became smaller, as they do where their rows are hidden for a while. */
  readonly roomier?: readonly ErdLayout[] | undefined;
  /** Boxes that have just got their place, although there were some before. */
  readonly newIds?: readonly Id[] | undefined;
  /** All frames before their members were moved by hand, where the layout before has these in place already. */
  readonly formerFrames?: readonly ContainerBox[] | undefined;
}

/**
 * Lists the boxes of a diagram and their groups: the frames of containers, trees of nested entities, and rectangles that
 * a person has drawn around others.
 */
export const findAreas = (diagram: ChangedDiagram): readonly Area[] => {
  const { model, layout, before, roomier = [], diagramId, newIds } = diagram;
  const isNew = new Set(newIds);
  const findFormer = createBoxFinder(before, diagramId);
  const findersOfRoomier = roomier.map((each) => createBoxFinder(each, diagramId));
  const boxes = getAllBoxesFromDbLevel(layout, diagramId).map((box): Area => {
    const was = (isNew.has(box.id) ? undefined : findFormer(box.id)) ?? toPoint(box);
    return {
      id: box.id,
      kind: isGround(model, box) ? 'rectangle' : 'box',
      was,
      stood: findersOfRoomier.map((find) => keepUnmoved(was, find(box.id))),
      now: box,
      held: [],
    };
  });
  const trees = groupTrees(boxes, model.collections ?? []);
  const frames = findFrames(diagram, boxes);
  const rectangles = boxes.filter(({ kind }) => kind === 'rectangle');
  const areas = [...boxes, ...trees, ...frames];
  for (const loose of boxes.filter(({ group }) => !group)) {
    const around = frames.filter(({ was }) => isInside(loose.was, was));
    if (around.length > 0) loose.group = getSmallest(around);
  }
  for (const rectangle of rectangles.toSorted((one, other) => getSize(one) - getSize(other))) {
    const { group, was, held } = rectangle;
    held.push(...areas.filter((area) => area !== rectangle && area.group === group && isInside(area.was, was)));
    for (const area of held) area.group = rectangle;
  }
  return areas;
};

const nowhere: Rectangle = { x: 0, y: 0, width: 0, height: 0 };

const keepUnmoved = (was: Rectangle, earlier: Rectangle | undefined): Rectangle | undefined =>
  isSamePoint(earlier, was) ? earlier : undefined;

const toPoint = ({ x, y }: Rectangle): Rectangle => ({ x, y, width: 0, height: 0 });

const getSize = ({ was }: Area): number => was.width * was.height;

const getSmallest = (areas: readonly Area[]): Area =>
  areas.reduce((smallest, area) => (getSize(area) < getSize(smallest) ? area : smallest));

/** Nested entities stand in a tree with those that they are nested in. */
const groupTrees = (boxes: readonly Area[], entities: readonly Entity[]): readonly Area[] => {
  if (!entities.some(({ parentCollection }) => parentCollection)) return [];

  const isShown = (id: Id): boolean => indexById(boxes).has(id);
  return [...Map.groupBy(boxes, ({ id }) => findRoot(entities, id, isShown))].flatMap(([rootId, held]) =>
    held[1]
      ? createGroup({ id: `tree of ${rootId}`, kind: 'tree', was: nowhere, stood: held[1].stood, now: nowhere, held })
      : [],
  );
};

const findFrames = (
  { model, layout, before, roomier = [], diagramId, formerFrames }: ChangedDiagram,
  boxes: readonly Area[],
): readonly Area[] => {
  const members = groupBoxesByContainer(boxes, model);
  const { width, height } = erdConfig.container;
  const findAmong = (frames: readonly ContainerBox[], id: Id): Rectangle | undefined => {
    const box = indexById(frames).get(id);
    return box && { width, height, ...box };
  };
  const findIn = (from: ErdLayout, id: Id) => findAmong(getContainerBoxes(from, diagramId), id);
  return getContainerBoxes(layout, diagramId).map((box) => {
    const { id } = box;
    const now = { width, height, ...box };
    const was = findIn(before, id) ?? toPoint(now);
    const stood = roomier.map((each) => keepUnmoved(was, findIn(each, id)));
    const former = formerFrames && (findAmong(formerFrames, id) ?? toPoint(now));
    const held = [...(members.get(id) ?? [])];
    return createGroup({ id, kind: 'frame', was, stood, now, held }, former);
  });
};

/** Where its members stood before, a group was around them; otherwise it had a place of its own. */
const createGroup = (group: Area, former?: Rectangle): Area => {
  const { held } = group;
  const known = held.filter(({ was }) => was.width > 0);
  const surroundAll = (places: readonly (Rectangle | undefined)[]): Rectangle | undefined => {
    const all = places.filter((place) => place !== undefined);
    return all.length === places.length ? surround(group, all) : undefined;
  };
  const formerMembers = known.map((area) => area.was);
  const was = former ?? (known.length > 0 ? surround(group, formerMembers) : group.was);
  const stood =
    known.length > 0
      ? group.stood.map((_, moment) => keepUnmoved(was, surroundAll(known.map((area) => area.stood[moment]))))
      : group.stood;
  const created = { ...group, was, stood, now: surround(group) };
  for (const area of held) (area.group ?? area).group = created;
  return created;
};

/** The least distance that a rectangle keeps from what it was drawn around. */
const groundMargin = 16;

/** Returns the place of a group around these places of its members. A rectangle only grows. */
export const surround = ({ kind, was, now, held }: Area, members = held.map((area) => area.now)): Rectangle => {
  const area = getBoundaries(members);
  if (!area) return now;
  if (kind === 'tree') return area;
  if (kind === 'frame') return getContainerRectangle(members, erdConfig) ?? now;

  const former = getBoundaries(held.map((each) => each.was)) ?? was;
  const stretch = (start: 'x' | 'y', size: 'width' | 'height'): number => {
    const margin = Math.min(groundMargin, was[start] + was[size] - former[start] - former[size]);
    return Math.max(now[size], area[start] + area[size] + margin - now[start]);
  };
  return { ...now, width: stretch('x', 'width'), height: stretch('y', 'height') };
};
