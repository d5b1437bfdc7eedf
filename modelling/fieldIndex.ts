import { memoize } from '../common/memoize.ts';
import type { Field, TreeItem } from '../model/field.ts';
import type { Id, IdPath } from '../model/ids.ts';
import { findInLists, indexById } from '../model/indexById.ts';
import type { Model } from '../model/model.ts';

export interface IndexedField {
  readonly field: Field;
  /** The ids from the indexed item down to the field. */
  readonly path: IdPath;
}

/** All fields below an entity, a view or a block of definitions, by id. */
export const indexFields = memoize((item: TreeItem): ReadonlyMap<Id, IndexedField> => {
  const index = new Map<Id, IndexedField>();
  addFields(index, item, [item.id]);

  return index;
});

/** The field with this id in an entity or a block of definitions. */
export const findFieldById = (item: TreeItem, id: Id): Field | undefined => indexFields(item).get(id)?.field;

/** The id path of an item among these, or below one of them. Empty when none has it. */
export const getItemPathById = (id: Id, items: readonly TreeItem[] | undefined): IdPath => {
  if (indexById(items).has(id)) return [id];

  for (const item of items ?? []) {
    const found = indexFields(item).get(id);
    if (found) return found.path;
  }
  return [];
};

/** The item with this id, wherever it stands in the model. */
export const getItemById = (model: Model, id: Id): TreeItem | undefined => {
  const lists = listsOf(model);
  const item = findInLists(lists, id);
  if (item) return item;

  const owner = findInLists(lists, owners.get(id) ?? '');
  return (owner && findFieldById(owner, id)) ?? searchField(lists, id);
};

type Lists = readonly (readonly TreeItem[] | undefined)[];

const listsOf = (model: Model): Lists => [
  model.collections,
  model.views,
  model.buckets,
  model.relationships,
  model.graphConnections,
  model.decorativeSymbols,
  model.definitions?.properties,
  model.externalDefinitions?.properties,
  model.vodaravoDefinitions?.properties,
];

/**
 * The item in which each field was last found. Nearly all edits leave this as it is, while an index of the whole model
 * would have to be rebuilt after each. Each use checks whether the field is still there.
 */
const owners = new Map<Id, Id>();
let itemsInOwners = new WeakSet<TreeItem>();
/** Limits the memory, since ids of closed models remain. */
const mostOwners = 1_000_000;

const searchField = (lists: Lists, id: Id): Field | undefined => {
  for (const list of lists) {
    for (const item of list ?? []) {
      if (!itemsInOwners.has(item)) addToOwners(item);
      const field = findFieldById(item, id);
      if (!field) continue;

      owners.set(id, item.id);
      return field;
    }
  }
  return undefined;
};

const addToOwners = (item: TreeItem): void => {
  if (owners.size > mostOwners) {
    owners.clear();
    itemsInOwners = new WeakSet();
  }
  for (const id of indexFields(item).keys()) owners.set(id, item.id);
  itemsInOwners.add(item);
};

const addFields = (index: Map<Id, IndexedField>, item: TreeItem, path: IdPath): void => {
  for (const field of item.properties ?? []) {
    const below = [...path, field.id];
    if (!index.has(field.id)) index.set(field.id, { field, path: below });
    addFields(index, field, below);
  }
  if (item.definitions) addFields(index, item.definitions, [...path, item.definitions.id]);
};
