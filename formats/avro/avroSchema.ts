/*
 * Recognizes Avro schemas and converts them to JSON Schema draft-07. The conversion runs twice
 * with one shared set of used names: the first run fills it, and the second turns those types into
 * references with definitions. Within a run, convert, refer and describe call each other down the
 * tree and pass on the namespace in which short names are resolved. Types from other schemas,
 * gathered beforehand by collectAvroTypes, are converted only when a name leads to them.
 */
import { isRecord, listRows, ownValue, textOf } from '../../model/objects.ts';
import type { JsonSchema } from '../jsonSchema/jsonSchema.ts';
import { createReadFailure } from '../reading/readFailure.ts';

/** Whether a file has an Avro schema in it. One that is called so may be damaged, and is no document then. */
export const isAvroSchema = (content: unknown, fileName = ''): boolean => {
  if (!isRecord(content)) return false;
  const { type, name, fields, symbols, size } = content;
  // Many projects have a file for each type.
  if (type === 'enum') return textOf(name) !== undefined && Array.isArray(symbols);
  // The leeway that the file extension gives a record doesn't extend to enum and fixed types: they
  // need a name and their symbols or size in any file.
  if (type === 'fixed') return textOf(name) !== undefined && typeof size === 'number';
  return type === 'record' && (/\.avsc$/i.test(fileName) || isListOfFields(fields));
};

/**
 * An empty list passes, so a record may have no fields. The type only has to be present here;
 * whether it makes sense shows when it is converted.
 */
const isListOfFields = (fields: unknown): fields is readonly Node[] =>
  Array.isArray(fields) && fields.every((field) => isRecord(field) && textOf(field['name']) && 'type' in field);

/** Types by their full names, with the namespaces in which they stand. */
export type AvroTypes = ReadonlyMap<string, { readonly type: Node; readonly namespace: string }>;

/** The named types of several schemas, which may use each other's. */
export const collectAvroTypes = (schemas: readonly unknown[]): AvroTypes => {
  const types = new Map<string, { readonly type: Node; readonly namespace: string }>();
  const collect = (type: unknown, namespace: string): void => {
    if (Array.isArray(type)) type.forEach((each) => collect(each, namespace));
    if (!isRecord(type)) return;
    const name = getFullName(type, namespace);
    // The first type of a name wins. What is stored is the surrounding namespace, not the type's
    // own, because convert works out the full name again from it.
    if (name && !types.has(name)) types.set(name, { type, namespace });
    // Types inside a named type inherit the namespace of its full name: within "shop.Order", a
    // plain "Part" is "shop.Part".
    const around = name ? getNamespace(name) : namespace;
    for (const below of [type['type'], type['items'], type['values']]) collect(below, around);
    for (const field of listRows(type['fields'])) collect(field['type'], around);
  };
  for (const schema of schemas) collect(schema, '');
  return types;
};

/**
 * Converts an Avro schema to JSON Schema, for a target without its own reader. A named type that is used again becomes
 * a definition, and so does one of `others`. In a list of types, the last one counts.
 */
export const convertAvroSchema = (avro: unknown, others: AvroTypes = new Map()): JsonSchema => {
  // The first pass only finds out which names are used.
  const used = new Set<string>();
  // The result is dropped. A type may be met before its first use by name, so its declaration can
  // only become a reference in a run that knows the later uses.
  convertAll(avro, others, used);
  return convertAll(avro, others, used);
};

