import type { Id } from '../../model/ids.ts';
import { writeValue } from './cellText.ts';
import { joinPath, splitPath, withoutPlace } from './fieldPaths.ts';
import { isOfKeys } from './keyNames.ts';
import type { PlacedColumn, ReadCell, WrittenSheet } from './readRows.ts';
import { markPresent } from './lastImport.ts';
import { markName, markPath, markRow } from './rowMarks.ts';
import { getNamed, getValue, isNaming, type ItemRow } from './rows.ts';
import { toText, type Cell, type CellRow } from './sheet.ts';
import { findWrittenRow, hadColumn, markCell } from './writtenCells.ts';

export interface RowOfWorkbook {
  readonly cells: CellRow;
  readonly id: Id | undefined;
  /** As its cells say, even if that owner is gone and another one has its name. */
  readonly ownerId: Id | undefined;
  readonly existing: ItemRow | undefined;
}

interface RowHistory {
  /** Whether nobody has changed the cell since the workbook was written, or since it was imported last. */
  readonly isUntouched: (cell: PlacedColumn) => boolean;
  /** The same for another text in that cell. */
  readonly isKnown: (cell: PlacedColumn, text: Cell) => boolean;
  /** Whether the model has got another value since then. */
  readonly isOutdated: (cell: ReadCell) => boolean;
}

export const findHistory = (
  { writtenRows, writtenCells, lastImport, sheet, titles }: WrittenSheet,
  { cells, id = '', ownerId, existing }: RowOfWorkbook,
): RowHistory => {
  // Workbooks of earlier versions only have a mark for the row as a whole.
  if (!writtenCells) {
    const isUntouched = writtenRows.has(markRow(titles, cells));
    return { isUntouched: () => isUntouched, isKnown: () => false, isOutdated: () => false };
  }
  const own = { sheet, id: existing?.item.id ?? id, ownerId };
  const present = { ...own, ownerId: existing?.owner?.id };
  const isWritten = findWrittenRow(writtenCells, own) ?? findWrittenRow(writtenCells, present);
  const findLast = lastImport?.findRow(own) ?? lastImport?.findRow(present);
  const isKnown: RowHistory['isKnown'] = ({ column: { title } }, cell) =>
    isWritten?.(title, cell) === true ||
    (findLast !== undefined && (findLast(title).said ?? markCell(null)) === markCell(cell));
  return {
    isKnown,
    isUntouched: (column) => isKnown(column, cells[column.index] ?? null),
    isOutdated: (change) => {
      const { column, present = null } = change;
      if (!existing) return false;
      const last = findLast?.(column.title).present;
      if (last) return last !== markPresent(existing, column, present);
      // Without a row, the workbook knows nothing of the item, and all that it says is newer.
      if (!isWritten) return present !== false && markCell(present) !== markCell(null);
      // What the workbook has never shown may be older than the cell.
      if (!hadColumn(writtenCells, sheet, column.title) || isWritten(column.title, present)) return false;
      return !isRenamedOnly(existing, change, { writtenRows, isWritten });
    },
  };
};

/** Whether the property is as it was, but an object that it names, or a field around it, has got another name. */
const isRenamedOnly = (
  { item, placed }: ItemRow,
  { column, cell }: ReadCell,
  { writtenRows, isWritten }: Written,
): boolean => {
  // Workbooks of earlier versions have the ids in the cells of keys.
  if (isOfKeys(column) && isWritten(column.title, writeValue(getValue(item, column)))) return true;
  if (isNaming(column)) return writtenRows.has(markName(item.id, column.keyword, getNamed(item, column)));
  if (column.keyword !== 'name' || !placed?.parentId) return false;
  const around = splitPath(toText(cell)).slice(0, -1);
  return isWritten(column.title, joinPath([...around, ...splitPath(placed.path).slice(-1)]));
};

interface Written {
  readonly writtenRows: ReadonlySet<string>;
  readonly isWritten: (title: string, cell: Cell) => boolean;
}

/**
 * Whether the cell has the name that the object had when the workbook was written, and the object was renamed since.
 */
export const isFormerName = (
  writtenRows: ReadonlySet<string>,
  { item, placed }: ItemRow,
  { column, cell }: Pick<ReadCell, 'column' | 'cell'>,
): boolean => {
  if (cell === null) return false;
  if (isNaming(column)) return writtenRows.has(markName(getNamed(item, column), column.keyword, cell));
  if (column.keyword !== 'name' || !placed?.parentId) return false;

  const path = placed.path;
  const former = toText(cell);
  if (withoutPlace(path) === withoutPlace(former)) return true;
  const steps = splitPath(former);
  return steps.at(-1) === splitPath(path).at(-1) && writtenRows.has(markPath(placed.parentId, steps.slice(0, -1)));
};
