import type { ApplyResult } from '../../formats/databases/service.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { recordOrEmpty, withChanges } from '../../model/objects.ts';

type Published = NonNullable<ApplyResult['published']>;

/** The model with the ids that its objects have in the dictionary. Those that weren't published keep what they had. */
export const withAssetIds = (model: Model, { domainId, assetIds }: Published): Model => {
  const known = new Map(Object.entries(assetIds));
  const note = <Item extends { readonly id: Id }>(item: Item): Item => {
    const assetId = known.get(item.id);
    const { collibraMetadata } = item as { readonly collibraMetadata?: unknown };
    const metadata = recordOrEmpty(collibraMetadata);
    return assetId && (metadata['assetId'] !== assetId || metadata['domainId'] !== domainId)
      ? { ...item, collibraMetadata: { ...metadata, domainId, assetId } }
      : item;
  };

  const noteAll = <Item extends TreeItem>(item: Item): Item => mapFieldsBelow(note(item), note);
  // What comes from other files stays as it is there.
  const { buckets, collections, views, relationships, definitions } = model;
  return withChanges(model, {
    ...(buckets && { buckets: mapList(buckets, note) }),
    ...(collections && { collections: mapList(collections, noteAll) }),
    ...(views && { views: mapList(views, noteAll) }),
    ...(relationships && { relationships: mapList(relationships, note) }),
    ...(definitions && { definitions: mapFieldsBelow(definitions, note) }),
  });
};
