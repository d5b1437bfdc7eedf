import { definitionBlocks, itemLists } from '../../model/modelParts.ts';
import { isRecord } from '../../model/objects.ts';

type Values = Readonly<Record<string, unknown>>;

/**
 * Where a file has something else in the place of a list, by names: "collections/orders/properties". Showing the rest
 * of such a model would mean to lose that part at the next save. What is missing or empty is no damage.
 */
export const findDamage = (file: Values): string | undefined => {
  for (const key of itemLists) {
    const damaged = findInList(file[key], [key]);
    if (damaged) return damaged;
  }
  for (const key of definitionBlocks) {
    const damaged = findInItem(file[key], [key]);
    if (damaged) return damaged;
  }
  return undefined;
};

const findInList = (list: unknown, place: readonly string[]): string | undefined => {
  if (list == null) return undefined;
  if (!Array.isArray(list)) return place.join('/');

  for (const item of list) {
    const damaged = findInItem(item, place);
    if (damaged) return damaged;
  }
  return undefined;
};

const findInItem = (item: unknown, place: readonly string[]): string | undefined => {
  if (!isRecord(item)) return undefined;
  const { properties, definitions, multipleTypes } = item;
  if (!properties && !definitions && !multipleTypes) return undefined;

  const here = [...place, ...[item['collectionName'] ?? item['name'] ?? []].flat().map(String)];
  return (
    findInList(properties, [...here, 'properties']) ??
    findInItem(definitions, [...here, 'definitions']) ??
    findInList(multipleTypes, [...here, 'multipleTypes'])
  );
};
