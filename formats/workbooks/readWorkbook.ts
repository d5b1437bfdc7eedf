import type { Sliced } from '../../common/breathe.ts';
import { getTargetText, getText } from '../../config/texts/getText.ts';
import type { TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getTopItems, itemLists } from '../../model/modelParts.ts';
import { isNameKey } from '../../model/propertyRoles.ts';
import { listNames } from '../../modelling/items/idToNames.ts';
import type { Applying, CellMessage } from './applying.ts';
import { applySheet } from './applySheet.ts';
import type { BoxChange } from './boxLooks.ts';
import { separateCopies } from './copiedRows.ts';
import { noteImport, readLastImport } from './lastImport.ts';
import { objectLists } from './objectNames.ts';
import { createOwnerFinder } from './owners.ts';
import {
  createSheetReader,
  type CellPlace,
  type ReadCell,
  type ReadingSource,
  type ReadRow,
  type SheetReader,
} from './readRows.ts';
import { createRemovedRows } from './removedRows.ts';
import { reportRepeatedNames } from './repeatedNames.ts';
import { makeConsistent, type ChangesByRows } from './makeConsistent.ts';
import { toText, type CellRow, type SheetRow } from './sheet.ts';
import type { ModelSheet } from './sheetNames.ts';

export interface WorkbookReading {
  /** Starts a sheet with its first row. Sheets come in the order of `modelSheets`. */
  readonly startSheet: (sheet: ModelSheet, titles: CellRow) => void;
  readonly readRow: (row: SheetRow) => void;
  /** Returns the model with all changes. It still has to be repaired, like one from a file. */
  readonly finish: () => Sliced<ReadWorkbook>;
}

export interface ReadWorkbook {
  /** The same model as before if no cell has changed, and nobody was asked about any. */
  readonly model: Model;
  /** Whether there is more in it than notes for the next import. */
  readonly isChanged: boolean;
  /** Changes to the layout, to be applied when all objects have their boxes. */
  readonly boxChanges: readonly BoxChange[];
  /** Wrong cells. If there are any, the model must stay as it is. */
  readonly faults: readonly CellMessage[];
  readonly warnings: readonly CellMessage[];
  /** Cells that a person has changed while the model has changed, too. The model's values stay. */
  readonly conflicts: readonly CellMessage[];
  /** The number of objects on each sheet. */
  readonly found: ReadonlyMap<ModelSheet, number>;
  /** The number of rows that are older than the model's own values, which stay. */
  readonly keptRows: number;
}

interface ReadSheet {
  readonly reader: SheetReader;
  rows: ReadRow[];
}

