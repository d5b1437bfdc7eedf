/** The content of a cell, with its type in the file. An empty cell is `null`. */
export type Cell = string | number | boolean | null | CellError;

/** The result of a formula that couldn't be computed: "#REF!". */
interface CellError {
  readonly error: string;
}

export type CellRow = readonly Cell[];

/** Everything about a sheet that is known before its rows. Its first row contains the titles of its columns. */
export interface SheetHead {
  readonly name: string;
  readonly columns: readonly SheetColumn[];
  /** Whether this sheet is shown first. */
  readonly isActive?: boolean;
}

export interface SheetColumn {
  readonly title: string;
  /** In characters. */
  readonly width?: number;
  /** Whether cells always stay text, whatever is typed: "007", "=1+1", "1e5". */
  readonly isText?: boolean;
  readonly isGrey?: boolean;
  /** Shown when the pointer rests on the title. */
  readonly note?: string;
  /** The choices for a cell, as a formula: a range of another sheet, or a list in quotes. */
  readonly choices?: string;
}

/** The maximum length of a cell: spreadsheets cut off the rest. */
export const longestCell = 32767;

export interface SheetRow {
  /** The row's number in the spreadsheet, where the titles are row 1. */
  readonly number: number;
  readonly cells: CellRow;
}

/** "A" for the first column. */
export const nameColumn = (index: number): string =>
  (index >= 26 ? nameColumn(Math.floor(index / 26) - 1) : '') + String.fromCharCode(65 + (index % 26));

/** An empty text for an empty cell, and for one with an error. */
export const toText = (cell: Cell | undefined): string =>
  cell === null || cell === undefined || typeof cell === 'object' ? '' : String(cell);

/**
 * Compares cells. Spreadsheets change line ends, cut off long texts, keep fifteen digits of a number, and may take a
 * text for one.
 */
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
