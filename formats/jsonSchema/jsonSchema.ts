import { withoutEscapes } from '../../common/withoutEscapes.ts';
import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import { jsonSchemaDrafts } from '../../config/descriptors/jsonSchemaDrafts.ts';
import { isRecord, omit, ownValue, recordOrEmpty } from '../../model/objects.ts';
import { draftWords, idKeywords, schemaListKeywords, schemaMapKeywords } from './keywords.ts';

/** A schema, or one of its subschemas. Parts of it may be shared with others, so nobody changes it in place. */
export type JsonSchema = Readonly<Record<string, unknown>>;

/** The draft that a schema names in `$schema`, however the address is spelt. */
export const getDraftOfSchema = ({ $schema }: JsonSchema): JsonSchemaDraft | undefined =>
  typeof $schema === 'string' ? jsonSchemaDrafts.find((draft) => $schema.includes(draft)) : undefined;

/** The keyword under which the schema has its definitions, or would have them. */
export const getSchemaDefinitionsKeyword = (schema: JsonSchema): 'definitions' | '$defs' => {
  if (isRecord(schema['$defs'])) return '$defs';

  return isRecord(schema['definitions'])
    ? 'definitions'
    : draftWords[getDraftOfSchema(schema) ?? 'draft-04'].definitions;
};

/** The schema with every subschema changed, children before their parent. */
export const mapJsonSchema = (schema: JsonSchema, change: (node: JsonSchema) => JsonSchema): JsonSchema =>
  change(mapSubschemas(schema, (node) => mapJsonSchema(node, change)));

/** The schema with its direct subschemas changed. The steps lead from the schema to each of them. */
export const mapSubschemas = (
  schema: JsonSchema,
  change: (node: JsonSchema, steps: readonly string[]) => JsonSchema,
): JsonSchema => {
  const changeOne = (value: unknown, ...steps: readonly string[]): unknown =>
    isRecord(value) ? change(value, steps) : value;
  const changed = { ...schema };
  for (const keyword of [...schemaMapKeywords, 'dependencies', 'dependentSchemas']) {
    const named = schema[keyword];
    if (!isRecord(named)) continue;
    changed[keyword] = Object.fromEntries(
      Object.entries(named).map(([name, node]) => [name, changeOne(node, keyword, name)]),
    );
  }
  for (const keyword of [...schemaListKeywords, 'additionalProperties', 'contains', 'propertyNames']) {
    const value = schema[keyword];
    if (value !== undefined)
      changed[keyword] = Array.isArray(value)
        ? value.map((node, index) => changeOne(node, keyword, String(index)))
        : changeOne(value, keyword);
  }

  return changed;
};

/** The schemas under a keyword that takes one or several. */
export const listSchemas = (value: unknown): readonly JsonSchema[] =>
  (Array.isArray(value) ? value : [value]).map(toSchema).filter((each) => each !== undefined);

/** The schemas under a keyword that holds them by name. */
export const listNamedSchemas = (value: unknown): readonly (readonly [string, JsonSchema])[] =>
  Object.entries(recordOrEmpty(value)).flatMap(([name, each]) => {
    const schema = toSchema(each);
    return schema ? [[name, schema] as const] : [];
  });

/** `true` allows everything, and `false` nothing. */
const toSchema = (value: unknown): JsonSchema | undefined => {
  if (typeof value === 'boolean') return value ? {} : { not: {} };

  return isRecord(value) ? value : undefined;
};

/** A name as one step of a JSON Pointer in an address. */
export const toPointerStep = (name: string): string =>
  name
    .replaceAll('~', '~0')
    .replaceAll('/', '~1')
    .replaceAll(/[\s"#%<>[\\\]^`{|}]/g, encodeURIComponent);

/** The steps of the JSON Pointer behind the "#" of an address. */
export const getPointerSteps = (address: string): readonly string[] =>
  address
    .slice(address.indexOf('#') + 1)
    .split('/')
    .slice(1)
    .map((step) => withoutEscapes(step).replaceAll('~1', '/').replaceAll('~0', '~'));

export const resolvePointer = (document: unknown, steps: readonly string[]): unknown =>
  steps.reduce((value, step) => {
    if (Array.isArray(value)) return value[Number(step)];
    return isRecord(value) ? ownValue(value, step) : undefined;
  }, document);

/** Keywords about the whole document, not about a value. */
export const documentKeywords = ['$schema', '$id', 'id', 'definitions', '$defs'];

/** A subschema for another place. The original keeps its ids and addresses. */
export const copySubschema = (schema: JsonSchema): JsonSchema =>
  mapJsonSchema(omit(schema, documentKeywords), (node) => omit(node, [...idKeywords, 'id', '$id', '$anchor']));
