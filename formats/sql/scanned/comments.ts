/*
 * Turns descriptions of schemas, tables, columns and constraints into commands for the model.
 * COMMENT statements give a kind and a path directly, while extended properties first arrange
 * their arguments as pairs of kind and name and then narrow them to the same form. Both ways share
 * the step that chooses a command by kind, except that a constraint with a known table gets its
 * command earlier. A description that isn't usable gives an empty list.
 */
import type { DdlCommand } from '../commands/commands.ts';
import { locate, nameSchema, type Reading, readTableName, type StatementReader } from './reading.ts';

/** `COMMENT ON COLUMN t.a IS '…'`. Without a kind of object, it is for a table, unless the name has too many parts. */
export const readComment: StatementReader = (cursor, reading) => {
  // `COMMENT ON s.t.a IS 'x'` names no kind: where databases don't contain schemas, its three
  // parts make it column a of t, while `s.t` is a table.
  cursor.takes('IF EXISTS');
  cursor.takes('ON');
  const said = cursor.takesOne(['TABLE', 'VIEW', 'MATERIALIZED VIEW', 'COLUMN', 'SCHEMA', 'DATABASE', 'CONSTRAINT']);
  const path = cursor.path();
  const kind = said ?? (path.length === 3 && !reading.dialect.hasDatabases ? 'COLUMN' : 'TABLE');
  const table = kind === 'CONSTRAINT' && cursor.takes('ON') ? readTableName(cursor, reading) : undefined;
  cursor.takesOne(['IS', 'AS']);
  const description = cursor.peek()?.kind === 'text' ? cursor.name() : undefined;
  if (description === undefined || (kind === 'DATABASE' && reading.dialect.hasDatabases)) return [];

  if (table) return [{ type: 'describeConstraint', ...table, name: path.at(-1) ?? '', description }];
  return [describe({ kind, path, description }, reading)];
};

/** `sp_addextendedproperty 'MS_Description', '…', 'SCHEMA', s, 'TABLE', t, 'COLUMN', a`. */
export const readExtendedProperty: StatementReader = (cursor, reading) => {
  const [property, description, ...object] = cursor.arguments(['@NAME', '@VALUE', ...levels]);
  const text = description && reading.texts.get(description.toUpperCase());
  return describeObject({ property, description: text ?? description, object }, reading);
};

export const dropExtendedProperty: StatementReader = (cursor, reading) => {
  const [property, ...object] = cursor.arguments(['@NAME', ...levels]);
  return describeObject({ property, description: '', object }, reading);
};

interface ExtendedProperty {
  readonly property: string | undefined;
  readonly description: string | undefined;
  /** The schema, the object and its member, each behind its kind. */
  readonly object: readonly (string | undefined)[];
}

const describeObject = (
  { property, description, object }: ExtendedProperty,
  reading: Reading,
): readonly DdlCommand[] => {
  const [level, schema, entityKind, tableName, memberKind, name] = object;
  // Migrations use a variable with the database's default schema.
  const schemaName = schema?.startsWith('@') ? reading.defaultSchemaName : schema;
  if (
    property !== 'MS_Description' ||
    description === undefined ||
    !schemaName ||
    !/^(?:schema|user)$/i.test(level ?? '')
  )
    return [];

  // The deepest name that is given decides what is described. This comes before the check of
  // entityKind, which is missing for a schema and would fail there.
  if (!tableName) return [describe({ kind: 'SCHEMA', path: [schemaName], description }, reading)];
  if (!/^(?:table|view)$/i.test(entityKind ?? '')) return [];
  if (!name) return [describe({ kind: 'TABLE', path: [schemaName, tableName], description }, reading)];
  const kind = memberKind?.toUpperCase();
  const table = { schemaName: nameSchema([schemaName], reading), tableName };
  if (kind === 'CONSTRAINT' || kind === 'INDEX') return [{ type: 'describeConstraint', ...table, name, description }];
  return kind === 'COLUMN' ? [describe({ kind, path: [schemaName, tableName, name], description }, reading)] : [];
};

/**
 * Type before name at each level: describeObject takes the pairs apart in this order.
 */
const levels = [0, 1, 2].flatMap((level) => [`@LEVEL${level}TYPE`, `@LEVEL${level}NAME`]);

interface Described {
  readonly kind: string;
  readonly path: readonly string[];
  readonly description: string;
}

const describe = ({ kind, path, description }: Described, reading: Reading): DdlCommand => {
  const data = { description };
  // A DATABASE only gets here in dialects whose databases contain no schemas, so it can be treated
  // as one.
  if (kind === 'SCHEMA' || kind === 'DATABASE')
    return { type: 'addSchema', data: { name: nameSchema(path, reading) ?? '', data } };
  // For a column, ['s', 't', 'a'] is split: locate gets ['s', 't'], and a becomes the columnName.
  const { schemaName, name: tableName } = locate(kind === 'COLUMN' ? path.slice(0, -1) : path, reading);
  return kind === 'COLUMN'
    ? { type: 'modifyColumn', schemaName, tableName, columnName: path.at(-1) ?? '', data }
    : { type: 'updateTable', schemaName, tableName, data };
};
