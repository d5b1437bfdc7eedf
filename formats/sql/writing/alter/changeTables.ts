/*
 * Plans how the tables in the database become those of the model. Tables are first sorted by
 * whether they are there before and after; the pairs that are there on both sides are then ordered
 * by their names, and changeTable plans each of them. A table whose new name is only free after a
 * deletion has its whole plan put off. The names held back this way are collected during that
 * pass, and the lookups returned with the plans read them afterwards, as does the check for rows
 * without values.
 */
import { getText } from '../../../../config/texts/getText.ts';
import type { Entity } from '../../../../model/entity.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { type Delta, sortChanges } from '../../../delta/delta.ts';
import { appliesDrops } from '../../../writing/drops.ts';
import { describeObject } from '../describeTable.ts';
import { sortByNames, toNameKey, nameFully } from '../order.ts';
import type { DdlJob, RefusedRows } from '../provider.ts';
import type { SchemaObject, SqlView } from '../sqlObjects.ts';
import { type ChangedTable, changeTable, type NeededParts, type TableChanges } from './changeTable.ts';
import { freeNamesOfTable, listConstraintNames } from './constraintNames.ts';
import { describeOne, findEntity, type Jobs } from './jobs.ts';
import { withStandingNames } from './withStandingNames.ts';
import { at, type Step, withDrops } from './steps.ts';
import { joinObstacles, type Obstacle } from './obstacles.ts';

/**
 * The interim name is left out, since it is only settled when changeTables sorts all pairs by
 * name.
 */
interface SortedTables {
  readonly created: readonly Entity[];
  readonly dropped: readonly Entity[];
  readonly changed: readonly Omit<ChangedTable, 'interimName'>[];
}

/** Sorts tables by what happens to them. The database only has what is activated. */
export const sortTables = (jobs: Jobs, { entities }: Delta): SortedTables => {
  const { added, deleted, modified } = sortChanges(entities);
  const isThere = (job: DdlJob, { id }: Entity): boolean => describeObject(job, findEntity(job, id)).isActivated;
  // Activation decides: off before and on now means created, the reverse means dropped. If both
  // sides agree, the pair is changed, even when both are off, so later code has to check
  // isActivated itself.
  const groups = Object.groupBy(modified, ({ old, new: entity }) => {
    const wasThere = isThere(jobs.old, old);
    const isWanted = isThere(jobs.present, entity);
    return wasThere === isWanted ? 'changed' : isWanted ? 'created' : 'dropped';
  });
  return {
    created: [...added, ...(groups.created ?? []).map((each) => each.new)],
    dropped: [
      ...deleted.filter((entity) => isThere(jobs.old, entity)),
      ...(groups.dropped ?? []).map((each) => each.old),
    ],
    changed: (groups.changed ?? []).map(({ new: { id } }) => ({
      standing: describeOne(jobs.standing, id),
      renamed: describeOne(jobs.renamed, id),
      table: describeOne(jobs.present, id),
    })),
  };
};

export type TablesInChange = ReturnType<typeof changeTables>;

export interface StandingTables {
  readonly jobs: Jobs;
  readonly delta: Delta;
  readonly dropped: readonly Entity[];
  readonly pairs: SortedTables['changed'];
  readonly remadeTypes: ReadonlySet<Id>;
  /** What stays in the tables for the sake of foreign keys. */
  readonly needed: ReadonlyMap<Id, NeededParts>;
}

