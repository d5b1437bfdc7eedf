import { getTextKeywords } from '../../config/levels/textProperties.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeByIds } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, omit, withChanges } from '../../model/objects.ts';
import { indexFields } from '../fieldIndex.ts';
import { typeOf } from '../fieldTypes/fieldTypes.ts';
import { isSamePath } from '../itemPaths.ts';
import { getNameInDatabase } from '../items/idToNames.ts';
import { type KeyRow, mapAllKeyRows } from '../keys/keyLinks.ts';
import { createPathRewriter, replaceFieldPaths, type PathChange } from '../paths/rewritePaths.ts';
import { getShownDefinition } from '../references/chains.ts';
import { getPropertyName } from '../references/differenceTexts.ts';
import { createUsageSearch } from '../references/usage.ts';
import { getStoredPath } from './changeItemAt.ts';
import { getChildren, getParentPath } from './fieldTree.ts';
import { findKeyPath } from './keyPaths.ts';
import type { ModelOfTarget } from './modelOfTarget.ts';
import { changeShownItem } from './shownItems.ts';

/**
 * An item has fields of its own, or shows those of a definition. Where that changes, whatever names one of them goes on
 * naming the field that has the same name and type in the same place.
 * @param after the model in which the item at the path shows the other fields
 */
export const followNamesakes = ({ target, model }: ModelOfTarget, after: Model, path: IdPath): Model => {
  const storedPath = getStoredPath(model, path);
  const moves = pairFields({ model, after }, storedPath).flatMap(({ now, ...move }) => (now ? move : []));
  if (moves.length === 0) return model;

  const [ownerId = ''] = storedPath;
  const userIds = ownerId === model.id ? createUsageSearch(target, model)(storedPath) : [ownerId];
  const rewrite = createPathRewriter(model, moves);
  const followInKeys = (entity: Entity): Entity => {
    const own = indexFields(indexById(after.collections).get(entity.id) ?? entity);
    const change = (row: KeyRow): KeyRow => {
      const before = row.path ?? findKeyPath(model, entity.id, row.keyId ?? '');
      const now = before && rewrite(before);
      if (!now || isSamePath(now, before)) return row;
      const keyId = now.at(-1) ?? '';
      // An id alone means the first use of a definition, which may be another one.
      return { ...omit(row, ['path']), keyId, ...(!own.has(keyId) && { path: now }) };
    };
    return changeShownItem(model, entity, (item) =>
      mapAllKeyRows({ target, item, category: 'collection', change }),
    ) as Entity;
  };
  const { collections } = model;
  const keyed = collections && changeByIds(collections, new Set(userIds), followInKeys);
  return replaceFieldPaths(target, withChanges(model, { collections: keyed }), moves);
};

/** What an item had of its own, and doesn't show any more: fields ("door.code"), and what was noted on others. */
export const nameLostContent = ({ target, model }: ModelOfTarget, after: Model, path: IdPath): readonly string[] =>
  pairFields({ model, after }, getStoredPath(model, path)).flatMap(({ before, now, names }) => {
    const name = names.join('.');
    if (!now) return name;
    return [...getTextKeywords(target).notes].flatMap((key = '') =>
      isBlank(getProperty(before, key)) || getProperty(before, key) === getProperty(now, key)
        ? []
        : `${name}: ${getPropertyName(target, { item: before, category: 'field', key })}`,
    );
  });

interface Pair extends PathChange {
  readonly names: readonly string[];
  readonly before: Field;
  /** Nothing where the item has no such field any more. */
  readonly now?: Field | undefined;
}

interface Versions {
  readonly model: Model;
  readonly after: Model;
}

const pairFields = (
  { model, after }: Versions,
  path: IdPath,
  // Definitions may contain themselves.
  passed: ReadonlySet<string> = new Set(),
  place: Pick<PathChange, 'oldPath' | 'newPath'> & Pick<Pair, 'names'> = { oldPath: path, newPath: path, names: [] },
): readonly Pair[] => {
  const oldPath = getParentPath(model, place.oldPath);
  const newPath = getParentPath(after, place.newPath);
  const holders = `${oldPath.at(-1)} ${newPath.at(-1)}`;
  const fields = getChildren(model, place.oldPath);
  const others = getChildren(after, place.newPath);
  if (fields === others || passed.has(holders)) return [];

  const describe = (version: Model, field: Field): string =>
    `${getNameInDatabase(field)} ${typeOf(getShownDefinition(version, field))}`;
  const left = Map.groupBy(others, (field) => describe(after, field));
  return fields.flatMap((before): readonly Pair[] => {
    const now = left.get(describe(model, before))?.shift();
    const names = [...place.names, getNameInDatabase(before)].filter(Boolean);
    const pair = { oldPath: [...oldPath, before.id], newPath: [...newPath, now?.id ?? before.id], names, before, now };
    if (!now) return [pair];
    return [pair, ...pairFields({ model, after }, path, new Set([...passed, holders]), pair)];
  });
};
