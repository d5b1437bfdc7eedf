import { omit, pick } from '../../../../../model/objects.ts';
import { withoutSpelling } from '../../expressions.ts';
import type { Change, DdlJob } from '../../provider.ts';
import type { Table } from '../../sqlObjects.ts';
import type { ChangedTable } from './changeTable.ts';
import { leaveOut } from '../../providers/common.ts';

/**
 * Changes the options of a table, such as the order of its rows, and comments on those that no statement changes.
 */
export const changeOptions = ({ provider }: DdlJob, { renamed, table }: ChangedTable): readonly Change[] => {
  const versions = { old: renamed, new: table };
  const changes = provider.alterOptions(versions);
  const others = [...provider.listAlterableOptions(versions), 'isCaseSensitive', 'ifNotExist', 'description'];
  const write = (each: Table, without: readonly string[] = []): string => {
    const { findKeys, findWay, properties } = each;
    const own = omit(properties, without) as Table['properties'];
    return provider.createTable({ ...table, columns: [], indexes: [], findKeys, findWay, properties: own }, []);
  };
  return withoutSpelling(write(renamed, others)) === withoutSpelling(write(table, others))
    ? changes
    : [...changes, ...leaveOut('SCRIPTS___UNALTERABLE_TABLE', write(table, ['ifNotExist', 'description']))];
};

/** The table that the database can have: some options only come with a new one. */
export const withFixedOptions = ({ provider }: DdlJob, { renamed, table }: ChangedTable): Table => {
  const { fixedOptions } = provider;
  const properties = { ...omit(table.properties, fixedOptions), ...pick(renamed.properties, fixedOptions) };
  return fixedOptions.length === 0 ? table : { ...table, properties: properties as Table['properties'] };
};
