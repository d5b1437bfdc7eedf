/*
 * Tests graphs from the document to the finished drawing. `describe` turns a small network into a
 * graph, `settle` lets the forces run on it until they rest, and `createGraphScene` gives the
 * items that are measured or pressed. Places and distances are compared with rounding or lower
 * bounds where forces are involved, since their exact result isn't the point. The last tests draw
 * whole SVG files without a browser page.
 */
import { XMLValidator } from 'fast-xml-parser';
import { expect, test } from 'vitest';
import type { Document } from '../../model/document.ts';
import { indexById } from '../../model/indexById.ts';
import type { GraphNode, Point } from '../../model/layout.ts';
import { createShopSource } from '../../testing/exampleShop.ts';
import { createNetwork, films, networkTarget } from '../../testing/graphPlugin.ts';
import { classesTarget } from '../../testing/nestingPlugins.ts';
import { getPointsDistance } from '../geometry/line.ts';
import { countOverlaps } from '../../testing/countOverlaps.ts';
import { drawSvg } from '../paint/drawSvg.ts';
import { getDiagramContent } from '../scene/diagramContent.ts';
import { createForces } from './forces.ts';
import { getForceSystem, readPlaces } from './forceSystem.ts';
import { describeGraph, type Graph } from './graph.ts';
import { createGraphScene } from './graphScene.ts';
import { hitGraph } from './hitGraph.ts';
import { getLinePoints, getLoop } from './lines.ts';

const { options } = createShopSource();
const describe = (document: Document, target = networkTarget) => {
  const source = { ...document, target, options };
  return describeGraph(source, getDiagramContent(source), undefined);
};
/**
 * Replaces the stored nodes only. Entities that aren't among them still get a node when the graph
 * is described.
 */
const withNodes = ({ model, layout }: Document, erd: readonly GraphNode[]): Document => ({
  model,
  layout: { ...layout, graphView: { erd, buckets: [], decorativeSymbols: [] } },
});
/**
 * Moves the nodes until they rest. No node is held, so the energy falls from 1 to the resting
 * 0.002 in about 150 ticks and the loop ends; with held nodes, it would stay at 0.2 and never get
 * there.
 */
const settle = (graph: Graph, lengths = new Map<string, number>()) => {
  const system = getForceSystem(graph, { lengths });
  const takeStep = createForces(system);
  let step = takeStep({ ticks: 1 });
  while (!step.isAtRest) step = takeStep({ ticks: 1 });
  return createGraphScene(graph, { places: readPlaces(system, step) });
};
const round = ({ x, y }: Point) => [Math.round(x), Math.round(y)];

// The line leaves the first centre towards 150,200, which is 250 away, so its start is at 50 / 250
// of that: 30,40. The larger circle takes over the 30, and the root of 100² - 30² is about 95,
// which gives 400 - 95 = 305.
test('both ends of a bent line lie on their circles, at the height that the smaller one gives', () => {
  const { start, middle, end } = getLinePoints({ x: 0, y: 0, radius: 50 }, { x: 0, y: 400, radius: 100 }, 150);
  expect([start, middle, end].map(round)).toEqual([
    [30, 40],
    [150, 200],
    [30, 305],
  ]);
});

// The points mirror each other at the level of the centre. The first and the last are about 50
// away from it, which is the radius.
test('a loop leaves its circle, bulges outwards and comes back', () => {
  expect(getLoop({ x: 0, y: 0, radius: 50 }, 0).map(round)).toEqual([
    [48, 15],
    [65, 34],
    [87, 22],
    [112, 0],
    [87, -22],
    [65, -34],
    [48, -15],
  ]);
});

test('each of the lines between two nodes, whichever way it leads, and each loop can be pressed by itself', () => {
  const scene = createGraphScene(
    describe(createNetwork(['a', 'b'], ['a one b', 'b back a', 'a two b', 'a self a', 'a again a'])),
  );
  // Pressing the middle of each edge has to find that very edge, which fails as soon as two of
  // them lie on top of each other.
  const hits = scene.edges.map(({ middle }) => hitGraph(scene, middle, 1));

  // A hit may also be a node or the canvas, which would show up as `false` in this list.
  expect(hits.map((hit) => hit.kind === 'edge' && hit.item.id)).toEqual(['one', 'back', 'two', 'self', 'again']);
  // The corner of a node's square is outside of its circle.
  expect(
    [
      { x: 450, y: 150 },
      { x: 497, y: 197 },
    ].map((point) => hitGraph(scene, point, 1).kind),
  ).toEqual(['node', 'canvas']);
});

