import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { indexFields } from '../fieldIndex.ts';
import { beginsWith, isSamePath } from '../itemPaths.ts';
import { replaceFieldPaths, type PathChange } from '../paths/rewritePaths.ts';
import { relationshipsOf } from '../relationships/relationshipsOf.ts';
import { getDefinitionsBlock } from '../structure.ts';
import { getStoredPath } from './changeItemAt.ts';

/**
 * Replaces the paths of moved fields wherever the model names them. Only the entities that the fields are in or were
 * in, and those related to them, can do so, so a move doesn't search the whole model.
 */
export const replaceMovedPaths = (target: TargetConfigs, model: Model, given: readonly PathChange[]): Model => {
  if (given.length === 0) return model;

  const moves = given.map((move) => findStoredMove(model, move));
  const { collections = [], relationships } = model;
  const owners = new Set(moves.flatMap(({ oldPath, newPath }) => [oldPath[0] ?? '', newPath[0] ?? '']));
  // Any entity may refer to a definition.
  if (![...owners].every((id) => indexById(collections).has(id))) return replaceFieldPaths(target, model, moves);

  const joined = [...new Set([...owners].flatMap((id) => relationshipsOf(model, id)))];
  const affected: ReadonlySet<Id | undefined> = new Set([
    ...owners,
    ...joined.flatMap(({ parentCollection, childCollection }) => [parentCollection, childCollection]),
  ]);
  const rewritten = replaceFieldPaths(
    target,
    { ...model, collections: collections.filter(({ id }) => affected.has(id)), relationships: joined },
    moves,
  );
  return {
    ...rewritten,
    collections: withChanged(collections, rewritten.collections),
    ...(relationships && { relationships: withChanged(relationships, rewritten.relationships) }),
  };
};

/** The fields that stand elsewhere below an item than before, such as those that are in the item of a new array now. */
export const listMovesInside = (before: TreeItem, after: TreeItem, above: IdPath = []): readonly PathChange[] => {
  const present = indexFields(after);
  return [...indexFields(before)].flatMap(([id, { path }]) => {
    const newPath = present.get(id)?.path;
    return newPath && !isSamePath(newPath, path)
      ? [{ oldPath: [...above, ...path], newPath: [...above, ...newPath] }]
      : [];
  });
};

/** What moves within a definition that a reference shows has moved for all who refer to that definition. */
const findStoredMove = (model: Model, move: PathChange): PathChange => {
  const [oldPath, newPath] = [getStoredPath(model, move.oldPath), getStoredPath(model, move.newPath)];
  const isDefined = getDefinitionsBlock(model, oldPath) && beginsWith(newPath, oldPath.slice(0, 3));
  return isDefined ? { ...move, oldPath, newPath } : move;
};

const withChanged = <Item extends { readonly id: Id }>(
  list: readonly Item[],
  changed: readonly Item[] | undefined,
): readonly Item[] => {
  const changedById = indexById(changed);
  return mapList(list, (item) => changedById.get(item.id) ?? item);
};
