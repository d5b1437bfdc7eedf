/*
 * Handles columns and tables that the script is about to create but that the database may already
 * hold. New columns of a changed table are brought up to the model, while a table that is new as a
 * whole is only compared with it. Both ways pick the typed active columns, describe them as
 * `ShapedColumn`s and hand them to the provider, which writes the statements; this code decides
 * what is compared, in which order and with which message.
 */
import { getText } from '../../../../config/texts/getText.ts';
import type { Id } from '../../../../model/ids.ts';
import { indexById } from '../../../../model/indexById.ts';
import { isActive } from '../lists.ts';
import { nameFully } from '../order.ts';
import type { Change, DdlJob, OwnName, ShapedColumn, ShapedColumns } from '../provider.ts';
import type { Column, Named, Table } from '../sqlObjects.ts';
import { clause, joinFilled, when } from '../values.ts';
import { getExpression, numbersRows } from './columnPairs.ts';
import { noNames } from './expected.ts';
import { describeOne } from './jobs.ts';
import type { PlannedSteps } from './listSteps.ts';
import { at, type Step } from './steps.ts';

/**
 * What is to be created may be there from an earlier version of the model. New columns get what they lack. All else stops
 * the script before it deletes anything: only a person can change it by then, since keys, indexes and values may depend
 * on it.
 */
export const adaptEarlierForms = (job: DdlJob, { jobs, tables, created }: PlannedSteps): readonly Step[] => [
  ...tables.changed.flatMap(({ standing, table }) => {
    // Columns are matched by id, and a deactivated one doesn't count as known. If column 1 was
    // active and column 2 wasn't, and both are active now, only 2 is adapted.
    const known = new Set(standing.columns.filter(isActive).map(({ properties }) => properties.id));
    const columns = listTyped(table).filter(({ properties }) => !known.has(properties.id));
    return table.isActivated && columns.length > 0 ? adaptColumns(job, table, columns) : [];
  }),
  // What is only activated again may be there in any form.
  ...created.flatMap(({ id }) =>
    indexById(jobs.old.model.collections).has(id) ? [] : refuseOtherTable(job, jobs.present, id),
  ),
];

const listTyped = ({ columns }: Table): readonly Column[] =>
  columns.filter((column) => isActive(column) && getExpression(column) === '');

/** Whether the server decides about values and defaults as the model says. */
const isPlain = (column: Column): boolean => !column.isFilled && !column.userType && !numbersRows(column);

const adaptColumns = ({ provider }: DdlJob, table: Table, columns: readonly Column[]): readonly Step[] => {
  const describe = (column: Column): ShapedColumn => {
    // `isRequired` is true or undefined here, never false, and `hasDefault` is absent: the server
    // may add either by itself for such a column.
    if (!isPlain(column)) return { column, isRequired: column.isRequired || undefined };
    // `hasDefault` stays undefined if `setDefault` still has statements to run, or if the model
    // has a default that the statement adding the column doesn't mention. Otherwise it tells
    // whether that statement has one: a column without any default gets false.
    const isChanged = provider.setDefault(column, table).length > 0;
    const isGiven = provider.addColumn(column, table)[0]?.statement.includes(' DEFAULT ') === true;
    return {
      column,
      isRequired: column.isRequired,
      hasDefault: isChanged || (provider.getDefault(column) && !isGiven) ? undefined : isGiven,
    };
  };
  const requireValues = (column: Column) => {
    const message = getText('SCRIPTS___NEEDS_VALUES', { columns: `${nameFully(table)}.${column.name}` });
    const rows = { table, column, wanted: column, message };
    return column.isRequired ? [...provider.refuseRows(rows), ...provider.requireValues(column, table)] : [];
  };
  // The order counts. The comparison expects required columns to be so already, so the steps for
  // their values precede it. Defaults follow it, which works because `describe` leaves
  // `hasDefault` undefined for plain columns whose default is still to be set.
  return at(table.schema, [
    ...columns.flatMap(requireValues),
    ...refuseOthers(provider, { table, columns: columns.map(describe) }),
    ...columns.flatMap((column) => provider.setDefault(column, table)),
  ]);
};

const refuseOtherTable = ({ provider }: DdlJob, present: DdlJob, id: Id): readonly Step[] => {
  const table = describeOne(present, id);
  const typed = listTyped(table);
  if (!table.isActivated || table.properties.temporary || typed.length === 0) return [];
  const columns = typed.map((column): ShapedColumn => {
    const { isRequired } = column;
    return isPlain(column) ? { column, isRequired, hasDefault: provider.getDefault(column) !== '' } : { column };
  });
  // A key, check or index without a name can't be looked up by one, so it is left out of both the
  // check and the message.
  const list = (items: readonly Named[]): readonly OwnName[] =>
    items.flatMap((item) => (isActive(item) && item.name !== '' ? { table, name: item.name } : []));
  const [constraints, indexes] = [[...table.keys, ...table.checks], table.indexes].map(list) as [
    readonly OwnName[],
    readonly OwnName[],
  ];
  const parts = [...constraints, ...indexes].map(({ name }) => name);
  const names = { present: { ...noNames, constraints, indexes }, absent: noNames, message: explain(table, parts) };
  return at(table.schema, [
    ...refuseOthers(provider, { table, columns }),
    ...(parts.length > 0 ? provider.refuseOtherDatabase(names) : []),
  ]);
};

const refuseOthers = (provider: DdlJob['provider'], shaped: ShapedColumns): readonly Change[] => {
  const { table, columns } = shaped;
  const parts = columns.map(({ column }) => writeColumn(provider, column, table));
  return provider.refuseOtherColumns(shaped, explain(table, parts));
};

const writeColumn = (provider: DdlJob['provider'], column: Column, table: Table): string => {
  // The column stands on both sides because only the spelling of its type is wanted, not a
  // difference. A required column with default 0 reads like `amount int DEFAULT 0 NOT NULL`.
  const { types } = provider.hydrateAlterColumn({ old: column, new: column }, table);
  const value = provider.getDefault(column);
  return joinFilled([column.name, types.new, clause('DEFAULT ', value), when(column.isRequired, 'NOT NULL')], ' ');
};

const explain = (table: Table, parts: readonly string[]): string =>
  getText('SCRIPTS___EARLIER_PARTS', { table: nameFully(table), parts: parts.join(', ') });
