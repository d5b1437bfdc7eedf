/*
 * Turns the demands attached to planned changes into statements that a provider writes to look for
 * rows that don't fit. Each demand is resolved to its table in both versions and to column pairs,
 * skipped if the old model already met it, and handed to the provider in the shape that its kind
 * needs. The answer decides whether the search opens the script or the demand is only named in a
 * comment. Tables come from one describer per run, built on an old model that is first filled up
 * with the unchanged parts of the present one.
 */
import { memoizeFew } from '../../../../common/memoize.ts';
import { getText, type TextKey } from '../../../../config/texts/getText.ts';
import type { Entity } from '../../../../model/entity.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { mapList } from '../../../../model/lists.ts';
import { describeTable } from '../describeTable.ts';
import { findNames, withoutSpelling } from '../expressions.ts';
import { isActive, listActiveNames } from '../lists.ts';
import { type Change, type DdlJob, type Demand, type Misfits, onlyLate, type RowValue } from '../provider.ts';
import type { ForeignKey, SchemaObject, Table } from '../sqlObjects.ts';
import { describeOne, findKey, type Jobs } from './jobs.ts';
import { isComputedAnew, needsValues } from './columnPairs.ts';
import { at, type Step } from './steps.ts';
import { nameFully } from '../order.ts';

/**
 * Begins the script with a search for rows that break a new type, key, check or foreign key. Such rows would stop it
 * halfway.
 */
export const refuseMisfits = (jobs: Jobs, changes: readonly Change[], tables: SortedEntities): readonly Step[] => {
  const { provider } = jobs.present;
  const describe = createDescriber(jobs, tables);
  const found = changes.flatMap(({ demand }) => {
    if (!demand) return [];
    const rows = describe(demand.kind === 'foreign key' ? demand.key.foreignTable.id : demand.tableId);
    // An entry is undefined where the outcome can't be foreseen. It stays in the list, because a
    // single one later makes the whole demand late.
    const values = listColumns(demand, rows.new).map((name) => findValue(rows, name));
    const { old: table } = rows;
    const isEmpty = values.some((value) => value && !value.old && needsValues(value, provider));
    const isForNewTable = demand.kind === 'foreign key' && !describe(demand.key.primaryTable.id).old;
    // A new or deactivated table has no rows to search, and a condition that held before can't be
    // broken by them. A key to a table that is yet to be created has no parent rows to compare
    // with at this point.
    if (!table?.isActivated || isEmpty || isForNewTable || isFulfilled(jobs, demand, rows)) return [];

    // In a repeatable script, a column without an old version may be there already from an earlier
    // run, so the provider is told which ones these are.
    const mayExist = jobs.present.isRepeatable ? values.flatMap((value) => (value && !value.old ? value.new : [])) : [];
    const refuse = (owner: Table, name: string) => {
      const asked = { table: owner, values, mayExist, message: write('SCRIPTS___MISFITS', [name]) };
      const misfits = describeMisfits(demand, asked, describe);
      // `onlyLate` is a marker that is compared by identity, here and in the grouping below. An
      // empty refusal means that there is nothing to search for, and the demand then appears in
      // neither list.
      const refusal = misfits ? provider.refuseMisfits(misfits) : onlyLate;
      return refusal.length > 0 ? [{ name, schema: table.schema, refusal }] : [];
    };
    // The rows in a table's history get the new types as well.
    const history = demand.kind === 'type' ? provider.findHistory(table) : undefined;
    // The history's own properties override those of the table, while the columns stay. So the
    // same values are searched a second time under the history's name.
    const past = history?.name ? { ...table, ...history } : undefined;
    return [...refuse(table, nameDemand(demand, rows.new)), ...(past ? refuse(past, nameDemand(demand, past)) : [])];
  });

  // `Object.groupBy` leaves out groups without members, hence the empty defaults.
  const { late = [], early = [] } = Object.groupBy(found, ({ refusal }) => (refusal === onlyLate ? 'late' : 'early'));
  const writeComment = (key: TextKey, listed: typeof found): readonly Step[] => {
    const statement = write(
      key,
      listed.map(({ name }) => name),
    );
    // One deactivated statement names all listed demands. It goes to the schema of the first, and
    // an empty list yields none.
    return listed.slice(0, 1).flatMap(({ schema }) => at(schema, [{ statement, isActivated: false }]));
  };
  return [
    ...writeComment('SCRIPTS___MISFITS', early),
    ...early.flatMap(({ schema, refusal }) => (refusal === onlyLate ? [] : at(schema, refusal))),
    ...writeComment('SCRIPTS___LATE_MISFITS', late),
  ];
};

