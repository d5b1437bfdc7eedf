import type { Breathe } from '../../common/breathe.ts';
import type { Point } from '../../model/layout.ts';

/** The boxes are represented by their indexes in these lists. */
interface ColumnsRequest {
  /** The heights of the boxes, each with the gap below it. */
  readonly heights: readonly number[];
  readonly neighbours: readonly (readonly number[])[];
  /** For each box, those of its neighbours that should stand further left. */
  readonly parents: readonly (readonly number[])[];
  /** For each box, the places where its lines to other containers end, relative to the centre of the columns. */
  readonly anchors: readonly (readonly Point[])[];
  readonly columnCount: number;
  /** The distance between the centres of two columns. */
  readonly columnWidth: number;
  /** The number of swaps that are tried for each box in a round. */
  readonly triesPerBox: number;
  readonly breathe: Breathe;
}

const rounds = 100;

/**
 * Returns the number of tries. Twice as many take twice the time, and avoid one crossing in twenty. A diagram of 800
 * boxes takes a tenth of a second, and smaller diagrams may take as long.
 */
export const getTriesPerBox = (boxesInDiagram: number): number => Math.max(14, Math.min(100, 11_000 / boxesInDiagram));

/**
 * Distributes boxes over columns of equal height so that their lines are short, which also avoids crossings. Boxes are
 * swapped when that shortens the lines, and sometimes when it doesn't, which gets rarer with time (simulated
 * annealing).
 * @returns the boxes of each column, from the top
 */
export const shortenLines = async (request: ColumnsRequest): Promise<readonly (readonly number[])[]> => {
  const cells = createCells(request);
  const { count, meanHeight } = cells;
  const cellSize = Math.sqrt(request.columnWidth * meanHeight);
  const hottest = 0.25 * Math.sqrt(count);
  const coldest = 0.1;
  const random = createFixedRandom();

  for (let round = 0; round < rounds; round += 1) {
    const progress = round / (rounds - 1);
    const heat = hottest * (coldest / hottest) ** progress;
    const weather = { heat: heat * cellSize, reach: Math.max(2, 0.7 * heat), friction: progress / 2, random };
    stackColumns(cells);
    for (let tries = 0; tries < request.triesPerBox; tries += 1) trySwaps(cells, weather);
    await request.breathe();
  }
  return Array.from(cells.columnHeights, (_, column) => [...getColumn(cells, column)].filter((box) => box < count));
};

/**
 * The state of the search. It is stored in typed arrays, since millions of swaps are tried. Additional cells contain
 * boxes without height and lines.
 */
interface Cells extends Pick<ColumnsRequest, 'columnCount' | 'columnWidth'> {
  readonly count: number;
  readonly rowCount: number;
  readonly meanHeight: number;
  /** The heights by box. */
  readonly heights: Float64Array;
  readonly neighbours: readonly Int32Array[];
  readonly parents: ColumnsRequest['parents'];
  readonly children: ColumnsRequest['parents'];
  readonly cellOf: Int32Array;
  /** The coordinates of the boxes, followed by those of the anchors, which are neighbours that never move. */
  readonly x: Float64Array;
  readonly y: Float64Array;
  /** The boxes by cell, column after column. */
  readonly boxAt: Int32Array;
  readonly columnHeights: Float64Array;
}

const createCells = (request: ColumnsRequest): Cells => {
  const { heights, neighbours, parents, anchors, columnCount, columnWidth } = request;
  const children: number[][] = heights.map(() => []);
  for (const [child, each] of parents.entries()) for (const parent of each) children[parent]?.push(child);
  const count = heights.length;
  const rowCount = Math.ceil(count / columnCount);
  const all = { length: rowCount * columnCount };
  const cellOf = Int32Array.from(all, (_, box) => (box % columnCount) * rowCount + Math.floor(box / columnCount));
  const boxAt = new Int32Array(all.length);
  for (const [box, cell] of cellOf.entries()) boxAt[cell] = box;
  const places: Point[] = Array.from(all, () => ({ x: 0, y: 0 }));
  const ends = Array.from(all, (_, box) =>
    Int32Array.from([...(neighbours[box] ?? []), ...(anchors[box] ?? []).map((anchor) => places.push(anchor) - 1)]),
  );

  return {
    count,
    rowCount,
    columnCount,
    columnWidth,
    meanHeight: heights.reduce((sum, height) => sum + height, 0) / count,
    heights: Float64Array.from(all, (_, box) => heights[box] ?? 0),
    neighbours: ends,
    parents,
    children,
    cellOf,
    x: Float64Array.from(places, ({ x }) => x),
    y: Float64Array.from(places, ({ y }) => y),
    boxAt,
    columnHeights: new Float64Array(columnCount),
  };
};

const getColumn = ({ boxAt, rowCount }: Cells, column: number): Int32Array =>
  boxAt.subarray(column * rowCount, (column + 1) * rowCount);

/**
 * Calculates the exact places of all boxes before each round. As their heights differ, swapping two boxes also moves
 * others.
 */
