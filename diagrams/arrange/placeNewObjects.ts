/*
 * Brings a diagram up to date with its model: objects without a box get one, changed ones are
 * measured again, and moved ones find a free place. The existing boxes are resized first, so that
 * the new ones are arranged and placed against their final sizes. The arrangement is then added to
 * the layout, shifted beside what was there, and the container frames are fitted around their
 * members. Nodes of the graph view come last, since they are made from the finished boxes. The
 * model is returned as it came; only the layout differs.
 */
import { createBreather } from '../../common/breathe.ts';
import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ErdBox, ErdLayout, Size } from '../../model/layout.ts';
import { getBoundaries } from '../geometry/rectangles.ts';
import { changeBoxes } from '../layout/boxes.ts';
import { getBoxOptions, getFreeSides } from '../layout/boxOptions.ts';
import { fitContainerBoxes, frameGap, getAllBoxesFromDbLevel } from '../layout/containers.ts';
import { addGraphNodes } from '../graph/addGraphNodes.ts';
import { makeRoom } from '../layout/makeRoom.ts';
import { moveToFreePlaces } from '../layout/moveToFreePlaces.ts';
import { getDiagramContent, type DiagramOptions } from '../scene/diagramContent.ts';
import { createMeasure } from '../scene/findSizes.ts';
import { arrangeBoxes, type Arrangement } from './arrange.ts';

export interface PlaceRequest {
  readonly document: Document;
  readonly target: TargetConfigs;
  readonly options: DiagramOptions;
  /** Objects with boxes whose content has changed. */
  readonly changedIds?: readonly Id[] | undefined;
  /** Objects with boxes that were moved to another container. */
  readonly movedIds?: readonly Id[] | undefined;
  /** With 'none', boxes are high enough for all their rows. */
  readonly limit?: 'none' | undefined;
  /** With false, relationships don't affect the places of new boxes. */
  readonly distribution?: boolean | undefined;
  /** The pane that shows the diagram. */
  readonly pane?: Size | undefined;
  /**
   * Aborting it rejects the promise with the signal's reason. It is checked in the pauses between
   * the steps of the work.
   */
  readonly signal?: AbortSignal | undefined;
}

/**
 * Creates boxes on the model's diagram for all objects without one, in the size of their content. The new boxes are
 * arranged together and placed beside the others. Those in an existing container are added to its members.
 */
export const placeNewObjects = async (request: PlaceRequest): Promise<Document> => {
  const { document, target, options, changedIds = [], movedIds = [], signal } = request;
  const { model } = document;
  const breathe = createBreather(signal);
  const { objectIds, containerIds } = findUnplaced(document);
  // With nothing to do, the caller gets the very same object back, so comparing by identity shows
  // that nothing has changed.
  if ([objectIds, containerIds, changedIds, movedIds].every((ids) => ids.length === 0)) return document;

  const measure = createMeasure(getDiagramContent({ ...document, target, options }), request.limit);
  const { defaultCollectionWidth: width, defaultCollectionHeight: height } = erdConfig;
  const boxes: ErdBox[] = [];
  for (const id of objectIds) {
    // The place is provisional, as the arrangement decides on it later. Objects that can't be
    // measured get the default size.
    boxes.push({ id, x: 0, y: 0, ...(measure(id) ?? { width, height }) });
    await breathe();
  }
  const sizes = new Map<Id, Partial<Size>>();
  for (const id of changedIds) {
    const size = measure(id);
    // Only the sides that the box's options leave free are stored, so a width or height set by a
    // person survives the change of content.
    if (size) sizes.set(id, getFreeSides(size, getBoxOptions(document.layout, id, options.general)));
    await breathe();
  }

  const resized = fitContainerBoxes({ model, layout: resize(document, sizes) });
  // The links are dropped just for arranging. The model that is returned keeps its relationships.
  const linked = request.distribution === false ? { ...model, relationships: [] } : model;
  const arranged = await arrangeBoxes({
    model: linked,
    layout: resized,
    target,
    boxes,
    containerIds,
    options,
    pane: request.pane,
    breathe,
  });
  // Measured before the new boxes are added, since these would otherwise count as part of what
  // they have to stand beside. Containers without a size of their own count as points.
  const rest = getBoundaries([
    ...getAllBoxesFromDbLevel(resized),
    ...resized.buckets.map((box) => ({ width: 0, height: 0, ...box })),
  ]);
  const added = addBoxes(resized, arranged, request);
  // The spot is right of everything, level with its top: if the rest begins at x = 100 and is 500
  // wide, it lies `frameGap` beyond 600. On an empty diagram it is undefined, and the arrangement
  // stays where it is.
  const near = rest && { x: rest.x + rest.width + frameGap, y: rest.y };
  // Moved objects have a box already, but it may still stand in the frame of their former
  // container, so they look for a free place too.
  const layout = near
    ? moveToFreePlaces({ model, layout: added, ids: [...objectIds, ...movedIds, ...containerIds], near })
    : added;

  // The frames are fitted a second time, because new and moved boxes have changed what they must
  // enclose.
  return { model, layout: withGraphNodes(fitContainerBoxes({ model, layout }), objectIds, request) };
};

