import type { TreeItem } from '../../model/field.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { asOwnItem } from '../../modelling/polyglot/asOwnItem.ts';
import { inheritDeactivation } from './deactivated.ts';

/** The model for a script that only the application reads: derived objects with their own content, nothing left out. */
export const asOwnModel = (given: Model): Model => {
  const { buckets = [], collections = [], views = [], relationships = [], definitions } = given;
  const asOwn = <Item extends TreeItem>(item: Item): Item => asOwnItem(given, item);
  return inheritDeactivation({
    ...given,
    buckets: mapList(buckets, asOwn),
    collections: mapList(collections, asOwn),
    views: mapList(views, asOwn),
    relationships: mapList(relationships, (each) => asOwnItem(given, each)),
    ...(definitions && { definitions: asOwn(definitions) }),
  });
};