/** All existing tables, each behind those whose names it will have. */
export const changeTables = ({ jobs, delta, dropped, pairs, remadeTypes, needed }: StandingTables) => {
  const { standing, present } = jobs;
  /**
   * Redshift copies a table into another schema, without its keys. If something is deleted in it as well, it only moves
   * then.
   */
  const movesLater = (pair: (typeof pairs)[number]): boolean =>
    present.provider.holdsColumns === 'always' &&
    pair.standing.schema.name !== pair.table.schema.name &&
    changeTable(present, { ...pair, interimName: undefined }, remadeTypes).alter.some(({ losesData }) => losesData);
  // To find these tables, each candidate is planned once for trial, without an interim name, as
  // the order isn't known yet. Their new names then count as held, just like the names of dropped
  // tables.
  const moved = appliesDrops(present) ? pairs.filter(movesLater) : [];
  /** These names are only free once something is deleted. */
  const heldNames = new Set(
    [...dropped.map(({ id }) => describeOne(standing, id)), ...moved.map(({ table }) => table)].map(toKey),
  );
  const getNames = (pair: (typeof pairs)[number]) => ({ old: toKey(pair.standing), new: toKey(pair.table) });
  const taken = listConstraintNames(present, present.model.collections);
  // Order alone can't solve a swap, such as a to b and b to a; that is what the interim name is
  // for.
  const changed = sortByNames(pairs, getNames, [...heldNames]).map(({ item: pair, interimName, needsDrop }) => {
    // A table that waits also keeps its old name occupied. The set is complete only after this
    // loop, so isLate must not be asked before.
    if (needsDrop) heldNames.add(toKey(pair.standing));
    const isNameTaken = (name: string): boolean => name !== '' && taken.has(toNameKey(pair.standing.schema.name, name));
    // What waits until something is deleted stays for now.
    const freed = freeNamesOfTable(present, pair.standing, taken, pair.table.schema);
    const table = withStandingNames(present.provider, { old: pair.renamed, table: pair.table }, isNameTaken);
    // A table that waits as a whole has no state in between that later statements could refer to.
    // Without this value, changeTable writes its drops with the names that the table has at that
    // point.
    const later = needsDrop ? undefined : freeNamesOfTable(present, pair.renamed, taken, pair.standing.schema).table;
    const item = { ...pair, standing: freed.table, table, later };
    const given = { ...item, interimName, isNameTaken, needed: needed.get(table.id) };
    const changes = changeTable(present, given, remadeTypes);
    // The changes that free names are added after delayWhole, so it doesn't put them off. The plan
    // already starts from the table with the freed names.
    return { ...item, ...(needsDrop ? delayWhole(changes) : changes), freeNames: freed.changes };
  });
  return { changed, taken, ...examineTables({ jobs, delta }, changed, heldNames) };
};

/** Answers questions about the tables while they change. */
const examineTables = <Changed extends SortedTables['changed'][number] & TableChanges>(
  { jobs: { old, standing, present }, delta }: Pick<StandingTables, 'jobs' | 'delta'>,
  changed: readonly Changed[],
  heldNames: ReadonlySet<string>,
) => {
  const changes = new Map(changed.map((each) => [each.table.id, each]));
  const gone = indexById(sortChanges(delta.entities).deleted);

  // The table has to come with its new name: if b is to be created from a while a dropped b still
  // exists, the key of b is held and the table is late.
  const isLate = (table: SchemaObject, columns: ReadonlySet<string>): boolean =>
    heldNames.has(toKey(table)) || [...(changes.get(table.id)?.lateColumns ?? [])].some((name) => columns.has(name));
  const findObstacle = (table: SchemaObject, view: SqlView, usedColumns: ReadonlySet<string>): Obstacle | undefined => {
    const held = old.provider.holdsSources(view);
    if (held === 'nothing') return undefined;
    const now = indexById(present.model.collections).get(table.id);
    // The standing table already has the new name of its schema, and the present one also its own
    // new name. Comparing with both finds either kind of renaming; a table that the model no
    // longer has is only compared with the first.
    const names = [describeObject(standing, table.properties), ...(now ? [describeObject(present, now)] : [])];
    if (held === 'columns and names' && names.some((each) => toKey(each) !== toKey(table))) return 'change';
    if (gone.has(table.id)) return 'deletion';
    const columns = [...(changes.get(table.id)?.reshapedColumns ?? [])];
    return joinObstacles(
      columns.map(([name, obstacle]) => (usedColumns.has(name) || usedColumns.has('*') ? obstacle : undefined)),
    );
  };
  const findOtherColumns = ({ id }: SchemaObject): Obstacle | undefined => changes.get(id)?.otherColumns;
  // Columns that go with a deletion are still there until then, so they don't count as lacking.
  const lacksColumns = ({ id }: SchemaObject, columns: ReadonlySet<string>): boolean =>
    [...(changes.get(id)?.lostColumns ?? [])].some(([name, obstacle]) => obstacle === 'change' && columns.has(name));
  const changesLater = (id: Id, columns: ReadonlySet<string>): boolean => {
    const change = changes.get(id);
    if (!change) return false;
    const waits = ([, obstacle]: readonly [string, Obstacle]): boolean => obstacle === 'deletion';
    const remade = [...change.remadeColumns].filter(waits).map(([name]) => name);
    const late = [...change.lateColumns, ...change.narrowedColumns, ...remade];
    // Columns named one by one are compared with those that change late. With all columns shown,
    // any late one counts, and so does a column that is dropped later, because it disappears from
    // the result.
    return columns.has('*')
      ? late.length > 0 || [...change.lostColumns].some(waits)
      : late.some((name) => columns.has(name));
  };
  return { changes, isLate, changesLater, lacksColumns, findObstacle, findOtherColumns };
};

const toKey = ({ schema, name }: SchemaObject): string => toNameKey(schema.name, name);

