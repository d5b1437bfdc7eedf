import { shortenList } from '../../../common/shortenList.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { omit } from '../../../model/objects.ts';
import { getFieldPaths, type RelationshipRecord } from '../../../model/relationship.ts';
import { getName } from '../../items/idToNames.ts';
import { getDefinitionsOf, getOriginId, type ObjectDefinition } from '../links.ts';
import { collectItemIds } from '../separateObjects.ts';
import { listOffered } from '../source.ts';
import type { UpdateRequest } from '../updating/plan.ts';

/**
 * What the person leaves as it is, and what waits for that: all that holds or leads to an item which only one version of
 * a waiting object has. Those are tables of a new schema, views and relationships of new tables and fields, and a table
 * that has given fields to another one, or got them from there. Taken alone, they would lose each other for all later
 * updates.
 */
export const skipWithDependents = ({ model, source, skipped }: UpdateRequest): ReadonlySet<Id> | undefined => {
  if (!skipped || skipped.size === 0) return skipped;

  const old = getDefinitionsOf(model, source.link);
  // Tables may leave a schema that is to stay.
  const definitions = [...old.map((each) => omit(each, ['bucketId'])), ...listOffered(model, source)];
  const versions = Map.groupBy(definitions, ({ id }) => id);
  const ties = definitions.flatMap((definition) => [...listTies(definition)].map((to) => ({ to, id: definition.id })));
  const tied = Map.groupBy(ties, ({ to }) => to);
  const waiting = new Set(skipped);
  for (const id of waiting) {
    const held = (versions.get(id) ?? []).flatMap((version) => [...collectItemIds(version, new Set())]);
    for (const [item, { length }] of Map.groupBy(held, (each) => each))
      if (length === 1) for (const user of tied.get(item) ?? []) waiting.add(user.id);
  }
  // One that the source has lost stays while something is left in it.
  for (const { id, bucketId } of old)
    if (waiting.has(id) && typeof bucketId === 'string' && versions.get(bucketId)?.length === 1) waiting.add(bucketId);
  return waiting;
};

/** Tells the person which entities wait. Nobody wonders about the views and relationships of what was left out. */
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

/** The ids of what an object stands in, of what it leads to, and of all that it holds. */
const listTies = (definition: ObjectDefinition): ReadonlySet<Id> => {
  const { definitionEntityType: kind, bucketId, viewOn, properties = [] } = definition;
  const { parentCollection, childCollection, parentField, childField } = definition as unknown as RelationshipRecord;
  const columns = kind === 'view' ? properties.flatMap(({ refIdPath = [] }: TreeItem) => refIdPath) : [];
  const ends = [parentField, childField].flatMap((end) => getFieldPaths(end).flat());
  // An entity lists those that are nested in it there, and can do without them.
  const entities = [viewOn, parentCollection, kind === 'relationship' ? childCollection : undefined];
  const named = [bucketId, ...entities].filter((id) => typeof id === 'string');

  return collectItemIds(definition, new Set([...named, ...columns, ...ends]));
};
