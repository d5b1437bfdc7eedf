import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';

/** The name that a person gave it. Entities have theirs under a key of its own. */
export const getName = (item: Pick<TreeItem, 'name'> & { readonly collectionName?: unknown }): string =>
  typeof item.collectionName === 'string' ? item.collectionName : (item.name ?? '');

/** The name that its database has for it, and so do scripts, schemas and documents. */
export const getNameInDatabase = (
  item: Pick<TreeItem, 'name' | 'code'> & { readonly collectionName?: unknown },
): string => item.code || getName(item);

/** Ids and names as a list, which is much quicker to make than a record with thousands of keys. */
export const listNames = (
  items: readonly TreeItem[] | undefined,
  names: [Id, string][] = [],
): readonly (readonly [Id, string])[] => {
  for (const item of items ?? []) {
    names.push([item.id, getName(item)]);
    listNames(item.properties, names);
    listNames(item.definitions?.properties, names);
  }
  return names;
};
