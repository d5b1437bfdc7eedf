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

/** Gives every object its box on the model's diagram, and takes away the boxes of objects that aren't there. */
export const repairLayout = (layout: ErdLayout, model: Model): ErdLayout => {
  const { collections = [], views = [], graphConnections = [], decorativeSymbols = [], buckets = [] } = model;
  const { diagramViews = [] } = model;
  const drawn = [...collections, ...views, ...graphConnections];

  // Copies of graph nodes have ids of their own, and name the object that they stand for.
  const isOf = (items: readonly { readonly id: Id }[]) => {
    const known = indexById(items);
    return ({ id, originId = id }: { readonly id: Id; readonly originId?: Id }): boolean => !known.has(originId);
  };
  const kept = withChanges(layout, {
    erd: without(layout.erd, isOf(drawn)),
    decorativeSymbols: without(layout.decorativeSymbols, isOf(decorativeSymbols)),
    buckets: without(layout.buckets, isOf(buckets)),
  });

  // Annotations of a diagram view may stand there alone.
  const inViews = new Set(diagramViews.flatMap(({ entities = [] }) => entities));
  const free = decorativeSymbols.filter(({ id }) => !inViews.has(id));
  const withBoxes = withChanges(kept, {
    erd: addMissingEdges(addMissing(kept.erd, [...collections, ...views], kept.buckets), model),
    decorativeSymbols: addMissing(kept.decorativeSymbols, free, kept.buckets),
  });
  return withChanges(withBoxes, { buckets: addMissingContainers(withBoxes, model) });
};

/**
 * The repaired layout without the boxes that had to be made up; nothing when there are none. They were put anywhere,
 * since arranging takes time: whoever shows the model does that.
 */
export const withoutMadeUpBoxes = ({ model, layout: repaired }: Document, stored: ErdLayout): ErdLayout | undefined => {
  const keep = <Box extends { readonly id: Id }>(boxes: readonly Box[], known: readonly Box[] = []): readonly Box[] =>
    without(boxes, ({ id }) => !indexById(known).has(id));
  const erd = keep(repaired.erd, stored.erd);
  const decorativeSymbols = keep(repaired.decorativeSymbols, stored.decorativeSymbols);
  // Between entities that have their places, a graph connection has a good one too.
  const isPlaced = ({ id }: ErdBox): boolean => indexById(erd).has(id) || indexById(model.graphConnections).has(id);
  if (repaired.erd.every(isPlaced) && decorativeSymbols === repaired.decorativeSymbols) return undefined;

  const diagramViews = repaired.diagramViews?.map((view) => {
    const { entities, buckets } = findDiagramView(stored, view.id) ?? {};
    return { ...view, entities: keep(view.entities, entities), buckets: keep(view.buckets ?? [], buckets) };
  });
  const buckets = keep(repaired.buckets, stored.buckets);
  const graphView = repaired.graphView && {
    ...repaired.graphView,
    erd: keep(repaired.graphView.erd, stored.graphView?.erd),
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

/** New boxes stand in a run down to the right, so that none hides another; in their container, if they have one. */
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

/** The box of a graph connection stands between the entities that it joins. */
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

/** A container stands around its members. An empty one goes to the right of all others. */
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
