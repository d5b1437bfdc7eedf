import { withoutSpelling } from '../../expressions.ts';
import type { DdlProvider, ExistingConstraint } from '../../provider.ts';
import type { Check, Key, Named, Table } from '../../sqlObjects.ts';

/**
 * Keys and checks get the name of the existing one, unless a person has named them. A model that was read from a
 * database has the names that the server made up, and another one has none: both mean the same. If a key got another
 * name, the server would build its index again, and lock the table meanwhile.
 */
export const withExistingNames = (
  { isGeneratedName }: DdlProvider,
  { old, table }: Readonly<Record<'old' | 'table', Table>>,
  isNameTaken: (name: string) => boolean,
): Table => {
  const withNames = <Item extends Named>(
    items: readonly Item[],
    existing: readonly Item[],
    describe: (item: Item) => readonly [kind: ExistingConstraint['kind'], content: string],
  ) => {
    const named = new Map(existing.map((item) => [describe(item).join(), item.name]));
    return items.map((item) => {
      const [kind, content] = describe(item);
      const name = named.get([kind, content].join());
      const isOpen = item.name === '' || isGeneratedName({ kind, name: item.name });
      return isOpen && name !== undefined && !isNameTaken(name) ? { ...item, name } : item;
    });
  };
  return {
    ...table,
    keys: withNames<Key>(table.keys, old.keys, ({ keyType, parts }) => [
      keyType,
      JSON.stringify(parts.map(({ name }) => name.toLowerCase())),
    ]),
    checks: withNames<Check>(table.checks, old.checks, ({ expression }) => ['CHECK', withoutSpelling(expression)]),
  };
};
