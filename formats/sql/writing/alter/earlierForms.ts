import { getText } from '../../../../config/texts/getText.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { isBlank } from '../../../../model/objects.ts';
import { isActive } from '../lists.ts';
import { nameFully } from '../order.ts';
import type { DdlJob, OwnName, ShapedColumn } from '../provider.ts';
import type { Column, Named, Table } from '../sqlObjects.ts';
import { clause, joinFilled, when } from '../values.ts';
import { getExpression } from './columnPairs.ts';
import { noNames } from './expected.ts';
import { describeOne } from './jobs.ts';
import type { PlannedSteps } from './listSteps.ts';
import { at, type Step } from './steps.ts';

/**
 * What is to be created may be there from an earlier version of the model. New columns get what they lack, before keys and
 * indexes depend on them. All else stops the script before it deletes anything: only a person can change it by then.
 */
export const adaptEarlierColumns = (job: DdlJob, { tables }: PlannedSteps): readonly Step[] =>
  tables.changed.flatMap(({ standing, table }) => {
    const known = new Set(standing.columns.filter(isActive).map(({ properties }) => properties.id));
    const columns = listTyped(table).filter(({ properties }) => !known.has(properties.id));
    return table.isActivated && columns.length > 0 ? adaptColumns(job, table, columns) : [];
  });

export const refuseEarlierTables = ({ provider }: DdlJob, { jobs, created }: PlannedSteps): readonly Step[] =>
  // What is only activated again may be there in any form.
  created.flatMap(({ id }) =>
    indexById(jobs.old.model.collections).has(id) ? [] : refuseOtherTable(provider, jobs.present, id),
  );

const listTyped = ({ columns }: Table): readonly Column[] =>
  columns.filter((column) => isActive(column) && getExpression(column) === '');

/** Whether the server decides about values and defaults as the model says. */
const isPlain = ({ isFilled, userType, properties }: Column): boolean => {
  const { identity, autoincrement } = properties as Readonly<Record<string, unknown>>;
  return !isFilled && !userType && [identity, autoincrement].every(isBlank);
};

const adaptColumns = ({ provider }: DdlJob, table: Table, columns: readonly Column[]): readonly Step[] => {
  const describe = (column: Column): ShapedColumn => {
    if (!isPlain(column)) return { column };
    const isChanged = provider.setDefault(column, table).length > 0;
    const isGiven = provider.addColumn(column, table)[0]?.statement.includes(' DEFAULT ') === true;
    return {
      column,
      isRequired: column.isRequired ? undefined : false,
      hasDefault: isChanged || (provider.getDefault(column) && !isGiven) ? undefined : isGiven,
    };
  };
  const refuseOthers = (shaped: readonly ShapedColumn[]) => {
    const parts = shaped.map(({ column }) => writeColumn(provider, column, table));
    return provider.refuseOtherColumns({ table, columns: shaped }, explain(table, parts));
  };
  const requireValues = (column: Column) => {
    const changes = column.isRequired ? provider.requireValues(column, table) : [];
    const message = getText('SCRIPTS___NEEDS_VALUES', { columns: `${nameFully(table)}.${column.name}` });
    return changes.length > 0 ? [...provider.refuseRows({ table, column, wanted: column, message }), ...changes] : [];
  };
  const required = columns
    .flatMap((column) => ({ column, changes: requireValues(column) }))
    .filter(({ changes }) => changes.length > 0);
  return at(table.schema, [
    ...refuseOthers(columns.map(describe)),
    ...required.flatMap(({ changes }) => changes),
    // The server refuses that if a key or an index from before depends on the column.
    ...(required.length > 0
      ? refuseOthers(required.map(({ column }) => ({ column, isRequired: true, hasType: true })))
      : []),
    ...columns.flatMap((column) => provider.setDefault(column, table)),
  ]);
};

const refuseOtherTable = (provider: DdlJob['provider'], present: DdlJob, id: Id): readonly Step[] => {
  const table = describeOne(present, id);
  const typed = listTyped(table);
  if (!table.isActivated || table.properties.temporary || typed.length === 0) return [];
  const columns = typed.map((column): ShapedColumn => {
    const { isRequired } = column;
    return isPlain(column) ? { column, isRequired, hasDefault: provider.getDefault(column) !== '' } : { column };
  });
  const list = (items: readonly Named[]): readonly OwnName[] =>
    items.flatMap((item) => (isActive(item) && item.name !== '' ? { table, name: item.name } : []));
  const [constraints, indexes] = [[...table.keys, ...table.checks], table.indexes].map(list) as [
    readonly OwnName[],
    readonly OwnName[],
  ];
  const parts = [...constraints, ...indexes].map(({ name }) => name);
  const names = { present: { ...noNames, constraints, indexes }, absent: noNames, message: explain(table, parts) };
  return at(table.schema, [
    ...provider.refuseOtherColumns(
      { table, columns },
      explain(
        table,
        typed.map((column) => writeColumn(provider, column, table)),
      ),
    ),
    ...(parts.length > 0 ? provider.refuseOtherDatabase(names) : []),
  ]);
};

const writeColumn = (provider: DdlJob['provider'], column: Column, table: Table): string => {
  const { types } = provider.hydrateAlterColumn({ old: column, new: column }, table);
  const value = provider.getDefault(column);
  return joinFilled([column.name, types.new, clause('DEFAULT ', value), when(column.isRequired, 'NOT NULL')], ' ');
};

const explain = (table: Table, parts: readonly string[]): string =>
  getText('SCRIPTS___EARLIER_PARTS', { table: nameFully(table), parts: parts.join(', ') });