/** Collects the rows of a workbook, and then applies them to the model. */
export const createWorkbookReading = (source: ReadingSource): WorkbookReading => {
  const { target, model: before } = source;
  const sheets = new Map<ModelSheet, ReadSheet>();
  const lastImport = readLastImport(before, source.workbook);
  // The model's external definitions may have come with the workbook, so they don't count.
  const isEmpty = itemLists.every((list) => !before[list]?.length) && !before.definitions?.properties?.length;
  const isNew = isEmpty && !lastImport;
  const newIds = new Map<string, Id>();
  const applying: Applying = {
    target,
    before,
    writtenRows: source.writtenRows ?? new Set(),
    writtenCells: source.writtenCells,
    notes: source.notes ?? {},
    lastImport,
    faults: [],
    warnings: [],
    newIds,
    createdIds: new Map(),
    moves: [],
    boxChanges: [],
    findRow: createRowFinder(() => sheets.get('entityAttributes')?.rows ?? []),
    claimId: createIdClaimer(before),
  };
  const owners = createOwnerFinder(applying);
  const conflicts: CellMessage[] = [];
  let keptRows = 0;
  const removed = createRemovedRows(applying);

  const register = ({ reader }: ReadSheet, row: ReadRow): ReadRow => {
    owners.warnIfIgnored(reader, row);
    for (const each of row.conflicts)
      conflicts.push({ place: reader.locate(row, each), message: describeConflict(each) });
    const list = objectLists[reader.sheet];
    const known = row.existing?.item.id;
    const newId = list && !known ? applying.claimId(row.id) : undefined;
    const ownId = known ?? newId ?? '';
    // Other rows may use an object's new name. If several objects get the same one, only the name with their
    // container's identifies them.
    if (list) {
      for (const name of [row.name, `${owners.nameContainer(row)}/${row.name}`]) {
        const key = `${list}/${name}`;
        newIds.set(key, (newIds.get(key) ?? ownId) === ownId ? ownId : '');
      }
    }
    if (newId && row.id) newIds.set(row.id, newId);
    if (newId) removed.addNew(newId);
    if (list) owners.addName(ownId, row.name);
    return { ...row, ...(newId && { newId }) };
  };
  const endSheet = (): void => {
    const sheet = [...sheets.values()].at(-1);
    if (!sheet) return;
    const { reader } = sheet;
    const { rows, copies } = separateCopies(applying, reader, sheet.rows);
    const taken = new Set(rows.flatMap((row) => (copies.has(row) ? [] : row.id)));
    /** If a person has emptied or deleted the column of ids, the rows still mean the same objects, and no second ones. */
    const identify = (row: ReadRow): ReadRow => {
      const { number, cells } = row;
      if (!cells) return row;
      const idColumn = reader.findColumn('id');
      const given = { number, cells: copies.has(row) && idColumn ? cells.with(idColumn.index, null) : cells };
      const id = reader.findMeant(given).find((each) => !taken.has(each));
      taken.add(id);
      return id || copies.has(row) ? reader.readRow(given, id) : row;
    };
    sheet.rows = rows.map(identify).flatMap((row) => {
      const isRemoved = !isNew && removed.has(reader, row);
      if (isRemoved || (!isNew && row.existing && row.outdated.length > 0)) keptRows += 1;
      return isRemoved ? [] : register(sheet, row);
    });
  };

  return {
    startSheet: (sheet, titles) => {
      endSheet();
      const reader = createSheetReader({ ...source, isNew }, sheet, titles, (id, name) => owners.find(sheet, id, name));
      sheets.set(sheet, { reader, rows: [] });
      checkTitles(applying, reader, isNew);
    },
    readRow: (given) => {
      const sheet = [...sheets.values()].at(-1);
      if (!sheet) throw new Error('No sheet has been started');
      if (!hasTitles(sheet.reader)) return;
      sheet.rows.push(sheet.reader.readRow(given));
    },
    finish: function* finish() {
      endSheet();
      let model = before;
      for (const { reader, rows } of sheets.values()) {
        if (rows.length > 0) model = yield* applySheet({ applying, model, reader, rows });
      }
      const { boxChanges, faults, warnings } = applying;
      const found = new Map([...sheets].map(([sheet, { rows }]) => [sheet, countObjects(sheet, rows)]));
      const isChanged = model !== before || boxChanges.length > 0;
      const read = { boxChanges, faults, warnings, conflicts, found, keptRows, isChanged };
      if (isChanged) {
        model = yield* makeConsistent(model, describeChange(applying, sheets, isNew));
        yield* reportRepeatedNames(applying, model, { sheets: sheets.values(), isNew });
      } else if (conflicts.length === 0 || source.isUnattended) return { ...read, model };
      return { ...read, model: yield* noteImport(source, applying, { sheets: sheets.values(), after: model }) };
    },
  };
};

const describeConflict = ({ cell, present = null }: ReadCell): string => {
  const [said = '', now = ''] = [cell, present].map((each) => shorten(toText(each)));
  return getText('WORKBOOKS___CONFLICT', { said, present: now });
};

const shorten = (text: string): string => (text.length > 80 ? `${text.slice(0, 80)}…` : text);

const checkTitles = ({ target, faults, warnings }: Applying, reader: SheetReader, isNew: boolean): void => {
  const place = reader.locate({ number: 1 });
  for (const title of reader.unknownTitles)
    warnings.push({ place, message: getTargetText(target, 'WORKBOOKS___UNKNOWN_COLUMN', { title }) });
  if (!hasTitles(reader)) faults.push({ place, message: getTargetText(target, 'WORKBOOKS___NO_TITLES') });
  else if (!reader.findColumn('id') && !isNew)
    warnings.push({ place, message: getTargetText(target, 'WORKBOOKS___NO_GUIDS') });
};

