import { memoize } from '../../../common/memoize.ts';
import type { Field, TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { findInLists, indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { textOf } from '../../../model/objects.ts';
import type { View } from '../../../model/view.ts';
import { isItemActivated } from '../../scripts/deactivated.ts';
import type { ScriptJob } from '../../scripts/writer.ts';
import {
  describeForeignKeys,
  describeIndexes,
  describeObject,
  describeSchema,
  isColumnActivated,
  nameOf,
} from './describeTable.ts';
import { findNames, getDependentEntityNames } from './expressions.ts';
import { isActive } from './lists.ts';
import type { ForeignKey, SchemaObject, SqlView, ViewColumn, ViewSource } from './provider.ts';
import { rowsOf, trimmedText } from './values.ts';

/** A view is off with the table that it is defined on, and when nothing is left for it to show. */
export const describeView = (job: ScriptJob, view: View): SqlView => {
  const own = describeObject(job, view);
  const selectStatement = trimmedText(view['selectStatement']).replace(/;$/, '');
  const columns = (view.properties ?? []).map((field) => describeViewColumn(job, field));
  const base = findObject(job, view.viewOn);
  const partitionedTables = rowsOf(view['partitioned'] && view['partitionedTables']).flatMap(
    ({ table }) => findObject(job, textOf(table)) ?? [],
  );
  const shown = columns.some(isActive) ? columns.filter(isActive) : columns;
  const sources = joinTables(job, [base, ...shown.map(({ source }) => source?.table)]);

  const hasColumns = sources.length > 0 && (columns.length === 0 || columns.some(isActive));
  const hasQuery = selectStatement || (partitionedTables.length > 0 ? partitionedTables.some(isActive) : hasColumns);
  return {
    ...own,
    isActivated: own.isActivated && (base?.isActivated ?? true) && Boolean(hasQuery),
    selectStatement,
    columns,
    renamesColumns: renamesColumns(selectStatement, columns),
    sources,
    partitionedTables,
    indexes: view['duality'] ? [] : describeIndexes(view),
  };
};

const findObject = (job: ScriptJob, id: Id = ''): SchemaObject | undefined => {
  const item = findInLists<TreeItem>([job.model.collections, job.model.views], id);
  return item && describeObject(job, item);
};

const describeViewColumn = (job: ScriptJob, field: Field): ViewColumn => {
  const [tableId, fieldId = ''] = field.refType === 'collectionReference' ? (field.refIdPath ?? []) : [];
  const table = findObject(job, tableId);
  const shown = indexById(table?.properties.properties).get(fieldId);
  const source = table && shown && { table, name: nameOf(shown) };
  return {
    name: nameOf(field) || (source?.name ?? ''),
    isActivated:
      isItemActivated(field) && (table?.isActivated ?? true) && (!shown || isColumnActivated(shown, table?.properties)),
    source,
  };
};

const renamesColumns = (selectStatement: string, columns: readonly ViewColumn[]): boolean => {
  if (!selectStatement || /(?:select|[,.])\s{0,200}\*/i.test(selectStatement)) return false;

  const names = findNames(selectStatement);
  return columns.some(({ name }) => !names.has(name.toLowerCase()));
};

/** Each table once, tied to an earlier one by a foreign key where the model has one. */
const joinTables = (job: ScriptJob, given: readonly (SchemaObject | undefined)[]): readonly ViewSource[] => {
  const waiting = new Map(given.flatMap((table) => (table ? [[table.id, table] as const] : [])));
  const keys = waiting.size > 1 ? [...waiting.keys()].flatMap((id) => describeForeignKeys(job, id)) : [];
  const sources = new Map<Id, ViewSource>();
  const getOtherEnd = ({ primaryTable, foreignTable }: ForeignKey): SchemaObject | undefined =>
    (sources.has(primaryTable.id) ? waiting.get(foreignTable.id) : undefined) ??
    (sources.has(foreignTable.id) ? waiting.get(primaryTable.id) : undefined);

  for (let [next] = waiting.values(); next; [next] = waiting.values()) {
    const joinedBy = keys.find(
      (key) => key.primaryKey.some(isActive) && key.foreignKey.some(isActive) && getOtherEnd(key),
    );
    const table = (joinedBy && getOtherEnd(joinedBy)) ?? next;
    sources.set(table.id, { table, joinedBy });
    waiting.delete(table.id);
  }
  return [...sources.values()];
};

/** The ids of the tables and views that must stand before it. */
export const findSourceIds = (job: ScriptJob, view: SqlView): readonly Id[] => {
  if (!view.selectStatement)
    return [...view.sources.map(({ table }) => table), ...view.partitionedTables].map(({ id }) => id);

  return getDependentEntityNames(view.selectStatement).flatMap(({ name, schemaName }) =>
    (groupByName(job.model).get(name) ?? [])
      .filter(
        ({ bucketId }) => !schemaName || [schemaName, ''].includes(describeSchema(job, bucketId).name.toLowerCase()),
      )
      .map(({ id }) => id),
  );
};

/** Several schemas may have a table of the same name. */
const groupByName = memoize(({ collections = [], views = [] }: Model) =>
  Map.groupBy([...collections, ...views], (item) => nameOf(item).toLowerCase()),
);
