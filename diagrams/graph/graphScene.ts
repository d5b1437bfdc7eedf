import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Point, Rectangle } from '../../model/layout.ts';
import { enlarge, getBoundaries, getPointBoundaries } from '../geometry/rectangles.ts';
import { getContainerRectangle } from '../layout/containers.ts';
import type { SceneAnnotation, SceneBox, SceneContainer } from '../scene/sceneItems.ts';
import type { Edge, Graph, SceneNode } from './graph.ts';
import { getAngle, getLinePoints, getLoop, getPointOnCurve, type Circle, type Curve } from './lines.ts';
import { placePropertyBoxes } from './propertyBoxes.ts';

/** An edge of a graph. Its rectangle is that around the line. */
export interface SceneEdge extends Rectangle {
  readonly kind: 'edge';
  readonly id: Id;
  readonly edge: Edge;
  readonly curve: Curve;
  /** The place of its name. */
  readonly middle: Point;
}

export type GraphItem = SceneContainer | SceneEdge | SceneNode | SceneAnnotation | SceneBox;

export interface GraphScene {
  readonly nodes: readonly SceneNode[];
  readonly edges: readonly SceneEdge[];
  readonly containers: readonly SceneContainer[];
  readonly annotations: readonly SceneAnnotation[];
  /** The boxes with properties. Each has the id of its node or edge. */
  readonly boxes: readonly SceneBox[];
  /** All items of the scene. */
  readonly items: readonly GraphItem[];
  readonly boundaries: Rectangle | undefined;
}

/** The present places of items during a movement or a gesture, instead of the stored ones. */
export type Places = ReadonlyMap<Id, Point & Partial<Rectangle>>;

interface Moment {
  readonly places?: Places;
  /** The nodes and edges whose properties are shown. */
  readonly openIds?: readonly Id[];
}

/** Creates the scene again for each frame during a movement, so it only calculates places, and never measures texts. */
export const createGraphScene = (graph: Graph, { places, openIds = [] }: Moment = {}): GraphScene => {
  const place = <Item extends Rectangle & { readonly id: Id }>(item: Item): Item => {
    const now = places?.get(item.id);
    return now ? { ...item, ...now } : item;
  };
  const nodes = places?.size ? graph.nodes.map((node) => placeNode(node, places.get(node.id))) : graph.nodes;
  const annotations = graph.annotations.map(place);
  const edges = routeEdges(graph.edges, nodes);
  const containers =
    graph.containers.length > 0
      ? enclose(graph, graph.containers.map(place), [...nodes, ...edges, ...annotations])
      : [];
  const boxes = placePropertyBoxes(graph, { nodes, edges, open: new Set(openIds) });
  const items = [...containers, ...edges, ...nodes, ...annotations, ...boxes];

  return { nodes, edges, containers, annotations, boxes, items, boundaries: getBoundaries(items) };
};

const placeNode = (node: SceneNode, now: Point | undefined): SceneNode =>
  now ? { ...node, x: now.x, y: now.y } : node;

export const getCircle = (node: Rectangle): Circle => ({
  x: node.x + node.width / 2,
  y: node.y + node.width / 2,
  radius: node.width / 2,
});

const laneWidth = 56;
const loopAngle = (56 * Math.PI) / 180;

const routeEdges = (edges: readonly Edge[], nodes: readonly SceneNode[]): readonly SceneEdge[] => {
  const circles = new Map(nodes.map((node) => [node.id, getCircle(node)]));
  const looped = new Map(edges.filter(({ from, to }) => from === to).map(({ from }): [Id, number[]] => [from, []]));
  if (looped.size > 0) {
    for (const { from, to } of edges) {
      const start = circles.get(from);
      const end = circles.get(to);
      if (!start || !end || from === to) continue;
      looped.get(from)?.push(getAngle(start, end));
      looped.get(to)?.push(getAngle(end, start));
    }
  }

  const routed: SceneEdge[] = [];
  for (const edge of edges) {
    const from = circles.get(edge.from);
    const to = circles.get(edge.to);
    if (!from || !to) continue;
    routed.push(from === to ? routeLoop(edge, from, looped.get(edge.from) ?? []) : routeLine(edge, from, to));
  }
  return routed;
};

const margin = 5;

/** Calculates the line without temporary lists and copies, since there are thousands in each frame. */
const routeLine = (edge: Edge, from: Circle, to: Circle): SceneEdge => {
  const { start, middle: via, end } = getLinePoints(from, to, edge.lane * laneWidth);
  const middle = { x: (start.x + end.x) / 4 + via.x / 2, y: (start.y + end.y) / 4 + via.y / 2 };
  const x = Math.min(start.x, middle.x, end.x) - margin;
  const y = Math.min(start.y, middle.y, end.y) - margin;
  const width = Math.max(start.x, middle.x, end.x) + margin - x;
  const height = Math.max(start.y, middle.y, end.y) + margin - y;
  return { kind: 'edge', id: edge.id, edge, curve: [start, via, end], middle, x, y, width, height };
};

/**
 * Calculates a loop.
 * @param angles the directions of the node's other lines
 */
const routeLoop = (edge: Edge, circle: Circle, angles: readonly number[]): SceneEdge => {
  const curve = getLoop(circle, findWidestGap(angles) + edge.lane * loopAngle);
  const area = enlarge(getPointBoundaries(curve) ?? { ...circle, width: 0, height: 0 }, margin);
  return { kind: 'edge', id: edge.id, edge, curve, middle: getPointOnCurve(curve, 0.5), ...area };
};

/** Finds the widest gap between a node's lines for its loops. Without any lines, it is above the node. */
const findWidestGap = (angles: readonly number[]): number => {
  const sorted = angles.toSorted((one, other) => one - other);
  let best = -Math.PI / 2;
  let widest = 0;
  for (const [index, angle] of sorted.entries()) {
    const gap = (sorted[index + 1] ?? (sorted[0] ?? 0) + 2 * Math.PI) - angle;
    if (gap > widest) [best, widest] = [angle + gap / 2, gap];
  }
  return best;
};

/**
 * Calculates the rectangle of a container around its nodes, its annotations, and the lines between them. An empty one
 * keeps its place.
 */
const enclose = (
  { findContainer, nodes }: Graph,
  containers: readonly SceneContainer[],
  items: readonly (SceneNode | SceneEdge | SceneAnnotation)[],
): readonly SceneContainer[] => {
  const findOf = (id: Id): Id | undefined => findContainer(indexById(nodes).get(id)?.objectId ?? id);
  const members = Map.groupBy(items, (item) => {
    if (item.kind !== 'edge') return findOf(item.id);
    const containerId = findOf(item.edge.from);
    return containerId === findOf(item.edge.to) ? containerId : undefined;
  });
  return containers.map((container) => ({
    ...container,
    ...getContainerRectangle(members.get(container.id) ?? [], erdConfig),
  }));
};
