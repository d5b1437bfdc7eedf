import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { isRecord } from '../../model/objects.ts';
import { changeItemAt } from '../edits/changeItemAt.ts';
import { getItemByPath } from '../navigation.ts';

/** A collection keeps its shard key by the field's name, where all other keys have its id. */
export const renameInShardKey = (model: Model, before: Model, path: IdPath): Model => {
  const [oldName, name] = [before, model].map((each) => getItemByPath(each, path)?.name);
  if (path.length !== 2 || !oldName || oldName === name) return model;

  const sharding = getItemByPath(model, path.slice(0, 1))?.['sharding'];
  return isRecord(sharding) && sharding['key'] === oldName
    ? changeItemAt(model, path.slice(0, 1), (entity) => ({ ...entity, sharding: { ...sharding, key: name } }))
    : model;
};
