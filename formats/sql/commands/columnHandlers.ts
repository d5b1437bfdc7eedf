/*
 * Carries out the commands that add, change, rename, replace or remove the columns of a script's
 * tables. Where needed, a handler first gives the column a row of its own, then updates the keys,
 * indexes and expressions that refer to it, and finally replaces the rows through `changeRows`,
 * which puts a new object in `table.current`. References go before rows, because they are resolved
 * against rows that still have the old name. A rename to a name that is already there leaves the
 * references alone and at most notes the old name as a former one.
 */
import type { DdlProperties, ParsedRow } from '../parsedDdl.ts';
import { isRecord, listRows, omit, pick } from '../../../model/objects.ts';
import { findNames, quoteLike, replaceNames } from '../writing/expressions.ts';
import { removePrimaryKey } from './columnKeys.ts';
import type { InTable } from './commands.ts';
import { findInheritedColumn } from './inheritedColumns.ts';
import { isSameName } from './namedObjects.ts';
import { withoutColumnOfQuery, withOwnRow } from './queryColumns.ts';
import { findColumn } from './relationships.ts';
import {
  type CommandOf,
  findTableToChange,
  getColumnsOfIndex,
  type Handlers,
  nameOf,
  removeMembers,
  type Script,
} from './script.ts';
import { withTypeOfScript } from './typeHandlers.ts';

export const columnHandlers = {
  // With IF NOT EXISTS an existing column stays as it is, and without it the database refuses the statement.
  addColumn: (script, command) => {
    // Partition columns stay behind the new one: adding `b` to `a, p`, where `p` is the partition
    // column, gives `a, b, p`. Without the flag the new column comes last, unless it names its own
    // place.
    const isBehind = command.isBeforePartitions ? isPartitionColumn(script, command) : () => false;
    changeRows(script, command, (rows) =>
      rows.some((row) => hasName(row, command.data.name))
        ? rows
        : moveToItsPlace([
            ...rows.filter((row) => !isBehind(row)),
            withTypeOfScript(script, command.data),
            ...rows.filter(isBehind),
          ]),
    );
  },
  // A column of a query gets its row first, then an inherited one, so that `changeRow` has
  // something to merge the new properties into. If neither step finds the column, the rows stay as
  // they are.
  modifyColumn: (script, command) => {
    const { columnName, data } = command;
    addOwnRow(script, command);
    addInheritedColumn(script, command);
    // A new type drops the length, scale and the like of the old one, which the new data may not
    // mention: a text of length 50 that becomes an integer must not keep the 50. Without a new
    // type they stay.
    changeRow(script, command, (row) => ({ ...('type' in data ? omit(row, typeKeywords) : row), ...data }));

    // A view is looked for only if no table has the name. Of the change it takes just the
    // description, kept by the column's name in lower case.
    const view = script.tablesByName.find(nameOf(command)) ? undefined : script.viewsByName.find(nameOf(command));
    if (!view || !('description' in data)) return;
    const columnDescriptions = { ...view.current.columnDescriptions, [columnName.toLowerCase()]: data['description'] };
    view.current = { ...view.current, columnDescriptions };
  },
  replaceColumn: (script, command) => {
    addOwnRow(script, command);
    // The same name as before is fine here, since `isNameTaken` passes over the column itself.
    const renaming = { ...command, newName: command.data.name };
    if (isNameTaken(script, renaming)) return noteFormerName(script, renaming);
    // Must come before the rows change: it finds the column by its old name, and leaves that name
    // in the row for the lookup below.
    renameColumnUses(script, renaming);
    changeRows(script, command, (rows) => {
      const found = findColumn(rows, command.columnName);
      // The new definition replaces the old one entirely. Only the id is carried over, and the old
      // names go to `formerNames`, so that the column can still be recognized as the same one.
      return moveToItsPlace(
        rows.map((row) =>
          row === found ? { ...command.data, ...pick(row, ['id']), formerNames: getAllNames(row) } : row,
        ),
      );
    });
  },
  replaceColumns: (script, command) => {
    // The partition columns are determined before the rows are replaced, and follow the new
    // columns in their earlier order.
    const isKept = isPartitionColumn(script, command);
    changeRows(script, command, (rows) => [...command.data, ...rows.filter(isKept)]);
  },
  renameColumn: (script, command) => {
    addOwnRow(script, command);
    if (isNameTaken(script, command)) return noteFormerName(script, command);
    renameColumnUses(script, command);
    changeRow(script, command, (row) => ({ ...row, name: command.newName, formerNames: getAllNames(row) }));
  },
  removeColumn: (script, command) => {
    addOwnRow(script, command);
    // Goes first, because it looks the column up in the rows and does nothing once the row is
    // gone.
    removeWhatNeeds(script, command);
    changeRows(script, command, (rows) => {
      const found = findColumn(rows, command.columnName);
      return found ? withoutColumnOfQuery(rows, found).filter((row) => row !== found) : rows;
    });
  },
} satisfies Partial<Handlers>;

