import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { textOrEmpty } from '../../model/objects.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { readList } from './cellText.ts';
import { attributeSheets, getAllColumns, type Column } from './columns.ts';
import { joinPath, splitPath } from './fieldPaths.ts';
import { findObjectsByName } from './objectNames.ts';
import { readLastImport, type LastImport } from './lastImport.ts';
import { createPresentFinder, hasTypedOwner } from './presentItems.ts';
import { hashCells, markName, markPath } from './rowMarks.ts';
import { findFieldsByPath, listItemRows, writeRow, type ItemRow, type WorkbookSource } from './rows.ts';
import { isSameCell, nameColumn, toText, type Cell, type CellRow, type SheetRow } from './sheet.ts';
import { getSheetNames, type ModelSheet } from './sheetNames.ts';
import { findHistory, isFormerName } from './untouchedCells.ts';
import { wasWritten, type WrittenCells } from './writtenCells.ts';

/** A place in a workbook, for messages. */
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
  /** The new id of an object that the model doesn't have. */
  readonly newId?: Id;
  /** For fields and members of diagram views: the id of their owner. */
  readonly ownerId?: Id | undefined;
  /** The owner's id in the cells, even if it doesn't exist. */
  readonly givenOwnerId?: Id | undefined;
  /** The owner's name in the cells, even if it doesn't exist. */
  readonly ownerName: string;
  /** The name in the cells. For fields, their whole path. */
  readonly name: string;
  /** Whether it still has the name, and the container, that it was written with. */
  readonly hasItsName: boolean;
  /** The item of the model with this id. */
  readonly existing?: ItemRow | undefined;
  /** The cells that a person has changed. For new items, all cells that aren't empty. */
  readonly changes: readonly ReadCell[];
  /** Changed cells whose value has changed in the model, too. They have no effect. */
  readonly conflicts: readonly ReadCell[];
  /** Changed cells of columns that only show what other sheets determine. */
  readonly ignored: readonly ReadCell[];
  /** Unchanged cells whose value has changed in the model since. */
  readonly outdated: readonly ReadCell[];
  /** Whether nobody has changed any of its cells. */
  readonly isAsWritten: boolean;
  /** Whether a person has changed what the row belongs to. */
  readonly hasTypedOwner: boolean;
  /** Whether the model had its item when the workbook was written, and has removed it since. */
  readonly isGone: boolean;
  /** All of its cells, unless nobody has changed any. */
  readonly cells?: CellRow;
  /** The marks of a row without an id, by which the next import finds the object that is made of it. */
  readonly typedAs: readonly string[];
  /** Whether it has the id of the row that it was copied from, and an earlier import has made another object of it. */
  readonly wasCopied: boolean;
}

export interface ReadingSource extends WorkbookSource {
  /** The marks of the workbook's rows when it was written. */
  readonly writtenRows?: ReadonlySet<string>;
  readonly writtenCells?: WrittenCells;
  /** What was noted on the workbook's items, by their ids. */
  readonly notes?: Readonly<Record<Id, unknown>>;
  /** Whether the model is created from the workbook. */
  readonly isNew?: boolean;
  /** By `identifyWorkbook`. Without it, the model doesn't note what was imported. */
  readonly workbook?: string | undefined;
  /** Whether a changed cell has an effect even if its value has changed in the model, too. */
  readonly isWorkbookRight?: boolean;
  /** Whether nobody can be asked about conflicts, so that the next import has them again. */
  readonly isUnattended?: boolean;
}

/** A column with its place in a sheet. */
export interface PlacedColumn {
  readonly column: Column;
  readonly index: number;
}

export interface ReadCell extends PlacedColumn {
  readonly cell: Cell;
  /** The cell as it would be written for the model now. */
  readonly present?: Cell;
}

export interface SheetReader {
  readonly sheet: ModelSheet;
  readonly columns: readonly PlacedColumn[];
  /** @param knownId the id for a row that has none */
  readonly readRow: (row: SheetRow, knownId?: Id) => ReadRow;
  /**
   * The ids of the model's items that a row without an id may mean: by its names, several if these are repeated, or
   * what an earlier import has made of the row before it was renamed.
   */
  readonly findMeant: (row: SheetRow) => readonly Id[];
  readonly locate: (row: Pick<ReadRow, 'number'>, cell?: PlacedColumn) => CellPlace;
  readonly findColumn: (...keywords: readonly string[]) => PlacedColumn | undefined;
  readonly unknownTitles: readonly string[];
}

/** Finds the item that a row belongs to by its id, or else by its name. */
type FindOwner = (id: string, name: string) => Id | undefined;

