import type { Sliced } from '../../common/breathe.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { recordOrEmpty, textOrEmpty } from '../../model/objects.ts';
import { getWorkbookNotes, withWorkbookNotes } from '../../model/workbookNotes.ts';
import type { Applying } from './applying.ts';
import type { PlacedColumn, ReadingSource, ReadRow, SheetReader } from './readRows.ts';
import { hashCells } from './rowMarks.ts';
import { createFinder, getNamed, isNaming, writeRow, type ItemRow } from './rows.ts';
import { isSameCell, type Cell } from './sheet.ts';
import { findWrittenRow, markCell, toKey, type RowPlace, type WrittenCells } from './writtenCells.ts';

// People go on in the same workbook and import it again. So the model notes what a workbook has said, as far as that
// differs from how it was written, and what the model said after that. What is said again has no effect, and what is
// new has one unless the model has changed, too.

export interface LastImport {
  /** Nothing if nobody had typed in the row. */
  readonly findRow: (place: RowPlace) => ((title: string) => SaidCell) | undefined;
  /** Whether there was no such row any more, and the object was taken out of its diagram view. */
  readonly wasMissing: (place: RowPlace) => boolean;
  /** The objects that were made of rows without an id, by the marks of these. */
  readonly typedRows: Readonly<Record<string, unknown>>;
}

interface SaidCell {
  /** The mark of the cell. Nothing if it was as written. */
  readonly said?: string | undefined;
  /** The mark of the model's value, if that import has changed it. */
  readonly present?: string | undefined;
}

/** The key by which a model knows a workbook. A copy elsewhere is another one: two people may work in them. */
export const identifyWorkbook = (id: Id, path: string): string => hashCells([id, path]);

export const readLastImport = (model: Model, workbook: string | undefined): LastImport | undefined => {
  const noted = workbook && getWorkbookNotes(model)[workbook];
  if (!noted) return undefined;

  const { cells, typedRows } = recordOrEmpty(noted);
  const rows = readRows(cells);
  return {
    typedRows: recordOrEmpty(typedRows),
    wasMissing: (place) => rows.get(toKey(place)) === withoutRow,
    findRow: (place) => {
      const row = rows.get(toKey(place));
      if (row === undefined || row === withoutRow) return undefined;
      const known = new Map(
        Array.from(row.matchAll(noteOfCell), ([, title, said, present]) => [title, { said, present }]),
      );
      return (title) => known.get(markTitle(title)) ?? {};
    },
  };
};

const readRows = (cells: unknown): ReadonlyMap<string, string> =>
  new Map(
    textOrEmpty(cells)
      .split('|')
      .map((row) => row.split(':'))
      .map(([key = '', row = '']) => [key, row]),
  );

const noteOfCell = /(\w{4})(\.|\w{4})?,(\.|\w{4})?;/g;

const withoutRow = '-';

/** Stands for a cell that was in conflict with the model while nobody could be asked. No cell has this mark. */
const unanswered = 'open';

const markTitle = (title: string): string => hashCells([title]).slice(-4);

/** The mark of a value in the model. One that names other objects stays the same when those are renamed. */
export const markPresent = ({ item, placed }: ItemRow, column: PlacedColumn['column'], cell: Cell): string => {
  if (cell !== null && isNaming(column)) return markCell(getNamed(item, column));
  return placed && column.keyword === 'name' ? markCell(`${placed.parentId ?? ''}/${item.name ?? ''}`) : markCell(cell);
};

interface ImportedSheet {
  readonly reader: SheetReader;
  readonly rows: readonly ReadRow[];
}

