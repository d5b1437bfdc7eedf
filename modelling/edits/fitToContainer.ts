import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { type KeyRow, mapKeyRows } from '../keys/keyLinks.ts';
import { markKeyFieldsInModel } from '../keys/markKeyFields.ts';
import { clearBrokenPropertySourceReference } from '../pane/propertySources.ts';
import { withFollowingIndexes } from './followingIndexes.ts';
import { withContainerKeys } from './containerKeyFields.ts';
import type { ModelOfTarget } from './modelOfTarget.ts';

/**
 * Gives entities and views that have moved to another container its keys, and clears what they had chosen from the old
 * one. Their indexes go along.
 */
export const fitToContainer = ({ target, model: given }: ModelOfTarget, ids: ReadonlySet<Id>): Model => {
  const moved = withFollowingIndexes(given, ids);
  const model = withContainerKeys({ target, model: cleanContainerKeys({ target, model: moved }) }, ids);
  const clear = <Item extends TreeItem>(items: readonly Item[], category: 'collection' | 'view') =>
    mapList(items, (item) =>
      ids.has(item.id) ? clearBrokenPropertySourceReference({ target, model, item, category }) : item,
    );

  return {
    ...model,
    ...(model.collections && { collections: clear(model.collections, 'collection') }),
    ...(model.views && { views: clear(model.views, 'view') }),
  };
};

/** Removes fields from the keys and indexes of containers once they are gone or their entity has left the container. */
export const cleanContainerKeys = (
  { target, model }: ModelOfTarget,
  isLost: (path: IdPath) => boolean = () => false,
): Model => {
  const { buckets: before = [], collections } = model;
  const buckets = mapList(before, (item) => {
    const isInside = (path: IdPath): boolean => indexById(collections).get(path[0] ?? '')?.bucketId === item.id;
    const change = (row: KeyRow) => (!row.path || (isInside(row.path) && !isLost(row.path)) ? row : undefined);
    return mapKeyRows({ target, item, category: 'bucket', change });
  });
  if (buckets === before) return model;

  return buckets.reduce(
    (changed, after, index) =>
      after === before[index]
        ? changed
        : markKeyFieldsInModel(changed, { target, category: 'bucket', before: before[index], after }),
    { ...model, buckets } as Model,
  );
};
