import { isRecord, ownValue } from '../../model/objects.ts';
import { jsonTypeNames, schemaListKeywords, schemaMapKeywords } from '../jsonSchema/keywords.ts';

/** Whether data describes documents, rather than being one. Documents may also have a `$schema` and a `type`. */
export const isJsonSchema = (content: unknown): boolean => {
  if (!isRecord(content)) return false;

  const { $schema, type, properties, patternProperties, definitions, $defs, items, oneOf, anyOf, allOf } = content;
  if (typeof $schema === 'string' && $schema.includes('json-schema.org')) return true;
  if (type !== undefined && ![type].flat().every((name) => jsonTypeNames.has(name))) return false;
  // The description of an API has definitions as well.
  if ('swagger' in content || 'openapi' in content) return false;

  const maps = [properties, patternProperties, definitions, $defs].filter(isRecord).map(Object.values);
  const lists = [type === 'array' ? [items].flat() : undefined, oneOf, anyOf, allOf].filter(Array.isArray);
  return [...maps, ...lists].some(
    (below) =>
      below.some((each) => hasKeyword(each, type !== undefined)) &&
      below.every((each) => mayBeSchema(each) && (type !== undefined || !hasOtherType(each))),
  );
};

/**
 * Whether anything in data that are said to be a schema is the keyword of one. Without any, they are a document:
 * whoever took it for a schema would have an entity without fields.
 */
export const hasSchemaKeyword = (content: unknown): boolean =>
  isRecord(content) && Object.entries(content).some(([keyword, value]) => ownValue(checks, keyword)?.(value) ?? false);

const isText = (value: unknown): boolean => typeof value === 'string';
const isMap = (value: unknown): boolean => isRecord(value) && Object.values(value).every(mayBeSchema);
const isListOfSchemas = (value: unknown): boolean => [value].flat().some(hasSchemaKeyword);

/** Documents have members of these names, too, but with other values: the items of an order, the type of a shoe. */
const checks: Readonly<Record<string, (value: unknown) => boolean>> = {
  $schema: isText,
  $ref: isText,
  type: (value) => value === 'document' || [value].flat().every((name) => jsonTypeNames.has(name)),
  enum: Array.isArray,
  required: (value) => Array.isArray(value) && value.every(isText),
  additionalProperties: (value) => mayBeSchema(value),
  ...Object.fromEntries(schemaMapKeywords.map((keyword) => [keyword, isMap])),
  ...Object.fromEntries(schemaListKeywords.map((keyword) => [keyword, isListOfSchemas])),
};

const keywords = ['$ref', 'properties', 'items', 'enum', 'const', 'oneOf', 'anyOf', 'allOf'];

/** Without other hints, the type has to be one of JSON's, since data may have a "type" of any kind. */
const hasKeyword = (value: unknown, takesAnyType: boolean): boolean =>
  isRecord(value) &&
  (keywords.some((keyword) => keyword in value) ||
    (takesAnyType ? 'type' in value : [value['type']].flat().every((name) => jsonTypeNames.has(name))));

/**
 * A search engine's description of its fields looks like a schema, apart from types such as "keyword" and "geo_point".
 */
const hasOtherType = (value: unknown): boolean =>
  isRecord(value) && typeof value['type'] === 'string' && !jsonTypeNames.has(value['type']);

const mayBeSchema = (value: unknown): boolean => isRecord(value) || typeof value === 'boolean';
