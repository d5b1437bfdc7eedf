/*
 * Turns a model into the sheets of a workbook, handing each one to a writer as a head followed by
 * its rows. The columns are chosen first, because the list sheet with their choices is written
 * before all others and the model's sheets refer to its ranges. The guidelines follow, then a
 * sheet for each kind of item, and last the information sheet, which takes the marks and notes
 * gathered from the rows. The generator yields after each item's row, and returns the titles of
 * columns with texts over the cell limit.
 */
import type { Sliced } from '../../common/breathe.ts';
import { getFieldLevel } from '../../config/levels/levelConfigs.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Definitions } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { isBlank, pick } from '../../model/objects.ts';
import { notesForScripts } from '../../model/systemData.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { getChoiceValue, type Column } from './columns.ts';
import { splitPath } from './fieldPaths.ts';
import { writeInformation } from './information.ts';
import { markName, markPath, markRow } from './rowMarks.ts';
import { getNamed, isNaming, listItemRows, writeRow, type WorkbookSource } from './rows.ts';
import { longestCell, nameColumn, type CellRow, type SheetColumn, type SheetHead } from './sheet.ts';
import { getSheetNames, guidelineSheet, listSheet, type ModelSheet } from './sheetNames.ts';
import { chooseColumns, type WorkbookOptions } from './workbookOptions.ts';
import { createCellMarker } from './writtenCells.ts';

export interface WorkbookRequest extends WorkbookSource {
  readonly options: WorkbookOptions;
  readonly applicationVersion: string;
  /** The external definitions of the model, with links relative to the workbook. */
  readonly externalDefinitions?: Definitions | undefined;
}

/**
 * No call ends a sheet: it lasts until the next `startSheet`, or until the generator is done.
 */
export interface WorkbookWriter {
  /** Starts a sheet. Its rows come next. */
  readonly startSheet: (head: SheetHead) => void;
  readonly addRow: (row: CellRow) => void;
}

/** The titles of columns with texts that are too long for a cell, by sheet. */
export type LongCells = ReadonlyMap<ModelSheet, ReadonlySet<string>>;

/** Writes a model as sheets, row by row. It can be interrupted after each row. */
export function* writeWorkbook(request: WorkbookRequest, writer: WorkbookWriter): Sliced<LongCells> {
  const { target, options } = request;
  const sheets = chooseColumns(target, options);
  const lists = createLists(target, sheets);
  const writeSheet = (head: SheetHead, rows: readonly CellRow[]): void => {
    writer.startSheet(head);
    rows.forEach(writer.addRow);
  };

  // Sheets without such cells have no entry, and a title counts once however many of its rows are
  // too long.
  const longCells = new Map<ModelSheet, Set<string>>();
  const addLongCell = (sheet: ModelSheet, title: string): void =>
    void longCells.set(sheet, (longCells.get(sheet) ?? new Set()).add(title));

  writeSheet(...lists.sheet);
  writeSheet(
    { name: guidelineSheet, isActive: true, columns: [{ title: guidelineSheet, width: 120, isText: true }] },
    getTargetText(target, 'EXCEL_EXPORT___GUIDELINE')
      .split('\n')
      .map((line) => [line]),
  );
  // A set, since fields of the same owner can repeat its name mark on each of their rows.
  const marks = new Set<string>();
  const notes = new Map<Id, unknown>();
  const cellMarker = createCellMarker();
  for (const [sheet, columns] of sheets) {
    const titles = columns.map(({ title }) => title);
    cellMarker.startSheet(sheet, titles);
    writer.startSheet({
      name: getSheetNames(target)[sheet],
      columns: columns.map((column) => describeColumn(target, sheet, column, lists.findRange(column))),
    });
    for (const item of listItemRows(request, sheet)) {
      const row = writeRow(request, columns, item);
      // Long texts are just reported here; the row still goes to the writer uncut.
      for (const [index, cell] of row.entries()) {
        if (typeof cell === 'string' && cell.length > longestCell) addLongCell(sheet, columns[index]?.title ?? '');
      }
      cellMarker.addRow({ sheet, id: item.item.id, ownerId: item.owner?.id }, row);
      const ownNotes = pick(item.item.quorvelanMeta ?? {}, notesForScripts);
      if (!isBlank(ownNotes)) notes.set(item.item.id, ownNotes);
      // These marks are for earlier versions of the application.
      marks.add(markRow(titles, row));
      if (!item.placed) marks.add(markName(item.item.id, 'entityName', getName(item.item)));
      else if (item.item.properties?.length) marks.add(markPath(item.item.id, splitPath(item.placed.path)));
      for (const [index, column] of columns.entries()) {
        const cell = row[index] ?? null;
        const { keyword } = column;
        if (cell === null) continue;
        if (keyword === 'entityName' && item.owner) marks.add(markName(item.owner.id, keyword, cell));
        else if (isNaming(column)) {
          // Two marks: one for the name that the cell shows, and one that ties this row's item to
          // what it names.
          const named = getNamed(item.item, column);
          marks.add(markName(named, keyword, cell)).add(markName(item.item.id, keyword, named));
        }
      }
      writer.addRow(row);
      // The writer already has the whole row here, so stopping leaves no half-written one.
      yield;
    }
  }
  // Must come last, since the marks and notes are complete only after the last row.
  writeSheet(
    ...writeInformation(request, { marks: [...marks], notes: Object.fromEntries(notes), cells: cellMarker.print() }),
  );
  return longCells;
}

