/*
 * Keeps composite keys in step with the fields they name: it sorts fields by key order, takes
 * fields out of keys, and hands keys on when fields change entity. Where keys can sit comes from
 * the target's descriptors as structure paths, and rows are followed down those paths to the parts
 * that hold a keyId. Items are copied rather than changed in place, and removal returns the same
 * object when none of the ids occurs, which its own recursion uses to notice a change.
 */
import { memoize } from '../../common/memoize.ts';
import { getCompositeKeyPaths, getConfigByKeyword, type StructurePath } from '../../config/descriptors/search.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import { getEntityLevel } from '../../config/levels/levelConfigs.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { getProperty, isRecord } from '../../model/objects.ts';
import { indexFields } from '../fieldIndex.ts';
import { type KeyRow, mapKeyRows } from './keyLinks.ts';
import { toLostPart } from './lostParts.ts';

type Row = Readonly<Record<string, unknown>>;

/** Sorts the fields of composite keys first, in the order of the keys, and leaves the others in their order. */
export const sortCompositeKeys = <Item extends { readonly id: Id }>({
  target,
  fields,
  owner,
}: {
  readonly target: TargetConfigs;
  readonly fields: readonly Item[];
  /** The entity, or the definition, that has the keys. */
  readonly owner: Row;
}): readonly Item[] => {
  const ids = getCompositeKeyIds(target, owner);

  // The Set keeps the first occurrence of each field object, so fields a, b, c with key ids c, a
  // become c, a, a, b, c and then c, a, b. Ids without a field here add nothing.
  return [...new Set([...ids.flatMap((keyId) => fields.filter(({ id }) => id === keyId)), ...fields])];
};

/** The ids of the fields of the composite primary key, and then those of the other composite keys. */
export const getCompositeKeyIds = (target: TargetConfigs, owner: Row): readonly unknown[] => {
  const level = getEntityLevel(target);
  const constraints = listOf(owner['primaryKey']);
  // Parts of a constraint sit one level deeper than those of the entity's own key properties
  // below, hence the extra step through each group.
  const ofConstraints = (getConfigByKeyword(level, 'primaryKey')?.structure ?? [])
    .filter(({ isCompositeKey }) => isCompositeKey)
    .flatMap(({ fieldKeyword = '' }) => constraints.flatMap((group) => listOf(group[fieldKeyword])));
  const ofEntity = (level[0]?.structure ?? [])
    .filter(({ isCompositeKey }) => isCompositeKey)
    .flatMap(({ fieldKeyword = '' }) => listOf(owner[fieldKeyword]));

  return [...ofConstraints, ...ofEntity].map(({ keyId }) => keyId);
};

/** Removes fields from an entity's composite keys. A constraint that loses its last field is removed. */
export const removeFromCompositeKeys = (
  target: TargetConfigs,
  entity: Entity,
  ids: ReadonlySet<unknown>,
  former: TreeItem = entity,
): Entity => {
  const lose = (row: Row): Row | undefined => toLostPart(target, former, row);
  return getKeyPaths(target).reduce((changed, path) => removeKeyByCompositeKeyPath(changed, path, ids, lose), entity);
};

/** Removes fields from the primary key only. */
export const removeFromPrimaryKey = <Item extends TreeItem>(
  target: TargetConfigs,
  entity: Item,
  ids: ReadonlySet<unknown>,
): Item =>
  getKeyPaths(target)
    .filter((path) => path.at(-1) === 'compositePrimaryKey')
    .reduce((changed, path) => removeKeyByCompositeKeyPath(changed, path, ids), entity);

const removeKeyByCompositeKeyPath = <Item extends Row>(
  item: Item,
  [keyword = '', ...rest]: StructurePath,
  ids: ReadonlySet<unknown>,
  lose: (row: Row) => Row | undefined = () => undefined,
): Item => {
  const rows = listOf(item[keyword]);
  // Returning the item itself signals that nothing was removed; a copy here would make the caller
  // take an already empty constraint for one just emptied.
  if (!rows.some((row) => listKeyIds(row).some((id) => ids.has(id)))) return item;

  const kept = rows.flatMap((row) => {
    if (rest.length === 0) return ids.has(row['keyId']) ? (lose(row) ?? []) : [row];
    const changed = removeKeyByCompositeKeyPath(row, rest, ids, lose);
    // With one keyword left, the row is the constraint that directly holds the parts. It goes only
    // if this call emptied it; one that was empty before comes back as the same object and stays.
    return changed !== row && rest.length === 1 && !hasKeys(changed) ? [] : [changed];
  });
  return { ...item, [keyword]: kept };
};

