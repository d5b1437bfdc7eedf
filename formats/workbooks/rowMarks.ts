import type { Id } from '../../model/ids.ts';
import { longestCell, type Cell, type CellRow } from './sheet.ts';

const markLength = 11;

/** A short hash of a row's cells. */
export const markRow = (titles: CellRow, cells: CellRow): string => {
  let one = 0xdeadbeef;
  let other = 0x41c6ce57;
  const add = (text: string): void => {
    for (let index = 0; index < text.length; index += 1) {
      const code = text.charCodeAt(index);
      one = Math.imul(one ^ code, 2654435761);
      other = Math.imul(other ^ code, 1597334677);
    }
  };
  for (const [index, cell] of cells.entries()) {
    const text = toLastingText(cell);
    if (text !== '') add(`${String(titles[index] ?? '')}\0${text}\0`);
  }
  return ((one >>> 11) * 2 ** 32 + (other >>> 0)).toString(36).padStart(markLength, '0');
};

/** The same for cells whose columns are known. */
export const hashCells = (cells: CellRow): string => markRow([], cells);

/**
 * The mark of a cell that names another object. If that is renamed, even in this very workbook, the old name still
 * means the same object when the workbook is imported again.
 */
export const markName = (id: Id, keyword: string, cell: Cell): string => markRow(['', keyword], [id, cell]);

/** The mark of a field with others inside, whose paths begin with its own. */
export const markPath = (id: Id, steps: readonly string[]): string => markName(id, 'name', steps.join('\0'));

/** The part of a cell's text that doesn't change when a spreadsheet program saves the file. */
const toLastingText = (cell: Cell | undefined): string => {
  if (typeof cell === 'number') return String(Number(cell.toPrecision(14)));
  if (typeof cell === 'string') return cell.slice(0, longestCell).replace(/\r\n?/g, '\n');
  return typeof cell === 'boolean' ? String(cell) : '';
};

export const joinMarks = (marks: readonly string[]): string => marks.join('');

export const splitMarks = (text: string): ReadonlySet<string> =>
  new Set(text.match(new RegExp(`.{${markLength}}`, 'g')));
