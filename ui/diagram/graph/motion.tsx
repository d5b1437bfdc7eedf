import { memoize } from '../../../common/memoize.ts';
import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import type { PlacedItem } from '../../../diagrams/actions.ts';
import { getForceSystem, readPlaces } from '../../../diagrams/graph/forceSystem.ts';
import type { Graph } from '../../../diagrams/graph/graph.ts';
import type { Places } from '../../../diagrams/graph/graphScene.ts';
import { getPointsDistance } from '../../../diagrams/geometry/line.ts';
import { getCentre, getPointBoundaries, moveBy } from '../../../diagrams/geometry/rectangles.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { GraphNode, Point } from '../../../model/layout.ts';
import { createForcesRunner, type AskForStep } from './forcesRunner.tsx';

/**
 * Where the items of a graph are while forces or the pointer move them. The store gets their places only at the end.
 */
export interface Motion {
  readonly show: (graph: Graph) => void;
  readonly getPlaces: () => Places;
  /** With `isAlone` the other nodes stand still, and the lines keep the lengths that they have at the end. */
  readonly hold: (places: Places, isAlone?: boolean) => void;
  /** Ends a gesture, and answers where everything is that has moved. */
  readonly letGo: () => readonly PlacedItem[];
  readonly cancel: () => void;
  readonly isRunning: () => boolean;
  /** Neither forces nor the pointer move anything. */
  readonly isStill: () => boolean;
}

interface MotionSettings {
  readonly signal: AbortSignal;
  readonly onChange: () => void;
  /** Stores places, which were shifted by so much onto the canvas. Answers the stored nodes. */
  readonly onRest: (places: readonly PlacedItem[], shift: Point) => readonly GraphNode[] | undefined;
}

/**
 * Lists of nodes that forces have brought to rest, and the lines that they had then. When undo leads back to one,
 * nothing moves again.
 */
const rested = new WeakMap<readonly GraphNode[], string>();

const describeLinks = memoize(
  ({ layout, edges }: Graph): string => `${layout.defaultLinkLength} ${edges.map(({ from, to }) => from + to).join()}`,
);

const hasForces = ({ layout }: Graph): boolean => layout.forceLayout !== false;

/** One run of the forces, from a change of the graph to their rest. */
interface Run {
  readonly ask: AskForStep;
  isAtRest: boolean;
}

/** Soon at rest, but not so fast that nobody can follow. */
const ticksInFrame = 2;
/** A small edit shouldn't shuffle a graph that a person knows. */
const energies = { anew: 0.6, afterEdit: 0.2 };
const noPlaces: Places = new Map();

