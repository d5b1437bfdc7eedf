import { isEqual, mapValues } from '../../common/records.ts';
import { deepPickBy, isRecord, omit, ownValue, pick } from '../../model/objects.ts';
import { type JsonSchema, listNamedSchemas, listSchemas, mapJsonSchema } from './jsonSchema.ts';
import { choiceKeywords, jsonTypes, schemaListKeywords, schemaMapKeywords } from './keywords.ts';

/**
 * Gives each subschema of an edited schema the id of the item that it stood for before. A typed text may have no ids,
 * and a pasted one has those of other items: then subschemas are recognized by their names and places.
 */
export const copyIds = (before: JsonSchema, edited: JsonSchema): JsonSchema => {
  const known = collectIds(before);
  const own = mapJsonSchema(edited, (node) =>
    omit(
      node,
      idKeywords.filter((keyword) => !known.has(node[keyword])),
    ),
  );

  return copyIdsBelow(before, own, collectIds(own));
};

export const idKeywords = ['GUID', 'conditionalGUID', ...choiceKeywords.map((keyword) => `${keyword}GUID`)];

const collectIds = (schema: JsonSchema): ReadonlySet<unknown> => {
  const ids = new Set<unknown>();
  mapJsonSchema(schema, (node) => {
    for (const keyword of idKeywords) if (keyword in node) ids.add(node[keyword]);
    return node;
  });

  return ids;
};

/**
 * Copies the ids from one version of a subschema to the other, and to all subschemas below.
 * @param claimed the ids that the edited schema has by itself
 */
const copyIdsBelow = (before: JsonSchema, typed: JsonSchema, claimed: ReadonlySet<unknown>): JsonSchema => {
  const edited = withTypedLength(before, withOnlyRequired(before, typed));
  const result: Record<string, unknown> = { ...edited };
  const copyBetween = (old: unknown, node: unknown) =>
    isRecord(old) && isRecord(node) ? copyIdsBelow(old, node, claimed) : node;
  for (const keyword of idKeywords) {
    if (keyword in before && !claimed.has(before[keyword])) result[keyword] ??= before[keyword];
  }

  for (const keyword of schemaMapKeywords) {
    const olds = before[keyword];
    const nodes = edited[keyword];
    if (!isRecord(olds) || !isRecord(nodes)) continue;
    const findOldName = matchNames(olds, nodes);
    const copyByName = (name: string) => copyBetween(ownValue(olds, findOldName(name) ?? ''), nodes[name]);
    result[keyword] = Object.fromEntries(Object.keys(nodes).map((name) => [name, copyByName(name)]));
    const renamed = new Map(Object.keys(nodes).map((name) => [findOldName(name), name]));
    if (keyword === 'properties') Object.assign(result, renameInLists(edited, renamed));
  }
  for (const keyword of schemaListKeywords) {
    const olds = listSchemas(before[keyword]);
    const value = edited[keyword];
    if (isRecord(value)) result[keyword] = copyBetween(olds[0], value);
    if (!Array.isArray(value)) continue;
    const matches = matchPlaces(olds, value);
    result[keyword] = value.map((node, place) => copyBetween(matches[place], node));
  }
  return result;
};

/** The length of a column is also written as the longest text. Whoever types another length means both. */
const withTypedLength = (before: JsonSchema, edited: JsonSchema): JsonSchema => {
  const { length, maxLength } = before;
  const isTyped = edited['length'] !== undefined && edited['length'] !== length;
  const isRepeated = length !== undefined && maxLength === length && edited['maxLength'] === maxLength;
  return isTyped && isRepeated ? omit(edited, ['maxLength']) : edited;
};

/**
 * Without ids, a required field of any type is written only in the list of required names. It gets its subschema back,
 * or it would count as removed.
 */
const withOnlyRequired = (before: JsonSchema, edited: JsonSchema): JsonSchema => {
  const { required, properties = {} } = edited;
  if (!Array.isArray(required) || !isRecord(properties)) return edited;

  const names = new Set(required);
  const entries = Object.entries(properties);
  const count = entries.length;
  for (const [place, [name, old]] of listNamedSchemas(before['properties']).entries()) {
    const { type, $ref } = old;
    const isOpen =
      $ref === undefined && (type === undefined || (Array.isArray(type) && type.length >= jsonTypes.length));
    if (isOpen && names.has(name) && !Object.hasOwn(properties, name)) entries.splice(place, 0, [name, old]);
  }
  if (entries.length === count) return edited;
  // A schema that has any type needs `childType` to say so once it has fields.
  const type = 'type' in edited ? {} : pick(before, ['childType']);
  return { ...type, ...edited, properties: Object.fromEntries(entries) };
};

/** Recognizes renamed fields: a new name counts as the old one that stood behind the same neighbour. */
const matchNames = (olds: JsonSchema, nodes: JsonSchema) => {
  const listGaps = (named: JsonSchema, other: JsonSchema): ReadonlyMap<string, string> => {
    let neighbour = '';
    let distance = 0;
    const gaps = Object.keys(named).flatMap((name) => {
      if (!Object.hasOwn(other, name)) return [[name, `${(distance += 1)} ${neighbour}`] as const];
      [neighbour, distance] = [name, 0];
      return [];
    });
    return new Map(gaps);
  };
  const gone = new Map([...listGaps(olds, nodes)].map(([name, gap]) => [gap, name]));
  const added = listGaps(nodes, olds);

  return (name: string): string | undefined => (Object.hasOwn(olds, name) ? name : gone.get(added.get(name) ?? ''));
};

/**
 * Renames fields in the lists of names, too. Somebody who renames a field under `properties` may leave its old name
 * there.
 */
const renameInLists = (edited: JsonSchema, renamed: ReadonlyMap<unknown, string>): JsonSchema => {
  const rename = (names: unknown): unknown =>
    Array.isArray(names)
      ? names.map((name) => (names.includes(renamed.get(name)) ? name : (renamed.get(name) ?? name)))
      : names;
  const renameBoth = (needed: unknown): unknown =>
    isRecord(needed)
      ? Object.fromEntries(Object.entries(needed).map(([name, names]) => [renamed.get(name) ?? name, rename(names)]))
      : needed;

  return {
    ...mapValues(pick(edited, ['required']), rename),
    ...mapValues(pick(edited, ['dependencies', 'dependentRequired']), renameBoth),
  };
};

/** Matches schemas that haven't changed first, wherever they stand now. The others are matched in their order. */
const matchPlaces = (olds: readonly JsonSchema[], nodes: readonly unknown[]): readonly (JsonSchema | undefined)[] => {
  const left = new Set(olds);
  const takeUnmatched = (old: JsonSchema | undefined) => (old && left.delete(old) ? old : undefined);
  const isSame = (old: JsonSchema, node: unknown): boolean =>
    isRecord(node) && ('GUID' in node ? node['GUID'] === old['GUID'] : isAlike(old, node));

  return nodes
    .map((node) => takeUnmatched([...left].find((old) => isSame(old, node))))
    .map((found) => found ?? takeUnmatched([...left][0]));
};

/** Whether two values differ in nothing but ids. */
export const isAlike = (one: unknown, other: unknown): boolean => isEqual(withoutIds(one), withoutIds(other));

/** Records stay even under such a key: they may be the subschema of a field with that name. */
const withoutIds = (value: unknown): unknown =>
  deepPickBy(value, (each, key) => each !== undefined && (isRecord(each) || !idKeys.has(key)));

const idKeys: ReadonlySet<string> = new Set(['id', 'refIdPath', 'definitionRefs', ...idKeywords]);
