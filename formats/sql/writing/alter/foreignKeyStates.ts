import { isEqual } from '../../../../common/records.ts';
import type { Entity } from '../../../../model/entity.ts';
import type { Field } from '../../../../model/field.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { canRefer } from '../../../../modelling/columnTypes/spellType.ts';
import { getNameInDatabase } from '../../../../modelling/items/idToNames.ts';
import { isReference } from '../../../../modelling/navigation.ts';
import type { Delta } from '../../../delta/delta.ts';
import { appliesDrops } from '../../../writing/drops.ts';
import { describeForeignKey } from '../describeTable.ts';
import { withoutSpelling } from '../expressions.ts';
import { isActive, listActiveNames } from '../lists.ts';
import type { Column, DdlJob, ForeignKey, SchemaObject, Table } from '../provider.ts';
import type { ChangedTable } from './changeTable.ts';
import type { TablesInChange } from './changeTables.ts';
import { toColumnsKey, type Wait } from './heldChanges.ts';
import type { Jobs } from './jobs.ts';
import { joinObstacles, type Obstacle } from './viewChanges.ts';

export interface Surroundings {
  readonly tables: TablesInChange;
  readonly dropped: readonly Entity[];
}

/** Decides for each foreign key what the changes of its tables mean for it. */
export const planForeignKeys = (jobs: Jobs, { entities }: Delta, surroundings: Surroundings) => {
  const { isDropped, findObstacle, isLost, findWaitOfKey, lacksKey, needsDrop, isNarrowedAlone } =
    examineEnds(surroundings);
  /** The key after all renames, and as it is in the new model. */
  const findVersions = (id: Id) => ({ renamed: findKey(jobs.renamed, id), next: findKey(jobs.present, id) });
  /** Whether the key is removed while one of its columns changes. */
  const isAway = (renamed: ForeignKey | undefined): boolean =>
    renamed !== undefined && findObstacle(renamed) === 'change';
  const isSame = (id: Id): boolean => {
    const { renamed, next } = findVersions(id);
    // A comment may say why a key lacks an action. In the database, such a key is like one without it.
    const write = (key: ForeignKey) =>
      `${key.isActivated} ${withoutSpelling(jobs.present.provider.createForeignKey(key).statement.replaceAll(/ \/\*.*?\*\//gs, ''))}`;
    if (!renamed || !next || write(renamed) !== write(next)) return false;
    // Another table may have taken the name.
    return renamed.foreignTable.id === next.foreignTable.id && renamed.primaryTable.id === next.primaryTable.id;
  };

  /**
   * Whether the key must wait until a person asks for a type that holds less. If it joined the same columns before,
   * both ends have the same type already.
   */
  const needsNarrowing = (key: ForeignKey): boolean => {
    const { renamed } = findVersions(key.properties.id);
    return isNarrowedAlone(key) && !(renamed && isEqual(nameEnds(renamed), nameEnds(key)));
  };
  const isInTheWay = ({ properties }: ForeignKey): boolean =>
    !findKey(jobs.present, properties.id) &&
    jobs.present.provider.isInTheWay(properties, jobs.present.model.relationships ?? []);
  /** Whether the key only changes once a person asks for the change that it depends on. */
  const waits = (key: ForeignKey): boolean => {
    const { renamed, next } = findVersions(key.properties.id);
    if (next && !next.fault) {
      const isStuck = findObstacle(next) === 'deletion' && isSame(key.properties.id);
      return findWaitOfKey(next) !== undefined || isStuck || (needsNarrowing(next) && !isAway(renamed));
    }
    if (isAway(renamed)) return false;
    return isLost(key) && !surroundings.tables.isNameTaken(key.foreignTable, key.name) && !isInTheWay(key);
  };

  /** Whether the parent only gets the referenced key after a person has changed it by hand. */
  const needsHandwork = (key: ForeignKey): boolean => findWaitOfKey(key) === 'handwork' || lacksKey(key);

  /** The existing key, if it is only removed while a column changes, and replaced later. */
  const findReturning = (id: Id): ForeignKey | undefined => {
    const { renamed, next } = findVersions(id);
    const isAwaited = isAway(renamed) && next && findWaitOfKey(next) === 'deletion' && !appliesDrops(jobs.present);
    const standing = findKey(jobs.standing, id);
    return isAwaited && renamed && standing ? nameForNow({ standing, renamed }, surroundings.tables) : undefined;
  };

  /** Whether one end keeps its old type in the database, which the other one doesn't have. */
  const keepsOtherType = (key: ForeignKey): boolean => {
    const [parents = [], children = []] = endsOf(key).map(({ id, table, names }) =>
      names.map((name) => findFutureColumn(jobs.present, surroundings.tables.changes.get(id), table, name)),
    );
    return children.some((child, place) => {
      const parent = parents[place];
      return child && parent && !canRefer(jobs.present.dialect, child, parent);
    });
  };

  /**
   * The reason why the key will be none, if that is a column's new type, which the database doesn't give it. Then the old
   * key still fits.
   */
  const findDelayedFault = (id: Id): string | undefined => {
    const { renamed, next } = findVersions(id);
    if (!next?.fault || !renamed?.isActivated || !isEqual(nameEnds(renamed), nameEnds(next))) return undefined;
    const isLasting = findObstacle(next) !== undefined || needsHandwork(next) || keepsOtherType(next);
    return isLasting ? undefined : next.fault;
  };

  return {
    findReturning,
    keepsOtherType,
    findDelayedFault,
    isKept: (id: Id): boolean => {
      const key = findKey(jobs.present, id);
      const stands = key !== undefined && findObstacle(key) === undefined && isSame(id);
      return stands || findDelayedFault(id) !== undefined;
    },
    waits,
    needsHandwork,
    isLate: (key: ForeignKey): boolean => needsDrop(key) || needsNarrowing(key) || waits(key),
    /**
     * The key is dropped with its table, and stays as long as the table does, unless another key replaces it or one of
     * its columns changes.
     */
    describeDrop: (key: ForeignKey) => {
      const gone = [key.foreignTable, key.primaryTable].filter(isDropped);
      const switchedOff = gone.filter(({ id }) => indexById(entities.new).has(id));
      const { renamed, next } = findVersions(key.properties.id);
      const mustGo = isAway(renamed) || isInTheWay(key) || (isLost(key) && appliesDrops(jobs.present));
      const hasSuccessor = next?.isActivated === true && !needsDrop(next);
      const isPossible = next?.isActivated === true || switchedOff.length === 0 || switchedOff.length < gone.length;
      return {
        losesData: (waits(key) && !findReturning(key.properties.id)) || (gone.length > 0 && !mustGo && !hasSuccessor),
        isActivated: mustGo || (isPossible && !(next && needsHandwork(next))),
      };
    },
  };
};

