import { getText } from '../../config/texts/getText.ts';
import type { CellMessage } from './applying.ts';

/** `Table columns, row 12, column "Length" (J12): "abc" is no number` */
export const describeCell = ({ place: { sheet, row, column, cell }, message }: CellMessage): string =>
  column && cell
    ? getText('WORKBOOKS___CELL', { sheet, row, column, cell, message })
    : getText('WORKBOOKS___ROW', { sheet, row, message });

/** A message that applies to many cells of a column is only shown once, with the first of them. */
export const describeCells = (messages: readonly CellMessage[]): readonly string[] => {
  const keyOf = ({ place: { sheet, column }, message }: CellMessage): string =>
    JSON.stringify([sheet, column, message]);
  return [...Map.groupBy(messages, keyOf).values()].flatMap(([first, ...others]) => {
    if (!first) return [];
    const text = describeCell(first);
    if (others.length === 0) return text;
    const rows = others.slice(0, shownRows).map(({ place }) => place.row);
    const shown = others.length > shownRows ? `${rows.join(', ')}, …` : rows.join(', ');
    return getText('WORKBOOKS___REPEATED', { text, count: others.length, rows: shown });
  });
};

const shownRows = 5;
