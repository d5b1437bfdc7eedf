import { isBlank, isRecord, omit } from '../../model/objects.ts';
import type { JsonSchema } from '../jsonSchema/jsonSchema.ts';
import { choiceKeywords, jsonTypeNames } from '../jsonSchema/keywords.ts';

interface Abilities {
  /** Whether there are fields for anything. */
  readonly hasUntyped: boolean;
  /** Whether fields have a check box that allows null. */
  readonly hasNullable: boolean;
  readonly warn: (message: string) => void;
}

/** Replaces keywords that the model can't hold by others that mean the same. */
export const withPlainLimits = (given: JsonSchema, { hasNullable, ...abilities }: Abilities): JsonSchema => {
  const node = withoutSwitches(given);
  const { const: constant } = node;
  // In the properties pane, an empty text means that there is no constant.
  const withoutBlank =
    isBlank(constant) && constant !== undefined ? { ...omit(node, ['const']), enum: [constant] } : node;

  return withPlainItems(hasNullable ? withoutBlank : withNullType(withoutBlank), abilities);
};

/** Where a model has limits, a schema may say that there is nothing, or anything. */
const withoutSwitches = (node: JsonSchema): JsonSchema => {
  const { propertyNames } = node;
  if (propertyNames === undefined) return withPlainContent(node);

  // Names are texts.
  const types = isRecord(propertyNames) ? [propertyNames['type'] ?? 'string'].flat() : ['string'];
  const hasNone = propertyNames === false || !types.includes('string');
  return withPlainContent({
    ...omit(node, hasNone || propertyNames === true ? ['propertyNames'] : []),
    ...(hasNone && { maxProperties: 0 }),
  });
};

/** A list that contains anything isn't empty. */
const withPlainContent = (node: JsonSchema): JsonSchema => {
  const { contains, minContains, maxContains, minItems } = node;
  if (contains === false) return { ...node, contains: { not: {} } };

  const isAnything = contains === true || (isRecord(contains) && isBlank(contains));
  return isAnything && minContains === undefined && maxContains === undefined
    ? { ...omit(node, ['contains']), minItems: Math.max(1, Number(minItems ?? 0)) }
    : node;
};

/** Descriptions of web services have their own keyword for values that may be null. */
const withNullType = (node: JsonSchema): JsonSchema => {
  const { nullable, type } = node;

  return nullable === true && jsonTypeNames.has(type) ? { ...omit(node, ['nullable']), type: [type, 'null'] } : node;
};

/** In a model, a single item stands for all entries of the array. */
const withPlainItems = (node: JsonSchema, { hasUntyped, warn }: Omit<Abilities, 'hasNullable'>): JsonSchema => {
  const { prefixItems, items, additionalItems, unevaluatedItems, maxItems } = node;
  const keyword = Array.isArray(prefixItems) ? 'prefixItems' : 'items';
  const listed = node[keyword];
  if (listed === false) return { ...node, maxItems: 0 };
  if (!Array.isArray(listed) || listed.length !== 1) return node;

  const others = (keyword === 'items' ? additionalItems : items) ?? unevaluatedItems;
  if (others === false) return { ...node, maxItems: maxItems === 0 ? 0 : 1 };
  // Before `prefixItems` existed, a list of one item mostly meant all items.
  const isMeant = keyword === 'prefixItems' || others !== undefined;
  if (!isMeant) warn('Where "items" is a list of one schema, that was taken for the schema of all items.');
  // Beside a choice, an empty schema only holds the choice's place.
  return isMeant && hasUntyped && !choiceKeywords.some((choice) => choice in node)
    ? { ...node, [keyword]: [...listed, {}] }
    : node;
};
