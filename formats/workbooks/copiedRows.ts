import { getTargetText } from '../../config/texts/getText.ts';
import type { Applying } from './applying.ts';
import { attributeSheets } from './columns.ts';
import type { ReadRow, SheetReader } from './readRows.ts';

/**
 * Rows that were copied together with the GUID of their original. That one has its name as it was written, wherever a
 * spreadsheet has put the copy. Copies with another name, or in another object, are new, and all others say nothing more
 * than their original.
 */
export const separateCopies = (
  { target, faults, warnings }: Applying,
  { sheet, locate, findColumn }: SheetReader,
  given: readonly ReadRow[],
): { readonly rows: readonly ReadRow[]; readonly copies: ReadonlySet<ReadRow> } => {
  const rows = given.filter(({ id }) => id);
  const owners = new Map(rows.flatMap(({ id, ownerId, hasTypedOwner }) => (hasTypedOwner ? [] : [[id, ownerId]])));
  const isElsewhere = ({ id, ownerId, hasTypedOwner }: ReadRow): boolean =>
    attributeSheets.has(sheet) && hasTypedOwner && owners.has(id) && owners.get(id) !== ownerId;
  const copies = new Set(rows.filter((row) => row.wasCopied || isElsewhere(row)));
  const repetitions = new Set<ReadRow>();
  // A diagram view has a row for each of its members, and a definition shows its fields in several entities.
  const keyOf = ({ id, ownerId, givenOwnerId }: ReadRow): string => [id, ownerId, givenOwnerId].join('/');
  const others = rows.filter((row) => !copies.has(row));
  for (const same of Map.groupBy(others, keyOf).values()) {
    const [first, second] = same;
    if (!first || !second) continue;
    const named = same.find(({ hasItsName }) => hasItsName);
    const original = named ?? first;
    for (const row of same) {
      if (row === original) continue;
      const isNew = named ? !row.hasItsName : row.name !== original.name;
      (isNew ? copies : repetitions).add(row);
      if (isNew && (named || !row.existing)) continue;
      const key = isNew ? 'WORKBOOKS___WHICH_IS_NEW' : 'WORKBOOKS___REPEATED_GUID';
      const message = getTargetText(target, key, { row: original.number });
      (isNew ? faults : warnings).push({ place: locate(row, findColumn('id')), message });
    }
  }
  return { rows: given.filter((row) => !repetitions.has(row)), copies };
};
