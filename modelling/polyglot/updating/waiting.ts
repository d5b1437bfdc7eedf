import { isEqual } from '../../../common/records.ts';
import { shortenList } from '../../../common/shortenList.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { omit, pick } from '../../../model/objects.ts';
import { sizeKeys, typeKeys } from '../../../model/propertyRoles.ts';
import { getFieldPaths, type RelationshipRecord } from '../../../model/relationship.ts';
import { findFieldById } from '../../fieldIndex.ts';
import { getName } from '../../items/idToNames.ts';
import { getDefinitionsOf, getOriginId, listObjectIds, type ObjectDefinition } from '../links.ts';
import { collectItemIds } from '../separateObjects.ts';
import { listOffered } from '../source.ts';
import type { UpdateRequest } from '../updating/plan.ts';

/**
 * The objects that the person leaves for later, and all that must wait for them, because they contain or refer to an
 * item that only one version of a waiting object has: tables of a new schema, views and relationships of new tables and
 * fields, and tables that fields have moved to or from. Updated alone, they would lose these links for good. A key and the
 * columns that refer to it get another type together.
 */
export const skipWithDependents = ({ model, source, skipped }: UpdateRequest): ReadonlySet<Id> | undefined => {
  if (!skipped || skipped.size === 0) return skipped;

  const old = getDefinitionsOf(model, source.link);
  // Tables may leave a schema that isn't updated.
  const definitions = [...old.map((each) => omit(each, ['bucketId'])), ...listOffered(model, source)];
  const versions = Map.groupBy(definitions, ({ id }) => id);
  const ties = definitions.flatMap((definition) => [...listTies(definition)].map((to) => ({ to, id: definition.id })));
  const tied = Map.groupBy(ties, ({ to }) => to);
  const joined = definitions.flatMap((definition) => listJoined(definition, versions));
  const waiting = new Set(skipped);
  for (const id of waiting) {
    for (const ends of joined) if (ends.includes(id)) for (const end of ends) waiting.add(end);
    const held = (versions.get(id) ?? []).flatMap((version) => [...collectItemIds(version, new Set())]);
    for (const [item, { length }] of Map.groupBy(held, (each) => each))
      if (length === 1) for (const user of tied.get(item) ?? []) waiting.add(user.id);
  }
  // A schema that the source has lost stays as long as tables in it wait.
  for (const { id, bucketId } of old)
    if (waiting.has(id) && typeof bucketId === 'string' && versions.get(bucketId)?.length === 1) waiting.add(bucketId);
  // What leads to an entity that goes, goes with it.
  const offered = new Set(listObjectIds(source.model));
  const isGoing = (id: unknown): boolean => typeof id === 'string' && !offered.has(id) && !waiting.has(id);
  for (const { id, definitionEntityType: kind, viewOn, parentCollection, childCollection } of old) {
    const ends = { view: [viewOn], relationship: [parentCollection, childCollection] }[kind as string] ?? [];
    if (ends.some(isGoing)) waiting.delete(id);
  }
  return waiting;
};

/** Names the entities that wait. Views and relationships aren't mentioned. */
export const describeWaiting = (
  { model, source, chosen, skipped }: UpdateRequest,
  waiting?: ReadonlySet<Id>,
): readonly string[] => {
  const wanted = new Map([
    ...(source.model.collections ?? [])
      .filter(({ id }) => chosen?.has(id))
      .map((each) => [each.id, getName(each)] as const),
    ...(model.collections ?? []).map((each) => [getOriginId(each) ?? '', getName(each)] as const),
  ]);
  const names = [...wanted].flatMap(([id, name]) => (waiting?.has(id) && !skipped?.has(id) ? name : []));
  return names.length > 0 ? [getText('POLYGLOT___WAITING', { names: shortenList(names, 20).join(', ') })] : [];
};

/** The ids of everything that an object is in, refers to or contains. */
const listTies = (definition: ObjectDefinition): ReadonlySet<Id> => {
  const { definitionEntityType: kind, bucketId, viewOn, properties = [] } = definition;
  const { parentCollection, childCollection, parentField, childField } = definition as unknown as RelationshipRecord;
  const columns = kind === 'view' ? properties.flatMap(({ refIdPath = [] }: TreeItem) => refIdPath) : [];
  const ends = [parentField, childField].flatMap((end) => getFieldPaths(end).flat());
  // An entity also lists those that are nested in it, but doesn't depend on them.
  const entities = [viewOn, parentCollection, kind === 'relationship' ? childCollection : undefined];
  const named = [bucketId, ...entities].filter((id) => typeof id === 'string');

  return collectItemIds(definition, new Set([...named, ...columns, ...ends]));
};

/** The entities whose columns a relationship joins, where these have got another type on both sides. */
const listJoined = (
  definition: ObjectDefinition,
  versions: ReadonlyMap<Id, readonly ObjectDefinition[]>,
): readonly (readonly Id[])[] => {
  const { parentField, childField } = definition as unknown as RelationshipRecord;
  const [parents, children] = [parentField, childField].map(getFieldPaths) as [readonly IdPath[], readonly IdPath[]];
  const isRetyped = ([entityId = '', ...below]: IdPath): boolean => {
    const [old, now] = (versions.get(entityId) ?? []).map((each) => findFieldById(each, below.at(-1) ?? ''));
    return old !== undefined && now !== undefined && !isEqual(pick(old, columnKeys), pick(now, columnKeys));
  };
  return parents.flatMap((parent, place) => {
    const child = children[place] ?? [];
    return isRetyped(parent) && isRetyped(child) ? [[parent, child].flatMap(([entityId]) => entityId ?? [])] : [];
  });
};

/** What a column and its key have alike. */
const columnKeys = [...typeKeys, ...sizeKeys];
