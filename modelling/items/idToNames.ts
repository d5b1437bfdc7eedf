import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { IdToNameHashTable, Model } from '../../model/model.ts';
import { getTopItems } from '../../model/modelParts.ts';

/** The names of items and of all below them, by id. */
export const getIdToNameHashTableFromProperties = (items: readonly TreeItem[] | undefined): IdToNameHashTable => {
  const names: Record<Id, string> = {};
  addNames(names, items);

  return names;
};

/** The names of everything in the model that has one, by id. */
export const getIdToNameHashTableFromModel = (model: Model): IdToNameHashTable =>
  getIdToNameHashTableFromProperties(getTopItems(model));

/** The name that a person gave it. Entities have theirs under a key of its own. */
export const getName = (item: Pick<TreeItem, 'name'> & { readonly collectionName?: unknown }): string =>
  typeof item.collectionName === 'string' ? item.collectionName : (item.name ?? '');

const addNames = (names: Record<Id, string>, items: readonly TreeItem[] | undefined): void => {
  for (const item of items ?? []) {
    names[item.id] = getName(item);
    addNames(names, item.properties);
    addNames(names, item.definitions?.properties);
  }
};
