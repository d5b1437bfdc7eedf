import { createBreather, type Breathe } from '../../common/breathe.ts';
import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ErdBox, Point, Rectangle, Size } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import type { BoxMove } from '../actions.ts';
import { contains, getBoundaries, getCentre, intersects, moveBy } from '../geometry/rectangles.ts';
import { frameGap, groupBoxesByContainer, noContainer } from '../layout/containers.ts';
import { getContainerInset } from '../layout/putPosition.ts';
import { getTreeLook } from '../layout/nesting.ts';
import { bundleBoxes, createBundle, unbundle, type Bundle } from './bundles.ts';
import { findEmptyEntities, lineUp } from './emptyEntities.ts';
import { arrangeInGrid, guessArea, type GridRequest, type Link } from './grid.ts';
import { getShownWidth, pack } from '../geometry/pack.ts';
import type { DiagramOptions } from '../scene/diagramContent.ts';
import { getFittingZoom, getRoom, usualPane } from '../view.ts';
import { createFloorPlan, placeByFloorPlan, getRooms, type FloorPlan } from './floorPlan.ts';
import { getTriesPerBox } from './shortenLines.ts';
import { widenGaps } from './widenGaps.ts';

export interface ArrangeRequest extends Document {
  readonly target: TargetConfigs;
  /** The boxes to arrange, in their present sizes. */
  readonly boxes: readonly ErdBox[];
  /** Containers that get a place even if they contain none of the boxes. */
  readonly containerIds?: readonly Id[];
  /** With these, lines get room beside each other, as they are drawn. */
  readonly options?: DiagramOptions | undefined;
  /** The pane that shows the diagram. */
  readonly pane?: Size | undefined;
  readonly breathe?: Breathe;
}

export interface Arrangement extends Pick<BoxMove, 'boxes' | 'containers'> {
  readonly boxes: readonly ErdBox[];
  readonly containers: readonly ErdBox[];
}

/**
 * Arranges the boxes of each container separately, and then the containers without overlaps, so that the pane can show
 * all of them as large as possible.
 */
export const arrangeBoxes = async (request: ArrangeRequest): Promise<Arrangement> => {
  const { boxes, model, layout, target, options, containerIds = [], pane = usualPane } = request;
  const members = groupBoxesByContainer(boxes, model);
  const groupOf = new Map([...members].flatMap(([groupId, list]) => list.map(({ id }) => [id, groupId] as const)));
  const toGroups = ([one, other]: Link): Link => [groupOf.get(one) ?? '', groupOf.get(other) ?? ''];
  const links = getLinks(model).filter((ends) => ends.every((id) => groupOf.has(id)));
  const linksOf = Map.groupBy(links, (link) => {
    const [one, other] = toGroups(link);
    return one === other ? one : undefined;
  });
  const outer = linksOf.get(undefined) ?? [];

  const ids = [...new Set([...members.keys(), ...containerIds])];
  if (ids.length === 0) return { boxes: [], containers: [] };
  const margin = ids.some((id) => id !== noContainer) ? getContainerInset(erdConfig) : 0;
  const needs = ids.map((id) => ({ id, area: (Math.sqrt(guessArea(members.get(id) ?? [])) + 2 * margin) ** 2 + 1 }));
  const room = getRoom(pane);
  let frames: readonly Bundle[] = [];
  let best = 0;
  for (const stretch of boxes.length > mostInOrder ? [1] : stretches) {
    const shape = (stretch * room.width) / room.height;
    const plan = createFloorPlan(needs, outer.map(toGroups), shape);
    const filled = await fillRooms({ ...request, rooms: getRooms(plan), members, linksOf, margin });
    const tried = placeFrames({ plan, frames: filled, shape });
    // Of two that are shown nearly as large as each other, the one that shows the order better is clearer.
    const shown = getFittingZoom(getBoundaries(tried) ?? room, pane) * (1 + getOrder(tried, links) / 10);
    if (shown > best) [frames, best] = [tried, shown];
  }
  const origin = { x: erdConfig.padding, y: erdConfig.padding };
  const placed = frames.map((frame) => moveBy(frame, origin));

  const arranged = {
    boxes: placed.flatMap(unbundle).map((box) => ({ ...box, x: Math.round(box.x), y: Math.round(box.y) })),
    containers: placed.filter(({ id }) => id !== noContainer).map(({ members: _members, ...frame }) => frame),
  };
  return options
    ? widenGaps({ model, layout, target, options }, arranged, request.breathe ?? createBreather())
    : arranged;
};

/**
 * The shapes that are tried for a few boxes, relative to the pane's. Only whole columns can be added, so another shape
 * may fill the pane better than its own.
 */
