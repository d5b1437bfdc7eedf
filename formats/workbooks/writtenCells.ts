import { memoize } from '../../common/memoize.ts';
import type { Id } from '../../model/ids.ts';
import { attributeSheets } from './columns.ts';
import { hashCells } from './rowMarks.ts';
import type { Cell, CellRow } from './sheet.ts';
import type { ModelSheet } from './sheetNames.ts';

// A workbook stores short marks of its cells when it is written. By these, an import recognizes what people have typed
// since then. All other cells may be older than the model, and have no effect.

export interface WrittenCells {
  /** The titles of the columns, by sheet. */
  readonly columns: ReadonlyMap<string, readonly string[]>;
  /** The marks of the cells, by the key of their row. */
  readonly rows: ReadonlyMap<string, string>;
}

export interface RowPlace {
  readonly sheet: ModelSheet;
  readonly id: Id;
  readonly ownerId: Id | undefined;
}

/** Collects the marks of the rows while they are written. */
export const createCellMarker = () => {
  const columns: Record<string, readonly string[]> = {};
  const rows = new Map<string, string>();
  return {
    startSheet: (sheet: ModelSheet, titles: readonly string[]): void => void (columns[sheet] = titles),
    addRow: (place: RowPlace, cells: CellRow): void => {
      const key = toKey(place);
      // A field that was moved to another owner can still be found, unless a definition shows it in several.
      const ofField = toKey({ ...place, ownerId: undefined });
      const isKnown = !attributeSheets.has(place.sheet) || rows.has(ofField);
      rows.set(isKnown ? key : ofField, cells.map(markCell).join(''));
    },
    print: () => ({ columns: JSON.stringify(columns), rows: [...rows].map((row) => row.join('')).join(separator) }),
  };
};

export const readWrittenCells = (columns: unknown, rows: string): WrittenCells => ({
  columns: new Map(Object.entries(columns ?? {})),
  rows: new Map(rows.split(separator).map((row) => [row.slice(0, keyLength), row.slice(keyLength)])),
});

/** Whether the workbook showed this property. */
export const hadColumn = ({ columns }: WrittenCells, sheet: ModelSheet, title: string): boolean =>
  columns.get(sheet)?.includes(title) === true;

/** Whether the item had a row. Workbooks of earlier versions are taken to have had all rows. */
export const wasWritten = (written: WrittenCells | undefined, place: RowPlace): boolean =>
  !written || findMarks(written, place) !== undefined;

/** The place of the item's row in its workbook. Nothing if it had none. */
export const findWrittenPlace = (written: WrittenCells, place: RowPlace): number | undefined =>
  listPlaces(written).get(toKey(place)) ?? listPlaces(written).get(toKey({ ...place, ownerId: undefined }));

const listPlaces = memoize(
  ({ rows }: WrittenCells): ReadonlyMap<string, number> => new Map([...rows.keys()].map((key, index) => [key, index])),
);

/** Whether the field had a row for this owner beside that for another one. */
export const isWrittenFor = ({ rows }: WrittenCells, place: RowPlace): boolean =>
  place.ownerId !== undefined && rows.has(toKey(place));

/**
 * Creates a check whether a cell of this row still has its original value. Nothing if the workbook has no marks for the
 * row.
 */
export const findWrittenRow = (
  written: WrittenCells,
  place: RowPlace,
): ((title: string, cell: Cell) => boolean) | undefined => {
  const marks = findMarks(written, place)?.match(/\.|\w{4}/g);
  const titles = written.columns.get(place.sheet) ?? [];
  // A column that a person has added was empty before.
  return marks ? (title, cell) => (marks[titles.indexOf(title)] ?? markCell(null)) === markCell(cell) : undefined;
};

const findMarks = ({ rows }: WrittenCells, place: RowPlace): string | undefined =>
  rows.get(toKey(place)) ??
  (attributeSheets.has(place.sheet) ? rows.get(toKey({ ...place, ownerId: undefined })) : undefined);

const separator = '|';
const keyLength = 10;

export const toKey = ({ sheet, id, ownerId = '' }: RowPlace): string =>
  hashCells([sheet, id, ownerId]).slice(-keyLength);

/** Most cells are empty, and get the shortest mark. */
export const markCell = (cell: Cell): string => (isEmpty(cell) ? '.' : hashCells([cell]).slice(2, 6));
const isEmpty = (cell: Cell): boolean => cell === null || cell === '';
