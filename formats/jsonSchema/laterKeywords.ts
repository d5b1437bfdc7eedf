import type { JsonSchemaDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { KeywordKinds } from '../../config/types/jsonSchema/jsonSchemaProps.ts';
import { omit, ownValue } from '../../model/objects.ts';
import { getKindOfValue } from '../../modelling/fieldTypes/jsonTypes.ts';
import { getDraftOfSchema, type JsonSchema, mapJsonSchema } from './jsonSchema.ts';
import { isOfLaterDraft } from './keywords.ts';

/**
 * Leaves out keywords of later drafts whose value shows that they aren't meant as such. To its own draft, they are
 * members like any other and may hold anything, but many schemas do mean the later keyword.
 */
export const withoutLaterKeywords = (schema: JsonSchema, warn: (text: string) => void): JsonSchema => {
  const draft = getDraftOfSchema(schema);
  if (!draft) return schema;

  const leftOut = new Set<string>();
  const reduced = mapJsonSchema(schema, (node) => {
    const strange = Object.keys(node).filter((keyword) => {
      const kinds = isOfLaterDraft(keyword, draft) ? ownValue(kindsOfValues, keyword) : undefined;
      return kinds !== undefined && ![kinds].flat().includes(getKindOfValue(node[keyword]) as 'string');
    });
    for (const keyword of strange) leftOut.add(keyword);
    return omit(node, strange);
  });
  for (const keyword of leftOut)
    warn(
      `"${keyword}" was left out: ${draft} has no such keyword, and its value is none that a later draft means by it.`,
    );
  return reduced;
};

/**
 * Reports the keywords that refuse nothing in the schema's own draft, but do in the model's. Mostly they are meant so,
 * since many schemas name an earlier draft than they use.
 */
export const reportLaterLimits = (
  schema: JsonSchema,
  modelDraft: JsonSchemaDraft,
  warn: (text: string) => void,
): void => {
  const draft = getDraftOfSchema(schema);
  const gained = laterLimits.filter(
    (keyword) => draft && isOfLaterDraft(keyword, draft) && !isOfLaterDraft(keyword, modelDraft),
  );
  const found = new Set<string>();
  mapJsonSchema(schema, (node) => {
    for (const keyword of gained) if (keyword in node) found.add(keyword);
    return node;
  });
  if (found.size > 0)
    warn(`${draft} has no such keywords, but the model has, so they hold now: ${[...found].join(', ')}.`);
};

const laterLimits = [
  'const',
  'contains',
  'propertyNames',
  'if',
  'dependentRequired',
  'dependentSchemas',
  'unevaluatedProperties',
  'unevaluatedItems',
];

const schema = ['object', 'boolean'] as const;

const kindsOfValues: KeywordKinds = {
  propertyNames: schema,
  contains: schema,
  examples: 'array',

  $comment: 'string',
  if: schema,
  // oxlint-disable-next-line unicorn/no-thenable -- a keyword of JSON Schema
  then: schema,
  else: schema,
  readOnly: 'boolean',
  writeOnly: 'boolean',
  contentEncoding: 'string',
  contentMediaType: 'string',

  $defs: 'object',
  dependentRequired: 'object',
  dependentSchemas: 'object',
  $anchor: 'string',
  unevaluatedProperties: schema,
  unevaluatedItems: schema,
  maxContains: 'number',
  minContains: 'number',
  deprecated: 'boolean',

  // This keyword would change what `items` means.
  prefixItems: [],
};
