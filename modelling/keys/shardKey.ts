import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isRecord } from '../../model/objects.ts';
import { changeItemAt } from '../edits/changeItemAt.ts';
import { getItemByPath } from '../navigation.ts';

/** Updates the shard key of a collection after a field was renamed. It names fields, where all other keys have ids. */
export const renameInShardKey = (model: Model, before: Model, path: IdPath): Model => {
  const sharding = path.length === 2 ? indexById(model.collections).get(path[0] ?? '')?.sharding : undefined;
  if (!isRecord(sharding) || !sharding['key']) return model;

  const [oldName, name] = [before, model].map((each) => getItemByPath(each, path)?.name);
  return sharding['key'] === oldName && name !== oldName
    ? changeItemAt(model, path.slice(0, 1), (entity) => ({ ...entity, sharding: { ...sharding, key: name } }))
    : model;
};