const stretches = [1, 0.8, 1.25, 0.65, 1.6, 0.5, 2];

/** Returns the share of the lines that run from a parent to the right. */
const getOrder = (frames: readonly Bundle[], links: readonly Link[]): number => {
  const places = indexById(frames.flatMap(unbundle));
  const rightwards = links.filter((ends) => {
    const [parent, child] = ends.map((id) => places.get(id));
    return parent && child && parent.x + parent.width <= child.x;
  });
  return rightwards.length / Math.max(1, links.length);
};

interface Arranging {
  /** The boxes before the arrangement. */
  readonly boxes: readonly ErdBox[];
  readonly rectangles: readonly ErdBox[];
  readonly arranged: Arrangement;
}

/**
 * Adapts rectangles to the new places of the boxes inside of them. If other boxes are between these now, or if a
 * rectangle was empty, it is moved aside, since it would mark the wrong boxes.
 */
export const placeRectangles = ({ boxes, rectangles, arranged }: Arranging): readonly ErdBox[] => {
  const places = indexById(arranged.boxes);
  const moveWithBoxes = (rectangle: ErdBox): ErdBox | undefined => {
    // A box that has more rows now may exceed its rectangle, which then grows to the right and down.
    const held = new Set(boxes.filter((box) => contains(rectangle, box)).map(({ id }) => id));
    const before = getBoundaries(boxes.filter(({ id }) => held.has(id)));
    const after = getBoundaries([...held].flatMap((id) => places.get(id) ?? []));
    if (!before || !after) return undefined;
    const area = getBoundaries([rectangle, before]) ?? rectangle;
    const placed = {
      ...rectangle,
      x: area.x + after.x - before.x,
      y: area.y + after.y - before.y,
      width: area.width + after.width - before.width,
      height: area.height + after.height - before.height,
    };
    return arranged.boxes.some((box) => !held.has(box.id) && intersects(box, placed)) ? undefined : placed;
  };
  const following = rectangles.flatMap((rectangle) => moveWithBoxes(rectangle) ?? []);
  const others = rectangles.filter(({ id }) => !indexById(following).has(id));

  const taken = getBoundaries([...arranged.boxes, ...arranged.containers, ...following]);
  const area = getBoundaries(others);
  if (!taken || !area || !others.some((rectangle) => intersects(rectangle, taken))) return following;
  const offset = { x: taken.x + taken.width + erdConfig.padding - area.x, y: 0 };
  return [...following, ...others.map((rectangle) => moveBy(rectangle, offset))];
};

const getLinks = ({ relationships = [] }: Model): readonly Link[] =>
  relationships.map(({ parentCollection = '', childCollection = '' }) => [parentCollection, childCollection]);

interface Rooms extends ArrangeRequest {
  readonly rooms: readonly ErdBox[];
  /**
   * The boxes by container, and the lines between boxes of each container. Lines between two containers are listed
   * under `undefined`.
   */
  readonly members: ReadonlyMap<Id, readonly ErdBox[]>;
  readonly linksOf: ReadonlyMap<Id | undefined, readonly Link[]>;
  readonly margin: number;
}

/**
 * Arranges the boxes of each container for its part of the plan. Boxes with lines to another container are placed on
 * that side.
 */
const fillRooms = async (request: Rooms): Promise<ReadonlyMap<Id, Bundle>> => {
  const { boxes, rooms, members, linksOf, margin, breathe = createBreather() } = request;
  const outer = linksOf.get(undefined) ?? [];
  const farEnds = Map.groupBy([...outer, ...outer.map(([parent, child]): Link => [child, parent])], ([own]) => own);
  // As long as a box has no place, lines to it end in the middle of its container. So the containers that were arranged
  // first are improved by a second round.
  const middles = new Map(rooms.flatMap((room) => members.get(room.id)?.map(({ id }) => [id, getCentre(room)]) ?? []));
  const turns = outer.length > 0 && boxes.length > mostInOrder ? [0.5, 1] : [1];
  const frames = new Map<Id, Bundle>();
  for (const care of turns) {
    const triesPerBox = care * getTriesPerBox(boxes.length);
    for (const room of rooms) {
      const { id, width, height } = room;
      const own = members.get(id) ?? [];
      const anchors = findAnchors({ boxes: own, farEnds, middles, room });
      const group = { boxes: own, links: linksOf.get(id) ?? [], anchors, shape: width / height, triesPerBox, breathe };
      const frame =
        own.length > 0 ? addMargin(createBundle(id, await arrangeGroup(request, group)), margin) : createEmptyFrame(id);
      frames.set(id, frame);
      const corner = moveBy(getCentre(room), { x: -frame.width / 2, y: -frame.height / 2 });
      for (const box of frame.members) middles.set(box.id, moveBy(getCentre(box), corner));
    }
  }
  return frames;
};

