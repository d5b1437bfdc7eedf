import { splitPath, withoutPlace } from './fieldPaths.ts';
import { isNesting, markName, markNesting, markPath, markRow } from './rowMarks.ts';
import type { PlacedColumn, ReadCell, ReadRow, WrittenSheet } from './readRows.ts';
import { getNamed, isNaming, type ItemRow } from './rows.ts';
import { toText, type Cell, type CellRow } from './sheet.ts';

// The marks of a workbook tell how its cells were written. Where they still are so, the model has changed since, or an
// earlier import of the same workbook has.

export interface ChangedCell extends ReadCell {
  /** What the model says in its place. */
  readonly present: Cell;
}

interface ChangedRow {
  readonly cells: CellRow;
  readonly existing: ItemRow | undefined;
  readonly changes: readonly ChangedCell[];
}

/** What nobody has typed in a row that says something else than the model does. */
export const findUntouched = (
  written: WrittenSheet,
  { cells, existing, changes }: ChangedRow,
): Pick<ReadRow, 'outdated' | 'isUnclear' | 'isNestingTyped'> => {
  const { writtenRows, sheet, compared } = written;
  const explained = findOutdated(written, cells, changes);
  const isTypedNesting = ({ column: { keyword }, index }: PlacedColumn): boolean =>
    isNesting(sheet, keyword) &&
    !(existing && writtenRows.has(markNesting(existing.item.id, keyword, cells[index] ?? null)));
  return {
    outdated: changes.filter(
      (change) => explained?.includes(change) || (isNesting(sheet, change.column.keyword) && !isTypedNesting(change)),
    ),
    isUnclear: existing !== undefined && explained === undefined && writtenRows.size > 0,
    isNestingTyped: compared.some(isTypedNesting),
  };
};

/**
 * A person may have changed some cells of a row, and others the model. With the model's own words in the cells of the
 * person alone, the row is as it was written. Nothing comes where no choice of them explains it.
 */
const findOutdated = (
  { writtenRows, titles }: WrittenSheet,
  cells: CellRow,
  changes: readonly ChangedCell[],
): readonly ReadCell[] | undefined => {
  const all = 2 ** changes.length - 1;
  const choices = changes.length <= 5 ? Array.from({ length: all + 1 }, (_, choice) => all - choice) : [all, 0];
  const isChosen = (choice: number, place: number): boolean => Math.floor(choice / 2 ** place) % 2 === 1;
  const edited = choices.find((choice) => {
    const before = [...cells];
    for (const [place, { index, present }] of changes.entries()) if (isChosen(choice, place)) before[index] = present;
    return writtenRows.has(markRow(titles, before));
  });
  return edited === undefined ? undefined : changes.filter((_, place) => !isChosen(edited, place));
};

/** What the cell names was called so when the workbook was written, and is called otherwise now. */
export const isFormerName = (
  writtenRows: ReadonlySet<string>,
  { item, placed }: ItemRow,
  { column, cell }: Pick<ReadCell, 'column' | 'cell'>,
): boolean => {
  if (cell === null) return false;
  if (isNaming(column)) return writtenRows.has(markName(getNamed(item, column), column.keyword, cell));
  if (column.keyword !== 'name' || !placed?.parentId) return false;

  const [path, former] = [placed.path, toText(cell)];
  if (withoutPlace(path) === withoutPlace(former)) return true;
  const steps = splitPath(former);
  return steps.at(-1) === splitPath(path).at(-1) && writtenRows.has(markPath(placed.parentId, steps.slice(0, -1)));
};
