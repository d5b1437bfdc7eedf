import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ErdLayout, GraphNode, GraphViewLayout, Point, Rectangle } from '../../model/layout.ts';
import { changeDiagramView, findDiagramView, mergeById } from '../../model/layoutLists.ts';
import { without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';
import { enlarge, intersects } from '../geometry/rectangles.ts';
import { getAllBoxesFromDbLevel, getContainerBoxes } from '../layout/containers.ts';

/**
 * A graph shows the same objects as the corresponding diagram of boxes, at its own places. Code that adds or removes a
 * box doesn't need to change graphs: their lists are completed here whenever they are read.
 */

export interface GraphPlace extends Document {
  /** The diagram view. Left out for the model's own graph. */
  readonly diagramId?: Id | undefined;
  /** The size of new nodes. */
  readonly nodeSize?: number | undefined;
}

export const usualLinkLength = 300;

const newGraph: GraphViewLayout = {
  erd: [],
  buckets: [],
  decorativeSymbols: [],
  forceLayout: true,
  defaultLinkLength: usualLinkLength,
};

/** Returns the stored graph, which may be incomplete. */
export const getGraphViewSettingsByDiagramId = (layout: ErdLayout, diagramId?: Id): GraphViewLayout =>
  (diagramId ? findDiagramView(layout, diagramId) : layout)?.graphView ?? newGraph;

export const isForceLayoutEnabled = (layout: ErdLayout, diagramId?: Id): boolean =>
  getGraphViewSettingsByDiagramId(layout, diagramId).forceLayout !== false;

/** Returns the graph with exactly the items that it shows. If the lists were complete, they stay the same objects. */
export const getCompleteGraph = (place: GraphPlace): GraphViewLayout => {
  const { model, layout, diagramId, nodeSize: size = erdConfig.graphDefaultData.size } = place;
  const stored = getGraphViewSettingsByDiagramId(layout, diagramId);
  // The graph of a diagram view starts as a part of the model's graph.
  const ofModel = diagramId ? layout.graphView : undefined;
  const boxes = getAllBoxesFromDbLevel(layout, diagramId);
  const nodes = boxes
    .filter(({ id }) => indexById(model.collections).has(id) || indexById(model.views).has(id))
    .map(({ id, x, y }): GraphNode => indexById(ofModel?.erd).get(id) ?? { id, x, y, size });
  const notes = boxes
    .filter(({ id }) => indexById(model.decorativeSymbols).has(id))
    .map((box) => indexById(ofModel?.decorativeSymbols).get(box.id) ?? box);
  const containers = getContainerBoxes(layout, diagramId).map((box) => indexById(ofModel?.buckets).get(box.id) ?? box);

  const erd = without(stored.erd, (node) => !indexById(nodes).has(node.originId ?? node.id) || isLostCopy(node, model));
  const offset = getOffset(nodes, erd);
  return withChanges(stored, {
    erd: addMissing(erd, nodes, (node, others) =>
      others.length > erd.length + 100 ? offset(node) : moveAside(offset(node), others),
    ),
    decorativeSymbols: addMissing(selectEntries(stored.decorativeSymbols, notes), notes, offset),
    buckets: addMissing(selectEntries(stored.buckets, containers), containers, offset),
  });
};

interface Entry extends Point {
  readonly id: Id;
}

/** Whether a copy isn't needed any more, because its relationship no longer joins the entity with itself. */
const isLostCopy = ({ originId, relationshipId = '' }: GraphNode, { relationships }: Model): boolean => {
  const { parentCollection, childCollection } = indexById(relationships).get(relationshipId) ?? {};
  return Boolean(originId) && (parentCollection !== originId || childCollection !== originId);
};

const selectEntries = <Item extends Entry>(list: readonly Item[], wanted: readonly Entry[]): readonly Item[] =>
  without(list, ({ id }) => !indexById(wanted).has(id));

const addMissing = <Item extends Entry>(
  list: readonly Item[],
  wanted: readonly Item[],
  place: (item: Item, others: readonly Item[]) => Item,
): readonly Item[] => {
  const missing = wanted.filter(({ id }) => !indexById(list).has(id));
  if (missing.length === 0) return list;

  const all = [...list];
  for (const item of missing) all.push(place(item, all));
  return all;
};

/**
 * Returns the offset between the places of boxes and those of existing nodes, on average. It converts the places of new
 * ones.
 */
const getOffset = (places: readonly Entry[], nodes: readonly Entry[]) => {
  let x = 0;
  let y = 0;
  let count = 0;
  for (const node of nodes) {
    const place = indexById(places).get(node.id);
    if (place) [x, y, count] = [x + node.x - place.x, y + node.y - place.y, count + 1];
  }
  return <Item extends Point>(item: Item): Item =>
    count === 0
      ? item
      : { ...item, x: Math.max(0, Math.round(item.x + x / count)), y: Math.max(0, Math.round(item.y + y / count)) };
};

/** Moves a node to the right until it covers none of the others. */
export const moveAside = (node: GraphNode, others: readonly GraphNode[]): GraphNode => {
  const area = getNodeArea(node);
  const inTheWay = others.find((other) => other.id !== node.id && intersects(enlarge(area, 10), getNodeArea(other)));
  return inTheWay ? moveAside({ ...node, x: inTheWay.x + getNodeArea(inTheWay).width + 60 }, others) : node;
};

export const getNodeArea = ({ x, y, size }: GraphNode): Rectangle => {
  const width = size && size > 0 ? size : erdConfig.graphDefaultData.size;
  return { x, y, width, height: width };
};

/** Changes a graph after it was completed. */
export const changeGraph = (place: GraphPlace, change: (graph: GraphViewLayout) => GraphViewLayout): ErdLayout => {
  const { layout, diagramId } = place;
  const graphView = change(getCompleteGraph(place));
  return diagramId
    ? changeDiagramView(layout, diagramId, (view) => withChanges(view, { graphView }))
    : withChanges(layout, { graphView });
};

/** Completes the model's graph and those of all diagram views for a file. */
export const completeGraphs = ({ model, layout, nodeSize }: Omit<GraphPlace, 'diagramId'>): ErdLayout =>
  [undefined, ...(layout.diagramViews ?? []).map(({ id }) => id)].reduce(
    (changed: ErdLayout, diagramId) => changeGraph({ model, layout: changed, diagramId, nodeSize }, (graph) => graph),
    layout,
  );

/** Moves nodes, annotations and containers. */
export const moveGraphItems = (graph: GraphViewLayout, places: readonly Entry[]): GraphViewLayout => {
  const changes = new Map(places.map(({ id, x, y }) => [id, { x: Math.round(x), y: Math.round(y) }]));
  return withChanges(graph, {
    erd: mergeById(graph.erd, changes),
    buckets: mergeById(graph.buckets, changes),
    decorativeSymbols: mergeById(graph.decorativeSymbols, changes),
  });
};
