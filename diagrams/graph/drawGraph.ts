/*
 * Prepares the scene of a graph once for a request, and returns its area with a function that
 * paints what is in sight on a given sheet.
 */
import type { Drawer } from '../drawing.ts';
import { getDiagramContent } from '../scene/diagramContent.ts';
import { getSight } from '../view.ts';
import { describeGraph } from './graph.ts';
import { createGraphScene } from './graphScene.ts';
import { searchAmong } from './hitGraph.ts';
import { paintGraph } from './paintGraph.ts';

/** Draws a graph with the stored places, since nothing moves on paper. */
export const drawGraph: Drawer = (request) => {
  const content = getDiagramContent(request, request.diagramId);
  // Containers hidden by the diagram stay hidden, and the request can only add more.
  const hidden = {
    hiddenObjects: request.hiddenObjects,
    hiddenContainers: [...(content.hiddenContainers ?? []), ...(request.hiddenContainers ?? [])],
  };
  const graph = describeGraph(request, { ...content, ...hidden }, request.diagramId);
  // A pin holds a node against the forces, which don't run here, so its mark would mean nothing.
  const nodes = graph.nodes.map((node) => ({ ...node, isPinned: false }));
  const { items, boundaries } = createGraphScene({ ...graph, nodes });
  const { find } = searchAmong(items);

  return { area: boundaries, paint: (sheet) => paintGraph(sheet, find(getSight(sheet.view, sheet.size)), graph) };
};
