import { parseMarkedJson, printMarkedJson } from '../../../common/bson/longNumbers.ts';
import { isEqual } from '../../../common/records.ts';
import type { Entity } from '../../../model/entity.ts';
import { indexById } from '../../../model/indexById.ts';
import { isRecord, omit } from '../../../model/objects.ts';
import { renameInQuery } from './renameInQuery.ts';
import { type Paths, renamePath, UnclearRename } from './paths.ts';
import { comparePaths, getRenamedPaths, type Renaming } from './renamedPaths.ts';

interface RenamedText {
  readonly text: string;
  /** Fields that the text names and that are gone, or of which it isn't clear what they are called in it now. */
  readonly lost?: readonly string[];
}

/** Renames fields in the filter of an index. */
export const renameInFilter = (filter: string, renaming: RenamingOfEntity): RenamedText => {
  const query = parseMarkedJson(filter);
  const isMentioned = (name: string): boolean => filter.includes(JSON.stringify(name).slice(1, -1));
  const { paths, lost } = comparePaths(renaming, renaming.old.id, isMentioned);
  const rename = (known: Paths): unknown => renameInQuery({ paths: known, isMentioned, variables: new Map() }, query);
  const isNamed = (path: string): boolean => isUnclear(() => rename(new Map([[path, undefined]])));
  if (isUnclear(() => rename(paths))) {
    const renamed = [...paths].flatMap(([old, now]) => (old === now ? [] : old));
    return { text: filter, lost: withoutOuter([...renamed, ...lost].filter(isNamed)) };
  }
  const renamed = rename(paths);
  return {
    text: isEqual(renamed, query) ? filter : printMarkedJson(renamed),
    lost: withoutOuter(lost.filter(isNamed)),
  };
};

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

/** "address.city" is enough, though the query can't say it without "address". */
const withoutOuter = (paths: readonly string[]): readonly string[] =>
  paths.filter((path) => !paths.some((other) => other.startsWith(`${path}.`)));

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
