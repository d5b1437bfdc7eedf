import type { Column, Table } from './tables.ts';
import { listTails, resembles } from './words.ts';

/** What the tables of a model are called. */
export interface TableNames {
  readonly whole: ReadonlySet<string>;
  /** Also without their first words. */
  readonly tails: ReadonlySet<string>;
}

export const collectTableNames = (tables: readonly Table[]): TableNames => ({
  whole: new Set(tables.map(({ name }) => name)),
  tails: new Set(tables.flatMap(({ words }) => listTails(words))),
});

/** `order_id` does in `orders` and, unless another table has a better claim, in `shop_order` and `order_header`. */
export const namesOwnTable = ({ stem }: Column, table: Table, { whole, tails }: TableNames): boolean => {
  const name = stem.join('');
  if (name === '' || whole.has(name)) return name !== '' && name === table.name;
  if (table.name.endsWith(name)) return true;

  return (
    !tails.has(name) && (table.name.startsWith(name) || listTails(table.words).some((tail) => resembles(name, tail)))
  );
};

export const namesOtherTable = (column: Column, table: Table, names: TableNames): boolean =>
  column.identifies !== undefined &&
  !namesOwnTable(column, table, names) &&
  listTails(column.stem).some((tail) => tail !== table.name && names.tails.has(tail));
