import type { Field, TreeItem } from './field.ts';
import { mapList } from './lists.ts';
import type { Place, Start } from './treeWalks.ts';

/** By what the items of two lists are paired: their ids, unless the walk is told otherwise. */
export type KeyOf = (item: TreeItem, index: number) => unknown;

/** Gets an item of the left tree and its partner on the right, if it has one. */
export type ChangePair = <Item extends TreeItem>(item: Item, partner: TreeItem | undefined, place: Place) => Item;

interface Pairing extends Start {
  readonly change: ChangePair;
  readonly keyOf?: KeyOf;
}

/**
 * Walks two trees in step and changes the left one. Items that only the right one has are not visited.
 * Of several right items with the same key, the last is the partner.
 */
export const mapSynchronizedProperties = ({
  left,
  right,
  change,
  keyOf = idOf,
  path = [],
  parent,
}: Pairing & {
  readonly left: readonly Field[];
  readonly right: readonly TreeItem[] | undefined;
}): readonly Field[] => {
  const partners = new Map(right?.map((item, index) => [keyOf(item, index), item]));

  return mapList(left, (item, index) => {
    const partner = partners.get(keyOf(item, index));
    const changed = change(item, partner, { path: [...path, item.id], parent });

    return mapBelow(changed, partner, { change, keyOf, path: [...path, changed.id], parent: changed });
  });
};

/** The same for two whole items: their fields are walked in step, and then their internal definitions. */
export const mapSynchronizedPropertiesWithDefinitions = <Item extends TreeItem>({
  left,
  right,
  change,
  keyOf,
  path = [],
  parent,
}: Pairing & { readonly left: Item; readonly right: TreeItem | undefined }): Item => {
  const changed = change(left, right, { path: [...path, left.id], parent });
  const below = { change, keyOf, path: [...path, changed.id], parent: changed };
  const withFields = mapBelow(changed, right, below);

  const { definitions } = withFields;
  if (!definitions?.properties) return withFields;

  const properties = mapSynchronizedProperties({
    ...below,
    left: definitions.properties,
    right: right?.definitions?.properties,
    path: [...below.path, definitions.id],
  });
  return properties === definitions.properties
    ? withFields
    : { ...withFields, definitions: { ...definitions, properties } };
};

const mapBelow = <Item extends TreeItem>(item: Item, partner: TreeItem | undefined, pairing: Pairing): Item => {
  if (!item.properties) return item;

  const properties = mapSynchronizedProperties({ ...pairing, left: item.properties, right: partner?.properties });

  return properties === item.properties ? item : { ...item, properties };
};

const idOf: KeyOf = ({ id }) => id;
