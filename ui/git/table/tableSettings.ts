import { createSlice } from '../../store/slice.ts';

/** How a person has arranged a table of the repository. Each is there again when its screen is. */
export interface TableSettings {
  /** The widths in pixels, by column. */
  readonly widths: Readonly<Record<string, number>>;
  readonly order?: TableOrder | undefined;
}

export interface TableOrder {
  readonly column: string;
  readonly direction: 'ascending' | 'descending';
}

declare module '../../store/state.ts' {
  interface WindowState {
    /** The settings by the id of the table. */
    readonly gitTables: Readonly<Record<string, TableSettings>>;
  }
}

export const untouchedTable: TableSettings = { widths: {} };

const gitTables = createSlice(
  'gitTables',
  {},
  {
    gitTableChanged: (state, { table, ...changes }: Partial<TableSettings> & { readonly table: string }) => ({
      ...state,
      [table]: { ...untouchedTable, ...state[table], ...changes },
    }),
  },
);

export const { gitTableChanged } = gitTables.actions;

/** A press on a title goes on from one order to the next: up, down, and as the rows came. */
export const getNextOrder = (order: TableOrder | undefined, column: string): TableOrder | undefined => {
  if (order?.column !== column) return { column, direction: 'ascending' };
  return order.direction === 'ascending' ? { column, direction: 'descending' } : undefined;
};

export interface SortableColumn<Row> {
  readonly id: string;
  /** What its rows are ordered by. Without it, they aren't. */
  readonly sortBy?: ((row: Row) => string) | undefined;
}

/** Rows without a value come last, whichever way the others run. */
export const sortRows = <Row>(
  rows: readonly Row[],
  columns: readonly SortableColumn<Row>[],
  order: TableOrder | undefined,
): readonly Row[] => {
  const sortBy = columns.find(({ id }) => id === order?.column)?.sortBy;
  if (!order || !sortBy) return rows;
  const sign = order.direction === 'ascending' ? 1 : -1;
  return rows
    .map((row) => ({ row, value: sortBy(row) }))
    .toSorted((a, b) => Number(!a.value) - Number(!b.value) || sign * collator.compare(a.value, b.value))
    .map(({ row }) => row);
};

const collator = new Intl.Collator('en', { numeric: true });