/**
 * Creates a reader that compares the rows of a sheet with those that would be written for the model now. So only a
 * person's changes have an effect, however the cells of a value look.
 */
export const createSheetReader = (
  given: ReadingSource,
  sheet: ModelSheet,
  titles: CellRow,
  findOwner: FindOwner,
): SheetReader => {
  const { isNew, isWorkbookRight } = given;
  const written = placeColumns(given, sheet, titles);
  const { source, writtenRows, columns, findColumn, ownName } = written;
  const shownOnly = { ...written, compared: columns.filter(({ column }) => column.isIgnored) };
  const idColumn = findColumn('id');
  const ownerColumn = findColumn('entityId');
  const containerColumn = findColumn('bucketId');
  const names = [ownName, containerColumn].filter((column) => column !== undefined);
  const readOwner = createOwnerReader(written, findOwner);
  const findPresent = createPresentFinder(written, isNew);
  // A diagram view has several rows, and can also be found by its name.
  const diagramViews = sheet === 'diagramViews' ? (source.model.diagramViews ?? []) : [];
  const diagramIds = new Map(diagramViews.map(({ name, id }) => [name, id] as const).toReversed());
  const markTyped = createTypedRowMarker(written);
  const findMade = (typedAs = ''): Id | undefined => textOrEmpty(written.lastImport?.typedRows[typedAs]) || undefined;

  const findNamesakes = (cells: CellRow, name: string): readonly Id[] => {
    if (attributeSheets.has(sheet)) {
      const { ownerName, ownerId } = readOwner(cells);
      const wasCalled = (id: Id, steps: readonly string[]): boolean => writtenRows.has(markPath(id, steps));
      return ownerName && !ownerId ? [] : findFieldsByPath(source, sheet, { path: name, ownerId }, wasCalled);
    }
    const container = textAt(cells, containerColumn);
    const wasContainer = (id: Id): boolean => writtenRows.has(markName(id, 'entityName', container));
    const hasRow = (id: Id): boolean => wasWritten(written.writtenCells, { sheet, id, ownerId: undefined });
    return findObjectsByName(source.model, sheet, { name, container, wasContainer, hasRow });
  };

  return {
    sheet,
    columns,
    findColumn,
    unknownTitles: titles
      .filter((title, index) => title !== null && !columns.some((column) => column.index === index))
      .map(toText),
    locate: ({ number }, cell) => ({
      sheet: getSheetNames(source.target)[sheet],
      row: number,
      ...(cell && { column: cell.column.title, cell: `${nameColumn(cell.index)}${number}` }),
    }),
    findMeant: (row) => {
      const { cells } = row;
      const name = textAt(cells, ownName);
      const [byName, byContent] = markTyped(row);
      if (!name || textAt(cells, idColumn) || findMade(byName)) return [];
      const renamed = findMade(byContent);
      return [...(renamed ? [renamed] : []), ...findNamesakes(cells, name)];
    },
    readRow: ({ number, cells }, knownId) => {
      const ownId = textAt(cells, idColumn);
      const name = textAt(cells, ownName);
      const typedAs = markTyped({ number, cells });
      const id = ownId || (knownId ?? findMade(typedAs[0]) ?? diagramIds.get(name));
      const named = readOwner(cells);
      const givenOwnerId = textAt(cells, ownerColumn) || named.ownerId;
      const { existing, isGone } = findPresent({ cells, id, ownerId: givenOwnerId, namedOwnerId: named.ownerId });
      const ofRow = { cells, existing, id, ownerId: givenOwnerId };
      const itsCells = { cells, existing, id, isFoundByName: !ownId };
      const said = listChanges(written, itsCells);
      const { isUntouched, isKnown, isOutdated } = findHistory(written, ofRow);
      const { placed, owner } = existing ?? {};
      const isMoved = placed && owner?.id !== named.ownerId;
      // Unchanged cells have no effect, whatever has happened to the model since then.
      const typed = existing && !isNew ? said.filter((each) => !isUntouched(each)) : said;
      const conflicts = isNew || isWorkbookRight ? [] : findConflicts(typed, isOutdated);
      const changes = typed.filter((each) => !conflicts.includes(each));
      const isAsWritten = columns.every(isUntouched);
      const renamed = changes.find(({ column }) => column.keyword === 'name');
      const path = placed?.path;
      return {
        number,
        // What was made of a typed row and is gone has no row any more, so this one makes another.
        id: ownId || existing || isAsWritten ? id : undefined,
        ...(isMoved ? { ownerId: owner?.id, ownerName: owner ? getName(owner) : '' } : named),
        givenOwnerId,
        name: path && renamed ? placeName(name, path, (each) => isKnown(renamed, each)) : (path ?? name),
        hasItsName: names.every(
          (each) => isUntouched(each) || (existing && !typed.some(({ index }) => index === each.index)),
        ),
        existing,
        changes,
        conflicts,
        ignored: isAsWritten || isNew ? [] : listChanges(shownOnly, itsCells).filter((each) => !isUntouched(each)),
        outdated: said.filter((each) => isUntouched(each) && (!existing || isOutdated(each))),
        isAsWritten,
        hasTypedOwner: !isAsWritten && hasTypedOwner(written, ofRow, named.ownerId),
        isGone,
        ...(!isAsWritten && { cells }),
        typedAs: ownId ? [] : typedAs,
        wasCopied: ownId !== '' && findMade(typedAs[0]) !== undefined,
      };
    },
  };
};

