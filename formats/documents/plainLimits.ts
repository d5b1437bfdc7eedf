import { isBlank, omit } from '../../model/objects.ts';
import type { JsonSchema } from '../jsonSchema/jsonSchema.ts';
import { choiceKeywords, jsonTypes } from '../jsonSchema/keywords.ts';

interface Abilities {
  readonly hasAny: boolean;
  /** Its fields have a check box for it. */
  readonly hasNullable: boolean;
}

/** What a model can't hold as a schema says it, in other keywords that mean the same. */
export const withPlainLimits = (node: JsonSchema, { hasAny, hasNullable }: Abilities): JsonSchema => {
  const { const: constant } = node;
  // An empty text in the pane means that there is no constant.
  const settled = isBlank(constant) && constant !== undefined ? { ...omit(node, ['const']), enum: [constant] } : node;

  return withPlainItems(hasNullable ? settled : withNullType(settled), hasAny);
};

/** Descriptions of web services say it with a keyword of their own. */
const withNullType = (node: JsonSchema): JsonSchema => {
  const { nullable, type } = node;
  const isJson = jsonTypes.some((each) => each === type) || type === 'integer';

  return nullable === true && isJson ? { ...omit(node, ['nullable']), type: [type, 'null'] } : node;
};

/** A model takes the only item of an array for all of its entries. */
const withPlainItems = (node: JsonSchema, hasAny: boolean): JsonSchema => {
  const { prefixItems, items, additionalItems, unevaluatedItems, maxItems } = node;
  const keyword = Array.isArray(prefixItems) ? 'prefixItems' : 'items';
  const listed = node[keyword];
  if (listed === false) return { ...node, maxItems: 0 };
  if (!Array.isArray(listed) || listed.length !== 1) return node;

  const others = (keyword === 'items' ? additionalItems : items) ?? unevaluatedItems;
  if (others === false) return { ...node, maxItems: maxItems === 0 ? 0 : 1 };
  // Before there was a keyword of their own for first items, a list of one mostly meant all.
  const isMeant = keyword === 'prefixItems' || others !== undefined;
  // Where there is a choice, an empty schema only keeps its places.
  return isMeant && hasAny && !choiceKeywords.some((choice) => choice in node)
    ? { ...node, [keyword]: [...listed, {}] }
    : node;
};
