import { memoize } from '../../common/memoize.ts';
import { isEqual, mapValues } from '../../common/records.ts';
import type { Container } from '../../model/container.ts';
import type { Entity, GroupRow } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, listRows, pick, withChanges } from '../../model/objects.ts';
import { findByDocumentNames } from '../../modelling/keys/documentPaths.ts';
import { selectKinds, toDocumentKind } from './kindsOfIndex.ts';
import { getRenamedPaths } from '../mongoDb/pipeline/renamedPaths.ts';
import { type GetNewPath, renameInN1ql, renameNames } from './renameInN1ql.ts';
import { isExpression, quoteName } from './writeIndexes.ts';

/**
 * Renames fields in the indexes of buckets, which have them by name in conditions, in array expressions, and in keys
 * without a field. With an old name, an index would stay empty without an error.
 * @param changedIds the entities in which a field may have another name or place now
 */
export const renameInBuckets = (model: Model, before: Model, changedIds: ReadonlySet<Id>): Model => {
  const { buckets } = model;
  if (!buckets?.some((bucket) => listRows(bucket.indexes).some(hasText))) return model;

  const changed = mapList(buckets, (bucket) => {
    const old = indexById(before.buckets).get(bucket.id);
    const indexes = listRows(bucket.indexes) as readonly GroupRow[];
    if (!old || !indexes.some(hasText)) return bucket;

    const entities = (model.collections ?? []).filter(({ bucketId }) => bucketId === bucket.id);
    const text = JSON.stringify(indexes);
    const isMentioned = (name: string): boolean => text.includes(JSON.stringify(name).slice(1, -1));
    const renamed = entities.flatMap(({ id }): readonly Renamed[] =>
      changedIds.has(id)
        ? [...getRenamedPaths({ model, before }, id, isMentioned)].flatMap(([path, now]) =>
            now === undefined || now === path ? [] : { entityId: id, old: path.split('.'), now: now.split('.') },
          )
        : [],
    );
    if (renamed.length === 0) return bucket;

    const kinds = entities.map((entity) => ({ ...toDocumentKind(entity), entity }));
    const getNamesOf = memoize((meant: readonly (typeof kinds)[number][]) =>
      listNewNames(
        renamed,
        meant.map(({ entity }) => entity),
      ),
    );
    const formers = new Map(listRows(old.indexes).map((row) => [row['id'], row]));
    const rename = (index: GroupRow) => {
      const former = formers.get(index.id);
      const names = former ? getNamesOf(selectKinds(index.whereClause, kinds)) : new Map<string, readonly string[]>();
      return former && names.size > 0 ? renameInIndex(index, former, (path) => names.get(JSON.stringify(path))) : index;
    };
    return withChanges<Container>(bucket, { indexes: mapList(indexes, rename) });
  });
  return withChanges(model, { buckets: changed });
};

interface Renamed {
  readonly entityId: Id;
  /** The paths within a document. */
  readonly old: readonly string[];
  readonly now: readonly string[];
}

/**
 * The new paths by the old ones. The kinds of documents in an index share names, and one of them may still have the old
 * one.
 */
const listNewNames = (
  renamed: readonly Renamed[],
  entities: readonly Entity[],
): ReadonlyMap<string, readonly string[]> => {
  const ids = new Set(entities.map(({ id }) => id));
  const own = renamed.filter(
    ({ entityId, old }) => ids.has(entityId) && !entities.some((entity) => findByDocumentNames(entity, old)),
  );
  return new Map(own.map(({ old, now }) => [JSON.stringify(old), now]));
};

/** @param former the index in the version that its texts come from. What differs there has been written since */
const renameInIndex = (
  index: GroupRow,
  former: Readonly<Record<string, unknown>>,
  getNewPath: GetNewPath,
): GroupRow => {
  const renameInText = (text: unknown): unknown => (typeof text === 'string' ? renameInN1ql(text, getNewPath) : text);
  const renameInKeys = (keys: unknown): unknown =>
    Array.isArray(keys) ? mapList(listRows(keys), (key) => renameInKey(key, getNewPath)) : keys;
  const change = (keywords: readonly string[], rename: (value: unknown) => unknown) =>
    mapValues(pick(index, keywords), (value, keyword) => (isEqual(value, former[keyword]) ? rename(value) : value));

  return withChanges(index, { ...change(expressions, renameInText), ...change(keyLists, renameInKeys) });
};

const expressions = ['functionExpr', 'arrayExpr', 'metadataExpr', 'partitionByHashExpr', 'whereClause'];
const keyLists = ['indxKey', 'partitionByHashKeys'];

/** A key that refers to a field by its id is written with that field's name anyway. */
const renameInKey = (key: Readonly<Record<string, unknown>>, getNewPath: GetNewPath) => {
  const { name, keyId, path } = key;
  if (typeof name !== 'string' || keyId || path) return key;
  if (isExpression(key)) return withChanges(key, { name: renameInN1ql(name, getNewPath) });

  const renamed = renameNames(name.split('.'), getNewPath);
  const isPlain = renamed.every((each) => !/[.`(]/.test(each));
  return withChanges(key, { name: isPlain ? renamed.join('.') : renamed.map(quoteName).join('.') });
};

/** Whether the index names any field by a text. */
const hasText = (index: Readonly<Record<string, unknown>>): boolean =>
  expressions.some((keyword) => !isBlank(index[keyword])) ||
  keyLists.some((keyword) => listRows(index[keyword]).some(({ keyId, path }) => !keyId && !path));