/** The same for a foreign key to a table that the script has only created, right before the key is added. */
export const refuseOrphans = ({ present }: Jobs, key: ForeignKey): readonly Change[] => {
  const describeEnd = (end: SchemaObject, parts: ForeignKey['foreignKey']) => {
    const table = describeOne(present, end.id);
    const names = listActiveNames(parts);
    // The search runs when both tables have their new shape, so each column stands for its old and
    // its new version alike.
    const values = names.flatMap((name) => table.columns.filter((column) => column.name === name));
    return { table, values: values.map((column): RowValue => ({ old: column, new: column })) };
  };
  const child = describeEnd(key.foreignTable, key.foreignKey);
  const parent = describeEnd(key.primaryTable, key.primaryKey);
  const message = write('SCRIPTS___MISFITS', [`${nameFully(child.table)}.${key.name}`]);
  const refusal = present.provider.refuseMisfits({ ...child, message, kind: 'foreign key', parent });
  return refusal === onlyLate ? [] : refusal.map((change) => ({ ...change, isCheck: true }));
};

const write = (key: TextKey, names: readonly string[]): string => getText(key, { names: names.join(', ') });

interface Asked extends Pick<Misfits, 'table' | 'message' | 'mayExist'> {
  readonly values: readonly (RowValue | undefined)[];
}

const describeMisfits = (
  demand: Demand,
  { values, ...asked }: Asked,
  describe: (id: Id) => Rows,
): Misfits | undefined => {
  // One column that can't be judged beforehand is enough to give up the early search. Undefined
  // leads to `onlyLate` in the caller.
  if (!values.every((value) => value !== undefined)) return undefined;
  if (demand.kind === 'type') return { ...asked, values, kind: 'type' };
  if (demand.kind === 'key') {
    const rows = describe(demand.tableId);
    // The filter decides which rows count, so its columns must be as well known as those of the
    // key.
    const filtered = listNamed(demand.filter ?? '', rows.new).map((name) => findValue(rows, name));
    if (!filtered.every((value) => value !== undefined)) return undefined;
    return {
      ...asked,
      values,
      kind: 'key',
      filter: demand.filter ? { expression: demand.filter, values: filtered } : undefined,
    };
  }
  if (demand.kind === 'check') return { ...asked, values, kind: 'check', expression: demand.expression };

  const { primaryTable, primaryKey } = demand.key;
  const parent = describe(primaryTable.id);
  const referenced = listActiveNames(primaryKey).map((name) => findValue(parent, name));
  if (!referenced.every((value) => value !== undefined)) return undefined;
  // The parent may exist with its rows, although the script would create it.
  if (!parent.old && parent.new.properties.ifNotExist) return undefined;
  const standing = parent.old?.isActivated ? { table: parent.old, values: referenced } : undefined;
  return { ...asked, values, kind: 'foreign key', parent: standing };
};

/** The old and the new version of a table. One of them may be missing. */
interface Rows {
  /** Nothing for a new table. */
  readonly old: Table | undefined;
  readonly new: Table;
}

export interface SortedEntities {
  readonly created: readonly Entity[];
  /** The old versions of all tables that differ between the models. */
  readonly changed: readonly Entity[];
}

/** For a table that doesn't change, each model only has the parts that it needs itself. */
const createDescriber = ({ old, present }: Jobs, { created, changed }: SortedEntities): ((id: Id) => Rows) => {
  const { buckets = [], collections = [], definitions } = old.model;
  const unite = <Item extends { readonly id: Id }>(items: readonly Item[], others: readonly Item[] = []) => [
    ...items,
    ...others.filter(({ id }) => !indexById(items).has(id)),
  ];
  const model = {
    ...old.model,
    buckets: unite(buckets, present.model.buckets),
    collections: unite(
      mapList(collections, (entity) => {
        // Only an unchanged table is filled up with present columns: with a and b in the old model
        // and a and c in the present one, it gets a, b and c. In a changed table, a column missing
        // from the old model is really new and must stay missing.
        const now = indexById(changed).has(entity.id) ? undefined : indexById(present.model.collections).get(entity.id);
        return now ? { ...entity, properties: unite(entity.properties ?? [], now.properties) } : entity;
      }),
      present.model.collections,
    ),
    definitions: {
      ...(definitions ?? { id: 'definitions' }),
      properties: unite(definitions?.properties ?? [], present.model.definitions?.properties),
    },
  };
  const before: DdlJob = { ...old, model };
  return memoizeFew((id) => {
    const [standing, now] = [model, present.model].map((each) => indexById(each.collections).get(id));
    if (!standing || !now) throw new Error(`The delta model lacks the entity ${id}`);
    // The united model also contains new tables, so `created` has to hide them here. Otherwise
    // they would seem to have an old version with rows.
    return {
      old: indexById(created).has(id) ? undefined : describeTable(before, standing),
      new: describeTable(present, now),
    };
  });
};

