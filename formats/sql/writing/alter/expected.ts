import { shortenList } from '../../../../common/shortenList.ts';
import { getText } from '../../../../config/texts/getText.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { describeSchema } from '../describeTable.ts';
import { isActive } from '../lists.ts';
import { toNameKey } from '../order.ts';
import type { Change, ExpectedColumn, Schema, Table } from '../provider.ts';
import { describeOne, type Jobs } from './jobs.ts';
import { at, type Step } from './steps.ts';
import { nameFully } from './viewChanges.ts';

/** Marks changes that drop or rename an object of the old model. */
export const expecting = (changes: readonly Change[], id: unknown, isExpected = true): readonly Change[] =>
  isExpected ? changes.map((change) => ({ ...change, expects: String(id) })) : changes;

/**
 * Begins the script with a check that everything exists which it drops or renames. Otherwise a second run, also after
 * one that stopped halfway, could drop what has just got that name.
 */
export const refuseOtherDatabases = (jobs: Jobs, changes: readonly Change[]): readonly Step[] => {
  const { model } = jobs.old;
  const ids = new Set<Id | undefined>(changes.map(({ expects }) => expects));
  const schemas = (model.buckets ?? []).flatMap(({ id }) => (ids.has(id) ? describeSchema(jobs.old, id) : []));
  const changed = (model.collections ?? [])
    .filter(({ id, properties = [] }) => ids.has(id) || properties.some((field) => ids.has(field.id)))
    .map(({ id }) => ({ old: describeOne(jobs.old, id), new: findPresent(jobs, id) }));
  const tables = changed.filter(({ old }) => ids.has(old.id));
  const used = changed.flatMap((table) => expectColumns(table, ids));
  const isUsed = ({ table, name }: ExpectedColumn): boolean =>
    used.some((each) => each.table.id === table.id && each.name === name);
  // A column that is counted twice would never be found often enough.
  const columns = [...used, ...distinguishTables(tables).filter((column) => !isUsed(column))];

  const schemasByDatabase = Map.groupBy(
    [...schemas, ...tables.map(({ old }) => old.schema), ...columns.map(({ table }) => table.schema)],
    ({ databaseName }) => databaseName,
  );
  return [...schemasByDatabase.values()].flatMap(([first]) => {
    const isHere = ({ databaseName }: Schema): boolean => databaseName === first?.databaseName;
    const expected = {
      schemas: schemas.filter(isHere),
      tables: tables.flatMap(({ old }) => (isHere(old.schema) ? old : [])),
      columns: columns.filter(({ table }) => isHere(table.schema)),
    };
    const names = [
      ...expected.schemas.map(({ name }) => name),
      ...expected.tables.map(nameFully),
      ...expected.columns.map(({ table, name }) => `${nameFully(table)}.${name}`),
    ];
    const message = getText('SCRIPTS___OTHER_DATABASE', { names: shortenList(names).join(', ') });
    return first ? at(first, jobs.present.provider.refuseOtherDatabase({ ...expected, message })) : [];
  });
};

interface ChangedTable {
  readonly old: Table;
  readonly new: Table | undefined;
}

const findPresent = ({ present }: Jobs, id: Id): Table | undefined =>
  indexById(present.model.collections).has(id) ? describeOne(present, id) : undefined;

/** Columns that exchange their names all exist afterwards, but in another order. */
const expectColumns = ({ old: table, new: present }: ChangedTable, ids: ReadonlySet<Id | undefined>) => {
  const names = new Map(present?.columns.map(({ name, properties }) => [properties.id, name.toLowerCase()]));
  const columns = table.columns.filter((column) => isActive(column) && ids.has(column.properties.id));
  const exchanged = findExchanged(
    columns.map((column) => ({ item: column, old: column.name.toLowerCase(), new: names.get(column.properties.id) })),
  ).map(({ item }) => item);
  return columns.map((column): ExpectedColumn => {
    const place = exchanged.indexOf(column);
    return { table, name: column.name, follower: place < 0 ? undefined : exchanged[place + 1]?.name };
  });
};

/** Tables that exchange their names are recognized by a column that the next one of the name lacks. */
const distinguishTables = (tables: readonly ChangedTable[]): readonly ExpectedColumn[] => {
  const toKey = ({ schema, name }: Table): string => toNameKey(schema.name, name);
  const named = tables.map((table) => ({ item: table, old: toKey(table.old), new: table.new && toKey(table.new) }));
  return findExchanged(named).flatMap(({ item: { old: table }, heir }) => {
    const others = new Set(heir.new?.columns.map(({ name }) => name.toLowerCase()));
    const own = table.columns.find((column) => isActive(column) && !others.has(column.name.toLowerCase()));
    return own ? { table, name: own.name } : [];
  });
};

interface Renamed<Item> {
  readonly item: Item;
  readonly old: string;
  readonly new: string | undefined;
}

/** The items that pass on their names in a circle, each with the one that gets its name. */
const findExchanged = <Item>(
  all: readonly Renamed<Item>[],
): readonly { readonly item: Item; readonly heir: Item }[] => {
  const heirs = new Map(all.map((each) => [each.new, each]));
  return all.flatMap((each) => {
    const heir = heirs.get(each.old);
    const passed = new Set<Renamed<Item> | undefined>();
    let next = heir;
    while (next && next !== each && !passed.has(next)) {
      passed.add(next);
      next = heirs.get(next.old);
    }
    return heir && heir !== each && next === each ? { item: each.item, heir: heir.item } : [];
  });
};
