import type { Entity } from '../../../../model/entity.ts';
import type { Field } from '../../../../model/field.ts';
import { indexById } from '../../../../model/indexById.ts';
import { canRefer } from '../../../../modelling/columnTypes/spellType.ts';
import { nameInSmallLetters } from '../../../../modelling/items/idToNames.ts';
import { isReference } from '../../../../modelling/navigation.ts';
import { isActive, listActiveNames } from '../lists.ts';
import type { DdlJob } from '../provider.ts';
import type { Column, ForeignKey, SchemaObject } from '../sqlObjects.ts';
import type { ChangedTable } from './changeTable.ts';
import type { TablesInChange } from './changeTables.ts';
import { changesType } from './columnPairs.ts';
import { toColumnsKey } from './heldChanges.ts';

export interface Surroundings {
  readonly tables: TablesInChange;
  readonly dropped: readonly Entity[];
  readonly created: readonly Entity[];
}

/** Answers questions about the tables and columns at both ends of a key. */
export const examineEnds = (job: DdlJob, { tables: { changes }, dropped }: Surroundings) => ({
  isDropped: ({ id }: SchemaObject): boolean => indexById(dropped).has(id),
  /** Whether one of its columns or the referenced key changes. */
  isInTheWay: (key: ForeignKey): boolean => {
    const { primaryTable, primaryKey } = key;
    return (
      endsOf(key).some(({ id, names }) => names.some((name) => changes.get(id)?.remadeColumns.has(name))) ||
      changes.get(primaryTable.id)?.awayKeys.has(toColumnsKey(listActiveNames(primaryKey))) === true
    );
  },
  /** Whether one of its columns is dropped. */
  isLost: (key: ForeignKey): boolean =>
    endsOf(key).some(({ id, names }) => names.some((name) => changes.get(id)?.lostColumns.has(name))),
  /** Whether the parent only gets the referenced key once a person has changed something by hand. */
  isKeyUnfinished: ({ primaryTable, primaryKey }: ForeignKey): boolean =>
    changes.get(primaryTable.id)?.unfinishedKeys.has(toColumnsKey(primaryKey.map(({ name }) => name))) === true,
  /** Whether the key can join the types of both ends. */
  joinTypes: (key: ForeignKey): boolean => {
    const [parents = [], children = []] = endsOf(key).map(({ id, table, names }) =>
      names.map((name) => findFutureColumn(job, { changed: changes.get(id), table, name })),
    );
    return children.every((child, place) => {
      const parent = parents[place];
      return !child || !parent || canRefer(job.dialect, child, parent);
    });
  },
});

interface FutureColumn {
  readonly changed: Pick<ChangedTable, 'renamed' | 'table'> | undefined;
  readonly table: SchemaObject;
  readonly name: string;
}

/** A column as it is after the script. Some databases don't change the type of one that they have. */
const findFutureColumn = (job: DdlJob, { changed, table: { properties }, name }: FutureColumn): Field | undefined => {
  const isMeant = (column: Column): boolean => column.name.toLowerCase() === name;
  const column = changed?.table.columns.find(isMeant);
  if (!changed || !column) {
    const field = properties.properties?.find((each) => nameInSmallLetters(each) === name);
    return isReference(field) ? undefined : field;
  }
  const old = changed.renamed.columns.find(({ properties: { id } }) => id === column.properties.id);
  if (!old || !isActive(old)) return column.properties;
  const difference = job.provider.hydrateAlterColumn({ old, new: column }, changed.table);
  if (difference.types.old === difference.types.new) return column.properties;
  return changesType(job, difference, changed.table) ? column.properties : old.properties;
};

/** The parent, then the child, with the names of the joined columns in small letters. */
const endsOf = ({ primaryTable, primaryKey, foreignTable, foreignKey }: ForeignKey) =>
  [
    { table: primaryTable, parts: primaryKey },
    { table: foreignTable, parts: foreignKey },
  ].map(({ table, parts }) => ({ table, id: table.id, names: parts.map(({ name }) => name.toLowerCase()) }));
