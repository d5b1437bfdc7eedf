import { withoutSpelling } from '../expressions.ts';
import type { Named, Table } from '../provider.ts';

/**
 * A script that names no key leaves its name to the database, and any will do. To give a key another one, the server
 * would build its index again, and lock the table as long.
 */
export const keepNames = (old: Table, table: Table, isNameTaken: (name: string) => boolean): Table => {
  const adopt = <Item extends Named>(
    items: readonly Item[],
    standing: readonly Item[],
    tell: (item: Item) => string,
  ) => {
    const named = new Map(standing.map((item) => [tell(item), item.name]));
    return items.map((item) => {
      const name = item.name === '' ? (named.get(tell(item)) ?? '') : '';
      return name && !isNameTaken(name) ? { ...item, name } : item;
    });
  };
  return {
    ...table,
    keys: adopt(table.keys, old.keys, ({ keyType, parts }) =>
      JSON.stringify([keyType, ...parts.map(({ name }) => name.toLowerCase())]),
    ),
    checks: adopt(table.checks, old.checks, ({ expression }) => withoutSpelling(expression)),
  };
};
