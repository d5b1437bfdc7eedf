import { indexRows, type FieldRows } from './fieldRows.ts';

/**
 * Returns the name of a row for its tooltip and while it is dragged. Items of arrays have no name, so their whole path
 * is used: "address.lines[0]".
 */
export const getRowText = (list: FieldRows, index: number): string => {
  const row = list.rows[index];
  const { name, type } = list.getTexts(index);
  if (!row?.field.arrayItem) return `${name}   ${type}`;

  const above = row.path.slice(1, -1).flatMap((id) => {
    const place = indexRows(list.rows).get(id);
    return place === undefined ? [] : [list.getTexts(place).name];
  });
  return `${above.join('.')}[${row.serialNumber}]   ${type}`;
};
