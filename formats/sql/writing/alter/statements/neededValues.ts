import { getText } from '../../../../../config/texts/getText.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { without } from '../../../../../model/lists.ts';
import { nameFully } from '../../order.ts';
import { numbersRows } from '../common/columnPairs.ts';
import { describeOne, type Jobs } from '../common/jobs.ts';
import type { PlannedSteps } from './listSteps.ts';
import type { Column, Table } from '../../sqlObjects.ts';
import { at, type Step } from '../common/steps.ts';

interface NeededValue {
  readonly table: Table;
  readonly column: Column;
}

/**
 * Lists the columns for which rows lack a value. The server refuses the script then, and a person may want to know that
 * before. One that can't take back what comes before it looks at the rows first.
 */
export const requireValues = ({ old }: Jobs, { tables: { changed } }: PlannedSteps): readonly Step[] => {
  const existing = indexById(old.model.collections);
  const found: readonly NeededValue[] = changed.flatMap(({ table, filledColumns }) =>
    table.isActivated && existing.has(table.id) ? filledColumns.map((column) => ({ table, column })) : [],
  );
  /** As the database has them before these statements run. The column may not be there yet. */
  const findExisting = ({ table: { id: tableId }, column: { properties } }: NeededValue) => {
    const table = describeOne(old, tableId);
    return { table, column: table.columns.find((each) => each.isActivated && each.properties.id === properties.id) };
  };
  const name = (each: NeededValue): string => {
    const { table, column = each.column } = findExisting(each);
    return `${nameFully(table)}.${column.name}`;
  };
  const write = (
    key: 'SCRIPTS___NEEDS_VALUES' | 'SCRIPTS___NEEDS_EMPTY_TABLE',
    listed: readonly NeededValue[],
  ): readonly Step[] => {
    const [first] = listed;
    const explain = (some: readonly NeededValue[]): string => getText(key, { columns: some.map(name).join(', ') });
    const refuse = (each: NeededValue): readonly Step[] => {
      const { table, column } = findExisting(each);
      return at(table.schema, old.provider.refuseRows({ table, column, message: explain([each]) }));
    };
    const refusals = listed.flatMap(refuse);
    const note = { statement: explain(listed), isActivated: false };
    return first && refusals.length === 0 ? at(first.table.schema, [note]) : refusals;
  };
  const isNumbered = ({ column }: NeededValue): boolean => numbersRows(column);
  return [
    ...write('SCRIPTS___NEEDS_VALUES', without(found, isNumbered)),
    ...write('SCRIPTS___NEEDS_EMPTY_TABLE', found.filter(isNumbered)),
  ];
};
