import { isBlank, isRecord, omit, pick } from '../../model/objects.ts';
import { type JsonSchema, listSchemas } from './jsonSchema.ts';
import { choiceKeywords } from './keywords.ts';

/**
 * In a model, the items of an array's alternatives come behind those of the array itself. Where alternatives say more of
 * the same items, the array's own become an alternative that always holds. Empty schemas in a list mean that the
 * alternatives do come behind.
 */
export const withItemsAsChoice = (schema: JsonSchema): JsonSchema => {
  const { items, prefixItems = items } = schema;
  const isOfSame = Array.isArray(prefixItems) ? !prefixItems.some(isBlank) : isRecord(items) && !isBlank(items);
  const saysMore = choiceKeywords.some((keyword) =>
    listSchemas(schema[keyword]).some((alternative) => 'items' in alternative || 'prefixItems' in alternative),
  );
  if (!isOfSame || !saysMore) return schema;

  const moved = ['items', 'prefixItems', ...(Array.isArray(prefixItems) ? ['additionalItems'] : [])];
  return { ...omit(schema, moved), allOf: [pick(schema, moved), ...listSchemas(schema['allOf'])] };
};
