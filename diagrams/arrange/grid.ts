import type { Breathe } from '../../common/breathe.ts';
import type { Id } from '../../model/ids.ts';
import type { ErdBox, Point } from '../../model/layout.ts';
import { shortenLines } from './shortenLines.ts';
import { getBoundaries } from '../geometry/rectangles.ts';

/**
 * The distance between columns, which has room for lines and their marks. It is also the largest distance between boxes
 * in a column.
 */
export const columnGap = 85;
export const rowGap = 70;

/** The boxes at the two ends of a line. */
export type Link = readonly [Id, Id];

export interface GridRequest<Box> {
  readonly boxes: readonly Box[];
  /** Parents come first. */
  readonly links: readonly Link[];
  /** For each box, the places where its lines to other containers end, relative to the centre. */
  readonly anchors: ReadonlyMap<Id, readonly Point[]>;
  /** The wanted ratio of width to height. */
  readonly shape: number;
  /** Whether parents stand to the left of their children, as far as possible. */
  readonly hasParentsLeft?: boolean;
  readonly triesPerBox: number;
  readonly breathe: Breathe;
}

/** Arranges boxes in columns. Connected boxes are near each other, followed by the others in their order. */
export const arrangeInGrid = async <Box extends ErdBox>(request: GridRequest<Box>): Promise<readonly Box[]> => {
  const { boxes, shape } = request;
  const guessed = Math.sqrt(guessArea(boxes) / shape);
  const placed = await arrangeInHeight(request, guessed);
  const miss = getShape(placed) / shape;
  if (miss > 0.8 && miss < 1.25) return placed;

  // If the sizes of boxes differ a lot, the needed room differs from the sum of their areas.
  const again = await arrangeInHeight(request, guessed * Math.sqrt(miss));
  return Math.abs(Math.log(getShape(again) / shape)) < Math.abs(Math.log(miss)) ? again : placed;
};

/** Estimates the area of the boxes with the gaps between them. */
export const guessArea = (boxes: readonly ErdBox[]): number => {
  const spacing = getSpacing(boxes);
  return spacing.columnWidth * getStackHeight(boxes, spacing);
};

const getShape = (boxes: readonly ErdBox[]): number => {
  const { width = 1, height = 1 } = getBoundaries(boxes) ?? {};
  return width / height;
};

const arrangeInHeight = async <Box extends ErdBox>(
  request: GridRequest<Box>,
  height: number,
): Promise<readonly Box[]> => {
  const { boxes, links, anchors, hasParentsLeft, triesPerBox, breathe } = request;
  const neighbours = findNeighbours(links);
  const hasLines = ({ id }: ErdBox): boolean => neighbours.has(id) || anchors.has(id);
  const connected = boxes.filter(hasLines);
  const spacing = getSpacing(boxes);
  const places = new Map(connected.map(({ id }, place) => [id, place]));
  const parentsOf = Map.groupBy(hasParentsLeft ? links : [], ([, child]) => child);
  // If only a few of many boxes are connected, they stay together instead of forming one long column.
  const connectedHeight =
    height * Math.min(1, 1.45 * Math.sqrt(getStackHeight(connected, spacing) / getStackHeight(boxes, spacing)));
  const dealt =
    connected.length === 0
      ? []
      : await shortenLines({
          heights: connected.map((box) => box.height + spacing.gap),
          neighbours: connected.map(({ id }) => [...(neighbours.get(id) ?? [])].map((end) => places.get(end) ?? 0)),
          parents: connected.map(({ id }) =>
            (parentsOf.get(id) ?? []).flatMap(([parent]) => (parent === id ? [] : (places.get(parent) ?? []))),
          ),
          columnCount: Math.max(
            1,
            Math.min(connected.length, Math.ceil(getStackHeight(connected, spacing) / connectedHeight - 0.3)),
          ),
          anchors: connected.map(({ id }) => anchors.get(id) ?? []),
          columnWidth: spacing.columnWidth,
          triesPerBox,
          breathe,
        });
  const columns = dealt.map((column) => column.flatMap((place) => connected[place] ?? []));
  const loose = boxes.filter((box) => !hasLines(box));

  // Boxes without lines are placed where they aren't in the way of lines to other containers.
  const isDrawnRight = [...anchors.values()].flat().reduce((sum, { x }) => sum + Math.sign(x), 0) > 0;
  const filled = fillColumns({ columns, loose, height, spacing });
  const withLines = filled.slice(0, columns.length);
  const without = filled.slice(columns.length);

  return joinColumns(
    (isDrawnRight ? [...without, ...withLines] : filled).filter((column) => column.length > 0),
    spacing,
  );
};

