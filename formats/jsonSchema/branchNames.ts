import { escapeExpression } from '../../common/escape.ts';
import { isBlank, isRecord, recordOrEmpty, textOf } from '../../model/objects.ts';
import { type JsonSchema, listNamedSchemas, listSchemas } from './jsonSchema.ts';

/** What a `$ref` leads to, as far as it is known. */
export type Follow = ($ref: string) => JsonSchema | undefined;

/**
 * A schema that forbids other names sees only its own: it would refuse every field of its alternatives, which a model
 * counts among the object's fields. So it names them too, and leaves to them what they hold.
 */
export const admitBranchNames = (schema: JsonSchema, follow?: Follow): JsonSchema => {
  if (schema['additionalProperties'] !== false) return schema;

  const blocks = nameKeywords.flatMap((keyword) => {
    const own = listNamedSchemas(schema[keyword]);
    const others = listBranchNames(schema, keyword, follow);
    for (const [name] of own) others.delete(name);
    return others.size > 0 ? [[keyword, Object.fromEntries([...own, ...[...others].map((name) => [name, {}])])]] : [];
  });
  return blocks.length > 0 ? { ...schema, ...Object.fromEntries(blocks) } : schema;
};

/** The named subschemas without those that only admit a field of an alternative. */
export const listOwnNamed = (schema: JsonSchema, keyword: NameKeyword, follow?: Follow) => {
  const named = listNamedSchemas(schema[keyword]);
  if (schema['additionalProperties'] !== false) return named;

  const ofBranches = listBranchNames(schema, keyword, follow);
  const required = new Set([schema['required']].flat());
  return named.filter(([name, each]) => Object.keys(each).length > 0 || !ofBranches.has(name) || required.has(name));
};

/** Fields by patterns of their names. A model has no other place for what a schema wants of all fields that it doesn't name. */
export const listPatterns = (schema: JsonSchema, follow?: Follow) => {
  const patterns = listOwnNamed(schema, 'patternProperties', follow);
  const others = schema['additionalProperties'];

  return isRecord(others) && !isBlank(others) ? [...patterns, [describeOtherNames(schema), others] as const] : patterns;
};

const describeOtherNames = (schema: JsonSchema): string => {
  const [names, patterns] = nameKeywords.map((keyword) => Object.keys(recordOrEmpty(schema[keyword])));
  const named = names?.length ? `(?!(?:${names.map((name) => escapeExpression(name)).join('|')})$)` : '';

  return `^${named}${patterns?.map((pattern) => `(?!.*(?:${pattern}))`).join('')}.*$`;
};

const nameKeywords = ['properties', 'patternProperties'] as const;
type NameKeyword = (typeof nameKeywords)[number];

const listBranchNames = (schema: JsonSchema, keyword: NameKeyword, follow: Follow | undefined): Set<string> => {
  const branches = new Set(listBranches(schema));
  // The loop also comes to the branches that these add.
  for (const branch of branches) {
    const $ref = textOf(branch['$ref']);
    for (const inner of [...listBranches(branch), ...listSchemas($ref && follow?.($ref))]) branches.add(inner);
  }

  return new Set([...branches].flatMap((branch) => listNamedSchemas(branch[keyword]).map(([name]) => name)));
};

const listBranches = (schema: JsonSchema): readonly JsonSchema[] =>
  ['allOf', 'anyOf', 'oneOf', 'if', 'then', 'else'].flatMap((keyword) => listSchemas(schema[keyword]));