interface Surroundings {
  readonly boxes: readonly ErdBox[];
  readonly room: Rectangle;
  /** The lines of each box to other containers, with its own end first. */
  readonly farEnds: ReadonlyMap<Id, readonly Link[]>;
  readonly middles: ReadonlyMap<Id, Point>;
}

const findAnchors = ({ boxes, room, farEnds, middles }: Surroundings): ReadonlyMap<Id, readonly Point[]> => {
  const { x, y } = getCentre(room);
  const getEnds = (id: Id): readonly Point[] =>
    (farEnds.get(id) ?? []).flatMap(([, end]) => middles.get(end) ?? []).map((end) => moveBy(end, { x: -x, y: -y }));

  return new Map(boxes.filter(({ id }) => farEnds.has(id)).map(({ id }) => [id, getEnds(id)]));
};

interface Placing {
  readonly plan: FloorPlan;
  readonly frames: ReadonlyMap<Id, Bundle>;
  readonly shape: number;
}

/**
 * Places the containers. Those with few boxes can't have every shape: if the plan would waste much room because of
 * that, they are packed without it.
 */
const placeFrames = ({ plan, frames, shape }: Placing): readonly Bundle[] => {
  const planned = placeByFloorPlan(plan, frames, frameGap);
  const packed = pack([...frames.values()], { gap: frameGap, shape });
  return getShownWidth(packed, shape) < 0.95 * getShownWidth(planned, shape) ? packed : planned;
};

const arrangeGroup = async (request: ArrangeRequest, group: GridRequest<ErdBox>): Promise<readonly ErdBox[]> => {
  const { model, options } = request;
  const alignEmpty = options?.general.alignEmptyEntities ?? 'none';
  if (alignEmpty === 'none') return arrangeByLines(request, group);

  const emptyIds = findEmptyEntities(model);
  const { empty = [], boxes = [] } = Object.groupBy(group.boxes, ({ id }) => (emptyIds.has(id) ? 'empty' : 'boxes'));
  const others = boxes.length > 0 ? await arrangeByLines(request, { ...group, boxes }) : [];
  return [...others, ...lineUp(empty, { alignment: alignEmpty, beside: others })];
};

const arrangeByLines = async (request: ArrangeRequest, group: GridRequest<ErdBox>): Promise<readonly ErdBox[]> => {
  const { target, model, layout } = request;
  const { boxes, links } = group;
  const { collections: entities = [], relationships = [] } = model;
  const bundles = bundleBoxes({ boxes, entities, relationships, ...getTreeLook(target, layout) });
  const bundleOf = new Map(bundles.flatMap(({ id, members }) => members.map((box) => [box.id, id] as const)));
  const placed = await arrangeInGrid({
    ...group,
    boxes: bundles,
    links: links.map(([one, other]) => [bundleOf.get(one) ?? one, bundleOf.get(other) ?? other]),
    hasParentsLeft:
      // If only some containers had an order, they would look different from the others.
      request.boxes.length <= mostInOrder &&
      showsOrder({
        graphDB: checkFeature(target, 'graphDB'),
        hasTrees: boxes.some(({ id }) => indexById(entities).get(id)?.childCollection?.length),
        boxes: boxes.filter(({ id }) => !indexById(model.decorativeSymbols).has(id)).length,
        relationships: links.length,
      }),
  });

  return placed.flatMap(unbundle);
};

interface OrderQuestion {
  readonly graphDB: boolean;
  /** Whether there are nested entities, which stand below their parents. */
  readonly hasTrees: boolean;
  readonly boxes: number;
  readonly relationships: number;
}

const mostInOrder = 50;
const fewestRelationships = 1 / 4;

/**
 * Whether parents stand to the left of their children, as far as possible. That shows how a few boxes are connected.
 * Between many boxes, it would only make the lines longer.
 */
export const showsOrder = ({ graphDB, hasTrees, boxes, relationships }: OrderQuestion): boolean =>
  !graphDB && !hasTrees && boxes <= mostInOrder && relationships >= boxes * fewestRelationships;

const addMargin = (bundle: Bundle, margin: number): Bundle => ({
  ...bundle,
  width: bundle.width + 2 * margin,
  height: bundle.height + 2 * margin,
  members: bundle.members.map((box) => moveBy(box, { x: margin, y: margin })),
});

const createEmptyFrame = (id: Id): Bundle => {
  const { width, height } = erdConfig.container;
  return { id, x: 0, y: 0, width, height, members: [] };
};
