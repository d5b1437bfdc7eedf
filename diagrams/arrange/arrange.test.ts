import Elk from 'elkjs/lib/elk.bundled.js';
import { expect, test } from 'vitest';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { intersects } from '../geometry/rectangles.ts';
import { getContainerRectangle } from '../layout/containers.ts';
import type { ErdBox } from '../../model/layout.ts';
import { arrangeBoxes, needsGrid, type ArrangeRequest } from './arrange.ts';
import { createArrangeInLayers } from './layers.ts';

const measures = { padding: 80 };
const createRequest = (count: number, containers: number): ArrangeRequest => {
  const boxes = Array.from({ length: count }, (_, index): ErdBox => ({
    id: `e${index}`,
    x: 0,
    y: 0,
    width: 240,
    height: 100 + (index % 7) * 40,
  }));
  const relationships = boxes.slice(containers).map((box, index): RelationshipRecord => ({
    id: `r${index}`,
    name: '',
    parentCollection: `e${index}`,
    childCollection: box.id,
  }));
  const buckets = Array.from({ length: containers }, (_, index) => ({
    id: `c${index}`,
    name: '',
    collectionIds: boxes.filter((_box, place) => place % containers === index).map(({ id }) => id),
  }));

  return {
    boxes,
    model: { buckets, relationships },
    features: { graphDB: false, nestedCollections: false },
    measures,
    arrangeInLayers: createArrangeInLayers(new Elk.default()),
  };
};

test.each([
  ['in layers', 30, 3],
  ['in a grid', 400, 3],
])('no boxes and no containers overlap, %s', async (_, count, containers) => {
  const request = createRequest(count, containers);
  const places = new Map((await arrangeBoxes(request)).map((place) => [place.id, place]));
  const boxes = request.boxes.map((box) => ({ ...box, ...places.get(box.id) }));
  const areas = (request.model.buckets ?? []).map(({ collectionIds = [] }) =>
    getContainerRectangle(
      boxes.filter(({ id }) => collectionIds.includes(id)),
      measures,
    )!,
  );
  const countOverlaps = (rectangles: readonly (typeof areas)[number][]): number =>
    rectangles.flatMap((one, index) => rectangles.slice(index + 1).filter((other) => intersects(one, other))).length;

  expect(places.size).toBe(count);
  expect([countOverlaps(boxes), countOverlaps(areas)]).toEqual([0, 0]);
  expect(Math.min(...areas.map(({ x }) => x))).toBeGreaterThanOrEqual(measures.padding);
});

test('on a graph, edges stand between the first of their entities and the next column', async () => {
  const request = createRequest(3, 1);
  const { relationships = [], buckets } = request.model;
  const edges = relationships.map(({ id }): ErdBox => ({ id, x: 0, y: 0, width: 120, height: 40 }));
  const places = await arrangeBoxes({
    ...request,
    boxes: [...request.boxes, ...edges],
    model: { buckets, relationships, graphConnections: edges.map(({ id }) => ({ id })) },
    features: { graphDB: true, nestedCollections: false },
  });
  const place = (wanted: string) => places.find(({ id }) => id === wanted)!;

  expect(relationships.map(({ id, parentCollection = '' }) => place(id).x - place(parentCollection).x)).toEqual([
    325, 325,
  ]);
});

const engines: readonly [number, number, boolean][] = [
  [51, 20, true],
  [50, 20, false],
  [9, 2, true],
  [8, 2, false],
  [3, 0, true],
];
test.each(engines)('%i boxes with %i relationships need a grid: %s', (boxes, relationships, expected) => {
  expect(needsGrid({ graphDB: false, nestedCollections: false, boxes, relationships })).toBe(expected);
  expect(needsGrid({ graphDB: true, nestedCollections: false, boxes, relationships })).toBe(true);
});