/** Notes in the model what the workbook has said, and what has come of it. */
export function* noteImport(
  source: ReadingSource,
  { createdIds, lastImport }: Applying,
  { sheets, after }: { readonly sheets: Iterable<ImportedSheet>; readonly after: Model },
): Sliced<Model> {
  const { workbook = '', writtenCells, model: before } = source;
  if (!workbook || !writtenCells) return after;

  const { [workbook]: noted, ...others } = getWorkbookNotes(after);
  const known = recordOrEmpty(noted);
  const cells = new Map(readRows(known['cells']));
  const madeOf = new Map<string, Id>();
  for (const { reader, rows } of sheets) {
    const typed = rows.filter((row) => row.cells);
    if (typed.length === 0) continue;
    const describe = createDescriber({ source, writtenCells, lastImport, reader, after });
    for (const row of typed) {
      const id = row.existing?.item.id ?? row.newId ?? createdIds.get(row) ?? row.id;
      if (!id) continue;
      for (const mark of row.typedAs) madeOf.set(mark, id);
      const place = { sheet: reader.sheet, id: row.id ?? id, ownerId: row.givenOwnerId };
      cells.set(toKey(place), describe(row, place, id));
      yield;
    }
  }
  for (const place of listRemovedMembers(before, after)) cells.set(toKey(place), withoutRow);
  const rows = [...cells].filter(([key]) => key).map((row) => row.join(':'));
  // A row that was renamed isn't known by its old name any more: that may come again for something else.
  const made = new Set<unknown>(madeOf.values());
  const madeBefore = Object.entries(recordOrEmpty(known['typedRows'])).filter(([, id]) => !made.has(id));
  const typedRows = Object.fromEntries([...madeBefore, ...madeOf]);
  const recent = Object.fromEntries(Object.entries(others).slice(-mostWorkbooks));
  return withWorkbookNotes(after, { ...recent, [workbook]: { cells: rows.join('|'), typedRows } });
}

/** Of a workbook that was forgotten, what is typed is held against how it was written. */
const mostWorkbooks = 9;

interface Describing extends Pick<Applying, 'lastImport'> {
  readonly source: ReadingSource;
  readonly writtenCells: WrittenCells;
  readonly reader: SheetReader;
  readonly after: Model;
}

/** Creates a function that notes the cells of a row, by the id that the row's object has now. */
const createDescriber = ({ source, writtenCells, lastImport, reader, after }: Describing) => {
  const { sheet, columns } = reader;
  const shown = columns.map(({ column }) => column);
  const find = createFinder({ ...source, model: after }, sheet);
  const isEmpty = (_title: string, cell: Cell): boolean => markCell(cell) === markCell(null);

  return ({ existing, ownerId, changes, conflicts, cells = [] }: ReadRow, place: RowPlace, id: Id): string => {
    // Some fields get another id when they are moved.
    const now = find(id, ownerId);
    const isWritten = findWrittenRow(writtenCells, place) ?? isEmpty;
    const findLast = lastImport?.findRow(place);
    const values = now && writeRow({ ...source, model: after }, shown, now);
    const former = existing && writeRow(source, shown, existing);
    const describeCell = ({ column, index }: PlacedColumn, at: number): string => {
      const { title, isOfBox } = column;
      const cell = cells[index] ?? null;
      // How a box is drawn isn't in the model.
      const isDrawn = isOfBox && changes.some((change) => change.column === column);
      const value = (isDrawn ? cell : values?.[at]) ?? null;
      const isSettled = isSameCell(value, cell) || !isSameCell(value, former?.[at] ?? null);
      const last = findLast?.(title);
      const isOpen = source.isUnattended && conflicts.some((conflict) => conflict.column === column);
      const mark = isWritten(title, cell) ? '' : markCell(cell);
      const said = isOpen ? (last?.said ?? unanswered) : mark;
      const settled = now && !isWritten(title, value) ? markPresent(now, column, value) : '';
      const present = isSettled ? settled : (last?.present ?? '');
      return said || present ? `${markTitle(title)}${said},${present};` : '';
    };
    return columns.map(describeCell).join('');
  };
};

/** What diagram views no longer show, since it has no row in the workbook. */
const listRemovedMembers = (before: Model, after: Model): readonly RowPlace[] =>
  (before.diagramViews ?? []).flatMap(({ id, entities = [] }) => {
    const kept = new Set(indexById(after.diagramViews).get(id)?.entities);
    return entities.flatMap((ownerId) => (kept.has(ownerId) ? [] : { sheet: 'diagramViews' as const, id, ownerId }));
  });