/** Changes of a column need a row of its own, which those of a query don't have yet. */
const addOwnRow = (script: Script, place: InTable & { readonly columnName: string }): void => {
  // Rows are replaced only if `withOwnRow` returns some; otherwise the table stays untouched.
  const table = script.tablesByName.find(nameOf(place));
  const rows = table && withOwnRow(table.current.tableContent.rows, place.columnName);
  if (rows) table.current = { ...table.current, tableContent: { rows } };
};

/** Changes a column that the table only inherits. It becomes the table's own, with everything else as in the parent. */
const addInheritedColumn = (script: Script, command: CommandOf<'modifyColumn'>): void => {
  const table = script.tablesByName.find(nameOf(command));
  const { columnName } = command;
  if (!table || findColumn(table.current.tableContent.rows, columnName)) return;
  const inherited = findInheritedColumn(script, table.current, columnName);
  // The empty row is enough, since `modifyColumn` merges its data into it right after this.
  if (inherited) return changeRows(script, command, (rows) => [...rows, { name: inherited.name, type: '' }]);
  const message = `A change of "${table.current.tableName}.${columnName}" is left out: the script doesn't create that column.`;
  script.warnings.push({ message, skipped: 'change' });
};

const isPartitionColumn = (script: Script, place: InTable): ((row: ParsedRow) => boolean) => {
  // The key may be a single name or a list, which `flat` makes alike: `dt` and `[dt]` both give
  // `[dt]`. A table that isn't found has no partition columns.
  const { compositePartitionKey = [] } = script.tablesByName.find(nameOf(place))?.current.data ?? {};
  return ({ name }) => [compositePartitionKey].flat().includes(name);
};

/** The database refuses that name. So it has changed before, and the model knows that from a newer dump. */
const isNameTaken = (script: Script, command: Omit<CommandOf<'renameColumn'>, 'type'>): boolean => {
  const rows = script.tablesByName.find(nameOf(command))?.current.tableContent.rows ?? [];
  // The column itself doesn't count, so that a rename that changes just the spelling of its name
  // still goes ahead.
  return rows.some((row) => hasName(row, command.newName) && row !== findColumn(rows, command.columnName));
};

/** A dump that comes with its migrations has their results already. */
const noteFormerName = (script: Script, command: Omit<CommandOf<'renameColumn'>, 'type'>): void => {
  const { columnName, newName } = command;
  const rows = script.tablesByName.find(nameOf(command))?.current.tableContent.rows ?? [];
  // If the old name still has a column, the two are different columns, and nothing is noted.
  // Otherwise renaming `a` to `b` in a table that has just `b` adds `a` to the former names of
  // `b`.
  if (findColumn(rows, columnName)) return;
  const note = (row: ParsedRow): ParsedRow => ({ ...row, formerNames: [...(row.formerNames ?? []), columnName] });
  changeRow(script, { ...command, columnName: newName }, note);
};

/** The model has its columns from a dump, which may write them in capitals. */
const hasName = ({ id, name }: ParsedRow, wanted: string): boolean => (id ? isSameName(name, wanted) : name === wanted);

