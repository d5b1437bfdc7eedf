import type { Field } from '../../model/field.ts';

/** Sorts fields in the order of an example's keys. Fields that it doesn't have come last. */
export const orderLike = (example: object = {}, fields: readonly Field[]): readonly Field[] => {
  const places = new Map(Object.keys(example).map((name, place) => [name, place]));
  const placeOf = ({ name = '' }: Field): number => places.get(name) ?? places.size;
  return fields.toSorted((one, other) => placeOf(one) - placeOf(other));
};
