/**
 * Assigns a different column to each row, so that the sum of the costs is as low as possible (the Hungarian method).
 * Where there are more rows than columns, rows without a column get -1.
 */
export const assignCheapest = (costs: readonly (readonly number[])[]): readonly number[] => {
  const width = costs[0]?.length ?? 0;
  const rows = costs.map((ofRow): Row => ({ costs: ofRow, potential: 0 }));
  const columns = Array.from({ length: Math.max(width, rows.length) }, (_, place): Column => ({ place, potential: 0 }));
  for (const row of rows) addRow(row, columns);

  return rows.map((row) => columns.findIndex((column) => column.row === row && column.place < width));
};

interface Row {
  readonly costs: readonly number[];
  potential: number;
}

interface Column {
  readonly place: number;
  potential: number;
  row?: Row | undefined;
}

/** The cheapest known path to a column, through the row of the previous one. */
interface Way {
  readonly column: Column;
  cost: number;
  before?: Way;
}

/** Finds the cheapest path to a free column, and moves each row on that path to the next column. */
const addRow = (added: Row, columns: readonly Column[]): void => {
  const open = new Set(columns.map((column): Way => ({ column, cost: Infinity })));
  const reached: Column[] = [];
  let last: Way = { column: { place: -1, potential: 0, row: added }, cost: 0 };
  for (let { row } = last.column; row; row = last.column.row) {
    reached.push(last.column);
    for (const way of open) {
      const cost = (row.costs[way.column.place] ?? 0) - row.potential - way.column.potential;
      if (cost < way.cost) Object.assign(way, { cost, before: last });
    }
    last = [...open].reduce((best, way) => (way.cost < best.cost ? way : best));
    open.delete(last);
    for (const way of open) way.cost -= last.cost;
    for (const column of reached) {
      column.potential -= last.cost;
      if (column.row) column.row.potential += last.cost;
    }
  }
  for (let way = last; way.before; way = way.before) way.column.row = way.before.column.row;
};
