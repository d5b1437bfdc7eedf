/*
 * Checks which print sources come out of two models, the shop and the shop overlaid with a small
 * graph network. Each source is flattened to one line of label and names, so the order is checked
 * too.
 */
import { expect, test } from 'vitest';
import { getDrawing } from '../../diagrams/drawing.ts';
import { createShopSource } from '../../testing/exampleShop.ts';
import { createNetwork, networkTarget } from '../../testing/graphPlugin.ts';
import { listPrintSources } from './sources.ts';

const shop = createShopSource();

test.each([
  {
    source: shop,
    expected: [
      'Model: Model',
      'ER Diagram View: overview',
      'Collection: customers, orders',
      'View: openOrders',
      'Definitions: Model Definitions',
    ],
  },
  {
    source: { ...shop, ...createNetwork(['Person'], ['Person KNOWS Person']), target: networkTarget },
    expected: ['Graph Diagram: Model', 'Model: Model', 'Entity: Person, KNOWS'],
  },
])('a model offers the diagrams that it has, and each can be drawn', ({ source, expected }) => {
  const sources = listPrintSources(source.target, source.model);
  expect(sources.map(({ label, diagrams }) => `${label}: ${diagrams.map(({ name }) => name).join(', ')}`)).toEqual(
    expected,
  );
  // Diagrams with an empty drawing are collected rather than counted, so a failure shows which
  // ones they are.
  expect(
    sources.flatMap(({ diagrams }) => diagrams).filter((diagram) => getDrawing({ ...source, ...diagram }).isEmpty),
  ).toEqual([]);
});
