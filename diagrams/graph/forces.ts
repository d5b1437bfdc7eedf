import { forceCenter, forceCollide, forceLink, forceManyBody, forceSimulation, forceX, forceY } from 'd3-force';
import type { Id } from '../../model/ids.ts';
import type { Point } from '../../model/layout.ts';
import { forceGroups, forceOffLines, type Body, type Link } from './tidyForces.ts';

/**
 * Nodes that repel each other, and lines that pull them together. This is plain data, so that it can be sent to a
 * worker.
 */
export interface ForceSystem {
  readonly bodies: readonly Body[];
  /** The connected bodies, by their indexes. */
  readonly links: readonly Link[];
  readonly usualLength: number;
  /** The least coordinate of bodies, which keeps them on the canvas. */
  readonly wall?: number | undefined;
  /** The strength of the movement, from 0 to 1. */
  readonly energy: number;
}

export interface StepRequest {
  readonly ticks: number;
  /** The corners of nodes that are being dragged. As long as there are any, the others keep moving. */
  readonly held?: ReadonlyMap<Id, Point> | undefined;
}

export interface Step {
  /** The corners of the bodies: x and y of each. */
  readonly corners: Float64Array;
  readonly isAtRest: boolean;
}

const ticksToRest = 150;
const restingEnergy = 0.002;
const heldEnergy = 0.2;
const gap = 12;
/** Without this force, parts that aren't connected would move a little further away in each run. */
const gravity = { usual: 0.02, lonely: 0.05 };
/**
 * The largest graph to tidy. In larger ones, lines and containers cross anyway, and comparing each of them with each
 * node takes too long.
 */
const mostTidied = 150;

/** Creates the forces. They move by one step for each call, so that the caller decides about the speed. */
export const createForces = (system: ForceSystem): ((request: StepRequest) => Step) => {
  const bodies = system.bodies.map((body) => ({ ...body }));
  const simulation = createSimulation({ ...system, bodies });
  const { wall = -Infinity } = system;

  return ({ ticks, held }) => {
    if (held) simulation.force('centre', null).alphaTarget(heldEnergy).alpha(Math.max(heldEnergy, simulation.alpha()));
    for (const body of bodies) {
      const place = held?.get(body.id);
      if (place) [body.fx, body.fy] = [place.x + body.radius, place.y + body.radius];
    }
    simulation.tick(ticks);

    const corners = new Float64Array(2 * bodies.length);
    for (const [index, body] of bodies.entries()) {
      body.x = body.fx ?? Math.max(body.x, wall + body.radius);
      body.y = body.fy ?? Math.max(body.y, wall + body.radius);
      corners[2 * index] = body.x - body.radius;
      corners[2 * index + 1] = body.y - body.radius;
    }
    return { corners, isAtRest: simulation.alpha() < restingEnergy };
  };
};

const createSimulation = ({ bodies, links, usualLength, wall, energy }: ForceSystem) => {
  const getMean = (axis: 'x' | 'y'): number => bodies.reduce((sum, body) => sum + body[axis], 0) / bodies.length;
  const centreX = getMean('x');
  const centreY = getMean('y');
  // In a large graph, lines press the nodes in the middle together, so stronger forces are needed to separate them.
  const charge = (usualLength ** 2 / 150) * Math.min(3, 1.6 + bodies.length / 100);
  const pull = forceLink<Body, Link>(links.map((link) => ({ ...link }))).distance(({ length }) => length);
  const collision = forceCollide<Body>(({ radius }) => radius + gap);
  const linked = new Set(links.flatMap(({ source, target }) => [source, target]));
  const getGravity = (_: unknown, index: number): number => (linked.has(index) ? gravity.usual : gravity.lonely);
  const simulation = forceSimulation([...bodies])
    .stop()
    .alpha(energy)
    .alphaMin(restingEnergy)
    .alphaDecay(1 - restingEnergy ** (1 / ticksToRest))
    .force('charge', forceManyBody().strength(-charge).theta(1.2))
    .force('link', pull)
    .force('collision', collision)
    .force('x', forceX(centreX).strength(getGravity))
    .force('y', forceY(centreY).strength(getGravity));
  // Lines pull more strongly at ends with few other lines, which would slowly move the whole graph away.
  if (wall === undefined) simulation.force('centre', forceCenter(centreX, centreY));
  if (bodies.length <= mostTidied)
    simulation.force('lines', forceOffLines(bodies, links)).force('groups', forceGroups(bodies));

  return simulation;
};
