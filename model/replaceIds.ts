import type { Id, IdMap } from './ids.ts';
import { mapList } from './lists.ts';
import { isRecord, ownValue } from './objects.ts';
import { isNameKey } from './propertyRoles.ts';

/**
 * The value with each id replaced that the map knows, at any depth: in paths too, and where records are kept by id.
 * What has none of them is shared.
 */
export const replaceIdsByMap = <Value>(idMap: IdMap, value: Value): Value =>
  replaceIds((id) => ownValue(idMap, id), value);

/** The same with a function that finds the new id. Thousands of them are found faster in a `Map`. */
export const replaceIds = <Value>(find: (id: Id) => Id | undefined, value: Value): Value =>
  replaceIn(find, value) as Value;

const replaceIn = (find: (id: Id) => Id | undefined, value: unknown): unknown => {
  if (typeof value === 'string') return find(value) ?? value;
  if (Array.isArray(value)) return mapList(value as readonly unknown[], (entry) => replaceIn(find, entry));
  if (!isRecord(value)) return value;

  let isChanged = false;
  const entries = Object.entries(value).map(([key, entry]) => {
    // In a file that was written by hand, an item may have its name for an id.
    const replaced = [find(key) ?? key, isNameKey(key) ? entry : replaceIn(find, entry)] as const;
    if (replaced[0] !== key || replaced[1] !== entry) isChanged = true;
    return replaced;
  });
  return isChanged ? Object.fromEntries(entries) : value;
};

/** The ids in a value, at any depth and of whatever has one: fields, their types, the rows of keys and indexes. */
export const collectIds = (value: unknown, ids = new Set<Id>()): Set<Id> => {
  if (typeof value !== 'object' || value === null) return ids;

  if ('id' in value && typeof value.id === 'string') ids.add(value.id);
  for (const member of Object.values(value)) collectIds(member, ids);
  return ids;
};
