import { getStructurePathsByFieldType, mapPropertyByStructurePaths } from '../../config/descriptors/search.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Container } from '../../model/container.ts';
import type { Definitions } from '../../model/field.ts';
import type { IdMap, IdPath } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import { mapListedTrees } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, ownValue, withChanges } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { mapProperties, mapPropertiesWithDefinitions, withDifferences } from '../../model/treeWalks.ts';
import { beginsWith } from '../itemPaths.ts';
import { type KeyRow, mapKeyRows } from '../keys/keyLinks.ts';
import { getDefinitionsBlock } from '../structure.ts';

/** A change of paths after items were moved, or got new ids. */
export interface PathChange {
  readonly oldPath: IdPath;
  readonly newPath: IdPath;
  /** New ids of the items below. */
  readonly idMap?: IdMap;
}

/** The path with all ids replaced that have new ones. */
export const rewriteIds = (path: IdPath, idMap: IdMap): IdPath => mapList(path, (id) => ownValue(idMap, id) ?? id);

/**
 * Updates every id path that the model stores after items have moved. All changes are made in one pass, since an import
 * moves thousands of fields.
 */
export const replaceFieldPaths = (target: TargetConfigs, model: Model, changes: readonly PathChange[]): Model => {
  const rewrite = createPathRewriter(model, changes);
  const rewriteKeyRow = (row: KeyRow): KeyRow => (row.path ? rewriteKeys(row, ['path'], rewrite) : row);
  const rewriteItem = withDifferences((item) => {
    const rewritten = rewriteKeys(item, fieldPathKeys, rewrite);
    // A reference repeats the last id of its path.
    const isRepeated = rewritten !== item && item.ref !== undefined && item.ref === item.refIdPath?.at(-1);
    const changed = isRepeated ? { ...rewritten, ref: rewritten.refIdPath?.at(-1) } : rewritten;
    return 'collectionName' in changed
      ? mapKeyRows({ target, item: changed, category: 'collection', change: rewriteKeyRow })
      : changed;
  });
  const rewriteBlock = (block: Definitions | undefined): Definitions | undefined => {
    const properties = block?.properties && mapProperties(block.properties, rewriteItem);
    return properties === block?.properties ? block : { ...block, id: block?.id ?? '', properties };
  };
  // Containers store whole paths in their keys.
  const properties = getConfigStructureByItemAndCategory({ target, item: {}, category: 'bucket' });
  const keyLists = getStructurePathsByFieldType(properties, ['tagInput', 'bucketTagInput']);
  const rewriteRow = (row: unknown): unknown => (isRecord(row) ? rewriteKeys(row, ['path'], rewrite) : row);
  const rewriteBucket = (bucket: Container): Container =>
    keyLists.reduce(
      (changed, path) =>
        mapPropertyByStructurePaths(changed, path, (rows) => (Array.isArray(rows) ? mapList(rows, rewriteRow) : rows)),
      bucket,
    );

  const { relationships, buckets, definitions, externalDefinitions, vodaravoDefinitions } = model;
  const rewritten = mapListedTrees(model, (item) => mapPropertiesWithDefinitions(item, rewriteItem));
  return withChanges(rewritten, {
    relationships:
      relationships && mapList(relationships, (relationship) => rewriteKeys(relationship, endKeys, rewrite)),
    buckets: buckets && mapList(buckets, rewriteBucket),
    definitions: rewriteBlock(definitions),
    externalDefinitions: rewriteBlock(externalDefinitions),
    vodaravoDefinitions: rewriteBlock(vodaravoDefinitions),
  });
};

type Rewrite = (path: IdPath) => IdPath;

const fieldPathKeys = ['definitionRefs', 'refIdPath', 'foreignField'];
const endKeys: readonly (keyof RelationshipRecord & string)[] = ['parentField', 'childField'];

/** Looks up the beginnings of a path, the longest first, instead of trying every change. */
export const createPathRewriter = (model: Model, changes: readonly PathChange[]): Rewrite => {
  const changesByPath = new Map(changes.map((change) => [change.oldPath.join(), change]));
  const lengths = [...new Set(changes.map(({ oldPath }) => oldPath.length))].toSorted((left, right) => right - left);
  const rewriteShown = createRewriterOfShown(model, changes);

  return (path) => {
    for (const length of lengths) {
      const change = length <= path.length ? changesByPath.get(path.slice(0, length).join()) : undefined;
      if (change && beginsWith(path, change.oldPath)) {
        return [...change.newPath, ...rewriteIds(path.slice(length), change.idMap ?? {})];
      }
    }
    return rewriteShown(path);
  };
};

/**
 * References may show a definition anywhere. So a change within one applies to paths with any beginning: it is looked up
 * from the nearest item that is around both places. A field that leaves its definition is still there for the entity
 * that it goes to.
 */
const createRewriterOfShown = (model: Model, changes: readonly PathChange[]): Rewrite => {
  const isDefined = (path: IdPath): boolean => getDefinitionsBlock(model, path) !== undefined;
  const shown = changes.flatMap(({ oldPath, newPath, idMap = {} }) => {
    if (!isDefined(oldPath)) return [];
    const fork = oldPath.findIndex((id, index) => id !== newPath[index]);
    if (fork > 2) return { from: oldPath.slice(fork - 1), to: newPath.slice(fork - 1), idMap };
    return isDefined(newPath) ? [] : { from: oldPath.slice(2), to: newPath, idMap };
  });
  if (shown.length === 0) return (path) => path;

  const changesByWay = new Map(shown.map((change) => [change.from.join(), change]));
  const holderIds = new Set(shown.map(({ from }) => from[0]));
  return (path) => {
    const holders = path.flatMap((id, index) => (holderIds.has(id) ? [index] : []));
    for (let end = path.length; end > (holders[0] ?? path.length); end -= 1) {
      for (const holder of holders) {
        const change = changesByWay.get(path.slice(holder, end).join());
        const start = change ? path.lastIndexOf(change.to[0] ?? '', holder) : -1;
        if (change && start >= 0)
          return [...path.slice(0, start), ...change.to, ...rewriteIds(path.slice(end), change.idMap)];
      }
    }
    return path;
  };
};

/** Updates the path, or the list of paths, under each key. */
const rewriteKeys = <Item extends object>(item: Item, keys: readonly string[], rewrite: Rewrite): Item => {
  let changed = item;
  for (const key of keys) {
    const value: unknown = Reflect.get(item, key);
    if (!Array.isArray(value) || value.length === 0) continue;

    const rewritten = isPath(value) ? rewrite(value) : mapList(value, rewrite);
    if (rewritten !== value) changed = { ...changed, [key]: rewritten };
  }
  return changed;
};

const isPath = (value: readonly unknown[]): value is IdPath => typeof value[0] === 'string';