/**
 * `makeRoom` gets the layout from before the change as well as the one with the new sizes. Both
 * are needed to tell what a box covers only since it has grown.
 */
const resize = ({ model, layout: before }: Document, sizes: ReadonlyMap<Id, Partial<Size>>): ErdLayout =>
  makeRoom({ model, layout: fitInViewsLater(changeBoxes(before, sizes), sizes), before });

/** Marks the boxes on diagram views, which adapt their size when the view is next opened. */
const fitInViewsLater = (layout: ErdLayout, changed: ReadonlyMap<Id, unknown>): ErdLayout => {
  // Ids that are already waiting stay in the set, and one that is on several views is listed once.
  const waiting = new Set(layout.expandCollections);
  for (const { entities } of layout.diagramViews ?? [])
    for (const { id } of entities) if (changed.has(id)) waiting.add(id);
  return waiting.size === 0 ? layout : { ...layout, expandCollections: [...waiting] };
};

const withGraphNodes = (
  layout: ErdLayout,
  ids: readonly Id[],
  { document, target, options }: PlaceRequest,
): ErdLayout => {
  if (!checkFeature(target, 'graphDB')) return layout;

  const entities = indexById(document.model.collections);
  const nodes = indexById(layout.graphView?.erd);
  // Failed conditions give false or undefined, which become an empty list and so vanish from the
  // result. Views and annotations are dropped since they aren't collections, and an existing node
  // is never added twice.
  const boxes = ids.flatMap((id) => (entities.has(id) && !nodes.has(id) && indexById(layout.erd).get(id)) || []);
  return addGraphNodes(layout, boxes, options.general.graphDBNodeDefaultSize);
};

const findUnplaced = ({ model, layout }: Document): Readonly<Record<'objectIds' | 'containerIds', readonly Id[]>> => {
  const { collections = [], views = [], graphConnections = [], decorativeSymbols = [], buckets = [] } = model;
  const placed = new Set([...getAllBoxesFromDbLevel(layout), ...layout.buckets].map(({ id }) => id));
  const getMissing = (items: readonly { readonly id: Id }[]): readonly Id[] =>
    items.map(({ id }) => id).filter((id) => !placed.has(id));
  // Annotations may exist only on a diagram view, or only on the diagram of definitions.
  const others = [...(model.diagramViews ?? []), ...(layout.erdDefinitions ? [layout.erdDefinitions] : [])];
  // These ids hold back annotations only. A collection that is on a diagram view still gets its
  // box on the main diagram.
  const inViews = new Set(others.flatMap(({ entities = [] }) => entities));
  const annotations = decorativeSymbols.filter(({ id }) => !inViews.has(id));

  // The order of these lists is the order in which boxes are measured and handed to the
  // arrangement.
  return {
    objectIds: getMissing([...collections, ...views, ...graphConnections, ...annotations]),
    containerIds: getMissing(buckets),
  };
};

/**
 * Annotations go to their own list and without a colour, all other boxes to `erd`. The arrangement
 * may also contain frames that the layout already has; those are left out, so that no container
 * appears twice.
 */
const addBoxes = (layout: ErdLayout, { boxes, containers }: Arrangement, request: PlaceRequest): ErdLayout => {
  const { document, target, options } = request;
  const isAnnotation = ({ id }: ErdBox): boolean => indexById(document.model.decorativeSymbols).has(id);
  const { graphDBNodeDefaultColor: hex } = options.general;
  // Outside of graph targets, or without a default colour, the boxes get an empty object as their
  // colour.
  const color = checkFeature(target, 'graphDB') && hex ? { hex } : {};

  return {
    ...layout,
    erd: [...layout.erd, ...boxes.filter((box) => !isAnnotation(box)).map((box) => ({ ...box, color }))],
    decorativeSymbols: [...layout.decorativeSymbols, ...boxes.filter(isAnnotation)],
    buckets: [...layout.buckets, ...containers.filter(({ id }) => !indexById(layout.buckets).has(id))],
  };
};
