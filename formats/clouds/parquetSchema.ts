import { parquetMetadata, parquetSchema, type SchemaTree } from 'hyparquet';
import type { JsonSchema } from '../jsonSchema/jsonSchema.ts';

/** Converts the columns of a Parquet file to JSON Schema, for a target without its own reader. */
export const convertParquetSchema = (file: Uint8Array): JsonSchema => ({
  $schema: 'http://json-schema.org/draft-07/schema#',
  ...convertGroup(parquetSchema(parquetMetadata(new Uint8Array(file).buffer))),
});

const convertGroup = ({ children }: SchemaTree): JsonSchema => {
  const required = children.filter(({ element }) => element.repetition_type === 'REQUIRED');
  return {
    type: 'object',
    properties: Object.fromEntries(children.map((child) => [child.element.name, convertColumn(child)])),
    ...(required.length > 0 && { required: required.map(({ element }) => element.name) }),
  };
};

const convertColumn = (column: SchemaTree): JsonSchema =>
  column.element.repetition_type === 'REPEATED' ? { type: 'array', items: convertValue(column) } : convertValue(column);

/** Between a list or a map and its values there is a repeated group, except in lists of old writers. */
const convertValue = (column: SchemaTree): JsonSchema => {
  const { logical_type: logical, converted_type: converted, type, name } = column.element;
  const meaning = (logical?.type ?? converted ?? '').replace(/_.*/, '');
  const [between] = column.children;
  const [first, second] = between?.children ?? [];

  if (meaning === 'MAP' && second) return { type: 'object', patternProperties: { '^.*$': convertColumn(second) } };
  if (meaning === 'LIST' && between) {
    const isWrapped = first && !second && !['array', `${name}_tuple`].includes(between.element.name);
    return { type: 'array', items: isWrapped ? convertColumn(first) : convertValue(between) };
  }
  return between ? convertGroup(column) : (values[meaning] ?? values[type ?? ''] ?? { type: 'string' });
};

/** Types by the meaning of a column, or else by how it is stored. */
const values: Readonly<Record<string, JsonSchema>> = {
  DECIMAL: { type: 'number' },
  FLOAT16: { type: 'number' },
  UUID: { type: 'string', format: 'uuid' },
  DATE: { type: 'string', format: 'date' },
  TIME: { type: 'string', format: 'time' },
  TIMESTAMP: { type: 'string', format: 'date-time' },
  BOOLEAN: { type: 'boolean' },
  INT32: { type: 'integer' },
  INT64: { type: 'integer', format: 'int64' },
  INT96: { type: 'string', format: 'date-time' },
  FLOAT: { type: 'number' },
  DOUBLE: { type: 'number' },
};
