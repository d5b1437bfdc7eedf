import type { Sliced } from '../../common/breathe.ts';
import { isRecordOrList } from '../../common/records.ts';
import type { TreeItem } from '../../model/field.ts';
import { getAssociatedId, type Id, type IdMap } from '../../model/ids.ts';
import { mapListedTrees } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { listTrees } from '../../model/modelParts.ts';
import { renewIds } from '../items/duplicate.ts';
import { mapIdPaths } from './mapIdPaths.ts';

/**
 * Gives fields new ids where two entities have fields with the same ids. This happens when both got the content of the
 * same definition, or when converting has made a copy again that is there already. The entity that had the field in the
 * known version keeps the id, or else the first one. The model's own definitions keep their ids, since others may refer
 * to them.
 */
export function* separateObjects(
  model: Model,
  known: readonly TreeItem[],
  /** Says of an entity that nobody has changed it. None of its fields can have got into another one since. */
  isUnchanged: (item: TreeItem) => boolean = () => false,
): Sliced<Model> {
  const idsOf = new Map<Id, ReadonlySet<Id>>();
  const inDefinitions = collectItemIds(model.definitions, new Set());
  const owners = new Map([...inDefinitions].map((id) => [id, model.id]));
  let hasRepeated = false;
  for (const item of listTrees(model)) {
    if (isUnchanged(item)) continue;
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
  const separated = mapListedTrees(model, separate);
  if (idMaps.size === 0) return model;

  const updated = mapIdPaths(separated, ([first = '', ...below]) => {
    const idMap = idMaps.get(first);
    return [first, ...(idMap ? below.map((id) => idMap[id] ?? id) : below)];
  });
  // A model that was made from this one may contain copies with these ids, too.
  return yield* separateObjects(updated, known, isUnchanged);
}

/**
 * New ids for what the model keeps although the source has lost it, as far as the source now has fields with the same
 * ids in other objects.
 */
export const findIdsOfKept = ({ kept, taken }: Readonly<Record<'kept' | 'taken', readonly TreeItem[]>>): IdMap => {
  const ids = kept.length > 0 ? collectItemIds(taken, new Set()) : new Set();
  const renewed = kept.flatMap((item) =>
    [...collectItemIds(item, new Set())].flatMap((id) => (ids.has(id) ? [[id, getCopyId(id, item.id)]] : [])),
  );
  return Object.fromEntries(renewed);
};

/** The prefix makes these ids differ from those that edits make from the ids of an item and its holder. */
export const getCopyId = (id: Id, holderId = ''): Id => getAssociatedId(`copy ${holderId}`, id);

/** Adds the ids of an item, of all below it, and of the rows of its keys and indexes. */
export const collectItemIds = (value: unknown, ids: Set<Id>): Set<Id> => {
  if (!isRecordOrList(value)) return ids;

  if (typeof value['id'] === 'string') ids.add(value['id']);
  for (const key in value) if (!keysOfDifferences.has(key)) collectItemIds(value[key], ids);
  return ids;
};

/** What a reference says of its definition's fields has their ids, and so has what rests until they are back. */
const keysOfDifferences: ReadonlySet<string> = new Set(['referenceDiff', 'restingDifferences']);
