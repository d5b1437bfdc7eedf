import type { ParsedRow } from '../parsedDdl.ts';
import { omit } from '../../../model/objects.ts';
import type { InTable } from './commands.ts';
import { findColumn } from './relationships.ts';
import { findTableToChange, type Handlers, nameOf, type Script } from './script.ts';

export const columnHandlers = {
  // With IF NOT EXISTS the column stays as it is, and without it the database refuses.
  addColumn: (script, command) =>
    changeRows(script, command, (rows) =>
      rows.some(({ name }) => name === command.data.name) ? rows : moveToItsPlace([...rows, command.data]),
    ),
  modifyColumn: (script, command) => {
    const { columnName, data } = command;
    changeRow(script, command, (row) => ({ ...('type' in data ? omit(row, typeKeywords) : row), ...data }));

    const view = script.tablesByName.find(nameOf(command)) ? undefined : script.viewsByName.find(nameOf(command));
    if (!view || !('description' in data)) return;
    const columnDescriptions = { ...view.current.columnDescriptions, [columnName.toLowerCase()]: data['description'] };
    view.current = { ...view.current, columnDescriptions };
  },
  replaceColumn: (script, command) =>
    changeRows(script, command, (rows) => {
      const found = findColumn(rows, command.columnName);
      return moveToItsPlace(
        rows.map((row) => (row === found ? { ...command.data, formerNames: getAllNames(row) } : row)),
      );
    }),
  renameColumn: (script, command) =>
    changeRow(script, command, (row) => ({ ...row, name: command.newName, formerNames: getAllNames(row) })),
  removeColumn: (script, command) => changeRow(script, command, () => undefined),
} satisfies Partial<Handlers>;

/** What is written together with a type, and so ends with it. */
export const typeKeywords = [
  'mode',
  'subtype',
  'length',
  'maxLength',
  'hasMaxLength',
  'lengthSemantics',
  'size',
  'precision',
  'scale',
  'timePrecision',
  'fractSecPrecision',
  'timezone',
  'withTimeZone',
  'localTimeZone',
  'intervalOptions',
  'dimension',
  'typeModifier',
  'srid',
];

/** The column that says AFTER another. For FIRST that name is empty. */
const moveToItsPlace = (rows: readonly ParsedRow[]): readonly ParsedRow[] => {
  const moved = rows.find((row) => 'placeAfter' in row);
  if (!moved) return rows;
  const others = rows.filter((row) => row !== moved);
  const before = findColumn(others, String(moved['placeAfter']));
  return others.toSpliced(before ? others.indexOf(before) + 1 : 0, 0, omit(moved, ['placeAfter']));
};

const getAllNames = ({ name, formerNames = [] }: ParsedRow): readonly string[] => [...formerNames, name];

const changeRow = (
  script: Script,
  place: InTable & { readonly columnName: string },
  change: (row: ParsedRow) => ParsedRow | undefined,
): void =>
  changeRows(script, place, (rows) => {
    const found = findColumn(rows, place.columnName);
    return rows.flatMap((row) => (row === found ? (change(row) ?? []) : row));
  });

export const changeRows = (
  script: Script,
  place: InTable,
  change: (rows: readonly ParsedRow[]) => readonly ParsedRow[],
): void => {
  const table = findTableToChange(script, place);
  if (table) table.current = { ...table.current, tableContent: { rows: change(table.current.tableContent.rows) } };
};
