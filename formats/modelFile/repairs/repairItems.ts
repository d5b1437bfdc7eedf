/*
 * Works from the top of a model downwards: first the rows of the model itself, then its item lists
 * and definition blocks, and below each item its nested fields. One function repairs a single item
 * and another applies it to named members of a holder, and the two call each other until no nested
 * member is left. Duplicates are settled per list, once its entries are repaired. Nothing is
 * changed in place: a holder is copied only when one of its members came back different.
 */
import { memoizeWith } from '../../../common/memoize.ts';
import { getConfigStructureByItemAndCategory } from '../../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { TreeItem } from '../../../model/field.ts';
import { getNewGuid } from '../../../model/ids.ts';
import type { ItemCategory } from '../../../model/itemKinds.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { definitionBlocks, type ItemListName, itemLists, treeLists } from '../../../model/modelParts.ts';
import { omit } from '../../../model/objects.ts';
import { canHaveMode } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { renewIds } from '../../../modelling/items/duplicate.ts';
import { getCopyId } from '../../../modelling/polyglot/separateObjects.ts';
import { repairRows } from './repairRows.ts';

/**
 * Gives ids to items without one and to copies that were made by hand, and removes modes from fields that can't have
 * any.
 */
export const repairItems = (model: Model, target: TargetConfigs): Model =>
  [...itemLists, ...definitionBlocks].reduce(
    (repaired, key) => repairMembers(repaired, [key], (item) => repairOnce(item, target, categories[key])),
    repairRows(model, getConfigStructureByItemAndCategory({ target, item: {}, category: 'model' })) as Model,
  );

const categories: Readonly<Record<ItemListName | (typeof definitionBlocks)[number], ItemCategory>> = {
  collections: 'collection',
  views: 'view',
  buckets: 'bucket',
  relationships: 'relationship',
  graphConnections: 'graphConnection',
  diagramViews: 'diagramView',
  decorativeSymbols: 'decorativeSymbol',
  definitions: 'definitions',
  externalDefinitions: 'definitions',
  vodaravoDefinitions: 'definitions',
};

type Item = Readonly<Record<string, unknown>>;

/**
 * The category selects the descriptors by which rows are found. Nested calls leave it out, so
 * whatever lies below a top item counts as a field, even an entity's own definitions block.
 */
const repairItem = (item: Item, target: TargetConfigs, category: ItemCategory = 'field'): Item => {
  const { id, mode, type } = item;
  const withRows = repairRows(item, getConfigStructureByItemAndCategory({ target, item, category }));
  // An empty id counts as none.
  const identified = id ? withRows : { ...withRows, id: getNewGuid() };
  // A mode stays if the type is missing or a reference, since neither tells whether it fits.
  const isModeWrong = mode !== undefined && type !== undefined && type !== 'reference' && !hasMode(item, target);

  return repairMembers(
    isModeWrong ? omit(identified, ['mode']) : identified,
    ['properties', 'definitions', 'multipleTypes'],
    (below) => repairItem(below, target),
  );
};

/** Kept because versions of a model share most of their items. */
const repairOnce = memoizeWith(repairItem);

/**
 * One suitable name is enough, and a child type takes the place of the type.
 */
const hasMode = ({ type, childType, physicalType }: Item, target: TargetConfigs): boolean =>
  [childType ?? type, physicalType].some((name) => typeof name === 'string' && canHaveMode(target, name));

/** Repairs the items in lists and blocks. */
const repairMembers = <Holder extends object>(
  holder: Holder,
  keys: readonly string[],
  repair: (item: Item) => Item,
): Holder => {
  let repaired = holder;
  for (const key of keys) {
    const member = Reflect.get(holder, key) as Item | Item[] | undefined;
    if (member === undefined) continue;

    // Copies are separated after the repair, when each entry has an id. Before it, entries without
    // one would all read as "undefined" and pass for copies of each other.
    const changed = Array.isArray(member) ? separateCopies(mapList(member, repair), key) : repair(member);
    if (changed !== member) repaired = { ...repaired, [key]: changed };
  }
  return repaired;
};

/**
 * If two items have the same id, links mean the first. The other one gets new ids, which are the same at each opening.
 */
const separateCopies = (items: readonly Item[], key: string): readonly Item[] => {
  const taken = new Set<unknown>();
  return mapList(items, (item) => {
    let id = String(item['id']);
    // Of three items with id "a", the second gets the copy id of "a", and the third, finding that
    // taken too, the copy id of that.
    while (taken.has(id)) id = getCopyId(id);
    taken.add(id);
    // A numeric id such as 1 differs from its text "1", so it is replaced even without a
    // duplicate.
    if (id === item['id']) return item;
    return haveFields.has(key)
      ? renewIds(item as TreeItem, { id, createId: (below) => getCopyId(below, id) }).item
      : { ...item, id };
  });
};

const haveFields: ReadonlySet<string> = new Set([...treeLists, 'properties', 'multipleTypes']);
