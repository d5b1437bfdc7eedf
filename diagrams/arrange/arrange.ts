import { createBreather, type Breathe } from '../../common/breathe.ts';
import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import { checkFeature, checkIfOneOfFeaturesEnabled } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ErdBox, Point } from '../../model/layout.ts';
import type { Model } from '../../model/model.ts';
import type { BoxMove } from '../actions.ts';
import { getPointsDistance } from '../geometry/line.ts';
import { getCentre, moveBy } from '../geometry/rectangles.ts';
import { frameGap, groupByContainer, noContainer } from '../layout/containers.ts';
import { getContainerInset } from '../layout/putPosition.ts';
import { bundleBoxes, createBundle, unbundle, type Bundle } from './bundles.ts';
import { arrangeInGrid, type Link } from './grid.ts';
import { arrangeInLayers } from './layers.ts';
import { pack } from '../geometry/pack.ts';

export interface ArrangeRequest extends Document {
  readonly target: TargetConfigs;
  /** The boxes that move, in the sizes that they have. */
  readonly boxes: readonly ErdBox[];
  /** Containers that need a place even if none of the boxes lies in them. */
  readonly containerIds?: readonly Id[];
  readonly breathe?: Breathe;
}

export interface Arrangement extends Pick<BoxMove, 'boxes' | 'containers'> {
  readonly boxes: readonly ErdBox[];
  readonly containers: readonly ErdBox[];
}

/** Arranges the boxes of each container by themselves, and then the containers so that none overlap. */
export const arrangeBoxes = async (request: ArrangeRequest): Promise<Arrangement> => {
  const { boxes, model, containerIds = [], breathe = createBreather() } = request;
  const groups = groupByContainer(boxes, model);
  const groupOf = new Map([...groups].flatMap(([groupId, members]) => members.map(({ id }) => [id, groupId] as const)));
  const links = getLinks(model).filter((ends) => ends.every((id) => groupOf.has(id)));
  const linksOf = Map.groupBy(links, ([one, other]) =>
    groupOf.get(one) === groupOf.get(other) ? groupOf.get(one) : undefined,
  );

  const { width, height } = erdConfig.container;
  const frames: Bundle[] = containerIds
    .filter((id) => !groups.has(id))
    .map((id) => ({ id, x: 0, y: 0, width, height, members: [] }));
  for (const [id, members] of groups) {
    const arranged = await arrangeGroup({ ...request, breathe }, members, linksOf.get(id) ?? []);
    const isAlone = id === noContainer && groups.size === 1 && frames.length === 0;
    frames.push(addMargin(createBundle(id, arranged), isAlone ? 0 : getContainerInset(erdConfig)));
  }
  const origin = { x: erdConfig.padding, y: erdConfig.padding };
  const placed = turnToEachOther(pack(frames, frameGap), linksOf.get(undefined) ?? [], model).map((frame) =>
    moveBy(frame, origin),
  );

  return {
    boxes: placed.flatMap(unbundle).map((box) => ({ ...box, x: Math.round(box.x), y: Math.round(box.y) })),
    containers: placed.filter(({ id }) => id !== noContainer).map(({ members: _members, ...frame }) => frame),
  };
};

const getLinks = ({ relationships = [] }: Model): readonly Link[] =>
  relationships.map(({ parentCollection = '', childCollection = '' }) => [parentCollection, childCollection]);

const arrangeGroup = async (
  request: ArrangeRequest & { readonly breathe: Breathe },
  boxes: readonly ErdBox[],
  links: readonly Link[],
): Promise<readonly ErdBox[]> => {
  const { target, model, layout, breathe } = request;
  const isInGrid =
    // Layers in some containers would stand out among the grids of the others, and each costs a run of the engine.
    request.boxes.length > mostInLayers ||
    needsGrid({
      graphDB: checkFeature(target, 'graphDB'),
      nestedCollections: checkIfOneOfFeaturesEnabled(target, 'nestedCollections'),
      boxes: boxes.filter(({ id }) => !indexById(model.decorativeSymbols).has(id)).length,
      relationships: links.length,
    });
  if (!isInGrid && links.length > 0) return arrangeInLayers(boxes, links);

  const { collections: entities = [], relationships = [] } = model;
  const isVertical = layout.nestedCollectionsLayout === 'vertical';
  const bundles = bundleBoxes({ boxes, entities, relationships, isVertical });
  const bundleOf = new Map(bundles.flatMap(({ id, members }) => members.map((box) => [box.id, id] as const)));
  const placed = await arrangeInGrid({
    boxes: bundles,
    links: links.map(([one, other]) => [bundleOf.get(one) ?? one, bundleOf.get(other) ?? other]),
    breathe,
  });

  return placed.flatMap(unbundle);
};

interface EngineQuestion {
  readonly graphDB: boolean;
  readonly nestedCollections: boolean;
  readonly boxes: number;
  readonly relationships: number;
}

const mostInLayers = 50;
const fewestRelationships = 1 / 4;

/** Layers show how a few connected boxes hang together. Many boxes, or hardly connected ones, make them too long. */
export const needsGrid = ({ graphDB, nestedCollections, boxes, relationships }: EngineQuestion): boolean =>
  graphDB || nestedCollections || boxes > mostInLayers || relationships < boxes * fewestRelationships;

const addMargin = (bundle: Bundle, margin: number): Bundle => ({
  ...bundle,
  width: bundle.width + 2 * margin,
  height: bundle.height + 2 * margin,
  members: bundle.members.map((box) => moveBy(box, { x: margin, y: margin })),
});

/** Mirrors the inside of a container where that shortens its lines to others. Trees and edges must not be mirrored. */
const turnToEachOther = (frames: readonly Bundle[], links: readonly Link[], model: Model): readonly Bundle[] => {
  const hasDirection = model.graphConnections?.length || model.collections?.some((each) => each.parentCollection);
  if (links.length === 0 || hasDirection) return frames;

  const middles = new Map<Id, Point>();
  const note = (frame: Bundle): Bundle => {
    for (const box of unbundle(frame)) middles.set(box.id, getCentre(box));
    return frame;
  };
  const endsOf = Map.groupBy([...links, ...links.map(([one, other]): Link => [other, one])], ([own]) => own);
  const measure = (frame: Bundle): number =>
    unbundle(frame)
      .flatMap((box) => endsOf.get(box.id)?.map(([, end]) => [getCentre(box), middles.get(end) ?? box] as const) ?? [])
      .reduce((sum, [from, to]) => sum + getPointsDistance(from, to), 0);
  const chooseShorter = (one: Bundle, other: Bundle): Bundle => (measure(other) < measure(one) ? other : one);

  return frames.map(note).map((frame) => {
    const turned = chooseShorter(frame, mirror(frame, 'x'));
    return note(chooseShorter(turned, mirror(turned, 'y')));
  });
};

const mirror = (frame: Bundle, axis: 'x' | 'y'): Bundle => {
  const length = axis === 'x' ? 'width' : 'height';
  return {
    ...frame,
    members: frame.members.map((box) => ({ ...box, [axis]: frame[length] - box[axis] - box[length] })),
  };
};