/** The path of a field. Where only its last step was typed, the field stays below its present parent. */
const placeName = (name: string, present: string, isKnown: (path: string) => boolean): string => {
  const [typed, steps] = [name, present].map(splitPath) as [readonly string[], readonly string[]];
  const hasSameParent = isKnown(joinPath([...typed.slice(0, -1), ...steps.slice(-1)]));
  return hasSameParent ? joinPath([...steps.slice(0, -1), ...typed.slice(-1)]) : name;
};

/** Cells that tell one thing together are kept together, too. */
const findConflicts = (changes: readonly ReadCell[], isOutdated: (cell: ReadCell) => boolean): readonly ReadCell[] => {
  const found = changes.filter(isOutdated);
  if (found.length === 0) return found;
  const groups = togetherKeywords.filter((group) => found.some(({ column }) => group.includes(column.keyword)));
  return changes.filter((each) => found.includes(each) || groups.some((group) => group.includes(each.column.keyword)));
};

const togetherKeywords: readonly (readonly string[])[] = [
  ['parentCollection', 'parentField', 'childCollection', 'childField'],
  ['type', '$ref', 'refIdPath', 'refType'],
];

/**
 * Marks a row by its names, and one without an id also by all that it says beside its own name below the last row with
 * an id. So it is also known after it was renamed. Several rows may be alike.
 */
const createTypedRowMarker = ({ sheet, columns, findColumn, ownName }: WrittenSheet) => {
  const around = ['entityId', 'entityName', 'bucketId'].map((keyword) => findColumn(keyword));
  const others = columns.filter((column) => column !== ownName && column.column.keyword !== 'code');
  const counts = new Map<string, number>();
  const mark = (...texts: CellRow): string => {
    const key = texts.join('\0');
    const count = counts.get(key) ?? 0;
    counts.set(key, count + 1);
    return hashCells([sheet, ...texts, count]);
  };
  // A copied row is read again without its id, and keeps its marks.
  const known = new Map<number, { readonly above: Id; readonly byName: string; byContent?: string }>();
  let above = '';
  return ({ number, cells }: SheetRow): readonly string[] => {
    const id = textAt(cells, findColumn('id'));
    const marks = known.get(number) ?? {
      above,
      byName: mark(id, ...[ownName, ...around].map((column) => textAt(cells, column))),
    };
    known.set(number, marks);
    if (id) above = id;
    if (id) return [marks.byName];
    marks.byContent ??= mark(marks.above, ...others.map(({ index }) => cells[index] ?? null));
    return [marks.byName, marks.byContent];
  };
};

/** A sheet of a workbook, and the model that its rows are compared with. */
export interface WrittenSheet extends Pick<SheetReader, 'sheet' | 'findColumn'> {
  readonly source: WorkbookSource;
  readonly writtenRows: ReadonlySet<string>;
  readonly writtenCells: WrittenCells | undefined;
  readonly lastImport: LastImport | undefined;
  readonly titles: CellRow;
  readonly columns: readonly PlacedColumn[];
  /** The columns with an item's values, without those that only identify it. */
  readonly compared: readonly PlacedColumn[];
  /** The column with the item's own name. */
  readonly ownName: PlacedColumn | undefined;
}

