import { mapSliced, type Sliced } from '../common/breathe.ts';
import type { Definitions, Field, ReferenceDiff, TreeItem } from './field.ts';
import type { IdPath } from './ids.ts';
import { haveSameItems, mapList } from './lists.ts';

/** Where a walk has come to: the ids down to the item, itself included, and the item above it. */
export interface Place {
  readonly path: IdPath;
  readonly parent?: TreeItem;
}

export interface Start {
  /** The ids above the items that the walk begins with. */
  readonly path?: IdPath;
  readonly parent?: TreeItem;
}

/** What comes back takes the item's place, and the walk goes on in its children. */
export type ChangeItem = <Item extends TreeItem>(item: Item, place: Place) => Item;

/** Changes fields and all below them, parents first. Fields that stay as they are are shared. */
export const mapProperties = (
  fields: readonly Field[] | undefined,
  change: (field: Field, place: Place) => Field,
  { path = [], parent }: Start = {},
): readonly Field[] =>
  mapList(fields ?? noFields, (field) => {
    const changed = change(field, { path: [...path, field.id], parent });
    if (!changed.properties) return changed;

    const below = { path: [...path, changed.id], parent: changed };
    return withProperties(changed, mapProperties(changed.properties, change, below));
  });

/** Changes items, the fields below them, and their internal definitions. One item gives one, a list gives a list. */
export function mapPropertiesWithDefinitions<Item extends TreeItem>(
  item: Item,
  change: ChangeItem,
  start?: Start,
): Item;
export function mapPropertiesWithDefinitions<Item extends TreeItem>(
  items: readonly Item[],
  change: ChangeItem,
  start?: Start,
): readonly Item[];
export function mapPropertiesWithDefinitions<Item extends TreeItem>(
  items: Item | readonly Item[],
  change: ChangeItem,
  start: Start = {},
): Item | readonly Item[] {
  return mapOneOrList(items, (item) => {
    const changed = change(item, { path: [...(start.path ?? []), item.id], parent: start.parent });
    const below = { path: [...(start.path ?? []), changed.id], parent: changed };

    return mapDefinitions(withProperties(changed, mapProperties(changed.properties, change, below)), change, below);
  });
}

/** The same for a block that may have thousands of definitions. */
export function* mapBlockInSlices(
  block: Definitions,
  change: ChangeItem,
  { path = [], parent }: Start = {},
): Sliced<Definitions> {
  const changed = change(block, { path: [...path, block.id], parent });
  const below = { path: [...path, changed.id], parent: changed };
  const { properties = noFields } = changed;
  const mapped = yield* mapSliced(properties, (field) => mapProperties([field], change, below)[0] ?? field);
  return haveSameItems(mapped, properties) ? changed : { ...changed, properties: mapped };
}

/** The same for items of a comparison: whatever has another side (`role`) has the fields of that side changed too. */
export function mapPropertiesAndRoleWithDefinitions<Item extends TreeItem>(
  item: Item,
  change: ChangeItem,
  start?: Start,
): Item;
export function mapPropertiesAndRoleWithDefinitions<Item extends TreeItem>(
  items: readonly Item[],
  change: ChangeItem,
  start?: Start,
): readonly Item[];
export function mapPropertiesAndRoleWithDefinitions<Item extends TreeItem>(
  items: Item | readonly Item[],
  change: ChangeItem,
  start: Start = {},
): Item | readonly Item[] {
  const changeWithRole = <Any extends TreeItem>(item: Any, { path, parent }: Place): Any => {
    const changed = change(item, { path, parent });
    const { role } = changed;
    if (!role?.properties) return changed;

    const properties = mapProperties(role.properties, change, { path, parent: changed });
    return properties === role.properties ? changed : { ...changed, role: { ...role, properties } };
  };

  return mapOneOrList(items, (item) => mapPropertiesWithDefinitions(item, changeWithRole, start));
}

const noFields: readonly Field[] = [];

const withProperties = <Item extends TreeItem>(item: Item, properties: readonly Field[]): Item =>
  !item.properties || properties === item.properties ? item : { ...item, properties };

const mapDefinitions = <Item extends TreeItem>(item: Item, change: ChangeItem, { path, parent }: Start): Item => {
  const { definitions } = item;
  if (!item.properties || !definitions?.properties) return item;

  const start = { path: [...(path ?? []), definitions.id], parent };
  const properties = mapProperties(definitions.properties, change, start);

  return properties === definitions.properties ? item : { ...item, definitions: { ...definitions, properties } };
};

const mapOneOrList = <Item extends TreeItem>(
  items: Item | readonly Item[],
  change: (item: Item) => Item,
): Item | readonly Item[] => (isList(items) ? mapList(items, change) : change(items));

const isList = <Item>(items: Item | readonly Item[]): items is readonly Item[] => Array.isArray(items);

/** Also visits what references have otherwise than their definitions, under the paths at which that is shown. */
export const withDifferences = (change: ChangeItem): ChangeItem => {
  const changeBoth: ChangeItem = (item, place) => {
    const changed = change(item, place);
    const { referenceDiff, ref = '' } = changed;
    if (!referenceDiff) return changed;

    const changeEntries = (difference: ReferenceDiff, path: IdPath): ReferenceDiff => {
      const entries = difference.properties as readonly TreeItem[] as readonly Field[] | undefined;
      const properties = entries && mapProperties(entries, changeBoth, { path, parent: changed });
      return properties === entries ? difference : { ...difference, properties };
    };
    const path = [...place.path, ref];
    const ofFields = changeEntries(referenceDiff, path);
    const { definitions } = ofFields;
    const ofDefinitions = definitions && changeEntries(definitions, [...path, definitions.id ?? '']);
    const both = ofDefinitions === definitions ? ofFields : { ...ofFields, definitions: ofDefinitions };
    return both === referenceDiff ? changed : { ...changed, referenceDiff: both };
  };
  return changeBoth;
};
