import { mapSliced, type Sliced } from '../common/breathe.ts';
import type { Definitions, Field, ReferenceDiff, TreeItem } from './field.ts';
import type { IdPath } from './ids.ts';
import { haveSameItems, mapList } from './lists.ts';
import { withChanges } from './objects.ts';

/** Where a walk has come to: the ids down to the item, itself included, and the item above it. */
export interface Place {
  readonly path: IdPath;
  readonly parent?: TreeItem;
}

export interface Start {
  /** The ids above the items that the walk begins with. */
  readonly path?: IdPath;
  readonly parent?: TreeItem;
  readonly enters?: Content;
}

/** Only fields; those of the first item's definitions, too; or all definitions, and the types of fields with several. */
type Content = 'fields' | 'definitions' | 'everything';

/** What comes back takes the item's place, and the walk goes on in its children. */
export type ChangeItem = <Item extends TreeItem>(item: Item, place: Place) => Item;
export type ChangeField = (field: Field, place: Place) => Field;

/** The fields at every depth, parents first, without those of definitions. */
export const listFields = ({ properties = [] }: Pick<TreeItem, 'properties'>): readonly Field[] =>
  properties.flatMap((field) => [field, ...listFields(field)]);

/** Changes fields and all below them, parents first. Fields that stay as they are are shared. */
export const mapProperties = (
  fields: readonly Field[] | undefined,
  change: ChangeField,
  { path = [], parent, enters = 'fields' }: Start = {},
): readonly Field[] =>
  mapList(fields ?? noFields, (field) => {
    const place = { path: [...path, field.id], parent };
    const changed = change(field, place);
    return mapContent(changed, change, { path: changed.id === field.id ? place.path : [...path, changed.id], enters });
  });

const noFields: readonly Field[] = [];

/** Changes what an item contains. The path includes the item. */
export const mapContent = <Item extends TreeItem>(
  item: Item,
  change: ChangeField,
  { path, enters }: Pick<Place, 'path'> & { readonly enters: Content },
): Item => {
  const { properties, definitions, multipleTypes }: TreeItem = item;
  if (!properties && !definitions && !multipleTypes) return item;

  const below = { path, parent: item, enters: enters === 'everything' ? enters : 'fields' } as const;
  return withChanges<TreeItem>(item, {
    ...(properties && { properties: mapProperties(properties, change, below) }),
    ...(definitions &&
      enters !== 'fields' && {
        definitions: mapContent(definitions, change, { ...below, path: [...path, definitions.id] }),
      }),
    ...(multipleTypes && enters === 'everything' && { multipleTypes: mapProperties(multipleTypes, change, below) }),
  }) as Item;
};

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
  { path = [], parent }: Start = {},
): Item | readonly Item[] {
  const mapItem = (item: Item): Item => {
    const changed = change(item, { path: [...path, item.id], parent });
    return mapContent(changed, change, { path: [...path, changed.id], enters: 'definitions' });
  };
  return isList(items) ? mapList(items, mapItem) : mapItem(items);
}

const isList = <Item>(items: Item | readonly Item[]): items is readonly Item[] => Array.isArray(items);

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

/** Also visits what references have otherwise than their definitions, under the paths at which that is shown. */
export const withDifferences = (change: ChangeItem): ChangeItem => {
  const changeBoth: ChangeItem = (item, place) => {
    const changed = change(item, place);
    const { referenceDiff, ref = '' } = changed;
    if (!referenceDiff) return changed;

    const start = { path: [...place.path, ref], enters: 'definitions' } as const;
    const difference = mapContent(referenceDiff as TreeItem, changeBoth, start) as ReferenceDiff;
    return difference === referenceDiff ? changed : { ...changed, referenceDiff: difference };
  };
  return changeBoth;
};