/** A column as it is after the script. Some databases don't change the type of one that they have. */
const findFutureColumn = (
  { provider }: DdlJob,
  changed: Pick<ChangedTable, 'renamed' | 'table'> | undefined,
  { properties: { properties = [] } }: SchemaObject,
  name: string,
): Field | undefined => {
  const isMeant = (column: Column): boolean => column.name.toLowerCase() === name;
  const column = changed?.table.columns.find(isMeant);
  if (!changed || !column) {
    const field = properties.find((each) => getNameInDatabase(each).toLowerCase() === name);
    return isReference(field) ? undefined : field;
  }
  const old = changed.renamed.columns.find(({ properties: { id } }) => id === column.properties.id);
  const difference = old && isActive(old) && provider.hydrateAlterColumn({ old, new: column }, changed.table);
  if (!difference || difference.types.old === difference.types.new) return column.properties;

  const isChanged = provider
    .alterColumn(difference, changed.table)
    .some((change) => isActive(change) && change.statement.includes(difference.types.new));
  return isChanged ? column.properties : old.properties;
};

/** The key with the names that its tables and columns have as long as nothing is deleted. */
const nameForNow = (
  { standing, renamed }: Readonly<Record<'standing' | 'renamed', ForeignKey>>,
  { changes, isLate }: TablesInChange,
): ForeignKey => {
  const choose = (end: 'primary' | 'foreign') => {
    const table = renamed[`${end}Table`];
    // The whole table waits for its name.
    if (isLate(table, new Set())) return { table: standing[`${end}Table`], parts: standing[`${end}Key`] };
    const late = changes.get(table.id)?.lateColumns;
    const parts = renamed[`${end}Key`].map((part, place) =>
      late?.has(part.name.toLowerCase()) ? (standing[`${end}Key`][place] ?? part) : part,
    );
    return { table, parts };
  };
  const [primary, foreign] = [choose('primary'), choose('foreign')];
  return {
    ...renamed,
    primaryTable: primary.table,
    primaryKey: primary.parts,
    foreignTable: foreign.table,
    foreignKey: foreign.parts,
  };
};

