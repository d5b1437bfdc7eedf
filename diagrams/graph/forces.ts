import {
  forceCenter,
  forceCollide,
  forceLink,
  forceManyBody,
  forceSimulation,
  forceX,
  forceY,
  type SimulationNodeDatum,
} from 'd3-force';
import { erdConfig } from '../../config/defaults/diagramConstants.ts';
import type { Id } from '../../model/ids.ts';
import type { Point } from '../../model/layout.ts';
import type { Graph } from './graph.ts';
import { usualLinkLength } from './graphLayout.ts';
import type { Places } from './graphScene.ts';

/** Nodes that push each other away, and lines that pull them together. It has no clock: whoever shows it ticks. */
export interface Forces {
  readonly tick: () => void;
  readonly isAtRest: () => boolean;
  /** Keeps nodes where the pointer has them, and all others awake. */
  readonly hold: (places: Places) => void;
  readonly getPlaces: () => Places;
}

interface ForcesRequest {
  /** Where nodes are, if not where the graph says. */
  readonly places?: Places | undefined;
  /** Of lines that a person stretched, by edge. */
  readonly lengths?: ReadonlyMap<Id, number>;
  /** From 0 to 1: how much may change. */
  readonly energy?: number;
}

/** By its centre. */
interface Body extends SimulationNodeDatum {
  readonly id: Id;
  readonly radius: number;
  x: number;
  y: number;
}

const ticksToRest = 150;
const restingEnergy = 0.002;
const heldEnergy = 0.2;
const gap = 12;
/** Without it, what hangs on no line would drift away a little farther with each run. */
const gravity = 0.02;

export const createForces = (
  { nodes, edges, layout }: Graph,
  { places, lengths, energy = 1 }: ForcesRequest = {},
): Forces => {
  const length = Number(layout.defaultLinkLength) || usualLinkLength;
  const bodies = nodes.map((node): Body => {
    const radius = node.width / 2;
    const corner = node.isPinned ? node : (places?.get(node.id) ?? node);
    const [x, y] = [corner.x + radius, corner.y + radius];
    return { id: node.id, radius, x, y, ...(node.isPinned && { fx: x, fy: y }) };
  });
  const links = edges
    .filter(({ from, to }) => from !== to)
    .map(({ id, from, to }) => ({ source: from, target: to, length: lengths?.get(id) ?? length }));
  const getMean = (axis: 'x' | 'y'): number => bodies.reduce((sum, body) => sum + body[axis], 0) / bodies.length;
  const [centreX, centreY] = [getMean('x'), getMean('y')];
  // The lines of a large graph press its middle together: it takes more to keep nodes apart there.
  const charge = (length ** 2 / 150) * Math.min(3, 1 + bodies.length / 100);
  const simulation = forceSimulation(bodies)
    .stop()
    .alpha(energy)
    .alphaMin(restingEnergy)
    .alphaDecay(1 - restingEnergy ** (1 / ticksToRest))
    .force('charge', forceManyBody().strength(-charge).theta(1.2))
    .force(
      'link',
      forceLink<Body, (typeof links)[number]>(links)
        .id(({ id }) => id)
        .distance((link) => link.length),
    )
    .force(
      'collision',
      forceCollide<Body>(({ radius }) => radius + gap),
    )
    .force('x', forceX(centreX).strength(gravity))
    .force('y', forceY(centreY).strength(gravity));
  // Without pins the whole graph can be shifted back onto the canvas afterwards, in its own shape.
  const hasWalls = nodes.some(({ isPinned }) => isPinned);
  // Lines pull harder at their lonelier end: the whole graph would wander out of sight.
  if (!hasWalls) simulation.force('centre', forceCenter(centreX, centreY));

  return {
    tick: () => {
      simulation.tick();
      for (const body of hasWalls ? bodies : []) {
        if (body.fx !== undefined) continue;
        body.x = Math.max(body.x, erdConfig.padding + body.radius);
        body.y = Math.max(body.y, erdConfig.padding + body.radius);
      }
    },
    isAtRest: () => simulation.alpha() < restingEnergy,
    hold: (held) => {
      simulation.force('centre', null).alphaTarget(heldEnergy).alpha(Math.max(heldEnergy, simulation.alpha()));
      for (const body of bodies) {
        const place = held.get(body.id);
        if (place) Object.assign(body, { fx: place.x + body.radius, fy: place.y + body.radius });
      }
    },
    getPlaces: () => new Map(bodies.map(({ id, x, y, radius }): [Id, Point] => [id, { x: x - radius, y: y - radius }])),
  };
};
