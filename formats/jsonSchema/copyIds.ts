import { isEqual, mapValues } from '../../common/records.ts';
import { deepPickBy, isRecord, omit, ownValue, pick } from '../../model/objects.ts';
import { type JsonSchema, listNamedSchemas, listSchemas, mapJsonSchema } from './jsonSchema.ts';
import { choiceKeywords, jsonTypes, schemaListKeywords, schemaMapKeywords } from './keywords.ts';

/**
 * An edited schema in which each subschema names the item that it stood for before. A text needn't have ids, and one
 * that was pasted has those of other items: then subschemas are known by their names and places.
 */
export const copyIds = (before: JsonSchema, edited: JsonSchema): JsonSchema => {
  const known = collectIds(before);
  const own = mapJsonSchema(edited, (node) =>
    omit(
      node,
      idKeywords.filter((keyword) => !known.has(node[keyword])),
    ),
  );

  return follow(before, own, collectIds(own));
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

/** @param claimed the ids that the edited schema has by itself */
const follow = (before: JsonSchema, typed: JsonSchema, claimed: ReadonlySet<unknown>): JsonSchema => {
  const edited = withOnlyRequired(before, typed);
  const result: Record<string, unknown> = { ...edited };
  const followOne = (old: unknown, node: unknown) =>
    isRecord(old) && isRecord(node) ? follow(old, node, claimed) : node;
  for (const keyword of idKeywords) {
    if (keyword in before && !claimed.has(before[keyword])) result[keyword] ??= before[keyword];
  }

  for (const keyword of schemaMapKeywords) {
    const olds = before[keyword];
    const nodes = edited[keyword];
    if (!isRecord(olds) || !isRecord(nodes)) continue;
    const findOldName = matchNames(olds, nodes);
    const followNamed = (name: string) => followOne(ownValue(olds, findOldName(name) ?? ''), nodes[name]);
    result[keyword] = Object.fromEntries(Object.keys(nodes).map((name) => [name, followNamed(name)]));
    const renamed = new Map(Object.keys(nodes).map((name) => [findOldName(name), name]));
    if (keyword === 'properties') Object.assign(result, renameInLists(edited, renamed));
  }
  for (const keyword of schemaListKeywords) {
    const olds = listSchemas(before[keyword]);
    const value = edited[keyword];
    if (isRecord(value)) result[keyword] = followOne(olds[0], value);
    if (!Array.isArray(value)) continue;
    const matches = matchPlaces(olds, value);
    result[keyword] = value.map((node, place) => followOne(matches[place], node));
  }
  return result;
};

/** Without ids, a required field that may hold anything is only in the list of required names. It isn't gone. */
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
  // With fields in it, a schema of any type says so.
  const type = 'type' in edited ? {} : pick(before, ['childType']);
  return { ...type, ...edited, properties: Object.fromEntries(entries) };
};

/** A new name that stands behind the same neighbour as one that is gone is that one, renamed. */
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

/** Whoever renames a field under `properties` alone means that field wherever else the schema still has its old name. */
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

/** Those that are as they were find each other wherever they stand now. The others are taken in their order. */
const matchPlaces = (olds: readonly JsonSchema[], nodes: readonly unknown[]): readonly (JsonSchema | undefined)[] => {
  const left = new Set(olds);
  const take = (old: JsonSchema | undefined) => (old && left.delete(old) ? old : undefined);
  const isSame = (old: JsonSchema, node: unknown): boolean =>
    isRecord(node) && ('GUID' in node ? node['GUID'] === old['GUID'] : isAlike(old, node));

  return nodes
    .map((node) => take([...left].find((old) => isSame(old, node))))
    .map((found) => found ?? take([...left][0]));
};

/** Whether two values differ in nothing but ids. */
export const isAlike = (one: unknown, other: unknown): boolean => isEqual(withoutIds(one), withoutIds(other));

/** Under such a key a schema may also have the subschema of a field that is called so. */
const withoutIds = (value: unknown): unknown =>
  deepPickBy(value, (each, key) => each !== undefined && (isRecord(each) || !idKeys.has(key)));

const idKeys: ReadonlySet<string> = new Set(['id', 'refIdPath', 'definitionRefs', ...idKeywords]);
