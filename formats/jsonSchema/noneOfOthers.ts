import { isEqual } from '../../common/records.ts';
import type { Field } from '../../model/field.ts';
import type { JsonSchema } from './jsonSchema.ts';

/**
 * A choice that may stay empty has an alternative for that, with nothing but a "not" without subschemas. It stands for
 * all other alternatives, so no field is in the model twice, and a rename needs no second place.
 */
export const isNoneOfOthers = ({ properties = [] }: Field): boolean =>
  properties.length === 1 && properties[0]?.choice === 'not' && !properties[0].properties?.length;

/** The schema under "not" of such an alternative: the names that the others require. */
export const describeOthers = (alternatives: readonly JsonSchema[]): JsonSchema | undefined => {
  const anyOf = alternatives.flatMap(({ required }) => (Array.isArray(required) ? [{ required }] : []));

  return anyOf.length > 0 ? { anyOf } : undefined;
};

/** The alternatives of a schema, with an empty "not" in the one that only denies the others. */
export const withNoneOfOthers = (alternatives: readonly JsonSchema[]): readonly JsonSchema[] => {
  const others = describeOthers(alternatives);
  const isNone = (each: JsonSchema): boolean =>
    others !== undefined && isEqual(each['not'], others) && childKeywords.every((keyword) => !(keyword in each));

  return alternatives.map((each) => (isNone(each) ? { ...each, not: [] } : each));
};

const childKeywords = ['$ref', 'required', 'properties', 'patternProperties', 'items', 'oneOf', 'anyOf', 'allOf', 'if'];
