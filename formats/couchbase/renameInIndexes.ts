import { mapValues } from '../../common/records.ts';
import type { Container } from '../../model/container.ts';
import type { GroupRow } from '../../model/entity.ts';
import type { IdPath } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { listRows, pick, withChanges } from '../../model/objects.ts';
import { findByDocumentNames, getDocumentPath } from '../../modelling/keys/documentPaths.ts';
import { type GetNewName, renameInN1ql } from './renameInN1ql.ts';
import { quoteName } from './writeIndexes.ts';

/**
 * The indexes of a bucket know fields by their names in conditions, in array expressions, and in keys that no field
 * stands for. With the old name an index would stay empty, in silence.
 */
export const renameInBuckets = (model: Model, before: Model, paths: readonly IdPath[]): Model => {
  const { buckets } = model;
  if (!buckets?.some((bucket) => listRows(bucket['indexes']).length > 0)) return model;

  const changed = mapList(buckets, (bucket) => {
    if (listRows(bucket['indexes']).length === 0) return bucket;

    const names = listNewNames({ model, before }, bucket, paths);
    const getNewName: GetNewName = (old) => names.get(JSON.stringify(old));
    const rename = (index: GroupRow) => renameInIndex(index, getNewName);
    return names.size > 0
      ? withChanges<Container>(bucket, { indexes: mapList(listRows(bucket['indexes']) as readonly GroupRow[], rename) })
      : bucket;
  });
  return withChanges(model, { buckets: changed });
};

/** By the old ways through a document. The kinds of documents in a bucket share names: one may still have the old one. */
const listNewNames = (
  { model, before }: Readonly<Record<'model' | 'before', Model>>,
  bucket: Container,
  paths: readonly IdPath[],
): ReadonlyMap<string, string> => {
  const entities = (model.collections ?? []).filter(({ bucketId }) => bucketId === bucket.id);
  const ids = new Set(entities.map(({ id }) => id));

  return new Map(
    paths.flatMap((path) => {
      if (!ids.has(path[0] ?? '')) return [];

      const old = getDocumentPath(before, path)?.names ?? [];
      const name = getDocumentPath(model, path)?.names.at(-1);
      const isUnchanged = old.length === 0 || !name || name === old.at(-1);
      return isUnchanged || entities.some((entity) => findByDocumentNames(entity, old))
        ? []
        : [[JSON.stringify(old), name] as const];
    }),
  );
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

/** One that leads to a field by its id is written with that field's name. */
const renameInKey = (key: Readonly<Record<string, unknown>>, getNewName: GetNewName) => {
  const { name, keyId, path } = key;
  if (typeof name !== 'string' || keyId || path) return key;
  if (/[`(]/.test(name)) return withChanges(key, { name: renameInN1ql(name, getNewName) });

  const names = name.split('.');
  const renamed = names.map((each, place) => getNewName(names.slice(0, place + 1)) ?? each);
  const isPlain = renamed.every((each) => !/[.`(]/.test(each));
  return withChanges(key, { name: isPlain ? renamed.join('.') : renamed.map(quoteName).join('.') });
};