interface ChoiceLists {
  readonly sheet: readonly [SheetHead, readonly CellRow[]];
  /** The range with the choices of a column. */
  readonly findRange: (column: Column) => string | undefined;
}

/** Collects the choices of all columns. Properties with the same choices share a list. */
const createLists = (target: TargetConfigs, sheets: ReadonlyMap<ModelSheet, readonly Column[]>): ChoiceLists => {
  const lists = new Map<string, { readonly title: string; readonly values: readonly string[] }>();
  const ofColumn = new Map<Column, string>();
  const add = (title: string, values: readonly string[]): string => {
    // The values themselves are the key, so equal lists in equal order share one column, titled
    // after the first property that needed it.
    const key = JSON.stringify(values);
    if (!lists.has(key)) lists.set(key, { title, values });
    return key;
  };
  const types = add('type', listTypes(target));
  for (const column of [...sheets.values()].flat()) {
    // A `type` column doesn't use its own options: it gets the shared list if it has `types`, and
    // otherwise none.
    const values = column.keyword === 'type' ? [] : listChoices(column);
    if (column.keyword === 'type' && column.types) ofColumn.set(column, types);
    else if (values.length > 0) ofColumn.set(column, add(column.keyword, values));
  }

  const all = [...lists.values()];
  // Lists of 3 and 5 values give 5 rows, and the shorter one is filled up with nulls.
  const length = Math.max(...all.map(({ values }) => values.length));
  const places = new Map([...lists.keys()].map((key, index) => [key, index]));
  return {
    sheet: [
      { name: listSheet, columns: all.map(({ title }) => ({ title, isText: true })) },
      Array.from({ length }, (_, row) => all.map(({ values }) => values[row] ?? null)),
    ],
    // Looks up by object, so the column must be one of those given to `createLists`. Titles take
    // the first row, so 3 values reach from row 2 to row 4. Without a list, or with an empty one,
    // there is no range.
    findRange: (column) => {
      const key = ofColumn.get(column);
      const count = lists.get(key ?? '')?.values.length;
      const name = nameColumn(places.get(key ?? '') ?? 0);
      return count ? `${listSheet}!$${name}$2:$${name}$${count + 1}` : undefined;
    },
  };
};

/** The types that a person can choose, and then the other constructs that rows may be. */
const listTypes = (target: TargetConfigs): readonly string[] => {
  const { options, structure } = getFieldLevel(target);
  return [...new Set([...Object.keys(options), ...Object.keys(structure)])].filter((type) => !type.startsWith('___'));
};

/** The choices of all types together. Nothing if one of them allows any text, or a list. */
const listChoices = ({ descriptors }: Column): readonly string[] => {
  // A column without descriptors isn't open, but has no choices either, so both ways end with an
  // empty list.
  const isOpen = descriptors.some(
    ({ fieldType, options = [], multi }) => fieldType !== 'select' || multi || options.length === 0,
  );
  return isOpen
    ? []
    : [...new Set(descriptors.flatMap(({ options = [] }) => options.map(getChoiceValue)))].filter(Boolean);
};

const describeColumn = (
  target: TargetConfigs,
  sheet: ModelSheet,
  column: Column,
  range: string | undefined,
): SheetColumn => {
  const { title, keyword, descriptors, isIgnored } = column;
  // Types that share a column may edit it differently: `checkbox` and `text` together give a text
  // column without TRUE and FALSE, while one `numeric` among them is enough to make it no text
  // column.
  const kinds = new Set(descriptors.map(({ fieldType }) => fieldType));
  const isCheckbox = kinds.size === 1 && kinds.has('checkbox');
  const isCompositeKey = sheet === 'entityAttributes' && isPartOfCompositeKey(keyword);
  const note = isCompositeKey
    ? getTargetText(target, 'EXCEL_EXPORT___COMPOSITE_KEY_CELL_TOOLTIP')
    : sheet === 'entityAttributes' && keyword === 'primaryKey'
      ? getTargetText(target, 'EXCEL_EXPORT___PRIMARY_KEY_CELL_TOOLTIP')
      : undefined;
  // The quotes make this a literal list rather than a reference to cells.
  const choices = range ?? (isCheckbox ? '"TRUE,FALSE"' : undefined);

  return {
    title,
    width: widths[keyword] ?? 18,
    isText: !isCheckbox && !kinds.has('numeric'),
    ...((isCompositeKey || isIgnored) && { isGrey: true }),
    ...(note && { note }),
    ...(choices && { choices }),
  };
};

/**
 * Matches `compositePrimaryKey` and `compositeKey`, but not `primaryKey`, which has its own note.
 */
const isPartOfCompositeKey = (keyword: string): boolean => /^composite\w*Key$/.test(keyword);

const widths: Readonly<Record<string, number>> = {
  id: 12,
  entityId: 12,
  name: 32,
  collectionName: 32,
  description: 48,
  comments: 32,
};
