import { isRecord, listRows, ownValue, textOf } from '../../model/objects.ts';
import type { JsonSchema } from '../jsonSchema/jsonSchema.ts';
import { createReadFailure } from '../reading/readFailure.ts';

export const isAvroSchema = (content: unknown): boolean =>
  isRecord(content) &&
  content['type'] === 'record' &&
  Array.isArray(content['fields']) &&
  content['fields'].every((field) => isRecord(field) && textOf(field['name']) !== undefined && 'type' in field);

/**
 * Converts an Avro schema to JSON Schema, for a target without its own reader. A named type that is used again becomes
 * a definition. In a list of types, the last one counts.
 */
export const convertAvroSchema = (avro: unknown): JsonSchema => {
  // The first pass only finds out which names are used.
  const used = new Set<string>();
  convertAll(avro, used);
  return convertAll(avro, used);
};

const convertAll = (avro: unknown, used: Set<string>): JsonSchema => {
  const named = new Map<string, JsonSchema>();
  const convert = (type: unknown, namespace: string): JsonSchema => {
    if (Array.isArray(type)) return unite(type.map((each) => convert(each, namespace)));
    if (typeof type === 'string') return ownValue(primitives, type) ?? refer(type, namespace);
    if (!isRecord(type)) throw createReadFailure('This is no Avro schema.');

    const own = textOf(type['name']);
    if (!own || !['record', 'error', 'enum', 'fixed'].includes(String(type['type']))) return describe(type, namespace);
    const name = qualify(own, textOf(type['namespace']) ?? namespace);
    named.set(name, {});
    const described = describe(type, name.replace(/\.?[^.]*$/, ''));
    named.set(name, described);
    return used.has(name) ? toReference(name) : described;
  };
  const refer = (own: string, namespace: string): JsonSchema => {
    const name = [qualify(own, namespace), own].find((each) => named.has(each));
    if (!name) throw createReadFailure(`The Avro schema uses the type "${own}", but doesn’t define it.`);
    used.add(name);
    return toReference(name);
  };
  const describe = (node: Node, namespace: string): JsonSchema => ({
    ...(node['logicalType'] === 'decimal'
      ? { type: 'number', childType: 'decimal', precision: node['precision'], scale: node['scale'] ?? 0 }
      : (ownValue(logicalTypes, String(node['logicalType'])) ??
        describeType(node, (type) => convert(type, namespace)))),
    ...getDescription(node),
  });

  const root =
    [avro]
      .flat()
      .map((type) => convert(type, ''))
      .at(-1) ?? {};
  const rootName = [...used].find((name) => toReference(name)['$ref'] === root['$ref']);
  return {
    $schema: 'http://json-schema.org/draft-07/schema#',
    ...(rootName ? named.get(rootName) : root),
    ...(used.size > 0 && { definitions: Object.fromEntries([...named].filter(([name]) => used.has(name))) }),
  };
};

type Node = Readonly<Record<string, unknown>>;

const describeType = (node: Node, convert: (type: unknown) => JsonSchema): JsonSchema => {
  const { type, symbols, items, values } = node;
  if (type === 'enum') return { type: 'string', enum: symbols };
  if (type === 'fixed') return { type: 'string' };
  if (type === 'array') return { type: 'array', items: convert(items) };
  if (type === 'map') return { type: 'object', patternProperties: { '^.*$': convert(values) } };
  if (type !== 'record' && type !== 'error') return convert(type);

  const fields = listRows(node['fields']);
  const toProperty = (field: Node) => ({
    ...convert(field['type']),
    ...getDescription(field),
    ...(field['default'] != null && typeof field['default'] !== 'object' && { default: field['default'] }),
  });
  const required = fields.filter((field) => !('default' in field) && ![field['type']].flat().includes('null'));
  return {
    type: 'object',
    properties: Object.fromEntries(fields.map((field) => [field['name'], toProperty(field)])),
    ...(required.length > 0 && { required: required.map(({ name }) => name) }),
  };
};

/** The schema of a value that may be of each of these types. */
const unite = (all: readonly JsonSchema[]): JsonSchema => {
  const members = all.filter(({ type }) => type !== 'null');
  const [first = { type: 'null' }, ...others] = members;
  const isNullable = members.length > 0 && members.length < all.length;
  if (others.length === 0) return isNullable ? orNull(first) : first;

  if (!members.every(isPlain)) return { anyOf: [...members, ...(isNullable ? [{ type: 'null' }] : [])] };
  const types = new Set(members.map(({ type }) => type));
  return Object.assign({}, ...members, { type: [...types, ...(isNullable ? ['null'] : [])] });
};

/** Other keywords apply to values of the schema's type only, but an enumeration has to list null, too. */
const orNull = (schema: JsonSchema): JsonSchema => {
  const { type, enum: symbols } = schema;
  if (type === undefined) return { anyOf: [schema, { type: 'null' }] };
  return { ...schema, type: [type, 'null'].flat(), ...(Array.isArray(symbols) && { enum: [...symbols, null] }) };
};

const isPlain = (schema: JsonSchema): boolean =>
  Object.entries(schema).every(([key, value]) => key === 'type' || value === 'int64');

const getDescription = ({ doc }: Node): JsonSchema => (textOf(doc) ? { description: doc } : {});

const qualify = (name: string, namespace: string): string =>
  name.includes('.') || !namespace ? name : `${namespace}.${name}`;

const toReference = (name: string): JsonSchema => ({ $ref: `#/definitions/${name}` });

const primitives: Readonly<Record<string, JsonSchema>> = {
  null: { type: 'null' },
  boolean: { type: 'boolean' },
  int: { type: 'integer' },
  long: { type: 'integer', format: 'int64' },
  float: { type: 'number' },
  double: { type: 'number' },
  bytes: { type: 'string' },
  string: { type: 'string' },
};

const logicalTypes: Readonly<Record<string, JsonSchema>> = {
  uuid: { type: 'string', format: 'uuid' },
  date: { type: 'string', format: 'date' },
  ...Object.fromEntries(
    ['millis', 'micros', 'nanos'].flatMap((unit) => [
      [`time-${unit}`, { type: 'string', format: 'time' }],
      [`timestamp-${unit}`, { type: 'string', format: 'date-time' }],
      [`local-timestamp-${unit}`, { type: 'string', format: 'date-time' }],
    ]),
  ),
};
