import type { Point } from '../../../model/layout.ts';
import type { HistoryRow } from './historyPage.ts';

/** The commits of a page as dots in lanes, and the lines from each to its parents. */
export interface HistoryGraph {
  readonly dots: readonly GraphDot[];
  readonly lines: readonly GraphLine[];
  readonly laneCount: number;
}

interface GraphDot {
  readonly lane: number;
  readonly color: number;
  /** The changes that aren't committed yet. */
  readonly isOpen: boolean;
}

interface GraphLine {
  /** `x` counts lanes, and `y` rows: centres are whole numbers. */
  readonly points: readonly Point[];
  readonly color: number;
  readonly isOpen: boolean;
}

interface Edge {
  readonly from: number;
  readonly lane: number;
  readonly color: number | undefined;
}

/**
 * Each lane waits for the commit that its line leads to. A line to a commit of a later page runs out of this one, unless
 * the rows are `isNarrowed`: then nobody knows whether that commit ever comes.
 */
export const layOutGraph = (rows: readonly HistoryRow[], { isNarrowed = false } = {}): HistoryGraph => {
  const shown = new Set(rows.map(({ commitHash }) => commitHash));
  const lanes: (string | undefined)[] = [];
  const edges = new Map<string, Edge[]>();
  const dots: GraphDot[] = [];
  const lines: GraphLine[] = [];
  const findFree = () => {
    const free = lanes.indexOf(undefined);
    return free < 0 ? lanes.length : free;
  };
  const addLine = ({ from, lane, color }: Edge, end: Point, endColor: number) => {
    const start = dots[from];
    if (!start) return;
    lines.push({
      points: bend({ x: start.lane, y: from }, lane, end),
      color: color ?? endColor,
      isOpen: start.isOpen,
    });
  };

  rows.forEach((row, index) => {
    const hash = row.commitHash ?? '';
    const waiting = hash ? lanes.indexOf(hash) : -1;
    const lane = waiting < 0 ? findFree() : waiting;
    const dot = { lane, color: row.commitHash === null ? 0 : row.color, isOpen: row.commitHash === null };
    dots.push(dot);
    for (const edge of edges.get(hash) ?? []) addLine(edge, { x: lane, y: index }, dot.color);
    edges.delete(hash);
    lanes.forEach((wanted, each) => {
      if (wanted === hash) lanes[each] = undefined;
    });

    row.parents.forEach((parent, position) => {
      if (isNarrowed && !shown.has(parent)) return;
      const known = lanes.indexOf(parent);
      const isOwn = position === 0;
      const next = isOwn ? lane : known < 0 ? findFree() : known;
      lanes[next] = parent;
      const edge = { from: index, lane: next, color: isOwn ? dot.color : undefined };
      edges.set(parent, [...(edges.get(parent) ?? []), edge]);
    });
  });
  for (const waiting of edges.values()) {
    for (const edge of waiting) addLine(edge, { x: edge.lane, y: rows.length - 0.5 }, dots[edge.from]?.color ?? 0);
  }
  // A commit without a line has a dot all the same.
  return { dots, lines, laneCount: Math.max(lanes.length, ...dots.map(({ lane }) => lane + 1)) };
};

/** The points of a line that enters its lane in the row after its start, and leaves it in the row of its end. */
const bend = (start: Point, lane: number, end: Point): readonly Point[] => {
  const rows = new Set([start.y + 1, Math.ceil(end.y) - 1]);
  const between = [...rows].filter((y) => y > start.y && y < end.y);
  return [start, ...between.map((y) => ({ x: lane, y })), end];
};
