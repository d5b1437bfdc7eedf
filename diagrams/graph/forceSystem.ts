import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { Id } from '../../model/ids.ts';
import type { ForceSystem, Step } from './forces.ts';
import type { Graph } from './graph.ts';
import { usualLinkLength } from './graphLayout.ts';
import type { Places } from './graphScene.ts';
import type { Body } from './tidyForces.ts';

interface Beginning {
  /** The places of nodes, if they differ from those in the graph. */
  readonly places?: Places | undefined;
  /** The lengths of lines that a person has changed, by edge. */
  readonly lengths?: ReadonlyMap<Id, number>;
  readonly energy?: number;
}

/** Returns the data that the forces need from a graph. */
export const getForceSystem = (graph: Graph, { places, lengths, energy = 1 }: Beginning = {}): ForceSystem => {
  const { nodes, edges, layout, findContainer } = graph;
  const usualLength = Number(layout.defaultLinkLength) || usualLinkLength;
  const bodies = nodes.map((node): Body => {
    const { id, objectId, isPinned } = node;
    const radius = node.width / 2;
    const corner = isPinned ? node : (places?.get(id) ?? node);
    const x = corner.x + radius;
    const y = corner.y + radius;
    return { id, radius, containerId: findContainer(objectId), x, y, vx: 0, vy: 0, ...(isPinned && { fx: x, fy: y }) };
  });
  const indexes = new Map(nodes.map(({ id }, index) => [id, index]));
  const links = edges
    .map(({ id, from, to }) => ({
      source: indexes.get(from) ?? 0,
      target: indexes.get(to) ?? 0,
      length: lengths?.get(id) ?? usualLength,
    }))
    .filter(({ source, target }) => source !== target);
  // Without pinned nodes, the whole graph can be moved back onto the canvas afterwards.
  const wall = nodes.some(({ isPinned }) => isPinned) ? erdConfig.padding : undefined;

  return { bodies, links, usualLength, wall, energy };
};

export const readPlaces = ({ bodies }: ForceSystem, { corners }: Step): Places =>
  new Map(bodies.map(({ id }, index) => [id, { x: corners[2 * index] ?? 0, y: corners[2 * index + 1] ?? 0 }]));
