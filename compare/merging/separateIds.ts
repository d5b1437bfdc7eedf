import type { Sliced } from '../../common/breathe.ts';
import { isRecordOrList } from '../../common/records.ts';
import type { Definition, TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id, type IdMap } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, withChanges } from '../../model/objects.ts';
import { replaceIdsByMap } from '../../model/replaceIds.ts';
import { renewIds } from '../../modelling/items/duplicate.ts';
import { isThere } from '../../modelling/navigation.ts';
import { mapIdPaths } from '../../modelling/polyglot/mapIdPaths.ts';
import { noteAllUsers } from '../../modelling/references/noteAllUsers.ts';

/** Adds the ids of an item, of all below it, and of the rows of its keys and indexes. */
export const collectItemIds = (value: unknown, ids: Set<Id>): Set<Id> => {
  if (!isRecordOrList(value)) return ids;

  if (typeof value['id'] === 'string') ids.add(value['id']);
  // In there are the ids of a definition's fields.
  for (const key in value) if (key !== 'referenceDiff') collectItemIds(value[key], ids);
  return ids;
};

/** What stands elsewhere already can only be here as a copy. The same item comes back when there is nothing like that. */
export const separateCopy = <Item extends TreeItem>(item: Item, taken: ReadonlySet<Id>): Item => {
  if (taken.size === 0 || ![...collectItemIds(item, new Set())].some((id) => taken.has(id))) return item;

  return renewIds(item, { createId: (id) => (taken.has(id) ? getCopyId(id) : id) }).item;
};

/**
 * Two entities that showed the same definition may both have its content for their own now. The one that has the fields
 * on the right side keeps their ids, or else the first.
 */
export function* separateObjects(model: Model, right: Model): Sliced<Model> {
  const idsOf = new Map<Id, ReadonlySet<Id>>();
  const owners = new Map<Id, Id>();
  let hasRepeated = false;
  for (const item of listObjects(model)) {
    const ids = collectItemIds(item, new Set());
    idsOf.set(item.id, ids);
    for (const id of ids) {
      if (owners.has(id)) hasRepeated = true;
      else owners.set(id, item.id);
    }
    yield;
  }
  if (!hasRepeated) return model;

  for (const item of listObjects(right)) {
    for (const id of collectItemIds(item, new Set())) if (idsOf.get(item.id)?.has(id)) owners.set(id, item.id);
  }
  const idMaps = new Map<Id, Record<Id, Id>>();
  const separate = <Item extends TreeItem>(item: Item): Item => {
    const repeated = [...(idsOf.get(item.id) ?? [])].filter((id) => owners.get(id) !== item.id);
    if (repeated.length === 0) return item;

    const idMap = Object.fromEntries(repeated.map((id) => [id, getCopyId(id, item.id)]));
    idMaps.set(item.id, idMap);
    return renewIds(item, { id: item.id, createId: (id) => idMap[id] ?? id }).item;
  };
  const { collections, views } = model;
  const separated = withChanges(model, {
    ...(collections && { collections: mapList(collections, separate) }),
    ...(views && { views: mapList(views, separate) }),
  });
  return mapIdPaths(separated, ([first = '', ...below]) => {
    const idMap = idMaps.get(first);
    return [first, ...(idMap ? below.map((id) => idMap[id] ?? id) : below)];
  });
}

const listObjects = ({ collections = [], views = [] }: Model): readonly TreeItem[] => [...collections, ...views];

/** Edits derive ids from the id of an item and that of its holder, too: these must be others. */
const getCopyId = (id: Id, holderId = ''): Id => getAssociatedId(`copy ${holderId}`, id);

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
  const properties = mapList(block.properties, (definition) => {
    const ids = collectItemIds(definition, new Set());
    ids.delete(definition.id);
    const repeated = [...ids].filter((id) => taken.has(id));
    for (const id of ids) taken.add(id);
    if (repeated.length === 0) return definition;

    const idMap = Object.fromEntries(repeated.map((id) => [id, getCopyId(id, definition.id)]));
    idMaps.set(definition.id, idMap);
    return replaceIdsByMap<Definition>(idMap, definition);
  });
  if (idMaps.size === 0) return model;

  const follow = <Item extends TreeItem>(item: Item): Item => {
    const idMap = idMaps.get(item.ref ?? '') ?? {};
    return isBlank(idMap) ? item : replaceIdsByMap(idMap, item);
  };
  const separated: Model = {
    ...model,
    ...(model.collections && { collections: mapList(model.collections, follow) }),
    ...(model.definitions && {
      definitions: { ...model.definitions, properties: mapList(model.definitions.properties ?? [], follow) },
    }),
    vodaravoDefinitions: { ...block, properties },
  };
  const followed = mapIdPaths(separated, (path) => {
    const idMap = path.map((id) => idMaps.get(id)).find((each) => each !== undefined);
    if (!idMap) return path;

    const now = path.map((id) => idMap[id] ?? id);
    // A path may still name the definition that a field on its way had on the other side.
    return !isThere(separated, now) && isThere(separated, path) ? path : now;
  });
  return noteAllUsers(followed);
};
