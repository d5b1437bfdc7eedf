import type { Entity } from '../../model/entity.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { withChanges } from '../../model/objects.ts';

/** The ids of an object in a data dictionary. Publishing a model stores them. */
export const publishedAs = 'collibraMetadata';

type ChangeItem = <Item extends { readonly id: Id }>(item: Item) => Item;

/** Changes all objects that can be published. What comes from other files isn't changed. */
export const mapPublishedItems = (model: Model, change: ChangeItem): Model => {
  const changeAll = <Item extends TreeItem>(item: Item): Item => mapFieldsBelow(change(item), change);
  const { buckets, collections, views, relationships, definitions } = model;
  return withChanges(model, {
    ...(buckets && { buckets: mapList(buckets, change) }),
    ...(collections && { collections: mapList(collections, changeAll) }),
    ...(views && { views: mapList(views, changeAll) }),
    ...(relationships && { relationships: mapList(relationships, change) }),
    ...(definitions && { definitions: mapFieldsBelow(definitions, change) }),
  });
};

/**
 * Restores the dictionary's ids from other versions of the model, where this one has none. Later versions take
 * precedence.
 */
export const restorePublishedIds = (model: Model, others: readonly Model[]): Model => {
  const known = new Map<Id, unknown>();
  // Versions of a model share most entities, and nothing is missing there.
  const isOther = (entity: Entity): boolean => indexById(model.collections).get(entity.id) !== entity;
  for (const other of others) {
    const { collections } = other;
    mapPublishedItems({ ...other, ...(collections && { collections: collections.filter(isOther) }) }, (item) => {
      if (publishedAs in item) known.set(item.id, item[publishedAs]);
      return item;
    });
  }
  if (known.size === 0) return model;
  return mapPublishedItems(model, (item) =>
    publishedAs in item || !known.has(item.id) ? item : { ...item, [publishedAs]: known.get(item.id) },
  );
};
