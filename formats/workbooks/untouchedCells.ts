import type { Id } from '../../model/ids.ts';
import { splitPath, withoutPlace } from './fieldPaths.ts';
import type { PlacedColumn, ReadCell, WrittenSheet } from './readRows.ts';
import { markName, markPath, markRow } from './rowMarks.ts';
import { getNamed, isNaming, type ItemRow } from './rows.ts';
import { toText, type CellRow } from './sheet.ts';
import { findWrittenRow } from './writtenCells.ts';

interface RowOfWorkbook {
  readonly cells: CellRow;
  readonly id: Id | undefined;
  readonly ownerId: Id | undefined;
  readonly existing: ItemRow | undefined;
}

/** Finds the cells of a row that nobody has changed since the workbook was written. */
export const findUntouched = (
  { writtenRows, writtenCells, sheet, titles }: WrittenSheet,
  { cells, id = '', ownerId, existing }: RowOfWorkbook,
): ((cell: PlacedColumn) => boolean) => {
  // Workbooks of earlier versions only have a mark for the row as a whole.
  if (!writtenCells) {
    const isUntouched = writtenRows.has(markRow(titles, cells));
    return () => isUntouched;
  }
  const place = { sheet, id: existing?.item.id ?? id, ownerId: existing?.owner?.id ?? ownerId };
  const isWritten = findWrittenRow(writtenCells, place);
  return ({ column, index }) => isWritten?.(column.title, cells[index] ?? null) ?? false;
};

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