const convertAll = (avro: unknown, others: AvroTypes, used: Set<string>): JsonSchema => {
  const named = new Map<string, JsonSchema>();
  const convert = (type: unknown, namespace: string): JsonSchema => {
    // A list nested in a schema is a union, unlike a list at the root, which holds separate
    // schemas.
    if (Array.isArray(type)) return unite(type.map((each) => convert(each, namespace)));
    if (typeof type === 'string') return ownValue(primitives, type) ?? refer(type, namespace);
    if (!isRecord(type)) throw createReadFailure('This is no Avro schema.');

    const name = getFullName(type, namespace);
    if (!name) return describe(type, namespace);
    // The empty entry has to exist before the type is described. A record that names itself in a
    // field is then found by refer, and the recursion ends there.
    named.set(name, {});
    const described = describe(type, getNamespace(name));
    named.set(name, described);
    return used.has(name) ? toReference(name) : described;
  };
  const refer = (own: string, namespace: string): JsonSchema => {
    // The name is tried in the current namespace first and then as written: "Part" within "shop"
    // means "shop.Part" if there is one, or else "Part".
    const name = [qualify(own, namespace), own].find((each) => named.has(each) || others.has(each));
    if (!name) throw createReadFailure(`The Avro schema uses the type "${own}", but doesn’t define it.`);
    const other = named.has(name) ? undefined : others.get(name);
    // Called for its side effect: it enters the type in `named`, from which the definitions are
    // taken. The next use finds it there and doesn't convert it again.
    if (other) convert(other.type, other.namespace);
    used.add(name);
    return toReference(name);
  };
  // A known logical type replaces the type that stores it, so a long with timestamp-millis becomes
  // a date-time string. The description comes last and applies in each case.
  const describe = (node: Node, namespace: string): JsonSchema => ({
    ...(node['logicalType'] === 'decimal'
      ? { type: 'number', childType: 'decimal', precision: node['precision'], scale: node['scale'] ?? 0 }
      : (ownValue(logicalTypes, String(node['logicalType'])) ??
        describeType(node, (type) => convert(type, namespace)))),
    ...getDescription(node),
  });

  // The types are converted in order, so a later schema in the list can use the names of earlier
  // ones. An empty list gives an empty schema.
  const root =
    [avro]
      .flat()
      .map((type) => convert(type, ''))
      .at(-1) ?? {};
  // If the root type is used by name, as in a recursive record, convert returns just a reference
  // to it. Its described content is then written at the top, besides its entry in the definitions.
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
  // What is left is a wrapper such as { type: 'long' } or a type nested in another, so the inner
  // type is converted. An absent one ends in the failure that convert throws.
  if (type !== 'record' && type !== 'error') return convert(type);

  const { name = '', fields } = node;
  if (!isListOfFields(fields))
    throw createReadFailure(`In the Avro record "${String(name)}", each field needs a name and a type.`);
  // The field's own description and default go over those of its type. A default of null, or one
  // that is a list or an object, is left out.
  const toProperty = (field: Node) => ({
    ...convert(field['type']),
    ...getDescription(field),
    ...(field['default'] != null && typeof field['default'] !== 'object' && { default: field['default'] }),
  });
  // A field may be absent if it has a default, even null, or accepts null. Wrapping and flattening
  // lets a single type and a union be checked alike.
  const required = fields.filter((field) => !('default' in field) && ![field['type']].flat().includes('null'));
  return {
    type: 'object',
    properties: Object.fromEntries(fields.map((field) => [String(field['name']), toProperty(field)])),
    ...(required.length > 0 && { required: required.map((field) => field['name']) }),
  };
};

/** The schema of a value that may be of each of these types. */
const unite = (all: readonly JsonSchema[]): JsonSchema => {
  const members = all.filter(({ type }) => type !== 'null');
  // If null is the only type, or the union is empty, no member is left and the result is the null
  // type itself.
  const [first = { type: 'null' }, ...others] = members;
  const isNullable = members.length > 0 && members.length < all.length;
  if (others.length === 0) return isNullable ? orNull(first) : first;

  // Schemas with more keywords than a type can't be merged without mixing them up, so they stay
  // apart in anyOf.
  if (!members.every(isPlain)) return { anyOf: [...members, ...(isNullable ? [{ type: 'null' }] : [])] };
  // For null, string and long this gives the types string, integer and null with the format int64.
  // The set drops repeats, as bytes and string both become string.
  const types = new Set(members.map(({ type }) => type));
  return Object.assign({}, ...members, { type: [...types, ...(isNullable ? ['null'] : [])] });
};

/** Other keywords apply to values of the schema's type only, but an enumeration has to list null, too. */
const orNull = (schema: JsonSchema): JsonSchema => {
  const { type, enum: symbols } = schema;
  // A reference has no type to which null could be added.
  if (type === undefined) return { anyOf: [schema, { type: 'null' }] };
  return { ...schema, type: [type, 'null'].flat(), ...(Array.isArray(symbols) && { enum: [...symbols, null] }) };
};

const isPlain = (schema: JsonSchema): boolean =>
  Object.entries(schema).every(([key, value]) => key === 'type' || value === 'int64');

const getDescription = ({ doc }: Node): JsonSchema => (textOf(doc) ? { description: doc } : {});

/** Nothing for a type without a name of its own. */
const getFullName = (type: Node, namespace: string): string | undefined => {
  const own = textOf(type['name']);
  const isNamed = ['record', 'error', 'enum', 'fixed'].includes(String(type['type']));
  return own && isNamed ? qualify(own, textOf(type['namespace']) ?? namespace) : undefined;
};

/**
 * "shop.Part" gives "shop", and a name without a dot gives an empty namespace.
 */
const getNamespace = (name: string): string => name.replace(/\.?[^.]*$/, '');

/**
 * A name with a dot is full already, whatever namespace surrounds it.
 */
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

/**
 * The units share one format each, so millis, micros and nanos can't be told apart in the result.
 */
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
