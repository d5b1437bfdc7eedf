import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import type { Document } from '../../../model/document.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { without } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { withChanges } from '../../../model/objects.ts';
import { getContainerRectangle, groupBoxesByContainer } from '../../../diagrams/layout/containers.ts';
import { getGraphConnectionRelativePosition } from '../../../diagrams/layout/putPosition.ts';
import type { ContainerBox, ErdBox, ErdLayout } from '../../../model/layout.ts';
import { findDiagramView } from '../../../model/layoutLists.ts';

/** Adds missing boxes to the model's diagram, and removes those of objects that don't exist. */
export const repairLayout = (layout: ErdLayout, model: Model): ErdLayout => {
  const { collections = [], views = [], graphConnections = [], decorativeSymbols = [], buckets = [] } = model;
  const { diagramViews = [] } = model;
  const drawn = [...collections, ...views, ...graphConnections];

  // Copies of graph nodes have their own ids, and name the object that they show.
  const isOf = (items: readonly { readonly id: Id }[]) => {
    const known = indexById(items);
    return ({ id, originId = id }: { readonly id: Id; readonly originId?: Id }): boolean => !known.has(originId);
  };
  const kept = withChanges(layout, {
    erd: without(layout.erd, isOf(drawn)),
    decorativeSymbols: without(layout.decorativeSymbols, isOf(decorativeSymbols)),
    buckets: without(layout.buckets, isOf(buckets)),
  });

  // Annotations may be on a diagram view only.
  const inViews = new Set(diagramViews.flatMap(({ entities = [] }) => entities));
  const free = decorativeSymbols.filter(({ id }) => !inViews.has(id));
  const withBoxes = withChanges(kept, {
    erd: addMissingEdges(addMissing(kept.erd, [...collections, ...views], kept.buckets), model),
    decorativeSymbols: addMissing(kept.decorativeSymbols, free, kept.buckets),
  });
  return withChanges(withBoxes, { buckets: addMissingContainers(withBoxes, model) });
};

/**
 * The repaired layout without the boxes that were added. Nothing if there are none. Such boxes have a provisional
 * place, since arranging takes time and is left to whoever shows the model.
 */
export const withoutMadeUpBoxes = ({ model, layout: repaired }: Document, stored: ErdLayout): ErdLayout | undefined => {
  const onlyKnown = <Box extends { readonly id: Id }>(
    boxes: readonly Box[],
    known: readonly Box[] = [],
  ): readonly Box[] => without(boxes, ({ id }) => !indexById(known).has(id));
  const erd = onlyKnown(repaired.erd, stored.erd);
  const decorativeSymbols = onlyKnown(repaired.decorativeSymbols, stored.decorativeSymbols);
  // The box of a graph connection is well placed if its entities are.
  const isPlaced = ({ id }: ErdBox): boolean => indexById(erd).has(id) || indexById(model.graphConnections).has(id);
  if (repaired.erd.every(isPlaced) && decorativeSymbols === repaired.decorativeSymbols) return undefined;

  const diagramViews = repaired.diagramViews?.map((view) => {
    const { entities, buckets } = findDiagramView(stored, view.id) ?? {};
    return { ...view, entities: onlyKnown(view.entities, entities), buckets: onlyKnown(view.buckets ?? [], buckets) };
  });
  const buckets = onlyKnown(repaired.buckets, stored.buckets);
  const graphView = repaired.graphView && {
    ...repaired.graphView,
    erd: onlyKnown(repaired.graphView.erd, stored.graphView?.erd),
  };
  return {
    ...repaired,
    erd,
    decorativeSymbols,
    buckets,
    ...(graphView && { graphView }),
    ...(diagramViews && { diagramViews }),
  };
};

interface Drawn {
  readonly id: Id;
  readonly bucketId?: Id;
}

/**
 * Places new boxes in a diagonal row down to the right, so that none hides another, and within their container, if they
 * have one.
 */
const addMissing = <Box extends ErdBox>(
  boxes: readonly Box[],
  objects: readonly Drawn[],
  containers: readonly ContainerBox[],
): readonly Box[] => {
  const known = indexById(boxes);
  const missing = objects.filter(({ id }) => !known.has(id));
  if (missing.length === 0) return boxes;

  const added = missing.map(({ id, bucketId = '' }, index) => {
    const start = indexById(containers).get(bucketId) ?? { x: 200, y: 200 };
    const way = 100 * (index + 1);
    return { id, x: start.x + way, y: start.y + way, width: 240, height: 100 } as Box;
  });
  return [...boxes, ...added];
};

/** Places the box of a graph connection between the entities that it joins. */
const addMissingEdges = (
  boxes: readonly ErdBox[],
  { graphConnections = [], relationships }: Model,
): readonly ErdBox[] => {
  const { defaultCollectionWidth: width, defaultCollectionHeight: height } = erdConfig;
  const added = graphConnections.flatMap(({ id }) => {
    if (indexById(boxes).has(id)) return [];
    const relationship = indexById(relationships).get(id);
    const { x, y } = (relationship && getGraphConnectionRelativePosition(relationship, boxes)) ?? { x: 1000, y: 1000 };
    return [{ id, x, y, width, height }];
  });
  return added.length > 0 ? [...boxes, ...added] : boxes;
};

/** Draws a container around its members. An empty one is placed to the right of all others. */
const addMissingContainers = (layout: ErdLayout, model: Model): readonly ContainerBox[] => {
  const known = indexById(layout.buckets);
  const missing = (model.buckets ?? []).filter(({ id }) => !known.has(id));
  if (missing.length === 0) return layout.buckets;

  const members = groupBoxesByContainer([...layout.erd, ...layout.decorativeSymbols], model);
  const { padding, container: size } = erdConfig;
  const added: ContainerBox[] = [];
  const taken: readonly ContainerBox[] = [...layout.erd, ...layout.buckets];
  let right = taken.reduce((edge, { x, width = 0 }) => Math.max(edge, x + width), 0);
  for (const { id } of missing) {
    const box = getContainerRectangle(members.get(id) ?? [], erdConfig) ?? { x: right + padding, y: padding, ...size };
    right = Math.max(right, box.x + box.width);
    added.push({ id, ...box });
  }
  return [...layout.buckets, ...added];
};
