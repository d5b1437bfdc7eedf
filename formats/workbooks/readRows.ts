import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { textOrEmpty } from '../../model/objects.ts';
import { getShownItem } from '../../modelling/edits/shownItems.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { readList } from './cellText.ts';
import { attributeSheets, getAllColumns, type Column } from './columns.ts';
import { getObjectNames, objectLists } from './objectNames.ts';
import { splitPath, withoutPlace } from './fieldPaths.ts';
import { isNesting, markName, markNesting, markPath, markRow } from './rowMarks.ts';
import {
  findFieldsByPath,
  findFieldRow,
  getNamed,
  isNaming,
  listItemRows,
  writeRow,
  type ItemRow,
  type WorkbookSource,
} from './rows.ts';
import { longestCell, nameColumn, type Cell, type CellRow, type SheetRow } from './sheet.ts';
import { getSheetNames, type ModelSheet } from './sheetNames.ts';

/** Where something stands in a workbook, for the person to find it. */
export interface CellPlace {
  readonly sheet: string;
  readonly row: number;
  readonly column?: string;
  /** "J12" */
  readonly cell?: string;
}

export interface ReadRow {
  readonly number: number;
  readonly id: Id | undefined;
  /** For an object that the model doesn't have. */
  readonly newId?: Id;
  /** Of fields, and of what diagram views show. */
  readonly ownerId?: Id | undefined;
  /** What the cells call it, whether or not there is one. */
  readonly ownerName: string;
  /** The text of its name. Of fields, with the names of those around them. */
  readonly name: string;
  /** What the model has under this id. */
  readonly existing?: ItemRow | undefined;
  /** Those that say something else than the model does. Of a new item, all that aren't empty. */
  readonly changes: readonly ReadCell[];
  /** Those of the changes that are as they were written, so it is the model that has changed since. */
  readonly outdated: readonly ReadCell[];
  /**
   * Neither the person alone nor the model explains the changes. An earlier import of the same workbook may have
   * brought some, such as what belongs to a type that was typed in.
   */
  readonly isUnclear: boolean;
  /** Somebody has typed in this row what the entity is nested in, or what is nested in it. */
  readonly isNestingTyped: boolean;
}

/** Nobody has touched it, though the model says something else now. */
export const isAsWritten = ({ outdated, changes }: ReadRow): boolean =>
  outdated.length > 0 && outdated.length === changes.length;

export interface ReadingSource extends WorkbookSource {
  /** The marks of the workbook's rows when it was written. */
  readonly writtenRows?: ReadonlySet<string>;
}

export interface ReadCell {
  readonly column: Column;
  readonly index: number;
  readonly cell: Cell;
}

export interface SheetReader {
  readonly sheet: ModelSheet;
  /** @param knownId for a row that brings no id */
  readonly takeRow: (row: SheetRow, knownId?: Id) => ReadRow;
  /** What the model has under the names of a row: for those who threw the ids away. Several where names repeat. */
  readonly findNamesakes: (row: SheetRow) => readonly Id[];
  readonly locate: (row: Pick<ReadRow, 'number'>, cell?: Pick<ReadCell, 'column' | 'index'>) => CellPlace;
  readonly findColumn: (...keywords: readonly string[]) => Pick<ReadCell, 'column' | 'index'> | undefined;
  readonly unknownTitles: readonly string[];
}

/**
 * Reads the rows of a sheet against what the model would write there now. So nothing changes that a person hasn't
 * changed, whatever the cells of a value look like.
 * @param findOwner finds the item that a cell names by its id, or else by its name
 */
