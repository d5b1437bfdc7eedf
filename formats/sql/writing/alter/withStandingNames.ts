import { withoutSpelling } from '../expressions.ts';
import type { Named, Table } from '../provider.ts';

/**
 * Keys without a name in the model get the existing one's name. If a key got another name, the server would build its
 * index again, and lock the table meanwhile.
 */
export const withStandingNames = (old: Table, table: Table, isNameTaken: (name: string) => boolean): Table => {
  const withNames = <Item extends Named>(
    items: readonly Item[],
    standing: readonly Item[],
    describe: (item: Item) => string,
  ) => {
    const named = new Map(standing.map((item) => [describe(item), item.name]));
    return items.map((item) => {
      const name = item.name === '' ? (named.get(describe(item)) ?? '') : '';
      return name && !isNameTaken(name) ? { ...item, name } : item;
    });
  };
  return {
    ...table,
    keys: withNames(table.keys, old.keys, ({ keyType, parts }) =>
      JSON.stringify([keyType, ...parts.map(({ name }) => name.toLowerCase())]),
    ),
    checks: withNames(table.checks, old.checks, ({ expression }) => withoutSpelling(expression)),
  };
};
