import { getText } from '../../../../config/texts/getText.ts';
import type { Entity } from '../../../../model/entity.ts';
import type { Field } from '../../../../model/field.ts';
import { indexById } from '../../../../model/indexById.ts';
import { canRefer } from '../../../../modelling/columnTypes/spellType.ts';
import { nameInSmallLetters } from '../../../../modelling/items/idToNames.ts';
import { isReference } from '../../../../modelling/navigation.ts';
import { listEmptyingActions } from '../../../../modelling/relationships/keyActions.ts';
import { isActive, listActiveNames } from '../lists.ts';
import type { DdlJob } from '../provider.ts';
import type { Column, ForeignKey, Schema, SchemaObject } from '../sqlObjects.ts';
import type { ChangedTable, TableChanges } from './changeTable.ts';
import type { TablesInChange } from './changeTables.ts';
import { changesType } from './columnPairs.ts';
import { freeNameOfKey } from './constraintNames.ts';
import { withoutActions } from './judgedKeys.ts';
import { toColumnsKey, type Wait } from './heldChanges.ts';
import { joinObstacles, type Obstacle } from './obstacles.ts';

export interface Surroundings {
  readonly tables: TablesInChange;
  readonly dropped: readonly Entity[];
}

/** Answers questions about the tables and columns at both ends of a key. */
export const examineEnds = (job: DdlJob, { tables, dropped }: Surroundings) => {
  const { changes } = tables;
  const isDropped = ({ id }: SchemaObject): boolean => indexById(dropped).has(id);
  const findKey = ({ primaryTable, primaryKey }: ForeignKey) =>
    changes.get(primaryTable.id)?.referableKeys.get(toColumnsKey(listActiveNames(primaryKey)));

  const listObstacles = (key: ForeignKey): readonly (Obstacle | undefined)[] => [
    ...endsOf(key).flatMap(({ id, names }) => names.map((name) => changes.get(id)?.remadeColumns.get(name))),
    findKey(key)?.obstacle,
  ];

  return {
    isDropped,
    /** Set if one of its columns or the referenced key changes. */
    findObstacle: (key: ForeignKey): Obstacle | undefined => joinObstacles(listObstacles(key)),
    /** Whether one of these changes once something is deleted, maybe for a second time. */
    changesLater: (key: ForeignKey): boolean =>
      listObstacles(key).includes('deletion') ||
      findKey(key)?.goesLater === true ||
      endsOf(key).some(({ id, names }) => {
        const { remadeColumns, narrowedColumns } = changes.get(id) ?? {};
        return names.some((name) => remadeColumns?.has(name) && narrowedColumns?.has(name));
      }),
    /** Whether one of its columns will be dropped, but stays until a person asks for that. */
    isLost: (key: ForeignKey): boolean =>
      endsOf(key).some(({ id, names }) => names.some((name) => changes.get(id)?.lostColumns.get(name) === 'deletion')),
    /** Whether the parent only gets the referenced key after a person has asked for it. */
    findWaitOfKey: ({ primaryTable, primaryKey }: ForeignKey): Wait | undefined =>
      changes.get(primaryTable.id)?.referableKeys.get(toColumnsKey(primaryKey.map(({ name }) => name)))?.wait,
    /** Whether something must be deleted before both tables have their names and these columns. */
    needsDrop: (key: ForeignKey): boolean =>
      endsOf(key).some(({ table, names }) => isDropped(table) || tables.isLate(table, new Set(names))),
    /** Whether the table still has the existing key that it refers to, as long as nothing is deleted. */
    keepsKey: (key: ForeignKey): boolean => findKey(key)?.isKept ?? true,
    /**
     * Whether the key can join the types of both ends, with or without those that wait until a person asks for them.
     * @param isThere whether the database has it. Then it joins the old types, also that of a column whose definition isn't
     *   among the changes
     */
    joinTypes: (key: ForeignKey, withAll: boolean, isThere = false): boolean => {
      const [parents = [], children = []] = endsOf(key).map(({ id, table, names }) =>
        names.map((name) => findFutureColumn(job, { changed: changes.get(id), table, name, withAll })),
      );
      return children.every((child, place) => {
        const parent = parents[place];
        const { name } = key.primaryKey[place] ?? {};
        const old = changes.get(key.primaryTable.id)?.renamed.columns.find((column) => column.name === name);
        const own = child ?? (isThere ? old?.properties : undefined);
        return !own || !parent || canRefer(job.dialect, own, parent);
      });
    },
  };
};

interface FutureColumn {
  readonly changed:
    | Pick<ChangedTable & TableChanges, 'renamed' | 'table' | 'narrowedColumns' | 'lateColumns'>
    | undefined;
  readonly table: SchemaObject;
  readonly name: string;
  /** Whether the types are there for which a person has to ask. */
  readonly withAll: boolean;
}

/** A column as it is after the script. Some databases don't change the type of one that they have. */
const findFutureColumn = (
  job: DdlJob,
  { changed, table: { properties }, name, withAll }: FutureColumn,
): Field | undefined => {
  const isMeant = (column: Column): boolean => column.name.toLowerCase() === name;
  const column = changed?.table.columns.find(isMeant);
  if (!changed || !column) {
    const field = properties.properties?.find((each) => nameInSmallLetters(each) === name);
    return isReference(field) ? undefined : field;
  }
  const old = changed.renamed.columns.find(({ properties: { id } }) => id === column.properties.id);
  if (!old || !isActive(old)) return column.properties;
  // A type of a person's own may keep its name and hold something else.
  if (!withAll && (changed.narrowedColumns.has(name) || changed.lateColumns.has(name))) return old.properties;
  const difference = job.provider.hydrateAlterColumn({ old, new: column }, changed.table);
  if (difference.types.old === difference.types.new) return column.properties;
  return changesType(job, difference, changed.table) ? column.properties : old.properties;
};

/**
 * The existing key as it comes back: without a name that another one needs, and without an action that would empty a
 * column which now needs a value.
 * @param standing the key with the names that its tables and columns have as long as nothing is deleted
 * @param home the schema in which its table has been until now
 */
export const describeReturn = (
  job: DdlJob,
  standing: ForeignKey,
  { changes, taken }: TablesInChange,
  home: Schema | undefined,
): ForeignKey => {
  const key = freeNameOfKey(job, standing, taken, home).item;
  const filled = changes.get(key.foreignTable.id)?.filledColumns.map(({ name }) => name) ?? [];
  const isFilled = key.foreignKey.some(({ name }) => filled.includes(name));
  const lostActions = listEmptyingActions(key.properties);
  if (!isFilled || lostActions.length === 0) return key;

  const column = `${key.foreignTable.name}.${listActiveNames(key.foreignKey).join(', ')}`;
  const reason = getText('RELATIONSHIP___NEVER_EMPTY', { action: 'SET NULL', column });
  return { ...key, properties: withoutActions(key.properties, { reason, lostActions }) };
};

/** The parent, then the child, with the names of the joined columns in small letters. */
export const endsOf = ({ primaryTable, primaryKey, foreignTable, foreignKey }: ForeignKey) =>
  [
    { table: primaryTable, parts: primaryKey },
    { table: foreignTable, parts: foreignKey },
  ].map(({ table, parts }) => ({ table, id: table.id, names: parts.map(({ name }) => name.toLowerCase()) }));
