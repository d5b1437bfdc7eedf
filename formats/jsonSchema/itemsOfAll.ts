import { isBlank, isRecord } from '../../model/objects.ts';
import { type JsonSchema, listSchemas } from './jsonSchema.ts';
import { choiceKeywords } from './keywords.ts';

/**
 * In a model, the items of an array's alternatives come behind those of the array itself. Where a schema is for all
 * items, and alternatives say more of the same ones, it becomes an alternative that always holds.
 */
export const withItemsAsChoice = (schema: JsonSchema): JsonSchema => {
  const { items, ...rest } = schema;
  const saysMore = choiceKeywords.some((keyword) =>
    listSchemas(schema[keyword]).some((alternative) => 'items' in alternative || 'prefixItems' in alternative),
  );
  return isRecord(items) && !isBlank(items) && !('prefixItems' in schema) && saysMore
    ? { ...rest, allOf: [{ items }, ...listSchemas(rest['allOf'])] }
    : schema;
};
