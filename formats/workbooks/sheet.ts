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

/** Nothing of an empty cell, and of one that holds an error. */
export const toText = (cell: Cell | undefined): string =>
  cell === null || cell === undefined || typeof cell === 'object' ? '' : String(cell);

/** Spreadsheets change line ends, cut long texts, keep fifteen digits of a number, and may take a text for one. */
export const isSameCell = (one: Cell, other: Cell): boolean => {
  if (one === other) return true;
  if (typeof one === 'boolean' || typeof other === 'boolean') return readFlag(one) === readFlag(other);
  const left = toComparable(one);
  const right = toComparable(other);
  if (left === right || (right.length >= longestCell && left.startsWith(right))) return true;
  return typeof one === 'number' && typeof other === 'number' && Math.abs(one - other) <= Math.abs(one) * 1e-14;
};

const readFlag = (cell: Cell): string =>
  toComparable(cell).toLowerCase().replace(/^1$/, 'true').replace(/^0$/, 'false');

const toComparable = (cell: Cell): string => {
  if (cell === null) return '';
  if (typeof cell === 'object') return `\0${cell.error}`;
  return typeof cell === 'string' ? cell.replaceAll('\r\n', '\n').replaceAll('\r', '\n') : String(cell);
};
