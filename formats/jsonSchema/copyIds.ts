import { isEqual, mapValues } from '../../common/records.ts';
import { deepPickBy, isRecord, listOrEmpty, omit, ownValue, pick } from '../../model/objects.ts';
import {
  type JsonSchema,
  listNamedSchemas,
  listSchemas,
  mapJsonSchema,
  mapSubschemas,
  resolvePointer,
  toPointerStep,
} from './jsonSchema.ts';
import { idKeywords, schemaListKeywords, schemaMapKeywords } from './keywords.ts';
import { findUndeclared } from './readNode.ts';

interface EditedText {
  /** The schema that the person saw, with ids. */
  readonly before: JsonSchema;
  /** What the text had of it, if that was less. */
  readonly shown?: JsonSchema | undefined;
  readonly edited: JsonSchema;
  /** The text that the person had typed before this one, with its ids. What was pasted in it may have another name now. */
  readonly last?: JsonSchema | undefined;
}

/**
 * Gives each subschema of an edited schema the id of the item that it stood for before. A typed text may have no ids,
 * and a pasted one has those of other items: then subschemas are recognized by their names and places, and those that
 * were cut by their names and content.
 */
export const copyIds = ({ before, shown = before, edited, last }: EditedText): JsonSchema => {
  const known = collectIds(before);
  const own = mapJsonSchema(edited, (node) =>
    omit(
      node,
      idKeywords.filter((keyword) => !known.has(node[keyword])),
    ),
  );
  const copying = { unwritten: listUnwritten(before, shown), claimed: collectIds(own), leftOver: new Set<unknown>() };

  const named = withMoved({ before, edited: copyIdsBelow(before, own, copying), last }, copying);
  return withRequiredMoved(named, copying);
};

const collectIds = (schema: JsonSchema): ReadonlySet<unknown> => {
  const ids = new Set<unknown>();
  mapJsonSchema(schema, (node) => {
    for (const keyword of idKeywords) if (keyword in node) ids.add(node[keyword]);
    return node;
  });

  return ids;
};

interface Copying {
  /** The ids that the edited schema has by itself. */
  readonly claimed: ReadonlySet<unknown>;
  /** The fields that the text only had in lists of required names. */
  readonly unwritten: ReadonlySet<unknown>;
  /** Gets the fields that are gone from their place, but still in the list of required names there. */
  readonly leftOver: Set<unknown>;
}

