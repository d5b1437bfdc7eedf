import type { Entity } from '../../../../../model/entity.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { listActiveNames } from '../../lists.ts';
import type { ForeignKey, SchemaObject } from '../../sqlObjects.ts';
import { joinsTypes } from '../common/keyColumns.ts';
import type { TablesInChange } from '../tables/changeTables.ts';
import type { Jobs } from '../common/jobs.ts';
import { toColumnsKey } from '../tables/changeKeysAndIndexes.ts';

export interface KeySurroundings {
  readonly tables: TablesInChange;
  readonly dropped: readonly Entity[];
  readonly created: readonly Entity[];
}

/** Answers questions about the tables and columns at both ends of a key. */
export const examineEnds = (jobs: Jobs, { tables: { changes }, dropped }: KeySurroundings) => ({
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
  joinTypes: ({ properties }: ForeignKey): boolean => joinsTypes(jobs, jobs.present, properties),
});

/** The parent, then the child, with the names of the joined columns in small letters. */
const endsOf = ({ primaryTable, primaryKey, foreignTable, foreignKey }: ForeignKey) =>
  [
    { table: primaryTable, parts: primaryKey },
    { table: foreignTable, parts: foreignKey },
  ].map(({ table, parts }) => ({ table, id: table.id, names: parts.map(({ name }) => name.toLowerCase()) }));
