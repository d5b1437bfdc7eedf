import { memoize } from '../../common/memoize.ts';
import { mapValues } from '../../common/records.ts';
import type { Container } from '../../model/container.ts';
import type { Entity, GroupRow } from '../../model/entity.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { listRows, pick, withChanges } from '../../model/objects.ts';
import { findByDocumentNames, getDocumentPath } from '../../modelling/keys/documentPaths.ts';
import { selectKinds, toDocumentKind } from './kindsOfIndex.ts';
import { type GetNewName, renameInN1ql } from './renameInN1ql.ts';
import { isExpression, quoteName } from './writeIndexes.ts';

/**
 * Renames fields in the indexes of buckets, which have them by name in conditions, in array expressions, and in keys
 * without a field. With an old name, an index would stay empty without an error.
 */
export const renameInBuckets = (model: Model, before: Model, paths: readonly IdPath[]): Model => {
  const { buckets } = model;
  if (!buckets?.some((bucket) => listRows(bucket.indexes).length > 0)) return model;

  const changed = mapList(buckets, (bucket) => {
    if (listRows(bucket.indexes).length === 0) return bucket;

    const entities = (model.collections ?? []).filter(({ bucketId }) => bucketId === bucket.id);
    const ids = new Set(entities.map(({ id }) => id));
    const renamed = listRenamed(
      { model, before },
      paths.filter(([id = '']) => ids.has(id)),
    );
    if (renamed.length === 0) return bucket;

    const kinds = entities.map((entity) => ({ ...toDocumentKind(entity), entity }));
    const getNamesOf = memoize((meant: readonly (typeof kinds)[number][]) =>
      listNewNames(
        renamed,
        meant.map(({ entity }) => entity),
      ),
    );
    const rename = (index: GroupRow) => {
      const names = getNamesOf(selectKinds(index.whereClause, kinds));
      return names.size > 0 ? renameInIndex(index, (old) => names.get(JSON.stringify(old))) : index;
    };
    return withChanges<Container>(bucket, {
      indexes: mapList(listRows(bucket.indexes) as readonly GroupRow[], rename),
    });
  });
  return withChanges(model, { buckets: changed });
};

interface Renamed {
  readonly entityId: Id;
  /** The old path within a document. */
  readonly old: readonly string[];
  readonly name: string;
}

const listRenamed = (
  { model, before }: Readonly<Record<'model' | 'before', Model>>,
  paths: readonly IdPath[],
): readonly Renamed[] =>
  paths.flatMap((path) => {
    const old = getDocumentPath(before, path)?.names ?? [];
    const name = getDocumentPath(model, path)?.names.at(-1);
    return old.length === 0 || !name || name === old.at(-1) ? [] : [{ entityId: path[0] ?? '', old, name }];
  });

/**
 * The new names by the old paths. The kinds of documents in an index share names, and one of them may still have the
 * old one.
 */
const listNewNames = (renamed: readonly Renamed[], entities: readonly Entity[]): ReadonlyMap<string, string> => {
  const ids = new Set(entities.map(({ id }) => id));
  const own = renamed.filter(
    ({ entityId, old }) => ids.has(entityId) && !entities.some((entity) => findByDocumentNames(entity, old)),
  );
  return new Map(own.map(({ old, name }) => [JSON.stringify(old), name]));
};

const renameInIndex = (index: GroupRow, getNewName: GetNewName): GroupRow => {
  const renameInText = (text: unknown): unknown => (typeof text === 'string' ? renameInN1ql(text, getNewName) : text);
  const renameInKeys = (keys: unknown): unknown =>
    Array.isArray(keys) ? mapList(listRows(keys), (key) => renameInKey(key, getNewName)) : keys;

  return withChanges(index, {
    ...mapValues(pick(index, expressions), renameInText),
    ...mapValues(pick(index, keyLists), renameInKeys),
  });
};

const expressions = ['functionExpr', 'arrayExpr', 'metadataExpr', 'partitionByHashExpr', 'whereClause'];
const keyLists = ['indxKey', 'partitionByHashKeys'];

/** A key that refers to a field by its id is written with that field's name anyway. */
const renameInKey = (key: Readonly<Record<string, unknown>>, getNewName: GetNewName) => {
  const { name, keyId, path } = key;
  if (typeof name !== 'string' || keyId || path) return key;
  if (isExpression(key)) return withChanges(key, { name: renameInN1ql(name, getNewName) });

  const names = name.split('.');
  const renamed = names.map((each, place) => getNewName(names.slice(0, place + 1)) ?? each);
  const isPlain = renamed.every((each) => !/[.`(]/.test(each));
  return withChanges(key, { name: isPlain ? renamed.join('.') : renamed.map(quoteName).join('.') });
};
