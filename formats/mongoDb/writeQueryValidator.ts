/*
 * Translates a JSON schema into a query that accepts the same documents as nearly as a query can.
 * `listConditions` walks the fields and choices of one level, `writePresent` tests a single field
 * and calls `listConditions` again for the fields inside it, and `combine` joins the results. The
 * dotted path grows on the way down, and parts that are switched off stay in the result, marked by
 * `offWhen`.
 */
import { isRecord, listOrEmpty } from '../../model/objects.ts';
import { type JsonSchema, listNamedSchemas, listSchemas } from '../jsonSchema/jsonSchema.ts';
import { isOff as isCommented, offWhen, unlessEmpty } from '../writing/javaScript.ts';
import { fixRegExpForPCRE2 } from './serverPatterns.ts';
import { getBsonTypes, isOff, toValueOfType } from './writeValidator.ts';

/** Servers up to 3.4 validate by a query: each field has its type and keeps its limits, or may be missing. */
export const writeQueryValidator = (schema: JsonSchema): unknown => combine('$and', listConditions(schema, '')) ?? {};

const listConditions = (schema: JsonSchema, above: string): readonly unknown[] => {
  const required = listOrEmpty(schema['required']);
  const fields = new Map(listNamedSchemas(schema['properties']));
  // A required name without a schema gets an empty one, so that its existence is still tested.
  for (const name of required) fields.set(String(name), fields.get(String(name)) ?? {});
  const ofFields = [...fields].map(([name, field]) => {
    const path = above + name;
    const present = writePresent(field, path);
    // An optional `age` of type int becomes `$or` of "age doesn't exist" and "age has type int".
    // Without a test of its own, a required field must merely exist and an optional one adds
    // nothing.
    const condition = required.includes(name)
      ? (present ?? { [path]: { $exists: true } })
      : present && { $or: [{ [path]: { $exists: false } }, present] };
    return offWhen(isOff(field), condition);
  });
  const ofChoices = Object.entries(operators).map(([keyword, operator]) => {
    // Alternatives describe the same level, so they get `above` unchanged. One without conditions
    // becomes `{}`, which matches any document, as an empty schema does.
    const alternatives = listSchemas(schema[keyword]).map((alternative) =>
      offWhen(isOff(alternative), combine('$and', listConditions(alternative, above)) ?? {}),
    );
    return offWhen(isOff(schema[`${keyword}_meta`]), combine(operator, alternatives));
  });

  return [...ofFields, ...ofChoices].filter((condition) => condition !== undefined);
};

/** A query can't say "exactly one". */
const operators = { allOf: '$and', anyOf: '$or', oneOf: '$or', not: '$nor' };

const writePresent = (field: JsonSchema, path: string): unknown => {
  const types = [getBsonTypes(field) ?? []].flat();
  const { minimum, maximum, exclusiveMinimum, exclusiveMaximum, pattern, enum: allowed } = field;
  // Limits are kept for at most one type. With number and null, a minimum of 5 would be added to
  // both tests, and null would never pass. The exclusive settings act as flags: `minimum: 5` gives
  // `$gte: 5`, or `$gt: 5` with the flag.
  const limits = Object.entries({
    [exclusiveMinimum ? '$gt' : '$gte']: minimum,
    [exclusiveMaximum ? '$lt' : '$lte']: maximum,
    $regex: typeof pattern === 'string' ? fixRegExpForPCRE2(pattern) : undefined,
    $in: Array.isArray(allowed) ? allowed.map((value) => toValueOfType(value, types[0])) : undefined,
  }).filter(([, limit]) => limit !== undefined && types.length < 2);
  // For these servers, `$type` on an array asks about its items.
  if (types.includes('array')) return undefined;

  // Limits without a type need one empty test to carry them; with neither, the field has no test.
  const tests = types.length > 0 ? types.map(($type) => ({ $type })) : limits.length > 0 ? [{}] : [];
  const ofType = tests.map((test) => ({ [path]: { ...test, ...Object.fromEntries(limits) } }));
  const inside = types.length < 2 && isRecord(field['properties']) ? listConditions(field, `${path}.`) : [];
  return combine('$and', [combine('$or', ofType), ...inside].filter(Boolean));
};

const combine = (operator: string, conditions: readonly unknown[]): unknown => {
  const [only] = conditions;
  // A single condition needs no operator around it, except under `$nor`, where dropping the
  // operator would turn the meaning around.
  if (conditions.length === 1 && operator !== '$nor' && !isCommented(only)) return only;

  const list = unlessEmpty(conditions);
  return list && offWhen(isCommented(list), { [operator]: list });
};
