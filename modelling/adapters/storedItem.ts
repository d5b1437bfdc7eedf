import { isMeant, type NamedItem } from '../names/namePaths.ts';

/** An item as files have it: its identity is its `GUID`. Adapters of old files work on this form. */
export interface StoredItem extends NamedItem {
  readonly GUID?: string;
  readonly properties?: readonly StoredItem[];
  readonly [property: string]: unknown;
}

/** The ids of the fields that names lead over, as far as they go. Items of arrays are named by their place. */
export const findFieldPathByNamePath = (
  fields: readonly StoredItem[] | undefined,
  [name, ...rest]: readonly (string | number)[],
): readonly string[] => {
  const field = fields?.find((candidate, index) => isMeant(candidate, index, String(name)));
  if (name === undefined || !field) return [];

  return [field.GUID ?? '', ...findFieldPathByNamePath(field.properties, rest)];
};