/** The changes of a table that stays as it is until something is deleted. */
const delayWhole = (changes: TableChanges): TableChanges => {
  const delay = <Key>(obstacles: ReadonlyMap<Key, Obstacle>): ReadonlyMap<Key, Obstacle> =>
    new Map([...obstacles.keys()].map((key) => [key, 'deletion']));
  // Lookups tell what waits by the obstacle 'deletion', so moving the statements alone wouldn't
  // do. An obstacle that is absent stays absent. Late columns need no entry here, since the held
  // name already makes the table late.
  return {
    ...changes,
    release: withDrops(changes.release),
    freeName: withDrops(changes.freeName),
    alter: withDrops(changes.alter),
    constrain: withDrops(changes.constrain),
    remadeColumns: delay(changes.remadeColumns),
    lostColumns: delay(changes.lostColumns),
    reshapedColumns: delay(changes.reshapedColumns),
    otherColumns: changes.otherColumns && 'deletion',
    narrowedColumns: new Set([...changes.narrowedColumns, ...changes.remadeColumns.keys()]),
    referableKeys: new Map(
      [...changes.referableKeys].map(([columns, key]) => [
        columns,
        { ...key, obstacle: key.obstacle && 'deletion', isKept: true },
      ]),
    ),
  };
};

/**
 * Replaces user-defined types by plain ones in a table that stays in the database, although the model doesn't have it.
 */
export const replaceUserTypes = ({ standing: job, present }: Jobs, id: Id, types: ReadonlySet<Id>) => {
  const standing = describeOne(job, id);
  const columns = standing.columns.map((column) =>
    column.userType && types.has(column.userType.properties.id) ? { ...column, userType: undefined } : column,
  );
  // This compares by identity: columns without one of the types were passed through as the same
  // objects.
  const isFree = columns.every((column, place) => column === standing.columns[place]);
  const table = { ...standing, columns };
  // With the standing table as the renamed one too, nothing gets another name. Of the plan, only
  // the steps before and after the change of columns are used.
  const changes = changeTable(present, { standing, renamed: standing, table, interimName: undefined }, types);
  return { standing, release: isFree ? [] : changes.release, constrain: isFree ? [] : changes.constrain };
};

/**
 * Stops the script before it changes anything if rows lack required values. Only the database knows whether there are
 * rows.
 * @param isChecked whether the changes run that wait until something is deleted, and those that don't
 */
export const refuseRows = (
  { old, present }: Jobs,
  { changed, isLate }: TablesInChange,
  isChecked: (isWaiting: boolean) => boolean,
): readonly Step[] => {
  const write = (columns: string): string => getText('SCRIPTS___NEEDS_VALUES', { columns });
  const found = changed.flatMap(({ table, filledColumns, narrowedColumns }) => {
    const standing = describeOne(old, table.id);
    return filledColumns.flatMap((wanted) => {
      const key = wanted.name.toLowerCase();
      const isWaiting = isLate(table, new Set([key])) || narrowedColumns.has(key);
      if (!table.isActivated || !isChecked(isWaiting)) return [];
      const column = standing.columns.find(({ properties }) => properties.id === wanted.properties.id);
      const name = `${nameFully(table)}.${wanted.name}`;
      // There are three cases: a column unknown to the old model is simply new, an active one is
      // handed over, and a deactivated one may or may not be in the database, so it is left out
      // and marked instead.
      const mayExist = column !== undefined && !column.isActivated;
      const rows = { table: standing, column: mayExist ? undefined : column, wanted, mayExist, message: write(name) };
      const changes = [rows, ...findHistoryRows(present, rows, write)].flatMap(present.provider.refuseRows);
      return changes.length > 0 ? { name, steps: at(standing.schema, changes) } : [];
    });
  });
  const steps = found.flatMap((each) => each.steps);
  const note = { statement: write(found.map(({ name }) => name).join(', ')), isActivated: false };
  // One inactive note names all columns ahead of the checks, in the schema of the first step.
  // Without steps there is no schema to take, and the result is empty.
  return [...steps.slice(0, 1).flatMap(({ schema }) => at(schema, [note])), ...steps];
};

/** Rows in the history of a table need a value as well, unless the script can give them one. */
const findHistoryRows = (
  { provider }: DdlJob,
  rows: RefusedRows,
  write: (columns: string) => string,
): readonly RefusedRows[] => {
  const { table, column, wanted } = rows;
  const history = provider.findHistory(table);
  // A column that is new or may be missing skips the question whether its history can be filled,
  // so its past rows are examined too.
  if (!history?.name || (column && provider.fillHistory(wanted, history).length > 0)) return [];
  const past = { ...table, ...history };
  return [{ ...rows, table: past, message: write(`${nameFully(past)}.${wanted.name}`) }];
};
