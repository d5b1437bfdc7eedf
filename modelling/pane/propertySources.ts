import type { PropertyDescriptor, PropertySource } from '../../config/descriptors/propertyDescriptor.ts';
import { findProperties } from '../../config/descriptors/search.ts';
import { getConfigStructureByItemAndCategory } from '../../config/levels/itemProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id, IdMap, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, isRecord, omit, ownValue } from '../../model/objects.ts';
import { mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { getItemByPath } from '../navigation.ts';

type Names = Readonly<Record<Id, unknown>>;

/** `item` is the item, or the row in it, that has the property. The list may depend on another property there. */
type Choice = PropertySource & { readonly item?: object };

/** The rows that a property can be chosen from: their names by their ids. They belong to a list of another item. */
export const getPropertySource = (model: Model, path: IdPath, { level, source, item }: Choice): Names => {
  const [listPath = '', keyword = ''] = source.split('.*.');
  const rows = listPath.split('.').reduce((value, step) => takeStep(value, step, item), getOwner(model, path, level));
  const named = (Array.isArray(rows) ? rows : []).filter((row) => isRecord(row) && !isBlank(row[keyword]));

  return Object.fromEntries(named.map((row: TreeItem) => [row.id, getProperty(row, keyword)]));
};

const getOwner = (model: Model, path: IdPath, level: PropertySource['level']): unknown => {
  if (level === 'model') return model;

  const root = getItemByPath(model, path.slice(0, 1));
  const bucketId = root?.bucketId;
  return level === 'container' && typeof bucketId === 'string' ? indexById(model.buckets).get(bucketId) : root;
};

const takeStep = (value: unknown, step: string, item: object | undefined): unknown => {
  const chosenBy = /^\{(.+)\}$/.exec(step)?.[1];
  if (chosenBy === undefined) return isRecord(value) ? value[step] : undefined;

  const id: unknown = item && Reflect.get(item, chosenBy);
  return Array.isArray(value) ? value.find((row: unknown) => isRecord(row) && row['id'] === id) : undefined;
};

/** Clears the properties that were chosen from a row, after that row was removed. */
export const removePropertySourceLinkedGroupProperties = (target: TargetConfigs, model: Model, rowId: Id): Model => {
  const clear = <Item extends TreeItem>(item: Item, category: ItemCategory): Item =>
    convertTree({ target, item, category }, (value) => (value === rowId ? undefined : value));
  const clearAll = <Item extends TreeItem>(items: readonly Item[] | undefined, category: ItemCategory) =>
    items && mapList(items, (item) => clear(item, category));
  const { definitions } = model;

  return {
    ...clear(model, 'model'),
    collections: clearAll(model.collections, 'collection'),
    views: clearAll(model.views, 'view'),
    buckets: clearAll(model.buckets, 'bucket'),
    definitions: definitions && { ...definitions, properties: clearAll(definitions.properties, 'field') },
  };
};

/** Whether any property of the target is chosen from the rows of this group. Hardly any group has such properties. */
export const isPropertySource = (target: TargetConfigs, keyword: string): boolean => {
  const ofFields = Object.values(target.fieldConfiguration.structure).map((structure) => ({
    tabName: '',
    structure: structure ?? [],
  }));
  const levels = [
    target.dbLevelConfigJSON,
    target.bucketLevelConfigJSON,
    target.collectionLevelConfigJSON,
    target.viewLevelConfigJSON,
  ];
  const isChosenFrom = ({ propertySource }: PropertyDescriptor): boolean =>
    propertySource?.source.split('.').slice(0, -1).includes(keyword) ?? false;

  return findProperties([...levels.flat(), ...ofFields], isChosenFrom).length > 0;
};

interface ItemOfTarget<Item> {
  readonly target: TargetConfigs;
  readonly item: Item;
  readonly category: ItemCategory;
}

/** Clears the properties of an item and its fields that were chosen from rows which are gone. */
export const clearBrokenPropertySourceReference = <Item extends TreeItem>({
  model,
  ...owner
}: ItemOfTarget<Item> & { readonly model: Model }): Item =>
  convertTree(owner, (value, source, current) =>
    Object.hasOwn(getPropertySource(model, [owner.item.id], { ...source, item: current }), String(value))
      ? value
      : undefined,
  );

/** Lets the properties of a copy refer to the rows that were copied with it. */
export const replacePropertySourceIds = <Item extends TreeItem>(owner: ItemOfTarget<Item>, idMap: IdMap): Item =>
  convertTree(owner, (value) => ownValue(idMap, String(value)) ?? value);

const convertTree = <Item extends TreeItem>(
  { target, item, category }: ItemOfTarget<Item>,
  convertValue: ConvertValue,
): Item =>
  mapPropertiesWithDefinitions(item, (each, { path }) =>
    convertProperties(each, {
      descriptors: getDescriptors(target, each, path.length === 1 ? category : 'field'),
      convertValue,
    }),
  );

/** `item` is the item as changed so far. */
type ConvertValue = (value: unknown, source: PropertySource, item: object) => unknown;

const getDescriptors = (target: TargetConfigs, item: TreeItem, category: ItemCategory): readonly PropertyDescriptor[] =>
  getConfigStructureByItemAndCategory({ target, item: item, category });

/** Also converts values inside of groups and blocks. A value is removed when `convertValue` returns undefined. */
const convertProperties = <Item extends object>(
  item: Item,
  {
    descriptors,
    convertValue,
  }: { readonly descriptors: readonly PropertyDescriptor[]; readonly convertValue: ConvertValue },
): Item => {
  let changed = item;
  for (const { fieldKeyword = '', propertySource, structure } of descriptors) {
    const value: unknown = Reflect.get(changed, fieldKeyword);
    if (isBlank(value) || (!propertySource && !structure)) continue;

    const convertInside = (row: unknown): unknown =>
      isRecord(row) ? convertProperties(row, { descriptors: structure ?? [], convertValue }) : row;
    const converted = propertySource
      ? convertValue(value, propertySource, changed)
      : Array.isArray(value)
        ? mapList<unknown>(value, convertInside)
        : convertInside(value);
    if (converted === undefined) changed = omit(changed, [fieldKeyword]);
    else if (converted !== value) changed = { ...changed, [fieldKeyword]: converted };
  }

  return changed;
};
