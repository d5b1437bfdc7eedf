import { isMeant, type NamedItem } from '../names/namePaths.ts';

/** An item of an older model, which may lack anything. */
export interface AdaptedItem extends NamedItem {
  readonly id?: string;
  readonly properties?: readonly AdaptedItem[];
  readonly [property: string]: unknown;
}

/**
 * The ids of the fields along a path of names, up to the first name that isn't found. Items of arrays are named by
 * their place.
 */
export const findFieldPathByNamePath = (
  fields: readonly AdaptedItem[] | undefined,
  [name, ...rest]: readonly (string | number)[],
): readonly string[] => {
  const field = fields?.find((candidate, index) => isMeant(candidate, index, String(name)));
  if (name === undefined || !field) return [];

  return [field.id ?? '', ...findFieldPathByNamePath(field.properties, rest)];
};
