import { isEqual } from '../../common/records.ts';
import { isBlank, isRecord, listOrEmpty, omit, pick } from '../../model/objects.ts';
import { findSubschema } from './bindReferences.ts';
import { type JsonSchema, listNamedSchemas, listSchemas, mapSubschemas } from './jsonSchema.ts';
import { choiceKeywords, conditionalKeywords } from './keywords.ts';

/**
 * For a model without conditions: their fields become optional ones of the object. Schemas often have one condition for
 * each kind of document, side by side in "allOf". A field that several of them describe gets the limits that allow it in
 * all of these documents.
 */
export const withoutConditions = (root: JsonSchema, onCondition: () => void): JsonSchema => {
  const listFields = (branch: JsonSchema, passed: readonly JsonSchema[] = []): Fields => {
    if (passed.includes(branch)) return [];
    const { $ref } = branch;
    const parts = [typeof $ref === 'string' && findSubschema(root, $ref), ...inBranch.map((word) => branch[word])];
    return [
      ...listNamedSchemas(branch['properties']),
      ...parts
        .flatMap((part) => (part ? listSchemas(part) : []))
        .flatMap((part) => listFields(part, [...passed, branch])),
    ];
  };

  // A branch may refer to a definition that has the same condition somewhere in it.
  const flatten = (node: JsonSchema, entered: readonly unknown[]): JsonSchema => {
    const parts = listSchemas(node['allOf']);
    const conditions = [node, ...parts].filter((each) => 'if' in each);
    if (conditions.length === 0) return mapSubschemas(node, (each) => flatten(each, entered));

    onCondition();
    const branches = conditions
      .flatMap((condition) => [condition['then'] ?? [], condition['else'] ?? []].flat())
      .filter((branch) => !entered.includes(branch));
    const fields = branches.flatMap((branch) => listSchemas(branch)).flatMap((branch) => listFields(branch));
    const found = joinNamed([], fields, allowBoth);
    const left = parts.map((part) => omit(part, conditionalKeywords)).filter((part) => !isBlank(part));
    return mapSubschemas(
      {
        ...omit(node, [...conditionalKeywords, 'allOf']),
        ...(left.length > 0 && { allOf: left }),
        ...(found.length > 0 && {
          properties: Object.fromEntries(joinNamed(listNamedSchemas(node['properties']), found, addMissing)),
        }),
      },
      (each) => flatten(each, [...entered, ...branches]),
    );
  };
  return flatten(root, []);
};

type Fields = readonly (readonly [string, JsonSchema])[];

const inBranch = [...choiceKeywords.filter((keyword) => keyword !== 'not'), 'then', 'else'] as const;

/** What both say, and of limits that differ the wider one. */
const allowBoth = (one: JsonSchema, other: JsonSchema): JsonSchema => {
  if (isEqual(one, other)) return one;
  if ([one, other].some((each) => ['$ref', ...choiceKeywords].some((keyword) => keyword in each)))
    return { anyOf: [...('anyOf' in one ? listSchemas(one['anyOf']) : [one]), other] };
  const entries = Object.entries(one).flatMap(([keyword, value]): readonly (readonly [string, unknown])[] => {
    const second = other[keyword];
    if (isEqual(value, second)) return [[keyword, value]];
    if (keyword === 'items' && isRecord(value)) return [[keyword, isRecord(second) ? allowBoth(value, second) : value]];
    if (second === undefined) return keyword === 'type' ? [[keyword, value]] : [];
    if (keyword === 'type' || keyword === 'enum') return [[keyword, [...new Set([value, second].flat())]]];
    if (keyword === 'required')
      return [[keyword, listOrEmpty(value).filter((name) => listOrEmpty(second).includes(name))]];
    if (typeof value !== 'number' || typeof second !== 'number') return [];
    if (keyword.startsWith('max')) return [[keyword, Math.max(value, second)]];
    return keyword.startsWith('min') ? [[keyword, Math.min(value, second)]] : [];
  });
  const fields = joinNamed(listNamedSchemas(one['properties']), listNamedSchemas(other['properties']), allowBoth);
  return {
    ...pick(other, ['type', 'items']),
    ...Object.fromEntries(entries),
    ...(fields.length > 0 && { properties: Object.fromEntries(fields) }),
  };
};

/** What the object says of a field itself holds in all documents, but a condition may know more of what is in it. */
const addMissing = (own: JsonSchema, found: JsonSchema): JsonSchema => {
  if (isBlank(own)) return found;
  const fields = listNamedSchemas(found['properties']);
  if (fields.length === 0 || !(own['type'] === 'object' || 'properties' in own)) return own;
  return { ...own, properties: Object.fromEntries(joinNamed(listNamedSchemas(own['properties']), fields, addMissing)) };
};

const joinNamed = (
  fields: Fields,
  others: Fields,
  join: (one: JsonSchema, other: JsonSchema) => JsonSchema,
): Fields => {
  const joined = new Map(fields);
  for (const [name, field] of others) {
    const known = joined.get(name);
    joined.set(name, known ? join(known, field) : field);
  }
  return [...joined];
};