const listColumns = (demand: Demand, table: Table): readonly string[] => {
  if (demand.kind === 'type') return [demand.name];
  if (demand.kind === 'key') return demand.columns;
  if (demand.kind === 'foreign key') return listActiveNames(demand.key.foreignKey);
  return listNamed(demand.expression, table);
};

const listNamed = (expression: string, table: Table): readonly string[] => {
  const names = findNames(expression);
  // `findNames` has to give small letters for this to match. The result keeps the table's spelling
  // and column order.
  return table.columns.map(({ name }) => name).filter((name) => names.has(name.toLowerCase()));
};

/** Nothing if only the server can tell: it computes the value, or may have the column from before it was switched off. */
const findValue = ({ old, new: table }: Rows, name: string): RowValue | undefined => {
  const column = table.columns.find((each) => each.name === name);
  // The name is looked up in the new version, then the id in the old one, so a renamed column
  // still finds its former self. A column without an old version is no obstacle.
  const standing = old?.columns.find(({ properties }) => properties.id === column?.properties.id);
  if (!column || (standing && (!isActive(standing) || isComputedAnew(standing, column)))) return undefined;
  return { old: standing, new: column };
};

/** Whether the old model had the same condition already. */
const isFulfilled = ({ renamed }: Jobs, demand: Demand, { old, new: table }: Rows): boolean => {
  if (demand.kind === 'type') return false;
  if (demand.kind === 'foreign key') {
    const { key } = demand;
    // `renamed` is the old model under new names, so a mere renaming doesn't make the key count as
    // new.
    const before = findKey(renamed, key.properties.id);
    return before !== undefined && before.isActivated && describePairs(before) === describePairs(key);
  }
  if (demand.kind === 'check') {
    const entity = indexById(renamed.model.collections).get(table.id);
    const checks = entity ? describeTable(renamed, entity).checks : [];
    const wanted = withoutSpelling(demand.expression);
    return checks.some((check) => check.isActivated && withoutSpelling(check.expression) === wanted);
  }
  const toIds = ({ columns }: Table, names: readonly string[]) =>
    columns.filter(({ name }) => names.includes(name)).map(({ properties }) => properties.id);
  // Ids are compared, since columns may have other names in the old table.
  const wanted = new Set(toIds(table, demand.columns));
  const { keys = [], indexes = [] } = old ?? {};
  const unique = [
    ...keys.filter(isActive).map(({ parts }) => parts),
    ...indexes
      .filter((index) => isActive(index) && index.properties['uniqueIndx'])
      .filter(({ filterExpression }) => !filterExpression || filterExpression === demand.filter)
      .map((index) => index.keys),
  ];
  // Uniqueness of some columns implies that of any larger set. An old key on a fulfils a new one
  // on a and b, but an old key on a and b doesn't fulfil one on a alone. A filtered index only
  // vouches for its own rows, so its filter must equal the demanded one.
  return unique.some((parts) => old && toIds(old, listActiveNames(parts)).every((id) => wanted.has(id)));
};

/**
 * The order of the columns counts, so the same pairs listed in another order are taken for a new
 * key and searched again.
 */
const describePairs = ({ foreignTable, foreignKey, primaryTable, primaryKey }: ForeignKey): string =>
  JSON.stringify([foreignTable.id, listActiveNames(foreignKey), primaryTable.id, listActiveNames(primaryKey)]);

const nameDemand = (demand: Demand, table: Table): string => {
  const name = demand.kind === 'foreign key' ? demand.key.name : demand.name;
  // A demand without a name is told apart by its columns, as in "(a, b)" after the table's name.
  return `${nameFully(table)}${name ? `.${name}` : ` (${listColumns(demand, table).join(', ')})`}`;
};