export const createMotion = ({ signal, onChange, onRest }: MotionSettings): Motion => {
  const lengths = new Map<Id, number>();
  let graph: Graph | undefined;
  const runForces = createForcesRunner(signal);
  let forces: Run | undefined;
  let forced = noPlaces;
  let energy = energies.anew;
  let held: { readonly places: Places; readonly isAlone: boolean } | undefined;
  /** Since the last frame. */
  let isChanged = false;
  let frame = 0;

  const start = (): void => {
    if (!graph) return;
    const system = getForceSystem(graph, { places: forced, lengths, energy });
    const run: Run = {
      isAtRest: false,
      ask: runForces(system, (step) => {
        if (forces !== run) return;
        run.isAtRest = step.isAtRest;
        forced = readPlaces(system, step);
        isChanged = true;
      }),
    };
    forces = run;
    frame ||= requestAnimationFrame(tick);
  };

  const stop = (): void => {
    forces = undefined;
    forced = noPlaces;
  };

  const tick = (): void => {
    frame = 0;
    if (!forces) return;
    if (!held && !forces.isAtRest) forces.ask({ ticks: ticksInFrame });
    else if (held?.isAlone === false) forces.ask({ ticks: 1, held: held.places });
    if (isChanged) onChange();
    isChanged = false;
    if (forces.isAtRest && !held) finish();
    else frame = requestAnimationFrame(tick);
  };

  const finish = (): void => {
    if (!graph || !forces) return;
    const links = forces.isAtRest ? describeLinks(graph) : undefined;
    const { x = 0, y = 0 } = getPointBoundaries([...forced.values()]) ?? {};
    const isFixed = graph.nodes.some(({ isPinned }) => isPinned);
    const getShift = (least: number): number => (isFixed ? 0 : Math.max(0, Math.round(erdConfig.padding - least)));
    const shift = { x: getShift(x), y: getShift(y) };
    const places = [...graph.annotations, ...graph.containers, ...list(forced)].map((place) => moveBy(place, shift));
    forces = undefined;
    const stored = onRest(places, shift);
    if (stored && links) rested.set(stored, links);
    // If nothing has moved, no new graph comes that would show the end.
    if (!signal.aborted) onChange();
  };

  const show = (next: Graph): void => {
    const before = graph;
    graph = next;
    if (before === next) return;
    const { erd } = next.layout;
    const isSame = before?.layout.erd === erd && describeLinks(before) === describeLinks(next);
    if (isSame && hasForces(before) === hasForces(next)) {
      if (!forces) stop();
    } else if (!hasForces(next)) {
      // Switched off in the middle of a run, the nodes stay where they are.
      if (forces && isSame) queueMicrotask(finish);
      else stop();
    } else if (rested.get(erd) === describeLinks(next) || next.nodes.length === 0) {
      stop();
    } else {
      // A node that an edit has put elsewhere begins there; the others go on from where they are.
      const isKept = (id: Id): boolean => {
        const [was, is] = [before, next].map((each) => indexById(each?.nodes).get(id));
        return was?.x === is?.x && was?.y === is?.y;
      };
      const isSettled =
        before && hasForces(before) && before.layout.defaultLinkLength === next.layout.defaultLinkLength;
      if (!isSettled) energy = energies.anew;
      else if (!forces)
        energy = next.nodes.filter(({ id }) => !isKept(id)).length > 3 ? energies.anew : energies.afterEdit;
      forced = new Map(forces ? [...forced].filter(([id]) => isKept(id)) : []);
      start();
    }
  };

  const getPlaces = (): Places => (held ? new Map([...forced, ...held.places]) : forced);

  const updateLengths = ({ nodes, edges }: Graph, moved: Places): void => {
    const places = getPlaces();
    const centres = new Map(nodes.map((node) => [node.id, getCentre({ ...node, ...places.get(node.id) })]));
    for (const { id, from, to } of edges) {
      const one = centres.get(from);
      const other = centres.get(to);
      if (one && other && (moved.has(from) || moved.has(to))) lengths.set(id, getPointsDistance(one, other));
    }
  };

  signal.addEventListener('abort', () => {
    cancelAnimationFrame(frame);
    // Runs after the page has been taken down, and not during that.
    if (forced.size > 0) queueMicrotask(finish);
  });

  return {
    show,
    getPlaces,
    hold: (places, isAlone = false) => {
      held = { places, isAlone };
      energy = energies.afterEdit;
      if (!forces && graph && hasForces(graph) && !isAlone && graph.nodes.some(({ id }) => places.has(id))) start();
      // While forces run, each of their frames shows it.
      if (forces) isChanged = true;
      else onChange();
    },
    letGo: () => {
      if (graph && hasForces(graph) && held?.isAlone) updateLengths(graph, held.places);
      const places = getPlaces();
      held = undefined;
      if (forces) {
        forced = places;
        start();
      }
      return list(places);
    },
    cancel: () => {
      held = undefined;
      stop();
      onChange();
    },
    isRunning: () => forces !== undefined,
    isStill: () => !forces && !held,
  };
};

const list = (places: Places): readonly PlacedItem[] => [...places].map(([id, { x, y }]) => ({ id, x, y }));
