import { boundedMatch } from '../../common/boundedMatch.ts';
import { escapeExpression } from '../../common/escape.ts';
import { isBlank, isRecord, recordOrEmpty, textOf } from '../../model/objects.ts';
import { type JsonSchema, listNamedSchemas, listSchemas } from './jsonSchema.ts';

/** Finds the schema that a `$ref` leads to, if it is known. */
export type FindSchema = ($ref: string) => JsonSchema | undefined;

/**
 * A schema that forbids other names would refuse the fields of its alternatives, which a model counts among the
 * object's fields. So it gets their names too, with empty schemas.
 */
export const admitBranchNames = (schema: JsonSchema, findSchema?: FindSchema): JsonSchema => {
  if (schema['additionalProperties'] !== false) return schema;

  const blocks = nameKeywords.flatMap((keyword) => {
    const own = listNamedSchemas(schema[keyword]);
    const others = listBranchNames(schema, keyword, findSchema);
    for (const [name] of own) others.delete(name);
    return others.size > 0 ? [[keyword, Object.fromEntries([...own, ...[...others].map((name) => [name, {}])])]] : [];
  });
  return blocks.length > 0 ? { ...schema, ...Object.fromEntries(blocks) } : schema;
};

/** The named subschemas, without those that were only added for a field of an alternative. */
export const listOwnNamed = (schema: JsonSchema, keyword: NameKeyword, findSchema?: FindSchema) => {
  const named = listNamedSchemas(schema[keyword]);
  if (schema['additionalProperties'] !== false) return named;

  const ofBranches = listBranchNames(schema, keyword, findSchema);
  const required = new Set([schema['required']].flat());
  return named.filter(([name, each]) => Object.keys(each).length > 0 || !ofBranches.has(name) || required.has(name));
};

/** Whether a schema refuses fields that its alternatives describe, because it doesn't declare their names itself. */
export const forbidsBranchNames = (schema: JsonSchema, findSchema?: FindSchema): boolean => {
  if (schema['additionalProperties'] !== false) return false;

  const { properties, patternProperties } = schema;
  const patterns = Object.keys(recordOrEmpty(patternProperties));
  const isDeclared = (name: string): boolean =>
    Object.hasOwn(recordOrEmpty(properties), name) || patterns.some((pattern) => boundedMatch(pattern, name));
  return [...listAllBranches(schema, findSchema)].some(
    (branch) =>
      !Object.keys(recordOrEmpty(branch['properties'])).every(isDeclared) ||
      listPatterns(branch).some(([pattern]) => !patterns.includes(pattern)),
  );
};

/**
 * Fields by patterns of their names. A schema for all fields without a name becomes such a pattern, since a model has
 * no other place for it.
 */
export const listPatterns = (schema: JsonSchema, findSchema?: FindSchema) => {
  const patterns = listOwnNamed(schema, 'patternProperties', findSchema);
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

const listBranchNames = (schema: JsonSchema, keyword: NameKeyword, findSchema: FindSchema | undefined): Set<string> =>
  new Set(
    [...listAllBranches(schema, findSchema)].flatMap((branch) =>
      listNamedSchemas(branch[keyword]).map(([name]) => name),
    ),
  );

const listAllBranches = (schema: JsonSchema, findSchema: FindSchema | undefined): ReadonlySet<JsonSchema> => {
  const branches = new Set(listBranches(schema));
  // The loop also visits the branches that are added here.
  for (const branch of branches) {
    const $ref = textOf(branch['$ref']);
    for (const inner of [...listBranches(branch), ...listSchemas($ref && findSchema?.($ref))]) branches.add(inner);
  }
  return branches;
};

const listBranches = (schema: JsonSchema): readonly JsonSchema[] =>
  ['allOf', 'anyOf', 'oneOf', 'if', 'then', 'else'].flatMap((keyword) => listSchemas(schema[keyword]));
