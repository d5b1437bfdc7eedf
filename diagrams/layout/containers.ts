import { memoize } from '../../common/memoize.ts';
import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { Document } from '../../model/document.ts';
import type { Container } from '../../model/container.ts';
import type { Id } from '../../model/ids.ts';
import { findInLists, indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { enlarge, getBoundaries, isSameRectangle } from '../geometry/rectangles.ts';
import { getHiddenSymbols } from './displayOptions.ts';
import { changeDiagramView, findDiagramView, mergeById } from '../../model/layoutLists.ts';
import { getContainerInset } from './putPosition.ts';
import type { ContainerBox, ErdBox, ErdLayout, ErdMeasures, Rectangle } from '../../model/layout.ts';

/** The boxes of containers: their members, and the places where they enclose these. */

/** The id that represents the container of objects without one. */
export const noContainer = 'no-bucket';

/** The distance between the frames of two containers, in addition to the margins around their members. */
export const frameGap = 32;

type ModelLists = Pick<
  Model,
  'buckets' | 'collections' | 'views' | 'relationships' | 'graphConnections' | 'decorativeSymbols'
>;

/** Creates a function that returns the container of an entity, view, graph connection or annotation. */
export const createContainerFinder = (model: ModelLists): ((id: Id) => Id | undefined) => {
  const members = mapMembers(model.buckets ?? []);
  const lists: readonly (readonly Member[] | undefined)[] = [model.collections, model.views, model.decorativeSymbols];
  const connections = indexById(model.graphConnections);

  const findOfObject = (id: Id): Id | undefined => members.get(id) || findInLists(lists, id)?.bucketId || undefined;
  /** An edge has its own container, or is in the one that contains both of its entities. */
  const findOfEdge = (id: Id): Id | undefined => {
    const { bucketId, parentCollection = '', childCollection = '' } = indexById(model.relationships).get(id) ?? {};
    if (bucketId) return bucketId;
    const container = findOfObject(parentCollection);
    return container === findOfObject(childCollection) ? container : undefined;
  };

  return (id) => findOfObject(id) ?? (connections.has(id) ? findOfEdge(id) : undefined);
};

interface Member {
  readonly id: Id;
  readonly bucketId?: Id;
}

/** Maps objects to their containers as these list them. */
const mapMembers = memoize((containers: readonly Container[]): ReadonlyMap<Id, Id> => {
  const members = new Map<Id, Id>();
  for (const { id: containerId, collectionIds = [] } of containers) {
    for (const id of collectionIds) if (!members.has(id)) members.set(id, containerId);
  }
  return members;
});

/** Groups boxes by container. Copies of graph nodes are in the group of their originals. */
export const groupBoxesByContainer = <Box extends { readonly id: Id; readonly originId?: Id }>(
  boxes: readonly Box[],
  model: ModelLists,
): ReadonlyMap<Id, readonly Box[]> => {
  const findContainer = createContainerFinder(model);
  return Map.groupBy(boxes, ({ id, originId }) => findContainer(originId ?? id) ?? noContainer);
};

/** Returns the area of a container's box: its members with a margin. */
export const getContainerRectangle = (
  members: readonly Rectangle[],
  measures: Pick<ErdMeasures, 'padding'>,
): Rectangle | undefined => {
  const area = getBoundaries(members);
  return area && enlarge(area, getContainerInset(measures));
};

interface ContainerQuestion {
  readonly mainModel: ModelLists;
  readonly dbLevel: ErdLayout;
  readonly diagramId?: Id;
  readonly hideModelViews?: boolean;
  readonly measures: Pick<ErdMeasures, 'padding'>;
}

/**
 * Returns new boxes for all containers that no longer enclose their members. Containers without members keep their box.
 */
export const getCalculatedUiData = (question: ContainerQuestion): readonly ContainerBox[] => {
  const { mainModel, dbLevel, diagramId, measures } = question;
  const members = groupBoxesByContainer(listShownBoxes(question), mainModel);
  const stored = indexById(getContainerBoxes(dbLevel, diagramId));

  return (mainModel.buckets ?? []).flatMap(({ id }) => {
    const rectangle = getContainerRectangle(members.get(id) ?? [], measures);
    return rectangle && !isSameRectangle(rectangle, stored.get(id)) ? [{ id, ...rectangle }] : [];
  });
};

interface ShownDocument extends Document {
  readonly diagramId?: Id | undefined;
  readonly hideModelViews?: boolean;
}

/**
 * Stores the present places of a diagram's containers. Diagrams always draw containers around their members: the stored
 * place is needed when a container loses its last member, and for files.
 */
export const fitContainerBoxes = ({ model, layout, diagramId, hideModelViews }: ShownDocument): ErdLayout => {
  const fitted = getCalculatedUiData({
    mainModel: model,
    dbLevel: layout,
    diagramId,
    hideModelViews,
    measures: erdConfig,
  });
  if (fitted.length === 0) return layout;

  const known = getContainerBoxes(layout, diagramId);
  const buckets = [
    ...mergeById(known, new Map(fitted.map((box) => [box.id, box]))),
    ...fitted.filter(({ id }) => !indexById(known).has(id)),
  ];
  return diagramId ? changeDiagramView(layout, diagramId, (view) => ({ ...view, buckets })) : { ...layout, buckets };
};

/** Creates a function that finds the box of an object or annotation on one diagram. */
export const createBoxFinder = (layout: ErdLayout, diagramId?: Id): ((id: Id) => ErdBox | undefined) => {
  const lists = diagramId ? [findDiagramView(layout, diagramId)?.entities] : [layout.erd, layout.decorativeSymbols];
  return (id) => findInLists<ErdBox>(lists, id);
};

export const getContainerBoxes = (layout: ErdLayout, diagramId?: Id): readonly ContainerBox[] =>
  (diagramId ? findDiagramView(layout, diagramId)?.buckets : layout.buckets) ?? [];

/** The boxes of a diagram without the views, notes and rectangles that its switches hide. */
export const listShownBoxes = ({
  mainModel,
  dbLevel,
  diagramId,
  hideModelViews,
}: Omit<ContainerQuestion, 'measures'>): readonly ErdBox[] => {
  const boxes = getAllBoxesFromDbLevel(dbLevel, diagramId);
  const views = hideModelViews ? indexById(mainModel.views) : undefined;
  const { displayOptions } = (diagramId ? findDiagramView(dbLevel, diagramId) : dbLevel) ?? {};
  const isHidden = getHiddenSymbols(displayOptions);
  const symbols = indexById(mainModel.decorativeSymbols);

  return boxes.filter(({ id }) => {
    const symbol = symbols.get(id);
    return !views?.has(id) && !(symbol && isHidden(symbol));
  });
};

/** Returns all boxes of the model's diagram or of a view: entities, views, graph connections and annotations. */
export const getAllBoxesFromDbLevel = (layout: ErdLayout, diagramId?: Id): readonly ErdBox[] =>
  diagramId ? (findDiagramView(layout, diagramId)?.entities ?? []) : [...layout.erd, ...layout.decorativeSymbols];