export const createSheetReader = (
  { writtenRows = new Set(), ...source }: ReadingSource,
  sheet: ModelSheet,
  titles: CellRow,
  findOwner: (id: string, name: string) => Id | undefined,
): SheetReader => {
  const known = new Map((getAllColumns(source.target).get(sheet) ?? []).map((column) => [toKey(column.title), column]));
  const keys = titles.map(toKey);
  const columns = keys.flatMap((key, index): readonly Placed[] => {
    const column = known.get(key);
    return column && keys.indexOf(key) === index ? [{ column, index }] : [];
  });
  const findColumn = (...keywords: readonly string[]) =>
    columns.find(({ column }) => keywords.includes(column.keyword));
  const [idColumn, nameColumnOfSheet] = [findColumn('id'), findColumn('name', 'collectionName', 'modelName')];
  const [ownerIdColumn, ownerNameColumn] = [findColumn('entityId'), findColumn('entityName')];
  const compared = columns.filter(({ column }) => !column.isIgnored && !rowKeywords.has(column.keyword));
  const writtenColumns = compared.map(({ column }) => column);
  const naming = new Set(writtenColumns.filter(isNaming));
  const nesting = compared.filter(({ column }) => isNesting(sheet, column.keyword));
  const findExisting = createFinder(source, sheet);
  // One has several rows, and its name tells it as well.
  const diagramViews = sheet === 'diagramViews' ? (source.model.diagramViews ?? []) : [];
  const diagramIds = new Map(diagramViews.map(({ name, id }) => [name, id] as const).toReversed());
  const textAt = (cells: CellRow, column: Placed | undefined): string => toText(cells[column?.index ?? -1]).trim();
  const wasCalled = (id: Id, steps: readonly string[]): boolean => writtenRows.has(markPath(id, steps));
  /** What the cell names was called so when the workbook was written, and is called otherwise now. */
  const isFormerName = (existing: ItemRow | undefined, column: Column, cell: Cell): boolean => {
    if (!existing || cell === null) return false;
    if (naming.has(column)) return writtenRows.has(markName(getNamed(existing.item, column), column.keyword, cell));
    const { path, parentId } = existing.placed ?? {};
    if (column.keyword !== 'name' || !path || !parentId) return false;
    if (withoutPlace(path) === withoutPlace(toText(cell))) return true;
    const steps = splitPath(toText(cell));
    return steps.at(-1) === splitPath(path).at(-1) && wasCalled(parentId, steps.slice(0, -1));
  };
  let holders: ReadonlyMap<Id, TreeItem> | undefined;
  /** Whoever deletes the columns of the owner, or that of its id where several share the name, still has the field's. */
  const findHolder = (fieldId: string, name: string): TreeItem | undefined => {
    if (!fieldId || ownerIdColumn || !attributeSheets.has(sheet)) return undefined;
    holders ??= new Map(
      [...listItemRows({ ...source, chosen: undefined }, sheet)].flatMap(({ item, owner }) =>
        owner ? [[item.id, owner] as const] : [],
      ),
    );
    const holder = holders.get(fieldId);
    return holder && (!ownerNameColumn || getName(holder) === name) ? holder : undefined;
  };
  const readOwner = (cells: CellRow) => {
    const ownerName = textAt(cells, ownerNameColumn) || textAt(cells, ownerIdColumn);
    const ownerId = findOwner(textAt(cells, ownerIdColumn), ownerName);
    const holder = ownerId ? undefined : findHolder(textAt(cells, idColumn), ownerName);
    return holder ? { ownerName: getName(holder), ownerId: holder.id } : { ownerName, ownerId };
  };

  return {
    sheet,
    findColumn,
    unknownTitles: titles
      .filter((title, index) => title !== null && !columns.some((column) => column.index === index))
      .map(toText),
    locate: ({ number }, cell) => ({
      sheet: getSheetNames(source.target)[sheet],
      row: number,
      ...(cell && { column: cell.column.title, cell: `${nameColumn(cell.index)}${number}` }),
    }),
    findNamesakes: ({ cells }) => {
      const [name, container] = [nameColumnOfSheet, findColumn('bucketId')].map((column) => textAt(cells, column));
      if (!name || textAt(cells, idColumn)) return [];
      const wasContainer = (id: Id): boolean => writtenRows.has(markName(id, 'entityName', container ?? ''));
      if (!attributeSheets.has(sheet)) return findObjectsByName(source.model, sheet, { name, container, wasContainer });
      const { ownerName, ownerId } = readOwner(cells);
      return ownerName && !ownerId ? [] : findFieldsByPath(source, sheet, { path: name, ownerId }, wasCalled);
    },
    takeRow: ({ number, cells }, knownId) => {
      const name = textAt(cells, nameColumnOfSheet);
      const ownId = textAt(cells, idColumn);
      const id = ownId || (knownId ?? diagramIds.get(name));
      const { ownerName, ownerId } = readOwner(cells);
      const existing = id ? findExisting(id, ownerId) : undefined;
      const written = existing && writeRow(source, writtenColumns, existing);
      const changes = compared.flatMap(({ column, index }, place): readonly ReadCell[] => {
        const cell = cells[index] ?? null;
        // A person may have typed the row for an earlier import, which gave the object what these cells don't say.
        if (existing && !ownId && (cell === null || cell === '')) return [];
        const own = written?.[place] ?? null;
        if (isSameCell(own, cell) || isFormerName(existing, column, cell)) return [];
        // The field that it leads to may have moved.
        if (column.keyword === 'refIdPath' && getLastStep(own) === getLastStep(cell)) return [];
        // A name of another model comes as it was there. Nobody types one that ends in blanks on purpose.
        const isTyped = column === nameColumnOfSheet?.column && typeof cell === 'string' && (existing || !id);
        const read = isTyped ? cell.trim() : cell;
        return isSameCell(own, read) ? [] : [{ column, index, cell: read }];
      });
      const present = changes.map(({ column }) => written?.[writtenColumns.indexOf(column)] ?? null);
      const explained = findOutdated({ writtenRows, titles, cells, changes, present });
      const isUnclear = existing !== undefined && explained === undefined && writtenRows.size > 0;
      const isNestingAsWritten = ({ column: { keyword }, index }: Placed): boolean =>
        existing !== undefined && writtenRows.has(markNesting(existing.item.id, keyword, cells[index] ?? null));
      const path = existing?.placed?.path;
      const isFormer = path !== undefined && !changes.some(({ column }) => column.keyword === 'name');
      return {
        number,
        id,
        ownerId,
        ownerName,
        name: isFormer ? path : name,
        existing,
        changes,
        outdated: changes.filter(
          (change) =>
            explained?.includes(change) || (isNesting(sheet, change.column.keyword) && isNestingAsWritten(change)),
        ),
        isUnclear,
        isNestingTyped: !nesting.every(isNestingAsWritten),
      };
    },
  };
};

