import { memoize } from '../../../common/memoize.ts';
import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import { getNewGuid } from '../../../model/ids.ts';
import { mapList } from '../../../model/lists.ts';
import { isRecord } from '../../../model/objects.ts';
import { getCopyId } from '../../../modelling/polyglot/separateObjects.ts';

type Item = Readonly<Record<string, unknown>>;

/**
 * Gives ids to the rows of an item's groups, such as its indexes, if they have none or were copied by hand. The window
 * finds a row by its id, so an edit would miss the row otherwise, or change its copy, too.
 */
export const repairRows = (item: Item, descriptors: readonly PropertyDescriptor[]): Item => {
  let repaired = item;
  for (const { fieldKeyword = '', structure = [] } of getStructured(descriptors)) {
    const value = item[fieldKeyword];
    if (typeof value !== 'object' || value === null) continue;

    const changed = Array.isArray(value) ? repairList(value, structure) : repairRows(value as Item, structure);
    if (changed !== value) repaired = { ...repaired, [fieldKeyword]: changed };
  }
  return repaired;
};

const getStructured = memoize((descriptors: readonly PropertyDescriptor[]) =>
  descriptors.filter(({ structure }) => structure),
);

const repairList = (rows: readonly unknown[], structure: readonly PropertyDescriptor[]): readonly unknown[] => {
  const taken = new Set<string>();
  return mapList(rows, (row) => {
    if (!isRecord(row)) return row;

    const known = String(row['id'] ?? '') || getNewGuid();
    let id = known;
    while (taken.has(id)) id = getCopyId(id);
    taken.add(id);
    return repairRows(id === row['id'] ? row : { ...row, id }, structure);
  });
};
