import type { Point, Rectangle, Size } from '../../model/layout.ts';
import { enlarge, getOverlap } from '../geometry/rectangles.ts';
import type { SceneBox } from '../scene/sceneItems.ts';
import type { Graph, SceneNode } from './graph.ts';
import type { SceneEdge } from './graphScene.ts';

interface BoxesRequest {
  readonly nodes: readonly SceneNode[];
  readonly edges: readonly SceneEdge[];
  readonly open: ReadonlySet<string>;
}

/** With more boxes, comparing each with all others takes too long for a frame. */
const mostTried = 200;
const air = 6;

/**
 * Places each property box beside its node or line where it covers the least. Requested ones are in front of the
 * others.
 */
export const placePropertyBoxes = (graph: Graph, { nodes, edges, open }: BoxesRequest): readonly SceneBox[] => {
  const { showsAllPropertyBoxes: showsAll } = graph;
  if (!showsAll && open.size === 0) return [];
  const owners = [...edges, ...nodes].filter(({ id }) => showsAll || open.has(id));
  const names = showsAll ? [] : edges.filter(({ id }) => !open.has(id)).map(({ middle }) => around(middle));
  const taken: Rectangle[] = owners.length > mostTried ? [] : [...nodes, ...names];

  const boxes = owners.flatMap((owner) => {
    const box = graph.getPropertyBox(owner.id);
    if (!box) return [];
    const places = owner.kind === 'node' ? listBeside(owner, box) : listAt(owner.middle, box);
    const costs = places.map((place) => measureCovered({ ...place, width: box.width, height: box.height }, taken));
    const { x, y } = places[costs.indexOf(Math.min(...costs))] ?? owner;
    const placed = { ...box, x: Math.round(x), y: Math.round(y) };
    if (taken.length > 0) taken.push(enlarge(placed, air));
    return [placed];
  });
  return boxes.toSorted((one, other) => Number(open.has(one.id)) - Number(open.has(other.id)));
};

const around = (point: Point): Rectangle => enlarge({ ...point, width: 0, height: 0 }, 30);

/** The place directly above the node is left out, since its buttons are there. */
const listBeside = ({ x, y, width: size }: SceneNode, { width, height }: Size): readonly Point[] => [
  ...[y + size / 2 + 14, y + size / 2 - 14 - height].flatMap((top) => [
    { x: x + size + air, y: top },
    { x: x - width - air, y: top },
  ]),
  { x: x + (size - width) / 2, y: y + size + air },
];

/** Lists places where the box still touches the middle of the line. */
const listAt = ({ x, y }: Point, { width, height }: Size): readonly Point[] =>
  [0.5, 0, 1].flatMap((left) => [0.5, 0, 1].map((above) => ({ x: x - left * width, y: y - above * height })));

const measureCovered = (area: Rectangle, taken: readonly Rectangle[]): number =>
  taken.reduce((sum, other) => {
    const overlap = getOverlap(area, other);
    return overlap ? sum + overlap.width * overlap.height : sum;
  }, 0);
