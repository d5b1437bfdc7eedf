import type { ApplyResult } from '../../formats/databases/service.ts';
import type { Model } from '../../model/model.ts';
import { recordOrEmpty } from '../../model/objects.ts';
import { mapPublishedItems, publishedAs } from '../../modelling/items/publishedItems.ts';

type Published = NonNullable<ApplyResult['published']>;

/** The model with the ids that its objects have in the dictionary. Those that weren't published keep what they had. */
export const withAssetIds = (model: Model, { domainId, assetIds }: Published): Model => {
  const known = new Map(Object.entries(assetIds));
  return mapPublishedItems(model, (item) => {
    const assetId = known.get(item.id);
    const metadata = recordOrEmpty(publishedAs in item ? item[publishedAs] : undefined);
    return assetId && (metadata['assetId'] !== assetId || metadata['domainId'] !== domainId)
      ? { ...item, [publishedAs]: { ...metadata, domainId, assetId } }
      : item;
  });
};
