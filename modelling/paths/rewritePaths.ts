import { getStructurePathsByFieldType, mapPropertyByStructurePaths } from '../../config/descriptors/search.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Container } from '../../model/container.ts';
import type { Definitions } from '../../model/field.ts';
import type { IdMap, IdPath } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { isRecord, ownValue, withChanges } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { mapProperties, mapPropertiesWithDefinitions, withDifferences } from '../../model/treeWalks.ts';
import { beginsWith } from '../itemPaths.ts';

/** A change of paths after items were moved, or got new ids. */
export interface PathChange {
  readonly oldPath: IdPath;
  readonly newPath: IdPath;
  /** New ids of the items below. */
  readonly idMap?: IdMap;
  /**
   * Whether a reference inside of a definition was replaced by its content. The definition may be shown anywhere, so
   * the change applies to paths with any beginning.
   */
  readonly isShared?: boolean;
  /**
   * Whether the item has moved within a definition. The change then also applies to the ends of paths that lead there
   * through references.
   */
  readonly isDefined?: boolean;
}

/** The path with all ids replaced that have new ones. */
export const rewriteIds = (path: IdPath, idMap: IdMap): IdPath => mapList(path, (id) => ownValue(idMap, id) ?? id);

/**
 * Updates every id path that the model stores after items have moved. All changes are made in one pass, since an import
 * moves thousands of fields.
 */
export const replaceFieldPaths = (target: TargetConfigs, model: Model, changes: readonly PathChange[]): Model => {
  const rewrite = createRewriter(changes);
  const rewriteItem = withDifferences((item) => rewriteKeys(item, fieldPathKeys, rewrite));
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

  const { collections, views, relationships, buckets, definitions, externalDefinitions, vodaravoDefinitions } = model;
  return withChanges(model, {
    collections: collections && mapPropertiesWithDefinitions(collections, rewriteItem),
    views: views && mapPropertiesWithDefinitions(views, rewriteItem),
    graphConnections: model.graphConnections && mapPropertiesWithDefinitions(model.graphConnections, rewriteItem),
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
const createRewriter = (changes: readonly PathChange[]): Rewrite => {
  const changesByPath = new Map(changes.map((change) => [change.oldPath.join(), change]));
  const lengths = [...new Set(changes.map(({ oldPath }) => oldPath.length))].toSorted((left, right) => right - left);
  const shared = new Map(changes.filter(({ isShared }) => isShared).map((change) => [change.oldPath.at(-2), change]));
  const rewriteShared: Rewrite = (path) => {
    const at = path.findIndex((id, index) => shared.has(id) && shared.get(id)?.oldPath.at(-1) === path[index + 1]);
    const change = shared.get(path[at]);
    return change ? [...path.slice(0, at + 1), ...rewriteIds(path.slice(at + 2), change.idMap ?? {})] : path;
  };
  const defined = new Map(
    changes.filter(({ isDefined }) => isDefined).map((each) => [each.oldPath.slice(2).join(), each]),
  );
  const rewriteDefined: Rewrite = (path) => {
    for (let end = path.length; end > 2; end -= 1) {
      for (let start = end - 2; start > 0; start -= 1) {
        const change = defined.get(path.slice(start, end).join());
        if (change) return [...path.slice(0, start), ...change.newPath.slice(2), ...path.slice(end)];
      }
    }
    return path;
  };

  return (path) => {
    for (const length of lengths) {
      const change = length <= path.length ? changesByPath.get(path.slice(0, length).join()) : undefined;
      if (change && beginsWith(path, change.oldPath)) {
        return [...change.newPath, ...rewriteIds(path.slice(length), change.idMap ?? {})];
      }
    }
    if (defined.size > 0) return rewriteDefined(path);
    return shared.size > 0 ? rewriteShared(path) : path;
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
