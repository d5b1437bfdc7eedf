/*
 * Folds a MongoDB validator, which is a query, into a single JSON schema. The query is flattened
 * into pairs of path and condition, the first `$jsonSchema` among them becomes the base, and the
 * other conditions are written into that base as keywords. The helpers change the schema they are
 * given and return whether they could express the whole condition, so their calls have to run even
 * after one has failed.
 */
import { isEqual } from '../../common/records.ts';
import { isRecord, listRows, ownValue } from '../../model/objects.ts';
import type { Values } from '../drafts/draft.ts';

interface Schema extends Record<string, unknown> {
  properties?: Record<string, Schema>;
  required?: string[];
}

/** A validator as one `$jsonSchema`, also where it is a query. `isWhole` is false where a condition has no keyword. */
export const readQueryValidator = (validator: Values): { readonly schema: Values; readonly isWhole: boolean } => {
  const conditions = listConditions(validator);
  const given = conditions.find(([path]) => path === '$jsonSchema');
  // addCondition writes into this schema, so a copy keeps the caller's validator as it was.
  const schema: Schema = JSON.parse(JSON.stringify(given?.[1] ?? {}));
  // `map` before `every` matters: with `every` alone, the first condition without a keyword would
  // end the loop and the ones after it would be lost. A second `$jsonSchema` ends up in
  // addCondition, which refuses it.
  const read = conditions.map((entry) => entry === given || addCondition(schema, ...entry));

  return { schema, isWhole: read.every(Boolean) };
};

const listConditions = (query: Values): readonly (readonly [string, unknown])[] =>
  Object.entries(query).flatMap(([path, condition]) =>
    path === '$and' && Array.isArray(condition)
      ? condition.filter(isRecord).flatMap(listConditions)
      : [[path, condition]],
  );

const addCondition = (root: Schema, path: string, condition: unknown): boolean => {
  if (path === '$or') return addAlternatives(root, listRows(condition));
  if (path.startsWith('$') || path.split('.').includes('__proto__')) return false;

  const hasOperators = isRecord(condition) && Object.keys(condition).every((key) => key.startsWith('$'));
  const operators = Object.entries(hasOperators ? condition : { $eq: condition });
  // All operators that are known here fail on a document without the field.
  const known = operators.filter(
    ([name, value]) => Object.hasOwn(keywords, name) && value !== null && !(name === '$exists' && !value),
  );
  if (known.length === 0) return false;

  // Each step of the path is required and described in its parent. `{ 'a.b': { $gt: 5 } }` makes
  // `a` required, `b` required within `a`, and gives `b` a `minimum` of 5 with `exclusiveMinimum`.
  const field = path.split('.').reduce((parent, name) => {
    parent.required = [...new Set([...(parent.required ?? []), name])];
    parent.properties ??= {};
    return (parent.properties[name] = ownValue(parent.properties, name) ?? {});
  }, root);
  for (const [name, value] of known) Object.assign(field, keywords[name]?.(value));
  return known.length === operators.length;
};

/** Reads alternatives that are all about one field: that it may be missing, or has one of several types. */
const addAlternatives = (root: Schema, alternatives: readonly Values[]): boolean => {
  const [first, second, ...others] = alternatives;
  const [path = ''] = Object.keys(first ?? {});
  const isOwn = ([other]: readonly [string, unknown]) =>
    other === path || other === '$or' || other.startsWith(`${path}.`);

  // For the alternatives `{ age: { $exists: false } }` and `{ age: { $gte: 18 } }`, addCondition
  // notes `minimum: 18` and requires `age`. Afterwards the name is taken out of `required` again.
  if (second && others.length === 0 && isEqual(first, { [path]: { $exists: false } })) {
    const conditions = listConditions(second);
    if (!conditions.every(isOwn)) return false;

    const isWhole = conditions.map((entry) => addCondition(root, ...entry)).every(Boolean);
    const names = path.split('.');
    const parent = names
      .slice(0, -1)
      .reduce<Schema | undefined>((above, name) => ownValue(above?.properties ?? {}, name), root);
    if (parent?.required) parent.required = parent.required.filter((name) => name !== names.at(-1));
    return isWhole;
  }

  // `string` in one alternative and `int` in the other become `bsonType: ['string', 'int']`. An
  // alternative with anything beside its type makes isEqual fail, and nothing is added.
  const $type = alternatives.map((each) => listRows(each[path])[0]?.['$type']);
  const areTypes = alternatives.every(
    (each, place) => $type[place] && isEqual(each, { [path]: { $type: $type[place] } }),
  );
  return areTypes && addCondition(root, path, { $type });
};

/** A pattern in a schema has no flags. */
const readPattern = (expression: unknown): Values => {
  if (isRecord(expression)) return readPattern(expression['$regularExpression'] ?? expression['pattern']);

  // `/^a/i` gives `^a`; a text without slashes is kept as it is.
  return { bsonType: 'string', pattern: /^\/(.*)\/\w*$/s.exec(String(expression))?.[1] ?? expression };
};

const typeNumbers = {
  1: 'double',
  2: 'string',
  3: 'object',
  4: 'array',
  5: 'binData',
  7: 'objectId',
  8: 'bool',
  9: 'date',
  10: 'null',
  11: 'regex',
  16: 'int',
  17: 'timestamp',
  18: 'long',
  19: 'decimal',
};

const keywords: Readonly<Record<string, (value: unknown) => Values>> = {
  $exists: () => ({}),
  $options: () => ({}),
  $type: (types) => ({ bsonType: [types].flat().map((type) => ownValue(typeNumbers, String(type)) ?? type) }),
  $regex: readPattern,
  $regularExpression: readPattern,
  $eq: (value) => ({ enum: [value] }),
  $in: (values) => ({ enum: values }),
  $gte: (minimum) => ({ minimum }),
  $gt: (minimum) => ({ minimum, exclusiveMinimum: true }),
  $lte: (maximum) => ({ maximum }),
  $lt: (maximum) => ({ maximum, exclusiveMaximum: true }),
};