/**
 * The lookup uses an empty item, so the paths depend on the target alone and can be reused for it.
 */
const getKeyPaths = memoize((target: TargetConfigs): readonly StructurePath[] =>
  getCompositeKeyPaths(getConfigStructureByItemAndCategory({ target, item: {}, category: 'collection' })),
);

/**
 * Moves composite keys after fields were spread over other entities: each key goes to the entities that have its fields
 * now.
 */
export const reorganizeCompositeKeys = (target: TargetConfigs, entities: readonly Entity[]): readonly Entity[] => {
  const keywords = [...new Set(getKeyPaths(target).map(([keyword = '']) => keyword))];

  const owners = new Map(entities.flatMap((entity) => [...indexFields(entity).keys()].map((id) => [id, entity])));
  const arriving = new Map(
    keywords.map((keyword) => {
      const rows = entities.flatMap((entity) => listOf(getProperty(entity, keyword)));
      // A key whose fields were split reaches several owners: with a in one entity and b in
      // another, both get the whole row, and the parts foreign to each are taken out further down.
      // Parts whose field is nowhere have no owner and reach no entity this way.
      const parts = rows.flatMap((row) => listKeyIds(row).map((id) => ({ row, owner: owners.get(id) })));
      return [keyword, Map.groupBy(parts, ({ owner }) => owner)];
    }),
  );

  return entities.map((entity) => {
    const fields = indexFields(entity);
    const withKeys = keywords.reduce<Entity>((changed, keyword) => {
      const ofFields = arriving.get(keyword)?.get(entity) ?? [];
      const all = [...listOf(getProperty(entity, keyword)), ...ofFields.map(({ row }) => row)];
      return all.length > 0 ? { ...changed, [keyword]: uniqueRows(all) } : changed;
    }, entity);
    // A row without keyId can't be matched to a field by id, so it stays where it is.
    const isOwn = (row: KeyRow): boolean => row.keyId === undefined || fields.has(row.keyId);
    const own = mapKeyRows({
      target,
      item: withKeys,
      category: 'collection',
      change: (row) => (isOwn(row) ? row : undefined),
    });

    return keywords.reduce<Entity>((changed, keyword) => {
      // A constraint without fields stays if it had none before.
      const unfilled = new Set(
        listOf(getProperty(entity, keyword)).flatMap((row) => (hasKeys(row) ? [] : [row['id']])),
      );
      // Rows that are key parts themselves have a keyId and pass directly; constraints must still
      // hold a part or have been empty at the start.
      const kept = listOf(getProperty(changed, keyword)).filter(
        (row) => 'keyId' in row || hasKeys(row) || unfilled.has(row['id']),
      );
      // Entities that never had the property don't gain an empty list.
      return keyword in changed ? { ...changed, [keyword]: kept } : changed;
    }, own);
  });
};

const listKeyIds = (row: Row): readonly Id[] =>
  typeof row['keyId'] === 'string' ? [row['keyId']] : Object.values(row).flatMap(listOf).flatMap(listKeyIds);

/**
 * Looks one level down only, and a part without a keyId, such as a placeholder for a lost field,
 * doesn't count.
 */
const hasKeys = (group: Row): boolean =>
  Object.values(group).some((value) => listOf(value).some((row) => 'keyId' in row));

/**
 * A constraint arrives once for each of its fields, so repeats are merged by id, or by keyId for
 * rows without one.
 */
const uniqueRows = (rows: readonly Row[]): readonly Row[] => [
  ...new Map(rows.map((row) => [row['id'] ?? row['keyId'], row])).values(),
];

const listOf = (value: unknown): readonly Row[] => (Array.isArray(value) ? value.filter(isRecord) : []);
