/*
 * Compares what a file brought with its counterparts in the model and, where a name differs,
 * passes the model through the renaming of queries and then of pipelines. Ids tie the two sides
 * together: idMap leads from an id in the file to the one in the model, and an item without an
 * entry has kept its own id. If no view is new or no name differs, the same model object comes
 * back.
 */
import type { TreeItem } from '../../model/field.ts';
import type { IdMap } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { ownValue } from '../../model/objects.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { renameInCopiedPipelines } from '../mongoDb/pipeline/renameInPipelines.ts';
import type { ModelParts } from '../reading/reader.ts';
import { renameInCopiedQueries } from '../sql/writing/renameInQueries.ts';

/**
 * New views read the tables that came with them, whatever these are called in the model: "Keep both" has given them
 * other names, or a person has.
 */
export const renameInNewViews = (model: Model, read: ModelParts, idMap: IdMap): Model => {
  const { buckets = [], collections = [], views = [] } = read;
  // A view with an entry in idMap went into one that the model had. One that is in neither place
  // was left out.
  const newViews = views.filter(({ id }) => !ownValue(idMap, id) && indexById(model.views).has(id));
  if (newViews.length === 0) return model;

  const present = [model.buckets, model.collections, model.views].map((list) => indexById<TreeItem>(list));
  const isRenamed = (item: TreeItem): boolean => {
    const id = ownValue(idMap, item.id) ?? item.id;
    const own = present.flatMap((list) => list.get(id) ?? [])[0];
    // An item without a counterpart in the model doesn't count as renamed.
    return own !== undefined && hasOtherNames(item, own, idMap);
  };
  if (![...buckets, ...collections, ...newViews].some(isRenamed)) return model;

  const merged = new Set(views.filter((view) => !newViews.includes(view)).map(({ id }) => id));
  // Items that kept their id are entered under themselves: { t1: 'm1' } and a new view v1 give {
  // t1: 'm1', v1: 'v1' }.
  const ids: IdMap = Object.fromEntries([
    ...Object.entries(idMap).filter(([id]) => !merged.has(id)),
    ...[...buckets, ...collections, ...newViews].flatMap(({ id }) => (ownValue(idMap, id) ? [] : [[id, id]])),
  ]);
  // These are ids of the model, so a bucket that the file has under another id isn't added a
  // second time from the model.
  const known = new Set(buckets.map(({ id }) => ownValue(idMap, id) ?? id));
  const others = (model.buckets ?? []).filter(({ id }) => !known.has(id));
  const source: Model = { ...model, buckets: [...buckets, ...others], collections, views: newViews };
  return renameInCopiedPipelines(renameInCopiedQueries(model, source, ids), source, ids);
};

const hasOtherNames = (read: TreeItem, own: TreeItem, idMap: IdMap): boolean => {
  const fields = indexById(own.properties);
  return (
    getNameInDatabase(read) !== getNameInDatabase(own) ||
    (read.properties ?? []).some((field) => {
      // A field that the model's item lacks is passed over, since there is no name to compare.
      const partner = fields.get(ownValue(idMap, field.id) ?? field.id);
      return partner !== undefined && getNameInDatabase(field) !== getNameInDatabase(partner);
    })
  );
};
