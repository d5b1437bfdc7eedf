import type { Field, TreeItem } from '../../model/field.ts';
import { isBlank, omit } from '../../model/objects.ts';

// Marks on fields tell which make the primary key, but not in which order. Foreign keys and partitions depend on that.

/** The fields that are the primary key by their marks alone, in the order of the key. */
export const listMarkedKeyFields = ({ properties = [], quorvelanMeta }: TreeItem): readonly Field[] =>
  sortByIds(properties.filter(isMarked), quorvelanMeta?.keyOrder ?? []);

/** Nothing is noted where the fields stand in this order anyway. */
export const withKeyOrder = <Item extends TreeItem>(entity: Item, fieldIds: readonly unknown[]): Item => {
  const marked = entity.properties?.filter(isMarked) ?? [];
  const keyOrder = sortByIds(marked, fieldIds).map(({ id }) => id);
  const isOther = marked.some(({ id }, place) => id !== keyOrder[place]);
  if (isOther) return { ...entity, quorvelanMeta: { ...entity.quorvelanMeta, keyOrder } };
  if (!entity.quorvelanMeta?.keyOrder) return entity;

  const quorvelanMeta = omit(entity.quorvelanMeta, ['keyOrder']);
  return { ...omit(entity, ['quorvelanMeta']), ...(!isBlank(quorvelanMeta) && { quorvelanMeta }) } as Item;
};

const isMarked = ({ primaryKey, compositePrimaryKey }: Field): boolean => Boolean(primaryKey) && !compositePrimaryKey;

/** A field that has joined the key since comes last. */
const sortByIds = (fields: readonly Field[], ids: readonly unknown[]): readonly Field[] => {
  const getPlace = ({ id }: Field): number => (ids.includes(id) ? ids.indexOf(id) : ids.length);
  return fields.toSorted((one, other) => getPlace(one) - getPlace(other));
};