const findNeighbours = (links: readonly Link[]): ReadonlyMap<Id, ReadonlySet<Id>> => {
  const neighbours = new Map<Id, Set<Id>>();
  for (const [one, other] of links) {
    if (one === other) continue;
    neighbours.set(one, (neighbours.get(one) ?? new Set<Id>()).add(other));
    neighbours.set(other, (neighbours.get(other) ?? new Set<Id>()).add(one));
  }
  return neighbours;
};

interface Spacing {
  readonly columnWidth: number;
  /** The distance between columns. */
  readonly aisle: number;
  /** The distance between boxes in a column. */
  readonly gap: number;
}

/** The least distance between columns, with just enough room for the marks at both ends of a line. */
const narrowestAisle = 50;

/** Returns the distances. They are smaller for low boxes, which would look lost between wide gaps. */
const getSpacing = (boxes: readonly ErdBox[]): Spacing => {
  const meanHeight = boxes.reduce((sum, { height }) => sum + height, 0) / Math.max(1, boxes.length);
  const aisle = Math.round(Math.max(narrowestAisle, Math.min(columnGap, meanHeight)));
  return {
    columnWidth: getUsualWidth(boxes) + aisle,
    aisle,
    gap: Math.round(Math.min(rowGap, Math.max(meanHeight / 5, Math.min(36, 0.6 * meanHeight)))),
  };
};

/** Returns the typical width of a column, which isn't affected by a single very wide box. */
const getUsualWidth = (boxes: readonly ErdBox[]): number =>
  boxes.map(({ width }) => width).toSorted((one, other) => one - other)[Math.floor(0.85 * boxes.length)] ?? 0;

const getStackHeight = (boxes: readonly ErdBox[], { gap }: Spacing): number =>
  boxes.reduce((sum, { height }) => sum + height + gap, 0);

type Columns<Box> = readonly (readonly Box[])[];

interface Filling<Box> {
  readonly columns: Columns<Box>;
  readonly loose: readonly Box[];
  readonly height: number;
  readonly spacing: Spacing;
}

/** Adds boxes without lines below the others as far as there is room, and then in separate columns. */
const fillColumns = <Box extends ErdBox>({ columns, loose, height, spacing }: Filling<Box>): Columns<Box> => {
  const filled = columns.map((column) => [...column]);
  let index = 0;
  let used = getStackHeight(filled[0] ?? [], spacing);
  for (const box of loose) {
    while (used > 0 && used + (index < columns.length ? box.height : box.height / 2) > height) {
      index += 1;
      used = getStackHeight(filled[index] ?? [], spacing);
    }
    (filled[index] ??= []).push(box);
    used += box.height + spacing.gap;
  }
  return filled;
};

/**
 * Places the columns beside each other. A box that is wider than its column only moves the boxes that it would touch.
 */
const joinColumns = <Box extends ErdBox>(columns: Columns<Box>, { aisle, gap }: Spacing): readonly Box[] => {
  // Beside a box that is wider than its column, the distance may be a little smaller.
  const getClearEdge = ({ x, width }: ErdBox): number => x + width + Math.min(60, aisle);
  const placed: Box[] = [];
  let reaching: readonly ErdBox[] = [];
  let left = 0;
  for (const column of columns) {
    let y = 0;
    const before = reaching;
    const boxes = column.map((box) => {
      const top = y;
      y += box.height + gap;
      const beside = before.filter((other) => other.y < y && other.y + other.height + gap > top);
      return { ...box, x: Math.max(left, ...beside.map(getClearEdge)), y: top };
    });
    placed.push(...boxes);
    const next = left + getUsualWidth(column) + aisle;
    reaching = [...reaching, ...boxes].filter((box) => getClearEdge(box) > next);
    left = next;
  }
  return placed;
};
