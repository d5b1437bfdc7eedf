import { getText } from '../../config/texts/getText.ts';
import type { CellMessage } from './applying.ts';

/** `Table columns, row 12, column "Length" (J12): "abc" is no number` */
export const describeCell = ({ place: { sheet, row, column, cell }, message }: CellMessage): string =>
  column && cell
    ? getText(undefined, 'WORKBOOKS___CELL', { sheet, row, column, cell, message })
    : getText(undefined, 'WORKBOOKS___ROW', { sheet, row, message });
