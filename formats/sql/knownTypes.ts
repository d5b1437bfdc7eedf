import { omit, ownValue } from '../../model/objects.ts';
import type { DdlCommand } from './commands/commands.ts';
import { type DialectRecord, dialectRecords } from './dialects.ts';
import type { ParsedRow } from './parsedDdl.ts';
import { describeSqlType } from './sqlTypes.ts';

/** Whether a dialect has a type, or another one for which it could be mistaken. A user's own type belongs to none. */
export type TypeOrigin = 'own' | 'foreign' | 'unknown';

export const getTypeOrigin = (dialect: string, { type, synonym }: ParsedRow): TypeOrigin => {
  // Of types with several words, the first one is telling.
  const [word = ''] = String(synonym || type)
    .toLowerCase()
    .split(/[ (]/, 1);
  if (word === '' || typesOf.get(dialect)?.has(word)) return 'own';
  return allTypes.has(word) || describeSqlType(word) ? 'foreign' : 'unknown';
};

/** The column as the server itself writes it, which has the sizes of each type and one name for several. */
export const asStored = (dialect: string, row: ParsedRow): ParsedRow => {
  const { stored: types = {} } = (dialectRecords as Readonly<Record<string, DialectRecord>>)[dialect] ?? {};
  const stored = ownValue(types, String(row['synonym'] || row.type));
  if (!stored) return row;
  const { type, ...sizes } = stored;
  const sized = { ...sizes, ...('length' in sizes ? omit<ParsedRow>(row, ['hasMaxLength']) : row) } as ParsedRow;
  if (typeof type !== 'string' || type === row.type) return sized;
  return { ...omit<ParsedRow>(sized, ['synonym']), type, quorvelanTypeData: describeSqlType(type) } as ParsedRow;
};

/** The columns that a script's commands define. */
export const listColumns = (commands: readonly DdlCommand[]): readonly ParsedRow[] =>
  commands.flatMap((command) => {
    if (command.type === 'addTable') return command.data.tableContent.rows;
    return command.type === 'addColumn' || command.type === 'replaceColumn' ? command.data : [];
  });

const typesOf: ReadonlyMap<string, ReadonlySet<string>> = new Map(
  Object.entries(dialectRecords).map(([dialect, { types }]) => [dialect, new Set(types.split(' '))]),
);
const allTypes = new Set([...typesOf.values()].flatMap((names) => [...names]));
