/*
 * Sorts the tables of a delta by what happens to them, plans the steps for those that stay, and
 * tells what the plans mean for views that read the tables. The changed ones from sortTables have
 * the shape that changeTables takes as pairs. It puts them in order, has changeTable plan each,
 * and hands all plans to examineTables, whose answers look them up by table id, so they need the
 * finished plans. replaceUserTypes uses changeTable on its own, for one table that the new model
 * lacks.
 */
import type { Entity } from '../../../../../model/entity.ts';
import type { Id } from '../../../../../model/ids.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { type Delta, sortChanges } from '../../../../delta/delta.ts';
import { getTakenNames } from '../../../../delta/madeUpNames.ts';
import { describeObject } from '../../describeTable.ts';
import { sortByNames, toNameKey, toObjectKey } from '../../order.ts';
import type { DdlJob } from '../../provider.ts';
import type { SchemaObject, SqlView } from '../../sqlObjects.ts';
import { changeTable, type TableChanges } from './changeTable.ts';
import type { TableStates } from '../common/columnPairs.ts';
import { listConstraintNames } from '../common/constraintNames.ts';
import { createKeyUseCheck } from './columnsUsedByKeys.ts';
import { describeOne, findEntity, type Jobs } from '../common/jobs.ts';
import { withExistingNames } from './withExistingNames.ts';

/**
 * The created ones come from the new model and the dropped ones from the old, while a changed
 * table is described in three states: as it exists, renamed, and as wanted.
 */
interface SortedTables {
  readonly created: readonly Entity[];
  readonly dropped: readonly Entity[];
  readonly changed: readonly TableStates[];
}

/** Sorts tables by what happens to them. The database only has what is activated. */
export const sortTables = (jobs: Jobs, { entities }: Delta): SortedTables => {
  const { added, deleted, modified } = sortChanges(entities);
  // Goes by the described object in the given job, not by a flag read from the entity itself.
  const isThere = (job: DdlJob, { id }: Entity): boolean => describeObject(job, findEntity(job, id)).isActivated;
  const groups = Object.groupBy(modified, ({ old, new: entity }) => {
    const wasThere = isThere(jobs.old, old);
    const isWanted = isThere(jobs.present, entity);
    // Switched off before and on now means created, on before and off now means dropped. A table
    // that is off in both models also counts as changed, not as dropped.
    return wasThere === isWanted ? 'changed' : isWanted ? 'created' : 'dropped';
  });
  // Deleted tables that were deactivated are left out, as there is nothing to drop. Added ones
  // come along even if they are deactivated.
  return {
    created: [...added, ...(groups.created ?? []).map((each) => each.new)],
    dropped: [
      ...deleted.filter((entity) => isThere(jobs.old, entity)),
      ...(groups.dropped ?? []).map((each) => each.old),
    ],
    changed: (groups.changed ?? []).map(({ new: { id } }) => ({
      existing: describeOne(jobs.inNewSchemas, id),
      renamed: describeOne(jobs.renamed, id),
      table: describeOne(jobs.present, id),
    })),
  };
};

export type TablesInChange = ReturnType<typeof changeTables>;

interface ExistingTables {
  readonly jobs: Jobs;
  readonly delta: Delta;
  readonly pairs: SortedTables['changed'];
  readonly remadeTypes: ReadonlySet<Id>;
}

/** All existing tables, each behind those whose names it will have. */
export const changeTables = ({ jobs, delta, pairs, remadeTypes }: ExistingTables) => {
  const { present } = jobs;
  const getNames = (pair: (typeof pairs)[number]) => ({
    old: toObjectKey(pair.existing),
    new: toObjectKey(pair.table),
  });
  const taken = listConstraintNames(present, present.model.collections);
  const madeUp = getTakenNames(present.model);
  const checkUse = createKeyUseCheck(jobs);
  // If A becomes B while B becomes C, B goes first. In a ring, such as two tables that swap names,
  // no order is enough, so one needs an interim name.
  const changed = sortByNames(pairs, getNames, madeUp).map(({ item: pair, interimName }) => {
    const columns = [pair.existing, pair.table].flatMap((each) => each.columns);
    // Columns of both states count, because new ones can be added before old ones go.
    const takenNames = [...madeUp, ...columns.map(({ name }) => name.toLowerCase())];
    // A constraint without a name never collides. Names are looked up in the schema where the
    // table exists now.
    const isNameTaken = (name: string): boolean => name !== '' && taken.has(toNameKey(pair.existing.schema.name, name));
    const item = {
      existing: { ...pair.existing, takenNames },
      renamed: pair.renamed,
      table: {
        ...withExistingNames(present.provider, { old: pair.renamed, table: pair.table }, isNameTaken),
        takenNames,
        isUsedByKey: checkUse({ old: pair.existing, new: pair.table }),
      },
    };
    return { ...item, ...changeTable(present, { ...item, interimName }, remadeTypes) };
  });
  return { changed, ...examineTables({ jobs, delta }, changed) };
};

