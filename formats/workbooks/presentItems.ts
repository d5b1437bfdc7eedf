import type { Id } from '../../model/ids.ts';
import { attributeSheets } from './columns.ts';
import type { WrittenSheet } from './readRows.ts';
import { createFinder, listItemRows, type ItemRow } from './rows.ts';
import { findHistory, type RowOfWorkbook } from './untouchedCells.ts';
import { toText } from './sheet.ts';
import { isWrittenFor, wasWritten } from './writtenCells.ts';

interface RowToFind extends Omit<RowOfWorkbook, 'existing'> {
  /** The present owner that the cells name. */
  readonly namedOwnerId: Id | undefined;
}

interface PresentItem {
  readonly existing?: ItemRow | undefined;
  /** Whether the model had the item when the workbook was written, and has removed it since. */
  readonly isGone: boolean;
}

/** Creates a function that finds the item of a row, also if the model has moved it to another owner. */
export const createPresentFinder = (written: WrittenSheet, isNew = false) => {
  const { source, sheet, writtenCells } = written;
  const findExisting = createFinder(source, sheet);
  let known: ReadonlyMap<Id, ItemRow> | undefined;
  const findAnywhere = (id: Id): ItemRow | undefined => {
    if (!attributeSheets.has(sheet)) return undefined;
    known ??= new Map([...listItemRows({ ...source, chosen: undefined }, sheet)].map((row) => [row.item.id, row]));
    return known.get(id);
  };

  return ({ namedOwnerId, ...row }: RowToFind): PresentItem => {
    const { id = '', ownerId } = row;
    const existing = id ? findExisting(id, namedOwnerId) : undefined;
    const place = { sheet, id, ownerId };
    if (existing || !id || isNew || !writtenCells || !wasWritten(writtenCells, place))
      return { existing, isGone: false };

    const moved = findAnywhere(id);
    if (moved && hasTypedOwner(written, { ...row, existing: undefined }, namedOwnerId)) return { isGone: false };
    // A definition shows its fields in several entities. One that a single entity has lost wasn't moved to the others.
    const isOther = [place, { ...place, ownerId: moved?.owner?.id }].some((each) => isWrittenFor(writtenCells, each));
    return moved && !isOther ? { existing: moved, isGone: false } : { isGone: true };
  };
};

/** Whether a person has changed what the row belongs to. Its id counts, whatever the name beside it has become. */
export const hasTypedOwner = (written: WrittenSheet, row: RowOfWorkbook, namedOwnerId: Id | undefined): boolean => {
  const { isUntouched } = findHistory(written, row);
  const [id, name] = ['entityId', 'entityName'].map((keyword) => written.findColumn(keyword));
  if (id && !isUntouched(id)) return true;
  const isMeant = id !== undefined && namedOwnerId === toText(row.cells[id.index]);
  return name !== undefined && !isUntouched(name) && !isMeant;
};
