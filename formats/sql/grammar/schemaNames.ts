/*
 * Rebuilds a command with other schema names: it walks through nested lists and records, and the
 * key that a string stands under decides whether it is renamed, rewritten as a query or kept.
 */
import { mapValues } from '../../../common/records.ts';
import { isRecord } from '../../../model/objects.ts';
import type { DdlCommand } from '../commands/commands.ts';

interface Changes {
  readonly name: (schemaName: string) => string;
  readonly query?: (query: string) => string;
}

/** Changes the names of schemas wherever a command has them: types have schemas, too, and those of items and members. */
export const changeSchemaNames = (command: DdlCommand, { name, query = (text) => text }: Changes): DdlCommand => {
  const change = (value: unknown, keyword: string): unknown => {
    // Items go by the key of their list, so both names in `schemaNames: ['a', 'b']` are changed.
    if (Array.isArray(value)) return value.map((item) => change(item, keyword));
    if (isRecord(value)) return mapValues(value, change);
    if (typeof value !== 'string') return value;
    if (queryKeywords.has(keyword)) return query(value);
    // An empty schema name stays empty and never reaches `name`.
    return value && schemaKeywords.has(keyword) ? name(value) : value;
  };
  const own = change(command, '') as DdlCommand;
  // The walk passes over the key `name`, so the name of an added schema is changed here.
  return own.type === 'addSchema' ? { ...own, data: { ...own.data, name: name(own.data.name) } } : own;
};

const schemaKeywords: ReadonlySet<string> = new Set([
  'schemaName',
  'schemaNames',
  'newSchemaName',
  'schema',
  'childDbName',
  'parentDbName',
  'parentTableSchemaName',
]);
const queryKeywords: ReadonlySet<string> = new Set(['asSelect', 'selectStatement']);
