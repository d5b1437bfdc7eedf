import { boundedMatch } from '../../common/boundedMatch.ts';
import { escapeExpression } from '../../common/escape.ts';
import type { ChoiceKind } from '../../model/field.ts';
import { isBlank, isRecord, isTextList, omit, recordOrEmpty, textOf } from '../../model/objects.ts';
import { type JsonSchema, listNamedSchemas, listSchemas } from './jsonSchema.ts';

/** Finds the schema that a `$ref` leads to, if it is known. */
export type FindSchema = ($ref: string) => JsonSchema | undefined;

/**
 * What stands together in one document admits what stands beside it. An object counts the fields of its alternatives
 * among its own, and each of these those of the object. A schema that forbids other names gets them too, with empty
 * schemas.
 */
export const admitNeighbours = (schema: JsonSchema, findSchema?: FindSchema): JsonSchema => ({
  ...admitNames(schema, findNames(listAllBranches(schema, findSchema))),
  ...admitInBranches(schema, startBeside(findSchema)),
});

type Names = Readonly<Record<NameKeyword, readonly string[]>>;

const findNames = (schemas: Iterable<JsonSchema | Names>, isWritten = false): Names => {
  const list = (keyword: NameKeyword): readonly string[] => [
    ...new Set([...schemas].flatMap((each) => listNames(each[keyword], isWritten))),
  ];
  return { properties: list('properties'), patternProperties: list('patternProperties') };
};

const listNames = (named: unknown, isWritten: boolean): readonly string[] =>
  isTextList(named)
    ? named
    : listNamedSchemas(named).flatMap(([name, schema]) => (isWritten && isBlank(schema) ? [] : name));

const admitNames = (schema: JsonSchema, names: Names): JsonSchema => {
  if (schema['additionalProperties'] !== false) return schema;

  const blocks = nameKeywords.flatMap((keyword) => {
    const own = recordOrEmpty(schema[keyword]);
    const others = names[keyword].filter((name) => !Object.hasOwn(own, name));
    return others.length > 0 ? [[keyword, { ...own, ...Object.fromEntries(others.map((name) => [name, {}])) }]] : [];
  });
  return blocks.length > 0 ? { ...schema, ...Object.fromEntries(blocks) } : schema;
};

const startBeside = (findSchema: FindSchema | undefined, isWritten = false): Beside => ({
  names: findNames([]),
  findSchema,
  isWritten,
  room: { copies: 200 },
});

interface Beside {
  /** What a document may have around the schema. */
  readonly names: Names;
  readonly findSchema: FindSchema | undefined;
  /** The schemas may have names already that they only admit, with empty schemas. These stand for no fields. */
  readonly isWritten: boolean;
  /** How many definitions may still be copied: some use each other. */
  readonly room: { copies: number };
}

const branchKeywords = ['allOf', 'anyOf', 'oneOf'] as const;

const admitInBranches = (schema: JsonSchema, beside: Beside): JsonSchema => {
  const lists = branchKeywords.flatMap((keyword) => {
    const branches = listSchemas(schema[keyword]);
    const admitted = branches.map((branch, place) =>
      admitInBranch(branch, {
        ...beside,
        names: findNames([findNeighbours(schema, { ...beside, keyword, place }), beside.names]),
      }),
    );
    return admitted.every((branch, place) => branch === branches[place]) ? [] : [[keyword, admitted]];
  });
  return Object.fromEntries(lists);
};

interface BranchPlace extends Pick<Beside, 'findSchema' | 'isWritten'> {
  readonly keyword: ChoiceKind;
  readonly place: number;
}

/** The names that a document may have beside those of an alternative. It has nothing of other ones of the same choice. */
const findNeighbours = (schema: JsonSchema, { keyword, place, findSchema, isWritten }: BranchPlace): Names => {
  const others = keyword === 'allOf' ? listSchemas(schema[keyword]).toSpliced(place, 1) : [];
  return findNames([schema, ...listAllBranches({ ...schema, [keyword]: others }, findSchema)], isWritten);
};

/** A definition that forbids what stands here has its content in place of the reference: others use it, too. */
const admitInBranch = (branch: JsonSchema, beside: Beside): JsonSchema => {
  const { $ref, ...rest } = branch;
  const pointer = textOf($ref);
  const definition = pointer && beside.room.copies > 0 ? beside.findSchema?.(pointer) : undefined;
  if (pointer && !definition) return branch;

  if (definition) beside.room.copies -= 1;
  const content = definition ?? branch;
  const inside = admitInBranches(content, beside);
  const admitted = admitNames(content, beside.names);
  if (admitted === content && Object.keys(inside).length === 0) return branch;
  return definition ? { ...omit(admitted, ['title']), ...inside, ...rest } : { ...admitted, ...inside };
};

/** The alternatives of a schema, without the names that were only added for what stands beside them. */
export const withoutNeighbours = (
  schema: JsonSchema,
  keyword: ChoiceKind,
  alternatives: readonly JsonSchema[],
  findSchema?: FindSchema,
): readonly JsonSchema[] =>
  alternatives.map((alternative, place) => {
    if (alternative['additionalProperties'] !== false) return alternative;
    const names = findNeighbours(schema, { keyword, place, findSchema, isWritten: false });
    const required = new Set([alternative['required']].flat());
    const blocks = nameKeywords.flatMap((key) => {
      const own = listNamedSchemas(alternative[key]);
      const kept = own.filter(([name, each]) => !isBlank(each) || required.has(name) || !names[key].includes(name));
      return kept.length < own.length ? [[key, Object.fromEntries(kept)]] : [];
    });
    return blocks.length > 0 ? { ...alternative, ...Object.fromEntries(blocks) } : alternative;
  });

/** The named subschemas, without those that were only added for a field of an alternative. */
export const listOwnNamed = (schema: JsonSchema, keyword: NameKeyword, findSchema?: FindSchema) => {
  const named = listNamedSchemas(schema[keyword]);
  if (schema['additionalProperties'] !== false) return named;

  const ofBranches = listBranchNames(schema, keyword, findSchema);
  const required = new Set([schema['required']].flat());
  return named.filter(([name, each]) => Object.keys(each).length > 0 || !ofBranches.has(name) || required.has(name));
};

/** Whether a schema refuses fields that its alternatives describe, or these what stands beside them. */
export const forbidsBranchNames = (schema: JsonSchema, findSchema?: FindSchema): boolean => {
  if (Object.keys(admitInBranches(schema, startBeside(findSchema, true))).length > 0) return true;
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
