/*
 * Keeps workbooks as arrays instead of files: a model is written to sheets by name, cells can be
 * changed, and the sheets are read back against a model. Writing and reading share the same usual
 * options, which the source of a caller can override. A reading needs the target that the writing
 * had, since the names of the sheets depend on it.
 */
import { atOnce } from '../common/breathe.ts';
import type { TargetConfigs } from '../config/target.ts';
import { createWorkbookReading, type ReadWorkbook } from '../formats/workbooks/readWorkbook.ts';
import type { ReadingSource } from '../formats/workbooks/readRows.ts';
import type { WorkbookSource } from '../formats/workbooks/rows.ts';
import type { Cell, CellRow, SheetHead } from '../formats/workbooks/sheet.ts';
import { getSheetNames, modelSheets } from '../formats/workbooks/sheetNames.ts';
import { createOptions } from '../formats/workbooks/workbookOptions.ts';
import { writeWorkbook } from '../formats/workbooks/writeWorkbook.ts';
import type { Model } from '../model/model.ts';

/** The sheets of a workbook by name. The first row of each contains the titles. */
export type Book = Map<string, Cell[][]>;

const usual = { fullPathTechnicalNames: false, resolvedDefinitions: false };

/** Writes a model as a workbook with all columns, unless some are left out. */
export const writeBook = (
  target: TargetConfigs,
  model: Model,
  source: Partial<WorkbookSource> = {},
  isChosen: () => boolean = () => true,
): Book => {
  const book: Book = new Map();
  let rows: CellRow[] = [];
  const writer = {
    // The book gets the very array that addRow fills afterwards, so a row lands in the sheet that
    // was started last.
    startSheet: ({ name, columns }: SheetHead) => {
      rows = [columns.map(({ title }) => title)];
      book.set(name, rows as never);
    },
    addRow: (row: CellRow) => void rows.push([...row]),
  };
  const options = createOptions(target, isChosen);
  atOnce(writeWorkbook({ ...usual, ...source, target, model, options, applicationVersion: '6.3.0' }, writer));
  return book;
};

export const readBook = (
  target: TargetConfigs,
  model: Model,
  book: Book,
  source: Partial<ReadingSource> = {},
): ReadWorkbook => {
  const reading = createWorkbookReading({ ...usual, ...source, target, model });
  for (const sheet of modelSheets) {
    const [titles, ...rows] = book.get(getSheetNames(target)[sheet]) ?? [];
    // A sheet that the book lacks is passed over.
    if (!titles) continue;
    reading.startSheet(sheet, titles);
    // Rows count from 1 and the titles are row 1, so index 0 becomes row 2.
    for (const [index, cells] of rows.entries()) reading.readRow({ number: index + 2, cells });
  }
  return atOnce(reading.finish());
};

export type Edits = Readonly<Record<string, string | number | boolean | null>>;

/** Changes cells by sheet, title and row: "Collections/Description/2". */
export const editBook = (book: Book, edits: Edits): Book => {
  for (const [place, value] of Object.entries(edits)) {
    const [sheet = '', title = '', row = 0] = place.split('/');
    const rows = book.get(sheet) ?? [];
    // "Collections/Description/2" reaches rows[1], the first row below the titles. A row that is
    // not there yet starts with null under each title. The given book itself is changed.
    (rows[Number(row) - 1] ??= rows[0]!.map(() => null))[rows[0]!.indexOf(title)] = value;
  }
  return book;
};