const stackColumns = (cells: Cells): void => {
  const { columnCount, columnWidth, heights, x, y, columnHeights } = cells;
  for (let column = 0; column < columnCount; column += 1) {
    const boxes = getColumn(cells, column);
    const columnHeight = boxes.reduce((sum, box) => sum + (heights[box] ?? 0), 0);
    columnHeights[column] = columnHeight;
    let top = -columnHeight / 2;
    for (const box of boxes) {
      const height = heights[box] ?? 0;
      x[box] = (column - (columnCount - 1) / 2) * columnWidth;
      y[box] = top + height / 2;
      top += height;
    }
  }
};

interface Weather {
  /** By how much a swap may lengthen the lines and still be likely. */
  readonly heat: number;
  /** The largest distance of a swap, in cells. */
  readonly reach: number;
  /** The cost of swapping boxes of different heights, since that moves other boxes. */
  readonly friction: number;
  readonly random: () => number;
}

/** Tries to swap each box with the one in another cell. */
const trySwaps = (cells: Cells, { heat, reach, friction, random }: Weather): void => {
  const { count, rowCount, columnCount, meanHeight, heights, cellOf, boxAt, columnHeights } = cells;
  for (let box = 0; box < count; box += 1) {
    const cell = cellOf[box] ?? 0;
    const from = Math.floor(cell / rowCount);
    const to = Math.floor(from + 0.5 + (2 * random() - 1) * reach);
    const row = Math.floor((cell % rowCount) + 0.5 + (2 * random() - 1) * reach);
    if (to < 0 || to >= columnCount || row < 0 || row >= rowCount) continue;

    const other = boxAt[to * rowCount + row] ?? 0;
    const growth = (heights[box] ?? 0) - (heights[other] ?? 0);
    const unevenness = from === to ? 0 : growth * (growth + (columnHeights[to] ?? 0) - (columnHeights[from] ?? 0));
    const lengthening = getLengthening(cells, box, other) + getLengthening(cells, other, box);
    const turning = from === to ? 0 : getTurning(cells, box, other);
    const cost = lengthening + turning + friction * Math.abs(growth) + unevenness / meanHeight;
    if (cost > 0 && random() > Math.exp(-cost / heat)) continue;

    swap(cells, box, other);
    columnHeights[to] = (columnHeights[to] ?? 0) + growth;
    columnHeights[from] = (columnHeights[from] ?? 0) - growth;
  }
};

/** Returns by how much the lines of a box get longer at the place of the other. */
const getLengthening = ({ neighbours, x, y }: Cells, box: number, other: number): number => {
  const ends = neighbours[box];
  if (!ends) return 0;
  const fromX = x[box] ?? 0;
  const fromY = y[box] ?? 0;
  const toX = x[other] ?? 0;
  const toY = y[other] ?? 0;
  let sum = 0;
  for (let index = 0; index < ends.length; index += 1) {
    const end = ends[index] ?? 0;
    if (end === other) continue;
    const endX = x[end] ?? 0;
    const endY = y[end] ?? 0;
    sum += getLength(toX - endX, toY - endY) - getLength(fromX - endX, fromY - endY);
  }
  return sum;
};

/** Returns the cost of lines that would no longer run to the right if the boxes were swapped. */
const getTurning = (cells: Cells, box: number, other: number): number => {
  const { x, columnWidth } = cells;
  const before = countTurned(cells, box) + countTurned(cells, other);
  swapValues(x, box, other);
  const after = countTurned(cells, box) + countTurned(cells, other);
  swapValues(x, box, other);
  return columnWidth * (after - before);
};

const countTurned = ({ x, parents, children }: Cells, box: number): number => {
  const place = x[box] ?? 0;
  let count = 0;
  for (const parent of parents[box] ?? []) count += getTurn(place - (x[parent] ?? 0));
  for (const child of children[box] ?? []) count += getTurn((x[child] ?? 0) - place);
  return count;
};

/** A line within a column is a compromise, one to the left is read the wrong way round. */
const getTurn = (distance: number): number => (distance > 0 ? 0 : distance === 0 ? 1 : 3);

/** `Math.hypot` is several times slower. */
const getLength = (x: number, y: number): number => Math.sqrt(x * x + y * y);

const swap = ({ cellOf, boxAt, x, y }: Cells, box: number, other: number): void => {
  const cell = cellOf[box] ?? 0;
  const otherCell = cellOf[other] ?? 0;
  boxAt[cell] = other;
  boxAt[otherCell] = box;
  cellOf[box] = otherCell;
  cellOf[other] = cell;
  swapValues(x, box, other);
  swapValues(y, box, other);
};

const swapValues = (values: Float64Array, one: number, other: number): void => {
  const value = values[one] ?? 0;
  values[one] = values[other] ?? 0;
  values[other] = value;
};

/** Creates a function that always returns the same numbers, so that the same model always gets the same arrangement. */
export const createFixedRandom = (): (() => number) => {
  const state = Int32Array.of(1);
  return () => (state[0] = (Math.imul(state[0] ?? 0, 1_664_525) + 1_013_904_223) | 0) / 2 ** 32 + 0.5;
};