/** Copies the ids from one version of a subschema to the other, and to all subschemas below. */
const copyIdsBelow = (before: JsonSchema, typed: JsonSchema, copying: Copying): JsonSchema => {
  const edited = withTypedLength(before, withOnlyRequired(before, typed, copying));
  const result: Record<string, unknown> = { ...edited };
  const copyBetween = (old: unknown, node: unknown) =>
    isRecord(old) && isRecord(node) ? copyIdsBelow(old, node, copying) : node;
  for (const keyword of idKeywords) {
    if (keyword in before && !copying.claimed.has(before[keyword])) result[keyword] ??= before[keyword];
  }

  for (const keyword of schemaMapKeywords) {
    const olds = before[keyword];
    const nodes = edited[keyword] ?? {};
    if (!isRecord(olds) || !isRecord(nodes)) continue;
    const findOldName = matchNames(olds, nodes);
    const copyByName = (name: string) => copyBetween(ownValue(olds, findOldName(name) ?? ''), nodes[name]);
    if (keyword in edited)
      result[keyword] = Object.fromEntries(Object.keys(nodes).map((name) => [name, copyByName(name)]));
    if (keyword !== 'properties') continue;
    const present = new Map(Object.keys(nodes).map((name) => [findOldName(name), name]));
    Object.assign(result, followInLists(edited, olds, present));
    for (const name of listOrEmpty(edited['required'])) {
      const old = ownValue(olds, String(name));
      if (isRecord(old) && !present.has(String(name))) copying.leftOver.add(old['GUID']);
    }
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

/** A field that the text only had in the list of required names gets its subschema back, or it would count as removed. */
const withOnlyRequired = (before: JsonSchema, edited: JsonSchema, { unwritten }: Copying): JsonSchema => {
  const { required, properties = {} } = edited;
  if (!Array.isArray(required) || !isRecord(properties)) return edited;

  const names = new Set(required);
  const entries = Object.entries(properties);
  const count = entries.length;
  for (const [place, [name, old]] of listNamedSchemas(before['properties']).entries()) {
    if (unwritten.has(old['GUID']) && names.has(name) && !Object.hasOwn(properties, name))
      entries.splice(place, 0, [name, old]);
  }
  if (entries.length === count) return edited;
  // A schema that has any type needs `childType` to say so once it has fields.
  const type = 'type' in edited ? {} : pick(before, ['childType']);
  return { ...type, ...edited, properties: Object.fromEntries(entries) };
};

const listUnwritten = (before: JsonSchema, shown: JsonSchema): ReadonlySet<unknown> => {
  const unwritten = new Set<unknown>();
  const survey = (node: JsonSchema, seen: unknown): JsonSchema =>
    mapSubschemas(node, (child, steps) => {
      const same = resolvePointer(seen, steps);
      if (same === undefined && steps[0] === 'properties') unwritten.add(child['GUID']);
      return same === undefined ? child : survey(child, same);
    });
  if (shown !== before) survey(before, shown);
  return unwritten;
};

/**
 * A field that was cut in one place and pasted in another is the same one. Where several could be meant, none is, since
 * it would get the relationships of another field.
 */
const withMoved = ({ before, edited, last }: EditedText, copying: Copying): JsonSchema => {
  const left = collectIds(edited);
  const olds = listProperties(before);
  const gone = olds.filter(({ node }) => !left.has(node['GUID']));
  if (gone.length === 0) return edited;

  const oldNames = new Map(olds.map(({ name, node }) => [node['GUID'], name]));
  // One that seemed to be renamed may have been pasted in the place of another.
  const added = listProperties(edited).filter(
    ({ name, node: { GUID } }) => GUID === undefined || (!copying.claimed.has(GUID) && oldNames.get(GUID) !== name),
  );
  const known = last ? copyIdsBelow(last, withoutAllIds(edited), { ...copying, leftOver: new Set() }) : {};
  const knownPlaces = new Map(listProperties(known).map(({ node, place }) => [node['GUID'], place]));
  const pairs = gone.flatMap(({ name, node: old }) => {
    const id = old['GUID'];
    const complete = ({ node }: Property) => ({ id, node, same: copyIdsBelow(old, withoutAllIds(node), copying) });
    const pastedBefore = added.filter(
      ({ node, place }) => place === knownPlaces.get(id) && !containsField(node, name, old),
    );
    if (pastedBefore.length > 0) return pastedBefore.map(complete);
    return added
      .filter((field) => field.name === name)
      .map(complete)
      .filter(({ same }) => isAlike(old, same));
  });
  const isClear = ({ id, node }: (typeof pairs)[number]): boolean =>
    pairs.filter((other) => other.id === id || other.node === node).length === 1;
  const moved = new Map(pairs.filter(isClear).map(({ node, same }) => [node, same]));
  const replace = (node: JsonSchema): JsonSchema => mapSubschemas(node, (child) => moved.get(child) ?? replace(child));
  return moved.size > 0 ? replace(edited) : edited;
};

/** A field that is still required where it was cut, is so where it was pasted. */
const withRequiredMoved = (schema: JsonSchema, { leftOver }: Copying): JsonSchema =>
  leftOver.size === 0
    ? schema
    : mapJsonSchema(schema, (node) => {
        const moved = listNamedSchemas(node['properties']).filter(([, child]) => leftOver.has(child['GUID']));
        const names = moved.map(([name]) => name);
        return names.length > 0
          ? { ...node, required: [...new Set([...listOrEmpty(node['required']), ...names])] }
          : node;
      });

interface Property {
  readonly name: string;
  readonly node: JsonSchema;
  readonly place: string;
}

/** The fields in a schema, those around others first. */
const listProperties = (schema: JsonSchema): readonly Property[] => {
  const found: Property[] = [];
  const survey = (node: JsonSchema, above: string): JsonSchema =>
    mapSubschemas(node, (child, steps) => {
      const place = [above, ...steps.map(toPointerStep)].join('/');
      if (steps[0] === 'properties') found.push({ name: steps[1] ?? '', node: child, place });
      return survey(child, place);
    });
  survey(schema, '');
  return found;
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

  return (name: string): string | undefined => {
    const oldName = Object.hasOwn(olds, name) ? name : gone.get(added.get(name) ?? '');
    const [old, node] = [ownValue(olds, oldName ?? ''), nodes[name]];
    const isAround = oldName !== undefined && isRecord(old) && isRecord(node) && containsField(node, oldName, old);
    return isAround ? undefined : oldName;
  };
};

/** Whether a field was put into this object. Then it is another one, though it stands in its place. */
const containsField = (node: JsonSchema, name: string, field: JsonSchema): boolean => {
  const own = field['properties'];
  const keepsFields = isRecord(own) && Object.keys(own).some((each) => Object.hasOwn(node['properties'] ?? {}, each));
  return !keepsFields && listProperties(node).some((each) => each.name === name && each.node['type'] === field['type']);
};

/**
 * Lets the lists of names follow the fields. Somebody who renames or deletes one under `properties` may leave its name
 * there, and that is no wish for another field.
 * @param present the new names of the fields that are still there, by the old ones
 */
const followInLists = (
  edited: JsonSchema,
  olds: JsonSchema,
  present: ReadonlyMap<string | undefined, string>,
): JsonSchema => {
  const isGone = (name: string): boolean =>
    Object.hasOwn(olds, name) && !present.has(name) && findUndeclared(edited, [name]).length > 0;
  const follow = (names: unknown): unknown =>
    Array.isArray(names)
      ? [...new Set(names.flatMap((name) => (isGone(name) ? [] : [present.get(name) ?? name])))]
      : names;
  const followBoth = (needed: unknown): unknown =>
    isRecord(needed)
      ? Object.fromEntries(
          Object.entries(needed).flatMap(([name, names]) =>
            Array.isArray(names) && isGone(name) ? [] : [[present.get(name) ?? name, follow(names)]],
          ),
        )
      : needed;

  return {
    ...mapValues(pick(edited, ['required']), follow),
    ...mapValues(pick(edited, ['dependencies', 'dependentRequired']), followBoth),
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

/** The schema as a text without ids has it. */
export const withoutAllIds = (schema: JsonSchema): JsonSchema =>
  mapJsonSchema(schema, (node) => omit(node, idKeywords));

/** Whether two values differ in nothing but ids. */
export const isAlike = (one: unknown, other: unknown): boolean => isEqual(withoutIds(one), withoutIds(other));

/** Records stay even under such a key: they may be the subschema of a field with that name. */
const withoutIds = (value: unknown): unknown =>
  deepPickBy(value, (each, key) => each !== undefined && (isRecord(each) || !idKeys.has(key)));

const idKeys: ReadonlySet<string> = new Set(['id', 'refIdPath', 'definitionRefs', ...idKeywords]);
