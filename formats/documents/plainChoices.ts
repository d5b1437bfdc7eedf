import { isRecord, listOrEmpty, omit, pick } from '../../model/objects.ts';
import { findSubschema } from '../jsonSchema/bindReferences.ts';
import { type JsonSchema, listNamedSchemas, listSchemas, mapJsonSchema } from '../jsonSchema/jsonSchema.ts';
import { conditionalKeywords } from '../jsonSchema/keywords.ts';

/**
 * Most choices in schemas don't offer one: they say that a value may be null, or combine parts of a schema. For a model
 * without choices, these become plain keywords, so that nothing of them is lost.
 */
export const withPlainChoices = (schema: JsonSchema): JsonSchema =>
  withPartsJoined(mapJsonSchema(withoutNull(schema), withOnlyAlternative));

/**
 * For a model without a type for null: a field that may be null becomes optional, unless fields can say themselves that
 * they may be null.
 */
export const withoutNull = (schema: JsonSchema, hasNullable = false): JsonSchema =>
  mapJsonSchema(
    mapJsonSchema(schema, (node) => withNullableOptional(node, hasNullable)),
    (node) => {
      const plain = withoutNullAlternative(node);
      return plain === node ? node : withOnlyAlternative(plain);
    },
  );

/** In a model without a type for null, fields remember that their schema allows it. */
export const withNullMarked = (schema: JsonSchema, onOptional: () => void): JsonSchema =>
  mapJsonSchema(schema, (node) => {
    const needed = withNullableOptional(node, false)['required'];
    if (listOrEmpty(needed).length < listOrEmpty(node['required']).length) onOptional();
    return isNullable(node) || isNull(node) ? { ...node, nullable: true } : node;
  });

/** A column that is required can't be null. */
const withNullableOptional = (node: JsonSchema, hasNullable: boolean): JsonSchema => {
  const { required, properties } = node;
  if (!Array.isArray(required)) return node;

  const isOptional = (each: JsonSchema): boolean => isNullable(hasNullable ? omit(each, ['nullable']) : each);
  const nullable = new Set(listNamedSchemas(properties).flatMap(([name, each]) => (isOptional(each) ? [name] : [])));
  return { ...node, required: required.filter((name) => !nullable.has(name)) };
};

const isNullable = ({ type, nullable, oneOf, anyOf }: JsonSchema): boolean =>
  nullable === true || (Array.isArray(type) && type.includes('null')) || listSchemas(oneOf ?? anyOf).some(isNull);

const isNull = ({ type }: JsonSchema): boolean => type === 'null';

const withoutNullAlternative = (schema: JsonSchema): JsonSchema => {
  // "Not null" would become "not a text", since texts stand in for null.
  const allowing = listSchemas(schema['not']).some(isNull) ? omit(schema, ['not']) : schema;

  return ['oneOf', 'anyOf'].reduce((node, keyword) => {
    const alternatives = listSchemas(node[keyword]);
    const others = alternatives.filter((alternative) => !isNull(alternative));
    if (others.length === 0 || others.length === alternatives.length) return node;
    return { ...omit(node, node['default'] === null ? ['default'] : []), [keyword]: others };
  }, allowing);
};

const withOnlyAlternative = (schema: JsonSchema): JsonSchema =>
  ['oneOf', 'anyOf', 'allOf'].reduce((node, keyword) => {
    const [only, ...others] = listSchemas(node[keyword]);
    const hasBoth = only !== undefined && 'if' in only && 'if' in node;
    const isAlone = only && others.length === 0 && !('properties' in node) && !('$ref' in node) && !hasBoth;
    return isAlone ? { ...only, ...omit(node, [keyword]) } : node;
  }, schema);

/** The root, with the fields of all parts that it is combined of. */
const withPartsJoined = (root: JsonSchema): JsonSchema => {
  const parts = new Set([root]);
  // The loop also visits the parts that are added here.
  for (const { $ref, allOf } of parts) {
    const named = typeof $ref === 'string' ? findSubschema(root, $ref) : undefined;
    for (const part of [...listSchemas(named), ...listSchemas(allOf)]) parts.add(part);
  }
  const all = [...parts];
  // A real choice, or a reference to nothing, can't be joined, and is reported later.
  const isOpen = ({ $ref, oneOf, anyOf }: JsonSchema): boolean =>
    Boolean(oneOf ?? anyOf) || (typeof $ref === 'string' && !findSubschema(root, $ref));
  if (all.length === 1 || all.slice(1).some(isOpen) || all.some((part) => 'items' in part)) return root;

  // Inherited fields come first, and the schema's own keywords win.
  const written = listSchemas(root['allOf']);
  const inherited = all.slice(1).filter((part) => !written.includes(part));
  const ordered = [...inherited.toReversed(), ...written, root];
  const properties = new Map<string, JsonSchema>();
  for (const [name, each] of ordered.flatMap((part) => listNamedSchemas(part['properties']))) {
    properties.set(name, { ...properties.get(name), ...each });
  }
  const conditions = [root, ...ordered.slice(0, -1)]
    .filter((part) => 'if' in part)
    .map((part) => pick(part, conditionalKeywords));
  const patterns = ordered.map((part) => part['patternProperties']).filter(isRecord);

  return {
    ...Object.assign({}, ...ordered.map((part) => omit(part, ofPartOnly))),
    ...omit(root, ['$ref', 'allOf', ...conditionalKeywords]),
    ...(conditions.length > 0 && { allOf: conditions }),
    properties: Object.fromEntries(properties),
    ...(patterns.length > 0 && { patternProperties: Object.assign({}, ...patterns) }),
    required: [...new Set(ordered.flatMap(({ required }) => (Array.isArray(required) ? required : [])))],
  };
};

const ofPartOnly = ['$ref', 'allOf', ...conditionalKeywords, 'id', '$id', '$anchor', 'definitions', '$defs'];