/** Describes what the rows have changed, as far as other items may repeat it. */
const describeChange = (
  applying: Applying,
  sheets: ReadonlyMap<ModelSheet, ReadSheet>,
  isNew: boolean,
): ChangesByRows => {
  const { target, before, createdIds, warnings } = applying;
  const isRenamed = [...sheets.values()].some(({ rows }) =>
    rows.some(({ id, existing, changes, newId }) =>
      // A field that isn't in its entity may come from another one.
      existing ? changes.some(isName) : !isNew && id !== undefined && newId === undefined,
    ),
  );
  const renewedIds = Object.fromEntries(
    [...createdIds].flatMap(([row, id]) => (row.id && row.id !== id ? [[row.id, id]] : [])),
  );
  const typedIds = (['containers', 'entities', 'views'] as const).flatMap((sheet) =>
    (sheets.get(sheet)?.rows ?? []).flatMap(({ id, newId }) => (newId && !id ? newId : [])),
  );
  const references = findChangedReferences(applying, [...sheets.values()]);
  const redirectedIds = new Set([...references].flatMap(([id, { isRedirected }]) => (isRedirected ? [id] : [])));
  const onBroken = ({ id, name = '', $ref = '' }: TreeItem): void => {
    const message = getTargetText(target, 'EXCEL_IMPORT___ERROR_OF_LOADING_REFERENCES', { name, definitionType: $ref });
    const place = references.get(id)?.place;
    if (place) warnings.push({ place, message });
  };
  return { target, before, isNew, isRenamed, renewedIds, typedIds, redirectedIds, onBroken };
};

/** A diagram view has a row for each of its members. */
const countObjects = (sheet: ModelSheet, rows: readonly ReadRow[]): number =>
  sheet === 'diagramViews' ? new Set(rows.map(({ id, name }) => id ?? name)).size : rows.length;

/** Whether the first row has the titles. A person may have put a heading above them. */
const hasTitles = ({ findColumn }: SheetReader): boolean =>
  findColumn('id', 'name', 'collectionName', 'modelName') !== undefined;

const isName = ({ column: { keyword } }: ReadCell): boolean => isNameKey(keyword);

interface ChangedReference {
  readonly place: CellPlace;
  /** Whether the reference has a new target, while its path of ids is still the old one. */
  readonly isRedirected: boolean;
}

/** References that rows have changed. Others in the model may have been broken before. */
const findChangedReferences = (
  { createdIds }: Applying,
  sheets: readonly ReadSheet[],
): ReadonlyMap<Id, ChangedReference> => {
  const found = new Map<Id, ChangedReference>();
  for (const { reader, rows } of sheets) {
    for (const row of rows) {
      const isChanged = (keyword: string): boolean =>
        row.changes.some(({ column, cell }) => column.keyword === keyword && cell !== null);
      const id = row.existing?.item.id ?? createdIds.get(row);
      const isRedirected = row.existing !== undefined && !isChanged('refIdPath');
      if (id && isChanged('$ref'))
        found.set(id, { place: reader.locate(row, reader.findColumn('$ref')), isRedirected });
    }
  }
  return found;
};

/**
 * Finds rows by the paths that relationships use for the fields at their ends. It is only built when needed, since most
 * imports have no new relationships.
 */
const createRowFinder = (getRows: () => readonly ReadRow[]): Applying['findRow'] => {
  let byOwner: ReadonlyMap<Id | undefined, readonly ReadRow[]> | undefined;
  const byPath = new Map<Id, ReadonlyMap<string, ReadRow>>();
  return (entityId, path) => {
    byOwner ??= Map.groupBy(getRows(), ({ ownerId }) => ownerId);
    const known =
      byPath.get(entityId) ??
      new Map(
        byOwner
          .get(entityId)
          ?.map((row) => [row.name, row] as const)
          .toReversed(),
      );
    byPath.set(entityId, known);
    return known.get(path);
  };
};

/**
 * Creates a function that assigns ids, which must be unique in a model. A workbook's own id is used if it is free, so
 * that references stay valid.
 */
const createIdClaimer = (model: Model): Applying['claimId'] => {
  let taken: Set<Id> | undefined;
  return (id) => {
    taken ??= new Set(listNames(getTopItems(model)).map(([each]) => each));
    const given = id && !taken.has(id) ? id : getNewGuid();
    taken.add(given);
    return given;
  };
};
