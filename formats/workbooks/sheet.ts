/** What a cell holds, as the file types it. An empty cell is `null`. */
export type Cell = string | number | boolean | null | CellError;

/** What a formula has come to that couldn't be worked out: "#REF!". */
interface CellError {
  readonly error: string;
}

export type CellRow = readonly Cell[];

/** What is known of a sheet before its rows come. Its first row are the titles of its columns. */
export interface SheetHead {
  readonly name: string;
  readonly columns: readonly SheetColumn[];
  /** What a person sees first. */
  readonly isActive?: boolean;
}

export interface SheetColumn {
  readonly title: string;
  /** In characters. */
  readonly width?: number;
  /** Its cells stay text, whatever is typed into them: "007", "=1+1", "1e5". */
  readonly isText?: boolean;
  readonly isGrey?: boolean;
  /** Shown when the pointer rests on the title. */
  readonly note?: string;
  /** What its cells offer: a formula, either a range of another sheet or a list in quotes. */
  readonly choices?: string;
}

/** No cell can hold more letters: spreadsheets cut off the rest. */
export const longestCell = 32767;

export interface SheetRow {
  /** As the spreadsheet counts, from 1 for the titles. */
  readonly number: number;
  readonly cells: CellRow;
}

/** "A" for the first column. */
export const nameColumn = (index: number): string =>
  (index >= 26 ? nameColumn(Math.floor(index / 26) - 1) : '') + String.fromCharCode(65 + (index % 26));
