import type { Entity } from '../../../model/entity.ts';
import { mapList, without } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { isRecord, listRows, withChanges } from '../../../model/objects.ts';
import { withNote } from '../../../model/systemData.ts';
import { mapEntities } from './eachEntity.ts';

/**
 * Indexes and views had marks in their files when a text of theirs named something that was gone. Now the model itself
 * tells that, and such a mark may have outlived its reason.
 */
export const removeStoredMarks = (model: Model): Model =>
  withChanges(mapEntities(model, removeFromIndexes), {
    ...(model.views && { views: mapList(model.views, (view) => withNote(view, 'hasOldNames', undefined)) }),
  });

const removeFromIndexes = (entity: Entity): Entity => {
  const { indexes } = entity;
  if (!Array.isArray(indexes)) return entity;

  const kept = mapList(indexes, (index) => {
    const key: unknown = isRecord(index) && index['key'];
    return Array.isArray(key)
      ? withChanges(index, { key: without(listRows(key), (part) => 'namedIn' in part) })
      : index;
  });
  return withChanges(entity, { indexes: kept });
};
