import type { Column, Table } from './tables.ts';
import { getAbbreviation, isShortForm, listTails } from './words.ts';

/** The names of a model's tables. */
export interface TableNames {
  readonly whole: ReadonlySet<string>;
  /** The names, also without their first words. */
  readonly tails: ReadonlySet<string>;
  /** Finds the full names that these words may be short for. */
  readonly findLongForms: (words: readonly string[]) => readonly string[];
}

export const collectTableNames = (tables: readonly Pick<Table, 'name' | 'words'>[]): TableNames => {
  const distinct = [...new Map(tables.map((table) => [table.name, table])).values()];
  const byInitials = Map.groupBy(distinct, ({ words }) => getAbbreviation(words));
  const byBeginning = Map.groupBy(distinct, ({ name }) => name.slice(0, 3));
  const known = new Map<string, readonly string[]>();
  const search = (words: readonly string[], text: string): readonly string[] => {
    const inOneWord = words.length === 1 ? [byInitials.get(text), byBeginning.get(text.slice(0, 3))] : [];
    const candidates = new Set([byInitials.get(getAbbreviation(words)), ...inOneWord].flatMap((each) => each ?? []));
    const found = [...candidates].filter((table) => isShortForm(words, table.words));
    return found.length > mostLongForms ? [] : found.map(({ name }) => name);
  };

  return {
    whole: new Set(distinct.map(({ name }) => name)),
    tails: new Set(distinct.flatMap(({ words }) => listTails(words))),
    findLongForms: (words) => {
      const text = words.join(' ');
      const names = known.get(text) ?? search(words, text);
      known.set(text, names);
      return names;
    },
  };
};

/** An abbreviation of more names than this is ignored. */
const mostLongForms = 4;

/**
 * Whether a column is named after its own table: `order_id` is in `orders` and, unless another table matches better, in
 * `shop_order` and `order_header`.
 */
export const namesOwnTable = ({ stem }: Column, table: Table, names: TableNames): boolean => {
  const name = stem.join('');
  if (name === '' || names.whole.has(name)) return name !== '' && name === table.name;
  // Where names have the same prefix, a column belongs to `shop_product` rather than to `shop_cart_product`.
  const prefixed = `${table.words[0]}${name}`;
  if (table.name.endsWith(name)) return prefixed === table.name || !names.whole.has(prefixed);
  if (names.tails.has(name)) return false;

  // `dept_id` in `department_managers` stands for the departments, if there is such a table.
  const [shortest] = names.findLongForms(stem).toSorted((left, right) => left.length - right.length);
  if (shortest !== undefined && shortest.length < table.name.length) return false;
  return table.name.startsWith(name) || table.words.some((_, place) => isShortForm(stem, table.words.slice(place)));
};

export const namesOtherTable = (column: Column, table: Table, names: TableNames): boolean =>
  column.identifies !== undefined &&
  !namesOwnTable(column, table, names) &&
  (listTails(column.stem).some((tail) => tail !== table.name && names.tails.has(tail)) ||
    names.findLongForms(column.stem).some((name) => name !== table.name));
