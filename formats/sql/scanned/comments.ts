import type { DdlCommand } from '../commands/commands.ts';
import type { Cursor } from './cursor.ts';
import { locate, nameSchema, type Reading, readTableName, type StatementReader } from './reading.ts';

/** `COMMENT ON COLUMN t.a IS '…'`. Without a kind of object, it means a table. */
export const readComment: StatementReader = (cursor, reading) => {
  cursor.takes('IF EXISTS');
  cursor.takes('ON');
  const kind =
    cursor.takesOne(['TABLE', 'VIEW', 'MATERIALIZED VIEW', 'COLUMN', 'SCHEMA', 'DATABASE', 'CONSTRAINT']) ?? 'TABLE';
  const path = cursor.path();
  const table = kind === 'CONSTRAINT' && cursor.takes('ON') ? readTableName(cursor, reading) : undefined;
  cursor.takesOne(['IS', 'AS']);
  const description = cursor.peek()?.kind === 'text' ? cursor.name() : undefined;
  if (description === undefined || (kind === 'DATABASE' && reading.dialect.hasDatabases)) return [];

  if (table) return [{ type: 'describeConstraint', ...table, name: path.at(-1) ?? '', description }];
  return [describe({ kind, path, description }, reading)];
};

/** `sp_addextendedproperty 'MS_Description', '…', 'SCHEMA', s, 'TABLE', t, 'COLUMN', a`. */
export const readExtendedProperty: StatementReader = (cursor, reading) => {
  if (!/^sp_(?:add|update)extendedproperty$/i.test(cursor.path().at(-1) ?? '')) return [];
  const [property, description, level, schemaName, entityKind, tableName, memberKind, name] = readArguments(cursor);
  if (
    property !== 'MS_Description' ||
    description === undefined ||
    !schemaName ||
    !/^(?:schema|user)$/i.test(level ?? '')
  )
    return [];

  if (!tableName) return [describe({ kind: 'SCHEMA', path: [schemaName], description }, reading)];
  if (!/^(?:table|view)$/i.test(entityKind ?? '')) return [];
  if (!name) return [describe({ kind: 'TABLE', path: [schemaName, tableName], description }, reading)];
  const kind = memberKind?.toUpperCase();
  if (kind === 'CONSTRAINT') return [{ type: 'describeConstraint', schemaName, tableName, name, description }];
  return kind === 'COLUMN' ? [describe({ kind, path: [schemaName, tableName, name], description }, reading)] : [];
};

/** In the order of the parameters, whether they are given by name or by place. */
const readArguments = (cursor: Cursor): readonly (string | undefined)[] => {
  const values: (string | undefined)[] = [];
  for (const [place, member] of cursor.members().entries()) {
    const named = parameters.indexOf(member.word);
    if (named >= 0) member.skip();
    member.takes('=');
    values[named >= 0 ? named : place] = member.word === 'NULL' ? undefined : member.name();
  }
  return values;
};

const parameters = ['@NAME', '@VALUE', ...[0, 1, 2].flatMap((level) => [`@LEVEL${level}TYPE`, `@LEVEL${level}NAME`])];

interface Described {
  readonly kind: string;
  readonly path: readonly string[];
  readonly description: string;
}

const describe = ({ kind, path, description }: Described, reading: Reading): DdlCommand => {
  const data = { description };
  if (kind === 'SCHEMA' || kind === 'DATABASE')
    return { type: 'addSchema', data: { name: nameSchema(path, reading) ?? '', data } };
  const { schemaName, name: tableName } = locate(kind === 'COLUMN' ? path.slice(0, -1) : path, reading);
  return kind === 'COLUMN'
    ? { type: 'modifyColumn', schemaName, tableName, columnName: path.at(-1) ?? '', data }
    : { type: 'updateTable', schemaName, tableName, data };
};