/** Renames a column in keys and indexes, and in expressions that use it, since another column may get its old name. */
const renameColumnUses = (
  script: Script,
  { columnName, newName, ...place }: Omit<CommandOf<'renameColumn'>, 'type'>,
): void => {
  // The lookups below use these rows even after `table.current` is replaced, so names keep
  // resolving to the same row object.
  const table = script.tablesByName.find(nameOf(place));
  const rows = table?.current.tableContent.rows ?? [];
  const column = findColumn(rows, columnName);
  if (!table || !column) return;

  // Resolves the name to a row rather than comparing text, so a reference is renamed whenever
  // `findColumn` takes it for this column, however it is spelled.
  const rename = (name: string): string => (findColumn(rows, name) === column ? newName : name);
  // A list names its columns as plain strings or as objects with a name, such as those of an
  // index. Other parts pass through unchanged.
  const renameEach = (part: unknown): unknown => {
    if (typeof part === 'string') return rename(part);
    return isRecord(part) && typeof part['name'] === 'string' ? { ...part, name: rename(part['name']) } : part;
  };
  // Walks down through nested properties; the keyword decides what a value means. Renaming `a` to
  // `c` in `primaryKey: [{ compositePrimaryKey: ['a', 'b'] }]` first enters the item, as
  // `primaryKey` is no list of columns, and then turns the inner list into `['c', 'b']`.
  const renameIn = (keyword: string, value: unknown): unknown => {
    if (Array.isArray(value)) {
      return value.map((part) =>
        columnLists.has(keyword) ? renameEach(part) : isRecord(part) ? renameInItem(part) : part,
      );
    }
    if (isRecord(value)) return renameInItem(value);
    if (!expressions.has(keyword) || typeof value !== 'string') return value;
    return replaceNames(value, (name) => (isSameName(name, columnName) ? quoteLike(value, newName) : undefined));
  };
  const renameInItem = <Item extends object>(item: Item): Item =>
    Object.fromEntries(Object.entries(item).map(([keyword, value]) => [keyword, renameIn(keyword, value)])) as Item;
  // Rows are searched too, since they can hold expressions of their own. Their `name` is in
  // neither set of keywords, so the column's own row keeps its old name until the caller changes
  // it.
  table.current = {
    ...table.current,
    data: renameInItem(table.current.data),
    tableContent: { rows: rows.map(renameInItem) },
  };
  for (const indexed of table.indexes) indexed.index = renameInItem(indexed.index);
  // Goes through the relationships of the whole script, because foreign keys of other tables may
  // refer to this column as their parent.
  for (const related of script.relationships) {
    const { childFields, parentFields } = related.relationship;
    if (related.child === table)
      related.relationship = { ...related.relationship, childFields: childFields.map(rename) };
    // A table that refers to itself is both child and parent. The relationship is read again here,
    // so that the child fields renamed just above aren't lost.
    if (related.parent === table && parentFields)
      related.relationship = { ...related.relationship, parentFields: parentFields.map(rename) };
  }
};

