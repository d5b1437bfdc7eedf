import { parseMarkedJson, printMarkedJson } from '../../../common/bson/longNumbers.ts';
import { isEqual } from '../../../common/records.ts';
import type { Entity } from '../../../model/entity.ts';
import { indexById } from '../../../model/indexById.ts';
import { isRecord, omit } from '../../../model/objects.ts';
import { renameInQuery } from './renameInQuery.ts';
import { renamePath, UnclearRename } from './paths.ts';
import { comparePaths, getRenamedPaths, type Renaming } from './renamedPaths.ts';

/** Renames fields in the filter of an index. It stays as it is where that isn't certain. */
export const renameInFilter = (filter: string, renaming: RenamingOfEntity): RenamedText => {
  const query = parseMarkedJson(filter);
  const isMentioned = (name: string): boolean => filter.includes(JSON.stringify(name).slice(1, -1));
  const paths = getRenamedPaths(renaming, renaming.old.id, isMentioned);
  try {
    const renamed = renameInQuery({ paths, isMentioned, variables: new Map() }, query);
    return { text: isEqual(renamed, query) ? filter : printMarkedJson(renamed) };
  } catch (error) {
    if (error instanceof UnclearRename) return { text: filter };
    throw error;
  }
};

interface RenamedText {
  readonly text: string;
}

interface RenamingOfEntity extends Renaming {
  readonly old: Entity;
}

const isUnclear = (rename: () => unknown): boolean => {
  try {
    rename();
    return false;
  } catch (error) {
    if (error instanceof UnclearRename) return true;
    throw error;
  }
};

/** Renames fields in the weights of a text index. That of a field which is gone goes with it. */
export const renameInWeights = (weights: string, renaming: RenamingOfEntity): RenamedText => {
  const parsed = parseMarkedJson(weights);
  if (!isRecord(parsed)) return { text: weights };

  const { paths, lost } = comparePaths(renaming, renaming.old.id, (name) => name in parsed);
  const kept = omit(parsed, lost);
  const entries = Object.entries(kept).map(
    ([path, weight]) => [isUnclear(() => renamePath(paths, path)) ? path : renamePath(paths, path), weight] as const,
  );
  const renamed = Object.fromEntries(entries);
  if (isEqual(renamed, parsed)) return { text: weights };
  return { text: entries.length > 0 ? printMarkedJson(renamed) : '' };
};

/** The shard key has the business name of a field, or the path to one in a document. */
export const renameInShardKey = (
  key: string,
  { old, now, ...renaming }: RenamingOfEntity & { readonly now: Entity },
): RenamedText => {
  const field = old.properties?.find(({ name }) => name === key);
  const own = field && indexById(now.properties).get(field.id)?.name;
  return { text: own ?? getRenamedPaths(renaming, old.id, (name) => key.includes(name)).get(key) ?? key };
};