/** Answers questions about the tables and columns at both ends of a key. */
const examineEnds = ({ tables, dropped }: Surroundings) => {
  const { changes } = tables;
  const isDropped = ({ id }: SchemaObject): boolean => indexById(dropped).has(id);

  return {
    isDropped,
    /** Set if one of its columns or the referenced key changes. */
    findObstacle: (key: ForeignKey): Obstacle | undefined =>
      joinObstacles(
        endsOf(key).flatMap(({ id, names }) => names.map((name) => changes.get(id)?.remadeColumns.get(name))),
      ),
    /** Whether one of its columns will be dropped, but stays until a person asks for that. */
    isLost: (key: ForeignKey): boolean =>
      endsOf(key).some(({ id, names }) => names.some((name) => changes.get(id)?.lostColumns.get(name) === 'deletion')),
    /** Whether the parent only gets the referenced key after a person has asked for it. */
    findWaitOfKey: ({ primaryTable, primaryKey }: ForeignKey): Wait | undefined =>
      changes.get(primaryTable.id)?.lateKeys.get(toColumnsKey(primaryKey.map(({ name }) => name))),
    /** Whether it refers to columns that are no longer a key of their own. */
    lacksKey: ({ primaryTable, primaryKey }: ForeignKey): boolean => {
      const table = changes.get(primaryTable.id)?.table;
      return table !== undefined && !listUniqueColumns(table).includes(toColumnsKey(listActiveNames(primaryKey)));
    },
    /** Whether something must be deleted before both tables have their names and these columns. */
    needsDrop: (key: ForeignKey): boolean =>
      endsOf(key).some(({ table, names }) => isDropped(table) || tables.isLate(table, new Set(names))),
    /** Whether only one end keeps its old type until a person asks for a type that holds less. */
    isNarrowedAlone: (key: ForeignKey): boolean => {
      const [parent, child] = endsOf(key).map(({ id, names }) =>
        names.some((name) => changes.get(id)?.narrowedColumns.has(name)),
      );
      return parent !== child;
    },
  };
};

const listUniqueColumns = ({ columns, keys, indexes }: Table): readonly string[] =>
  [
    ...columns.filter(({ isPrimaryKey, isUnique }) => isPrimaryKey || isUnique).map((column) => [column]),
    ...keys.filter(isActive).map(({ parts }) => parts),
    ...indexes.filter((index) => isActive(index) && index.properties['uniqueIndx']).map((index) => index.keys),
  ].map((parts) => toColumnsKey(listActiveNames(parts)));

export const findKey = (job: DdlJob, id: Id): ForeignKey | undefined => {
  const relationship = indexById(job.model.relationships).get(id);
  return relationship && describeForeignKey(job, relationship);
};

export const nameEnds = (key: ForeignKey) => endsOf(key).map(({ id, names }) => [id, ...names]);

/** The parent, then the child, with the names of the joined columns in small letters. */
export const endsOf = ({ primaryTable, primaryKey, foreignTable, foreignKey }: ForeignKey) =>
  [
    { table: primaryTable, parts: primaryKey },
    { table: foreignTable, parts: foreignKey },
  ].map(({ table, parts }) => ({ table, id: table.id, names: parts.map(({ name }) => name.toLowerCase()) }));
