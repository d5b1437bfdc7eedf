/*
 * Finds what lies under a point of a graph scene, roughly in the reverse of the painting order.
 * Boxes and annotations other than rectangles win over nodes, nodes over edges, and edges over
 * containers, rectangles and the empty canvas. The general hit test therefore runs first, but its
 * result may be held back until nodes and edges have been tried.
 */
import type { Point, Rectangle } from '../../model/layout.ts';
import { projectPointOnSegment } from '../geometry/dragLine.ts';
import { getPointsDistance, getSections } from '../geometry/line.ts';
import { contains, enlarge, getCentre, intersects } from '../geometry/rectangles.ts';
import { fontRuler as ruler } from '../scene/fonts.ts';
import type { Grid } from '../scene/grid.ts';
import { hitTest, type Hit } from '../scene/hitTest.ts';
import type { SceneNode } from './graph.ts';
import type { GraphScene, SceneEdge } from './graphScene.ts';
import { getPointOnCurve } from './lines.ts';

export type GraphHit =
  | Exclude<Hit, { readonly kind: 'line' }>
  | { readonly kind: 'node'; readonly item: SceneNode }
  | { readonly kind: 'edge'; readonly item: SceneEdge };

/** Finds the item at a point of a graph, from front to back. */
export const hitGraph = (scene: GraphScene, point: Point, zoom: number): GraphHit => {
  const grid = searchAmong([...scene.containers, ...scene.annotations, ...scene.boxes]);
  const hit = hitTest({ grid, point, zoom, ruler, hasDots: false });
  if (hit.kind === 'box' || (hit.kind === 'annotation' && hit.item.symbol.type !== 'rectangle')) return hit;

  // The last match wins, as later nodes are painted over earlier ones. Corners of the square
  // outside the circle don't count.
  const node = scene.nodes.findLast(
    (each) => contains(each, point) && getPointsDistance(getCentre(each), point) <= each.width / 2,
  );
  if (node) return { kind: 'node', item: node };

  // The tolerance is in scene units: 20 at a zoom of 0.25, but 8 from 0.625 upwards. Each match
  // lowers it to its own distance, so the nearest edge remains, and the later one if two are
  // equally near.
  let least = Math.max(8, 5 / zoom);
  let edge: SceneEdge | undefined;
  for (const each of scene.edges) {
    const distance = contains(enlarge(each, least), point) ? getDistance(each, point) : Infinity;
    if (distance <= least) [edge, least] = [each, distance];
  }
  if (edge) return { kind: 'edge', item: edge };
  return hit.kind === 'line' ? { kind: 'canvas' } : hit;
};

const getDistance = ({ curve }: SceneEdge, point: Point): number => {
  // Thirteen points make twelve straight sections, which is four for each of the three curves of a
  // loop.
  const path = Array.from({ length: 13 }, (_, index) => getPointOnCurve(curve, index / 12));
  return Math.min(...getSections(path).map((ends) => getPointsDistance(point, projectPointOnSegment(point, ...ends))));
};

/** The distance by which names may exceed the rectangles of their lines. */
const reach = 100;

/** Creates a search that checks every item. When everything moves in each frame, this is faster than updating cells. */
export const searchAmong = <Item extends Rectangle>(items: readonly Item[]): Pick<Grid<Item>, 'find' | 'count'> => {
  const find = (area: Rectangle): readonly Item[] => {
    const around = enlarge(area, reach);
    return items.filter((item) => intersects(item, around));
  };
  return { find, count: (area) => find(area).length };
};
