import type { Field, TreeItem } from '../../model/field.ts';
import { withNote } from '../../model/systemData.ts';

// Marks on fields say which fields form the primary key, but not in which order. Foreign keys and partitions depend on
// that order.

/** The fields of the primary key by their marks, in the order of the key. */
export const listMarkedKeyFields = ({ properties = [], quorvelanMeta }: TreeItem): readonly Field[] =>
  sortByIds(properties.filter(isMarked), quorvelanMeta?.keyOrder ?? []);

/** Stores the order of the key, unless it is that of the fields. */
export const withKeyOrder = <Item extends TreeItem>(entity: Item, fieldIds: readonly unknown[]): Item => {
  const marked = entity.properties?.filter(isMarked) ?? [];
  const keyOrder = sortByIds(marked, fieldIds).map(({ id }) => id);
  const isOther = marked.some(({ id }, place) => id !== keyOrder[place]);
  return withNote(entity, 'keyOrder', isOther ? keyOrder : undefined);
};

const isMarked = ({ primaryKey, compositePrimaryKey }: Field): boolean => Boolean(primaryKey) && !compositePrimaryKey;

/** Fields that have joined the key since come last. */
const sortByIds = (fields: readonly Field[], ids: readonly unknown[]): readonly Field[] => {
  const getPlace = ({ id }: Field): number => (ids.includes(id) ? ids.indexOf(id) : ids.length);
  return fields.toSorted((one, other) => getPlace(one) - getPlace(other));
};
