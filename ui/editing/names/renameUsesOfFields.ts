/*
 * Carries new field names into the places that refer to fields by name. Each step takes the model
 * that the previous one returned, while `before` keeps the old names for comparison. Queries and
 * buckets come first, then shard keys path by path, then the indexes and expressions of the
 * entities that own the fields.
 */
import { renameInBuckets } from '../../../formats/couchbase/renameInIndexes.ts';
import { renameInIndexes } from '../../../formats/mongoDb/pipeline/renameInIndexes.ts';
import { quoteLike } from '../../../formats/sql/writing/expressions.ts';
import { renameInExpressions } from '../../../formats/sql/writing/renameInExpressions.ts';
import { renameInQueries } from '../../../formats/sql/writing/renameInQueries.ts';
import type { Entity } from '../../../model/entity.ts';
import type { IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { changeByIds } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { withChanges } from '../../../model/objects.ts';
import { renameInShardKey } from '../../../modelling/keys/shardKey.ts';
import { asOwnItem } from '../../../modelling/polyglot/asOwnItem.ts';

/**
 * Renames fields where only their names refer to them: in shard keys, indexes, queries and expressions. The pipelines
 * of views are renamed after every edit, by `updateViewsAfterEdit`.
 */
export const renameUsesOfFields = (named: Model, before: Model, paths: readonly IdPath[]): Model => {
  let model = renameInBuckets(renameInQueries(named, before), before, paths);
  for (const path of paths) model = renameInShardKey(model, before, path);
  if (!model.collections) return model;

  const known = indexById(before.collections);
  // The first id of a path is its entity. Paths `['orders', 'a']` and `['orders', 'b']` give one
  // owner, so that entity is handled once for both.
  const owners = new Set(paths.map(([id = '']) => id));
  const collections = changeByIds(model.collections, owners, (entity) => {
    const indexed = renameInIndexes(entity, { model, before });
    const old = known.get(entity.id);
    // `before` is undefined for an entity that the earlier model did not have.
    const renaming = { before: old && asOwnItem(before, old), now: asOwnItem(model, entity), quote: quoteLike };
    // Starts from `indexed`, not from `entity`, or the renamed indexes would be lost.
    const written = renameInExpressions(indexed, renaming);
    // A derived table has its checks among its differences.
    const { referenceDiff } = written;
    return referenceDiff
      ? withChanges(written, { referenceDiff: renameInExpressions(referenceDiff as Entity, renaming) })
      : written;
  });
  return withChanges(model, { collections });
};
