import type { Definition, TreeItem } from '../../model/field.ts';
import type { Id, IdMap } from '../../model/ids.ts';
import { mapList, without } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, listRows, withChanges } from '../../model/objects.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { renewIds } from '../../modelling/items/duplicate.ts';
import { mapIdPaths } from '../../modelling/polyglot/mapIdPaths.ts';
import { collectItemIds, getCopyId } from '../../modelling/polyglot/separateObjects.ts';
import { updateAllDefinitionRefs } from '../../modelling/references/updateAllDefinitionRefs.ts';

/**
 * Gives new ids to those parts of an item that the model already has elsewhere. Without such parts, the same item is
 * returned.
 */
export const separateCopy = <Item extends TreeItem>(item: Item, taken: ReadonlySet<Id>): Item => {
  if (taken.size === 0 || ![...collectItemIds(item, new Set())].some((id) => taken.has(id))) return item;

  return renewIds(item, { createId: (id) => (taken.has(id) ? getCopyId(id) : id) }).item;
};

/**
 * Both sides may have derived the same content from a polyglot model of their own. In one model, those fields need ids
 * of their own, and so does whatever leads to them through their definition.
 */
export const separateDefinitions = (model: Model): Model => {
  const { vodaravoDefinitions: block } = model;
  if (!block?.properties?.length) return model;

  const { collections, views, buckets, relationships, decorativeSymbols, definitions } = model;
  const taken = collectItemIds([collections, views, buckets, relationships, decorativeSymbols, definitions], new Set());

  const idMaps = new Map<Id, IdMap>();
  const separate = (definition: Definition): Definition => {
    const ids = collectItemIds(definition, new Set());
    ids.delete(definition.id);
    const repeated = [...ids].filter((id) => taken.has(id));
    for (const id of ids) taken.add(id);
    if (repeated.length === 0) return definition;

    const idMap = Object.fromEntries(repeated.map((id) => [id, getCopyId(id, definition.id)]));
    idMaps.set(definition.id, idMap);
    return replaceIdsByMap<Definition>(idMap, definition);
  };
  // New ones stand last. What their source has moved into them keeps its id, or the next update would lose it.
  const properties = block.properties.toReversed().map(separate).toReversed();
  if (idMaps.size === 0) return model;

  const replaceInReference = <Item extends TreeItem>(item: Item): Item => {
    const idMap = idMaps.get(item.ref ?? '') ?? {};
    return isBlank(idMap) ? item : replaceIdsByMap(idMap, item);
  };
  const separated: Model = {
    ...model,
    ...(model.collections && { collections: mapList(model.collections, replaceInReference) }),
    ...(model.definitions && {
      definitions: {
        ...model.definitions,
        properties: mapList(model.definitions.properties ?? [], replaceInReference),
      },
    }),
    vodaravoDefinitions: { ...block, properties },
  };
  const replaced = mapIdPaths(separated, (path) => {
    const idMap = path.map((id) => idMaps.get(id)).find((each) => each !== undefined);
    return idMap ? path.map((id) => idMap[id] ?? id) : path;
  });
  return updateAllDefinitionRefs(replaced);
};

/**
 * One side may have moved an index to another bucket with its fields, while the other has changed it in the former one.
 * It stands where more of its key does.
 */
export const withoutRepeatedIndexes = (model: Model): Model => {
  const { buckets } = model;
  const places = Map.groupBy(
    (buckets ?? []).flatMap((bucket) => listRows(bucket.indexes).map((row) => ({ bucket, row }))),
    ({ row }) => row['id'],
  );
  const countParts = (row: Readonly<Record<string, unknown>>): number => listRows(row['indxKey']).length;
  const repeated = [...places.values()]
    .filter(({ length }) => length > 1)
    .flatMap((found) => found.toSorted((one, other) => countParts(other.row) - countParts(one.row)).slice(1));
  if (!buckets || repeated.length === 0) return model;

  const rows = new Set<unknown>(repeated.map(({ row }) => row));
  return {
    ...model,
    buckets: mapList(buckets, (bucket) =>
      Array.isArray(bucket.indexes)
        ? withChanges(bucket, { indexes: without(bucket.indexes, (row) => rows.has(row)) })
        : bucket,
    ),
  };
};