/** Removes all keys and indexes that use the column. With fewer columns, they would refuse valid rows. */
const removeWhatNeeds = (script: Script, command: CommandOf<'removeColumn'>): void => {
  const table = script.tablesByName.find(nameOf(command));
  const column = table && findColumn(table.current.tableContent.rows, command.columnName);
  if (!column) return;

  // Taken before `removePrimaryKey`, which may put new objects in place of rows. `isGone` compares
  // by identity and needs the rows that `column` came from.
  const { rows } = table.current.tableContent;
  const isGone = (name: unknown) => findColumn(rows, String(name)) === column;
  // With `shrinksKeys` all lists count as kept, so keys and indexes stay. Checks and foreign keys
  // of the column are removed even then, as they don't ask this.
  const isKept = (names: readonly unknown[]) => command.shrinksKeys || !names.some(isGone);
  if (table.current.data.primaryKey?.some((key) => !isKept(key.compositePrimaryKey))) removePrimaryKey(table);
  // Read only now, because `removePrimaryKey` has replaced `table.current`. Older data would bring
  // the primary key back.
  const { data } = table.current;
  const { uniqueKey, chkConstr } = data;
  const isChecked = ({ constrExpression }: DdlProperties) =>
    findNames(String(constrExpression)).has(column.name.toLowerCase());
  table.current = {
    ...table.current,
    data: {
      ...data,
      ...(uniqueKey && { uniqueKey: uniqueKey.filter((key) => isKept(key.compositeUniqueKey)) }),
      ...(chkConstr && { chkConstr: chkConstr.filter((check) => !isChecked(check)) }),
      ...('Indxs' in data && { Indxs: listRows(data['Indxs']).filter((index) => isKept(getColumnsOfIndex(index))) }),
    },
  };
  // A foreign key is held by its table and by the script, so it has to leave both.
  removeMembers({ own: table.relationships, all: script.relationships }, ({ relationship }) =>
    relationship.childFields.some(isGone),
  );
  removeMembers({ own: table.indexes, all: script.indexes }, ({ index }) => !isKept(getColumnsOfIndex(index.data)));
};

/** Keywords under which keys, indexes and partitions name their columns. */
const columnLists: ReadonlySet<string> = new Set([
  'compositePrimaryKey',
  'compositeUniqueKey',
  'descending',
  'columns',
  'indxKey',
  'include',
  'indexInclude',
  'indxInclude',
  'indxIncludeKey',
  'partitionKey',
  'compositePartitionKey',
  'compositeClusteringKey',
  'sortedByKey',
  'skewedby',
  'distKey',
  'sortKey',
]);

/**
 * Keywords whose text is an expression, in which a rename looks for the column. Other text, such
 * as a description, may contain the same word by chance and stays as it is.
 */
const expressions: ReadonlySet<string> = new Set(['constrExpression', 'expression', 'where', 'indxFilterExpression']);

/** Keywords that are written with a type, and are removed with it. */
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

/** Moves a column behind the one that it names by AFTER. For FIRST that name is empty. */
const moveToItsPlace = (rows: readonly ParsedRow[]): readonly ParsedRow[] => {
  // Takes the first row that asks for a place; without one the order stays.
  const moved = rows.find((row) => 'placeAfter' in row);
  if (!moved) return rows;
  // The place is counted without the moved row: in `a, b, c`, where `c` goes after `a`, the others
  // are `a, b`, the place is 1, and the result is `a, c, b`.
  const others = rows.filter((row) => row !== moved);
  const name = String(moved['placeAfter']);
  const before = findColumn(others, name);
  // A column that comes from a query has no place yet.
  const place = before ? others.indexOf(before) + 1 : name ? others.length : 0;
  // The request is dropped once met, or the next added column would find this row and move it
  // again.
  return others.toSpliced(place, 0, omit(moved, ['placeAfter']));
};

/**
 * The oldest name comes first: `a` renamed to `b` and then to `c` has the former names `a, b`.
 */
const getAllNames = ({ name, formerNames = [] }: ParsedRow): readonly string[] => [...formerNames, name];

const changeRow = (
  script: Script,
  place: InTable & { readonly columnName: string },
  change: (row: ParsedRow) => ParsedRow,
): void =>
  changeRows(script, place, (rows) => {
    // Compares the row itself and not its name, so at most one row changes. If none is found, the
    // rows keep their content.
    const found = findColumn(rows, place.columnName);
    return rows.map((row) => (row === found ? change(row) : row));
  });

export const changeRows = (
  script: Script,
  place: InTable,
  change: (rows: readonly ParsedRow[]) => readonly ParsedRow[],
): void => {
  // Without a table `change` isn't called. Otherwise it gets the current rows and must return the
  // full new list, not just the changed ones.
  const table = findTableToChange(script, place);
  if (table) table.current = { ...table.current, tableContent: { rows: change(table.current.tableContent.rows) } };
};