/** Answers questions about the tables while they change. */
const examineTables = <Changed extends SortedTables['changed'][number] & TableChanges>(
  { jobs: { old, inNewSchemas, present }, delta }: Pick<ExistingTables, 'jobs' | 'delta'>,
  changed: readonly Changed[],
) => {
  const changes = new Map(changed.map((each) => [each.table.id, each]));
  const gone = indexById(sortChanges(delta.entities).deleted);

  /**
   * Whether the database refuses the change of a table as long as this view reads it.
   * @param isInside whether only the transaction counts, and not what changes after it
   */
  const isInTheWay = (
    table: SchemaObject,
    view: SqlView,
    usedColumns: ReadonlySet<string>,
    isInside = false,
  ): boolean => {
    // The provider of the old job decides how firmly the view holds its sources. If it holds
    // nothing, no change is blocked, not even a deletion.
    const fixed = old.provider.holdsSources(view);
    if (fixed === 'nothing') return false;
    const now = indexById(present.model.collections).get(table.id);
    // A table that is gone from the new model has just the first name. One that differs from the
    // current name is enough to block a view that holds names.
    const names = [describeObject(inNewSchemas, table.properties), ...(now ? [describeObject(present, now)] : [])];
    // A table without a plan has no changed columns, but can still be among the deleted ones.
    const { reshapedColumns = [], renamedColumns = [], columnsAfterCommit = [] } = changes.get(table.id) ?? {};
    if (fixed === 'columns and names' && names.some((each) => toObjectKey(each) !== toObjectKey(table))) return true;
    const columns = [
      ...reshapedColumns,
      ...(isInside ? [] : columnsAfterCommit),
      ...(fixed === 'columns and names' ? renamedColumns : []),
    ];
    // With "price" reshaped, a view that uses "id" isn't in the way, but one that uses "*" is. If
    // no column changes, "*" doesn't block either.
    return gone.has(table.id) || columns.some((name) => usedColumns.has(name) || usedColumns.has('*'));
  };
  const hasOtherColumns = ({ id }: SchemaObject): boolean => changes.get(id)?.hasOtherColumns === true;
  /** Whether a table loses one of these columns. */
  const lacksColumns = ({ id }: SchemaObject, columns: ReadonlySet<string>): boolean =>
    gone.has(id) || [...(changes.get(id)?.lostColumns ?? [])].some((name) => columns.has(name));
  /** Whether one of these columns only changes after the transaction. */
  const changesAfterCommit = ({ id }: SchemaObject, columns: ReadonlySet<string>): boolean =>
    [...(changes.get(id)?.columnsAfterCommit ?? [])].some((name) => columns.has(name) || columns.has('*'));
  return { changes, lacksColumns, isInTheWay, hasOtherColumns, changesAfterCommit };
};

/**
 * Replaces user-defined types by plain ones in a table that stays in the database, although the model doesn't have it.
 */
export const replaceUserTypes = ({ inNewSchemas: job, present }: Jobs, id: Id, types: ReadonlySet<Id>) => {
  const existing = describeOne(job, id);
  const columns = existing.columns.map((column) =>
    column.userType && types.has(column.userType.properties.id) ? { ...column, userType: undefined } : column,
  );
  // Compares by identity: the mapping above returns the same object for a column that it leaves
  // alone, so a copy means that a type was replaced.
  const isFree = columns.every((column, place) => column === existing.columns[place]);
  const table = { ...existing, columns };
  // Only types differ, so the existing table also serves as the renamed one, and no interim name
  // is needed.
  const changes = changeTable(present, { existing, renamed: existing, table, interimName: undefined }, types);
  // Without a replaced type both lists are empty, whatever was planned. Otherwise, release also
  // alters columns that the plan gives a typed version, and constrain adds back what was removed
  // for it.
  return { existing, release: isFree ? [] : changes.release, constrain: isFree ? [] : changes.constrain };
};