/** If titles are repeated, the first one counts. */
const placeColumns = (
  { writtenRows = new Set(), writtenCells, workbook, ...source }: ReadingSource,
  sheet: ModelSheet,
  titles: CellRow,
): WrittenSheet => {
  const all = getAllColumns(source.target).get(sheet) ?? [];
  // Of columns with the same former title, the first one counts, too.
  const former = all.flatMap(listFormerTitles).toReversed();
  const known = new Map([...former, ...all.map((each) => [toKey(each.title), each] as const)]);
  const keys = titles.map(toKey);
  const columns = keys.flatMap((key, index): readonly PlacedColumn[] => {
    const column = known.get(key);
    return column && keys.indexOf(key) === index ? [{ column, index }] : [];
  });
  const compared = columns.filter(({ column }) => !column.isIgnored && !rowKeywords.has(column.keyword));
  const findColumn: SheetReader['findColumn'] = (...keywords) =>
    columns.find(({ column }) => keywords.includes(column.keyword));
  const ownName = findColumn('name', 'collectionName', 'modelName');
  const lastImport = readLastImport(source.model, workbook);
  return { source, writtenRows, writtenCells, lastImport, sheet, titles, columns, compared, findColumn, ownName };
};

/** Some workbooks have columns whose title is the label of the properties pane below a heading. */
const listFormerTitles = (column: Column): readonly (readonly [string, Column])[] =>
  column.descriptors.flatMap(({ propertyNameFull, fieldName = '', fieldKeyword = '' }) =>
    propertyNameFull
      ? [fieldName, `${fieldName} (${fieldKeyword})`].map((title) => [toKey(title), column] as const)
      : [],
  );

const toKey = (title: Cell): string => toText(title).trim().toLowerCase();

/** These identify a row, and aren't its values. */
const rowKeywords: ReadonlySet<string> = new Set(['id', 'entityId', 'entityName']);

const textAt = (cells: CellRow, column: PlacedColumn | undefined): string => toText(cells[column?.index ?? -1]).trim();

/** Creates a function that finds the item that a row belongs to, by its cells. */
const createOwnerReader = ({ source, sheet, findColumn }: WrittenSheet, findOwner: FindOwner) => {
  const idColumn = findColumn('entityId');
  const nameColumnOfOwner = findColumn('entityName');
  const ownId = findColumn('id');
  let holders: ReadonlyMap<Id, TreeItem> | undefined;
  /**
   * Finds the owner by the field's id, for workbooks without the columns of the owner, or without its id if several
   * have the same name.
   */
  const findHolder = (fieldId: string, name: string): TreeItem | undefined => {
    if (!fieldId || idColumn || !attributeSheets.has(sheet)) return undefined;
    holders ??= new Map(
      [...listItemRows({ ...source, chosen: undefined }, sheet)].flatMap(({ item, owner }) =>
        owner ? [[item.id, owner] as const] : [],
      ),
    );
    const holder = holders.get(fieldId);
    return holder && (!nameColumnOfOwner || getName(holder) === name) ? holder : undefined;
  };

  return (cells: CellRow): Pick<ReadRow, 'ownerName' | 'ownerId'> => {
    const id = textAt(cells, idColumn);
    const ownerName = textAt(cells, nameColumnOfOwner) || id;
    // This also works if the owner was renamed and an object of another container now has its old name alone.
    const holder = findHolder(textAt(cells, ownId), ownerName);
    return holder
      ? { ownerName: getName(holder), ownerId: holder.id }
      : { ownerName, ownerId: findOwner(id, ownerName) };
  };
};

interface RowOfItem extends Pick<ReadRow, 'id' | 'existing'> {
  readonly cells: CellRow;
  /** Whether the row has no id and was found by its name. */
  readonly isFoundByName: boolean;
}

const listChanges = (
  { source, writtenRows, compared, ownName }: WrittenSheet,
  { cells, existing, id, isFoundByName }: RowOfItem,
): readonly ReadCell[] => {
  const columns = compared.map(({ column }) => column);
  const written = existing && writeRow(source, columns, existing);
  return compared.flatMap(({ column, index }, place): readonly ReadCell[] => {
    const cell = cells[index] ?? null;
    // A person may have typed the row for an earlier import. Then the object has values that the cells lack.
    if (existing && isFoundByName && (cell === null || cell === '')) return [];
    const present = written?.[place] ?? null;
    if (isSameCell(present, cell) || (existing && isFormerName(writtenRows, existing, { column, cell }))) return [];
    // The field at the end of the path may have moved.
    if (column.keyword === 'refIdPath' && getLastStep(present) === getLastStep(cell)) return [];
    // A name from another model stays as it was there. Blanks at the end of a typed one are a mistake.
    const isName = column === ownName?.column || column.keyword === 'code';
    const isTyped = isName && typeof cell === 'string' && (existing || !id);
    const read = isTyped ? cell.trim() : cell;
    return isSameCell(present, read) ? [] : [{ column, index, cell: read, present }];
  });
};

const getLastStep = (path: Cell): unknown => readList(toText(path)).at(-1);