test('an entity has a line to each of those that it lies in', () => {
  const { model, layout } = createNetwork(['a', 'b', 'c'], []);
  // `parentCollections` holds all the entities around `c`, and `parentCollection` just one of
  // them. Both lines must appear, and the one to `a` only once.
  const collections = model.collections?.map((entity) =>
    entity.id === 'c' ? { ...entity, parentCollection: 'a', parentCollections: ['a', 'b'] } : entity,
  );

  expect(describe({ model: { ...model, collections }, layout }, classesTarget).edges.map(({ id }) => id)).toEqual([
    'ca',
    'cb',
  ]);
});

test('a graph drops the nodes of what is gone, and gives new entities a free place among its own', () => {
  // The copy belongs to the relationship `one`, but that leads from `a` to `b` and isn't
  // recursive, so the copy has to go like the node without an entity.
  const stored = [
    { id: 'a', x: 1100, y: 100 },
    { id: 'gone', x: 0, y: 0 },
    { id: 'copy', originId: 'a', relationshipId: 'one', x: 0, y: 0 },
  ];
  expect(describe(withNodes(createNetwork(['a', 'b'], ['a one b']), stored)).layout.erd).toEqual([
    stored[0],
    { id: 'b', x: 1400, y: 100, size: 100 },
  ]);
});

test('forces give lines their lengths, part nodes that cover each other, and leave a pinned one alone', () => {
  // All four start at the same place, so whatever distance they have in the end comes from the
  // forces.
  const nodes = ['a', 'b', 'c', 'd'].map((id) => ({ id, x: 900, y: 900, isPined: id === 'a' }));
  // `usual` has no length of its own and takes the default, while `long` gets 500 below. No line
  // leads to `d`, so nothing but repulsion and collision parts it from the others.
  const graph = describe(withNodes(createNetwork(['a', 'b', 'c', 'd'], ['a usual b', 'a long c']), nodes));
  const placed = indexById(settle(graph, new Map([['long', 500]])).nodes);
  const [usual, long, loose] = ['b', 'c', 'd'].map((id) => getPointsDistance(placed.get('a')!, placed.get(id)!));

  expect(placed.get('a')).toMatchObject({ x: 900, y: 900 });
  // Other forces push the nodes a little off the exact lengths, so these are rounded to steps of
  // 20.
  expect([usual, long].map((length = 0) => Math.round(length / 20) * 20)).toEqual([300, 500]);
  expect(loose).toBeGreaterThan(100);
});

test('forces move a node off the line between two others, and out of a container that is not its own', () => {
  const network = createNetwork(['a', 'b', 'c'], ['a pinned b']);
  // The node `c` starts one unit below the line between the pinned ones, so it is clear to which
  // side it has to move.
  const nodes = [
    { id: 'a', x: 500, y: 900, isPined: true },
    { id: 'b', x: 1900, y: 900, isPined: true },
    { id: 'c', x: 1200, y: 901 },
  ];
  // The result keeps the order of the stored nodes, so the third one is `c`, and 900 is the level
  // of the other two.
  const getDistance = (document: Document) => (settle(describe(withNodes(document, nodes))).nodes[2]?.y ?? 0) - 900;
  const buckets = [{ id: 'container', name: 'container', collectionIds: ['a', 'b'] }];

  expect(getDistance(network)).toBeGreaterThan(60);
  // The container spans `a` and `b` and has a margin, so `c` has to move further than for the line
  // alone.
  expect(getDistance({ ...network, model: { ...network.model, buckets } })).toBeGreaterThan(150);
});

test('where all property boxes show, they cover neither nodes nor each other while there is room', () => {
  const nodes = [
    { id: 'a', x: 500, y: 500 },
    { id: 'b', x: 900, y: 500 },
  ];
  const graph = describe(withNodes(createNetwork(['a', 'b'], ['a one b', 'a two b']), nodes));
  const scene = createGraphScene({ ...graph, showsAllPropertyBoxes: true });

  // Two nodes and two edges have a box each, which makes four.
  expect([scene.boxes.length, countOverlaps([...scene.nodes, ...scene.boxes])]).toEqual([4, 0]);
});

test('a graph is drawn without a page, with its curves and the boxes that are asked for', () => {
  const svg = drawSvg({
    ...films,
    target: networkTarget,
    kind: 'graph',
    options: { ...options, general: { ...options.general, showPropertiesBoxes: true } },
  });

  // The validator returns an object with the error for a broken file, so the result has to be
  // compared with `true` itself.
  expect(XMLValidator.validate(svg)).toBe(true);
  // `Q` is the command for a quadratic curve in an SVG path.
  for (const part of ['>Person<', '>KNOWS<', '>since<', 'Q']) expect(svg).toContain(part);
});

test('pins hold nodes on the screen, and leave no mark on paper', () => {
  const draw = (isPined: boolean) =>
    drawSvg({
      ...withNodes(films, [{ id: 'Film', x: 0, y: 0, isPined }]),
      target: networkTarget,
      kind: 'graph',
      options,
    });
  // The place is the same in both drawings, so any difference would come from the pin.
  expect(draw(true)).toBe(draw(false));
});
