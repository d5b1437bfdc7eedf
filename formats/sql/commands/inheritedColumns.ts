import { isRecord, omit, textOf } from '../../../model/objects.ts';
import type { ParsedRow, ParsedTable } from '../parsedDdl.ts';
import { copyRow } from './likeTables.ts';
import type { ObjectName } from './namedObjects.ts';
import { findColumn } from './relationships.ts';
import type { Script } from './script.ts';

/** The table that this one is a partition of. */
export const getPartitionedTable = ({ data }: ParsedTable): readonly ObjectName[] => {
  const parent = data['partitionOfParentTableData'];
  return isRecord(parent)
    ? [{ schemaName: textOf(parent['parentTableSchemaName']), name: String(parent['parentTableName']) }]
    : [];
};

export const getInheritedTables = ({ data }: ParsedTable): readonly ObjectName[] =>
  (data['inherits'] ?? []) as readonly ObjectName[];

/** The column as the parent has it, without its keys. */
export const findInheritedColumn = (
  script: Script,
  table: ParsedTable,
  name: string,
  below: readonly ParsedTable[] = [],
): ParsedRow | undefined => {
  if (below.includes(table)) return undefined;
  const partitioned = getPartitionedTable(table);
  for (const parent of [...partitioned, ...getInheritedTables(table)]) {
    const original = script.tablesByName.find(parent)?.current;
    const column = original && findWholeColumn(script, original, name, [...below, table]);
    // Partitions count on with their table, and other children don't.
    const filled = { defaults: true, expressions: true, counters: partitioned.includes(parent) };
    if (column) return copyRow(column, { original, ...filled, keys: false });
  }
  return undefined;
};

/** The complete column. For an inherited one, the table itself has only the changes. */
const findWholeColumn = (
  script: Script,
  table: ParsedTable,
  name: string,
  below?: readonly ParsedTable[],
): ParsedRow | undefined => {
  const own = findColumn(table.tableContent.rows, name);
  const inherited = own?.type ? undefined : findInheritedColumn(script, table, name, below);
  return inherited ? { ...inherited, ...omit(own ?? {}, ['name', 'type']) } : own;
};

/** Completes inherited columns after the last command, when the parents are final. Partitions also have their keys. */
export const withWholeColumns = (script: Script, table: ParsedTable): ParsedTable => ({
  ...table,
  partitioned: getPartitionedTable(table).map((parent) => script.tablesByName.find(parent)?.current)[0],
  tableContent: { rows: table.tableContent.rows.map((row) => findWholeColumn(script, table, row.name) ?? row) },
});