interface ChangedRow {
  readonly writtenRows: ReadonlySet<string>;
  readonly titles: CellRow;
  readonly cells: CellRow;
  readonly changes: readonly ReadCell[];
  /** What the model says in the place of each change. */
  readonly present: CellRow;
}

/**
 * A person may have changed some cells of a row, and others the model. With the model's own words in the cells of the
 * person alone, the row is as it was written. Nothing comes where no choice of them explains it.
 */
const findOutdated = ({
  writtenRows,
  titles,
  cells,
  changes,
  present,
}: ChangedRow): readonly ReadCell[] | undefined => {
  const all = 2 ** changes.length - 1;
  const choices = changes.length <= 5 ? Array.from({ length: all + 1 }, (_, choice) => all - choice) : [all, 0];
  const isChosen = (choice: number, place: number): boolean => Math.floor(choice / 2 ** place) % 2 === 1;
  const edited = choices.find((choice) => {
    const before = [...cells];
    for (const [place, { index }] of changes.entries())
      if (isChosen(choice, place)) before[index] = present[place] ?? null;
    return writtenRows.has(markRow(titles, before));
  });
  return edited === undefined ? undefined : changes.filter((_, place) => !isChosen(edited, place));
};

interface Placed {
  readonly column: Column;
  readonly index: number;
}

/** They say which row it is, not what it holds. */
const rowKeywords: ReadonlySet<string> = new Set(['id', 'entityId', 'entityName']);

const toText = (cell: Cell | undefined): string =>
  cell === null || cell === undefined || typeof cell === 'object' ? '' : String(cell);

const getLastStep = (path: Cell): unknown => readList(toText(path)).at(-1);

const toKey = (title: Cell): string => toText(title).trim().toLowerCase();

/** Spreadsheets change line ends, cut long texts, keep fifteen digits of a number, and may take a text for one. */
export const isSameCell = (one: Cell, other: Cell): boolean => {
  if (one === other) return true;
  if (typeof one === 'boolean' || typeof other === 'boolean') return readFlag(one) === readFlag(other);
  const [left, right] = [toComparable(one), toComparable(other)];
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

interface ObjectOfRow {
  readonly name: string;
  readonly container: string | undefined;
  /** Whether the container with this id was called so when the workbook was written. */
  readonly wasContainer: (id: Id) => boolean;
}

const findObjectsByName = (
  model: Model,
  sheet: ModelSheet,
  { name, container, wasContainer }: ObjectOfRow,
): readonly Id[] => {
  const list = objectLists[sheet];
  if (!list) return [];
  const { byName } = getObjectNames(model, list);
  const called = byName.get(name) ?? [];
  const objects = indexById<TreeItem>(model[list]);
  const own =
    byName.get(`${container}/${name}`) ??
    called.filter((id) => wasContainer(textOrEmpty(objects.get(id)?.['bucketId'])));
  const isCalled = (id: Id): boolean => {
    const object = objects.get(id);
    return object !== undefined && getName(getShownItem(model, object)) === name;
  };
  // In another container, only one that has the name alone can have come from elsewhere.
  return (own.length > 0 ? own : container && called.length > 1 ? [] : called).filter(isCalled);
};

/** The row that an object, or a field of its owner, has in a sheet. */
export const createFinder = (
  source: WorkbookSource,
  sheet: ModelSheet,
): ((id: Id, ownerId: Id | undefined) => ItemRow | undefined) => {
  if (attributeSheets.has(sheet)) return (id, ownerId) => findFieldRow(source, sheet, { id, ownerId });

  const rows = new Map<Id, ItemRow>();
  for (const row of listItemRows({ ...source, chosen: undefined }, sheet)) {
    const { item, owner } = row;
    if (!rows.has(item.id)) rows.set(item.id, { item });
    if (owner) rows.set(`${item.id}/${owner.id}`, row);
  }
  return (id, ownerId) => rows.get(`${id}/${ownerId ?? ''}`) ?? rows.get(id);
};
