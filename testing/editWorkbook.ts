/*
 * Rewrites a workbook in place: each sheet that stays is read whole, edited in memory and passed
 * to a writer, whose output replaces the file at the end.
 */
import { writeFileSync } from 'node:fs';
import type { Cell, CellRow } from '../formats/workbooks/sheet.ts';
import { openXlsx } from '../workers/workbooks/readXlsx.ts';
import { createXlsxWriter } from '../workers/workbooks/writeXlsx.ts';

/**
 * Changes cells of a workbook file like a person. They are named by sheet, title and row: "Collections/Description/2".
 */
export const editWorkbook = async (
  path: string,
  edits: Readonly<Record<string, Cell>>,
  deletedSheets: readonly string[] = [],
): Promise<void> => {
  const book = await openXlsx(path);
  const bytes: Uint8Array[] = [];
  const writer = createXlsxWriter((portion) => bytes.push(portion));
  for (const name of book.sheetNames.filter((each) => !deletedSheets.includes(each))) {
    const rows: CellRow[] = [];
    // Row numbers begin at 1, so the titles land at index 0. Rows missing from the sheet stay as
    // gaps.
    for await (const portion of book.readSheet(name)) for (const { number, cells } of portion) rows[number - 1] = cells;
    const titles = rows[0] ?? [];
    for (const [place, value] of Object.entries(edits)) {
      const [sheet, title = '', row] = place.split('/');
      const index = Number(row) - 1;
      // For "Collections/Description/2" this rebuilds index 1 with one cell changed. A row that
      // didn't exist is created with nulls elsewhere.
      if (sheet === name)
        rows[index] = titles.map((each, at) => (each === title ? value : (rows[index]?.[at] ?? null)));
    }
    writer.startSheet({ name, columns: titles.map((title) => ({ title: String(title ?? '') })) });
    // Array.from also visits gaps, so they become empty rows and later rows keep their numbers.
    writer.addRows(Array.from(rows.slice(1), (row = []) => row));
  }
  writer.finish();
  writeFileSync(path, Buffer.concat(bytes));
};
