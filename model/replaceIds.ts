import type { Id, IdMap } from './ids.ts';
import { mapList } from './lists.ts';
import { isRecord, ownValue } from './objects.ts';
import { isNameKey } from './propertyRoles.ts';

/**
 * The value with each id replaced that the map knows, at any depth: in paths too, and where records are kept by id.
 * What has none of them is shared.
 */
export const replaceIdsByMap = <Value>(idMap: IdMap, value: Value): Value => replaceIn(idMap, value) as Value;

const replaceIn = (idMap: IdMap, value: unknown): unknown => {
  if (typeof value === 'string') return replaceId(idMap, value);
  if (Array.isArray(value)) return mapList(value as readonly unknown[], (entry) => replaceIn(idMap, entry));
  if (!isRecord(value)) return value;

  let isChanged = false;
  const entries = Object.entries(value).map(([key, entry]) => {
    // In a file that was written by hand, an item may have its name for an id.
    const replaced = [replaceId(idMap, key), isNameKey(key) ? entry : replaceIn(idMap, entry)] as const;
    if (replaced[0] !== key || replaced[1] !== entry) isChanged = true;
    return replaced;
  });
  return isChanged ? Object.fromEntries(entries) : value;
};

const replaceId = (idMap: IdMap, text: string): string => ownValue(idMap, text) ?? text;

/** The ids in a value, at any depth and of whatever has one: fields, their types, the rows of keys and indexes. */
export const collectIds = (value: unknown, ids = new Set<Id>()): Set<Id> => {
  if (typeof value !== 'object' || value === null) return ids;

  if ('id' in value && typeof value.id === 'string') ids.add(value.id);
  for (const member of Object.values(value)) collectIds(member, ids);
  return ids;
};
