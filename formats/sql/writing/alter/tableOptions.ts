import { omit, pick } from '../../../../model/objects.ts';
import { findNames, withoutSpelling } from '../expressions.ts';
import type { Change, DdlJob } from '../provider.ts';
import type { Table } from '../sqlObjects.ts';
import type { ChangedTable } from './changeTable.ts';
import { createComment, withDrops } from './steps.ts';

/**
 * Changes the options of a table, such as the order of its rows, and comments on those that no statement changes.
 * @param late the names that columns only get once something is deleted, in small letters
 */
export const changeOptions = (
  { provider }: DdlJob,
  { renamed, table }: ChangedTable,
  late: ReadonlySet<string>,
): readonly Change[] => {
  const versions = { old: renamed, new: table };
  const namesLate = ({ statement }: Change): boolean => [...findNames(statement)].some((name) => late.has(name));
  const changes = provider.alterOptions(versions).flatMap((change) => withDrops([change], namesLate(change)));
  const others = [...provider.listAlterableOptions(versions), 'isCaseSensitive', 'ifNotExist', 'description'];
  const write = (each: Table, without: readonly string[] = []): string => {
    const { findKeys, findWay, properties } = each;
    const own = omit(properties, without) as Table['properties'];
    return provider.createTable({ ...table, columns: [], indexes: [], findKeys, findWay, properties: own }, []);
  };
  return withoutSpelling(write(renamed, others)) === withoutSpelling(write(table, others))
    ? changes
    : [...changes, ...createComment('SCRIPTS___UNALTERABLE_TABLE', write(table, ['ifNotExist', 'description']))];
};

/** The table that the database can have: some options only come with a new one. */
export const withFixedOptions = ({ provider }: DdlJob, { renamed, table }: ChangedTable): Table => {
  const { fixedOptions } = provider;
  const properties = { ...omit(table.properties, fixedOptions), ...pick(renamed.properties, fixedOptions) };
  return fixedOptions.length === 0 ? table : { ...table, properties: properties as Table['properties'] };
};
