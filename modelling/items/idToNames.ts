import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';

/** The business name of an item. Entities have it under another key. */
export const getName = (item: Pick<TreeItem, 'name'> & { readonly collectionName?: unknown }): string =>
  typeof item.collectionName === 'string' ? item.collectionName : (item.name ?? '');

/** The name in the database, and in scripts, schemas and documents. */
export const getNameInDatabase = (
  item: Pick<TreeItem, 'name' | 'code'> & { readonly collectionName?: unknown },
): string => item.code || getName(item);

/** The same name, to compare it with others: most databases find an object under any spelling. */
export const nameInSmallLetters = (item: Parameters<typeof getNameInDatabase>[0]): string =>
  getNameInDatabase(item).toLowerCase();

/** A name as it is written, and as databases store it without quotes. */
export const listSpellings = (name: string): readonly string[] => [
  ...new Set([name, name.toLowerCase(), name.toUpperCase()]),
];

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
