import { memoize } from '../../../common/memoize.ts';
import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import type { PlacedItem } from '../../../diagrams/actions.ts';
import { createForces, type Forces } from '../../../diagrams/graph/forces.ts';
import type { Graph } from '../../../diagrams/graph/graph.ts';
import type { Places } from '../../../diagrams/graph/graphScene.ts';
import { getPointsDistance } from '../../../diagrams/geometry/line.ts';
import { getCentre, getPointBoundaries, moveBy } from '../../../diagrams/geometry/rectangles.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { GraphNode, Point } from '../../../model/layout.ts';

/** Where the items of a graph are while forces or the pointer move them. The store hears of it only at the end. */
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

/** Lists of nodes that forces have left so, and under which lines. Undo leads back to them, and nothing moves again. */
const rested = new WeakMap<readonly GraphNode[], string>();

const describeLinks = memoize(
  ({ layout, edges }: Graph): string => `${layout.defaultLinkLength} ${edges.map(({ from, to }) => from + to).join()}`,
);

const hasForces = ({ layout }: Graph): boolean => layout.forceLayout !== false;

/** A frame takes further ticks while it has time, but not so many that nobody can follow. */
const tickTime = 7;
const mostTicks = 3;
const energy = 0.6;

export const createMotion = ({ signal, onChange, onRest }: MotionSettings): Motion => {
  const lengths = new Map<Id, number>();
  let graph: Graph | undefined;
  let forces: Forces | undefined;
  let forced: Places = new Map();
  let held: { readonly places: Places; readonly isAlone: boolean } | undefined;
  let frame = 0;

  const start = (): void => {
    forces = graph && createForces(graph, { places: forced, lengths, energy });
    frame ||= requestAnimationFrame(tick);
  };

  const stop = (): void => {
    forces = undefined;
    forced = new Map();
  };

  const tick = (): void => {
    frame = 0;
    if (!forces) return;
    const end = performance.now() + tickTime;
    const most = held ? 1 : mostTicks;
    for (let count = 0; count < most && performance.now() < end && !held?.isAlone; count += 1) forces.tick();
    forced = forces.getPlaces();
    onChange();
    if (forces.isAtRest() && !held) rest();
    else frame = requestAnimationFrame(tick);
  };

  const rest = (): void => {
    if (!graph || !forces) return;
    const links = forces.isAtRest() ? describeLinks(graph) : undefined;
    const { x = 0, y = 0 } = getPointBoundaries([...forced.values()]) ?? {};
    const isFixed = graph.nodes.some(({ isPinned }) => isPinned);
    const getShift = (least: number): number => (isFixed ? 0 : Math.max(0, Math.round(erdConfig.padding - least)));
    const shift = { x: getShift(x), y: getShift(y) };
    const places = [...graph.annotations, ...graph.containers, ...list(forced)].map((place) => moveBy(place, shift));
    forces = undefined;
    const stored = onRest(places, shift);
    if (stored && links) rested.set(stored, links);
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
      if (forces && isSame) queueMicrotask(rest);
      else stop();
    } else if (rested.get(erd) === describeLinks(next) || next.nodes.length === 0) {
      stop();
    } else {
      // A node that an edit has put elsewhere begins there; the others go on from where they are.
      const isKept = (id: Id): boolean => {
        const [was, is] = [before, next].map((each) => indexById(each?.nodes).get(id));
        return was?.x === is?.x && was?.y === is?.y;
      };
      forced = new Map(forces ? [...forced].filter(([id]) => isKept(id)) : []);
      start();
    }
  };

  const getPlaces = (): Places => (held ? new Map([...forced, ...held.places]) : forced);

  const keepLengths = ({ nodes, edges }: Graph, moved: Places): void => {
    const places = getPlaces();
    const centres = new Map(nodes.map((node) => [node.id, getCentre({ ...node, ...places.get(node.id) })]));
    for (const { id, from, to } of edges) {
      const [one, other] = [centres.get(from), centres.get(to)];
      if (one && other && (moved.has(from) || moved.has(to))) lengths.set(id, getPointsDistance(one, other));
    }
  };

  signal.addEventListener('abort', () => {
    cancelAnimationFrame(frame);
    // Not while the page is being taken down.
    if (forced.size > 0) queueMicrotask(rest);
  });

  return {
    show,
    getPlaces,
    hold: (places, isAlone = false) => {
      held = { places, isAlone };
      if (graph && hasForces(graph) && !isAlone && graph.nodes.some(({ id }) => places.has(id))) {
        if (!forces) start();
        forces?.hold(places);
      } else onChange();
    },
    letGo: () => {
      if (graph && hasForces(graph) && held?.isAlone) keepLengths(graph, held.places);
      const places = list(getPlaces());
      held = undefined;
      if (forces) start();
      return places;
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
