import type { Sliced } from '../../common/breathe.ts';
import { isRecordOrList } from '../../common/records.ts';
import type { TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id, type IdMap } from '../../model/ids.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { listEntitiesAndViews } from '../../model/modelParts.ts';
import { withChanges } from '../../model/objects.ts';
import { renewIds } from '../items/duplicate.ts';
import { mapIdPaths } from './mapIdPaths.ts';

/**
 * Two entities may have come to fields of the same ids: both have the content of one definition for their own now, or
 * converting has made again what is there from an earlier time. The one that has such a field in the version that is
 * known keeps the id, or else the first. The model's own definitions keep theirs: others may show them.
 */
export function* separateObjects(model: Model, known: readonly TreeItem[]): Sliced<Model> {
  const idsOf = new Map<Id, ReadonlySet<Id>>();
  const inDefinitions = collectItemIds(model.definitions, new Set());
  const owners = new Map([...inDefinitions].map((id) => [id, model.id]));
  let hasRepeated = false;
  for (const item of listEntitiesAndViews(model)) {
    const ids = collectItemIds(item, new Set());
    idsOf.set(item.id, ids);
    for (const id of ids) {
      if (owners.has(id)) hasRepeated = true;
      else owners.set(id, item.id);
    }
    yield;
  }
  if (!hasRepeated) return model;

  for (const item of known) {
    for (const id of collectItemIds(item, new Set()))
      if (idsOf.get(item.id)?.has(id) && !inDefinitions.has(id)) owners.set(id, item.id);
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
  if (idMaps.size === 0) return model;

  const updated = mapIdPaths(separated, ([first = '', ...below]) => {
    const idMap = idMaps.get(first);
    return [first, ...(idMap ? below.map((id) => idMap[id] ?? id) : below)];
  });
  // A model that was made of this one has such copies of an earlier time among its own.
  return yield* separateObjects(updated, known);
}

/**
 * The model may keep what the source has lost. Where the source has fields of that in another object now, those that are
 * kept get these ids.
 */
export const findIdsOfKept = ({ kept, taken }: Readonly<Record<'kept' | 'taken', readonly TreeItem[]>>): IdMap => {
  const ids = kept.length > 0 ? collectItemIds(taken, new Set()) : new Set();
  const renewed = kept.flatMap((item) =>
    [...collectItemIds(item, new Set())].flatMap((id) => (ids.has(id) ? [[id, getCopyId(id, item.id)]] : [])),
  );
  return Object.fromEntries(renewed);
};

/** Edits derive ids from the id of an item and that of its holder, too: these must be others. */
export const getCopyId = (id: Id, holderId = ''): Id => getAssociatedId(`copy ${holderId}`, id);

/** Adds the ids of an item, of all below it, and of the rows of its keys and indexes. */
export const collectItemIds = (value: unknown, ids: Set<Id>): Set<Id> => {
  if (!isRecordOrList(value)) return ids;

  if (typeof value['id'] === 'string') ids.add(value['id']);
  // In there are the ids of a definition's fields.
  for (const key in value) if (key !== 'referenceDiff') collectItemIds(value[key], ids);
  return ids;
};
