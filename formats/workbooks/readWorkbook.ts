import type { Sliced } from '../../common/breathe.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { TreeItem } from '../../model/field.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { getTopItems, itemLists } from '../../model/modelParts.ts';
import { listNames } from '../../modelling/items/idToNames.ts';
import type { Applying, CellMessage } from './applying.ts';
import { applySheet } from './applySheet.ts';
import type { BoxChange } from './boxLooks.ts';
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
import { noteRepeatedNames } from './repeatedNames.ts';
import { settleModel, type Settling } from './settleModel.ts';
import type { CellRow, SheetRow } from './sheet.ts';
import type { ModelSheet } from './sheetNames.ts';

export interface WorkbookReading {
  /** The first row of a sheet. Sheets come in the order of `modelSheets`. */
  readonly startSheet: (sheet: ModelSheet, titles: CellRow) => void;
  readonly takeRow: (row: SheetRow) => void;
  /** The model with all that the rows say. It still has to be repaired, as one from a file. */
  readonly finish: () => Sliced<ReadWorkbook>;
}

export interface ReadWorkbook {
  /** The same as before where no cell says anything else. */
  readonly model: Model;
  /** For the layout, when all that the model has is drawn. */
  readonly boxChanges: readonly BoxChange[];
  /** Wrong cells. With any, the model must stay as it is. */
  readonly faults: readonly CellMessage[];
  readonly warnings: readonly CellMessage[];
  /** How many objects each sheet tells of. */
  readonly found: ReadonlyMap<ModelSheet, number>;
  /** How many rows are older than the model, which stays as it is there. */
  readonly keptRows: number;
}

interface ReadSheet {
  readonly reader: SheetReader;
  readonly rows: ReadRow[];
  /** Rows without an id that are called like something in the model. Another row may still have its id. */
  readonly namesakes: Map<ReadRow, { readonly given: SheetRow; readonly ids: readonly Id[] }>;
}

/** Takes the rows of a workbook as they come, and then makes the model of them. */
export const createWorkbookReading = (source: ReadingSource): WorkbookReading => {
  const { target, model: before } = source;
  const sheets = new Map<ModelSheet, ReadSheet>();
  // What it has of other files may have come with the workbook.
  const isNew = itemLists.every((list) => !before[list]?.length);
  const newIds = new Map<string, Id>();
  const returning = new Set<Id>();
  const applying: Applying = {
    target,
    before,
    writtenRows: source.writtenRows ?? new Set(),
    writtenCells: source.writtenCells,
    faults: [],
    warnings: [],
    newIds,
    createdIds: new Map(),
    moves: [],
    boxChanges: [],
    findRow: createRowFinder(() => sheets.get('entityAttributes')?.rows ?? []),
    takeId: createIdGiver(before),
  };
  const owners = createOwnerFinder(applying);
  let keptRows = 0;
  /** The model had it when the workbook was written. Nobody asks for it back, unless with all that it belongs to. */
  const isGone = ({ existing, isAsWritten, ownerId = '' }: ReadRow): boolean =>
    !existing && isAsWritten && !returning.has(ownerId);

  const register = ({ reader }: ReadSheet, row: ReadRow): ReadRow => {
    owners.warnIfIgnored(reader, row);
    const list = objectLists[reader.sheet];
    const known = row.existing?.item.id;
    const newId = list && !known ? applying.takeId(row.id) : undefined;
    const ownId = known ?? newId ?? '';
    // Other rows may call an object by its new name. One that several have tells none of them, but for its container's.
    if (list) {
      for (const name of [row.name, `${owners.nameContainer(row)}/${row.name}`]) {
        const key = `${list}/${name}`;
        newIds.set(key, (newIds.get(key) ?? ownId) === ownId ? ownId : '');
      }
    }
    if (newId && row.id) newIds.set(row.id, newId);
    if (newId) returning.add(newId);
    if (list) owners.noteName(ownId, row.name);
    return { ...row, ...(newId && { newId }) };
  };
  /** Whoever empties or deletes the column of the ids means the same objects, not a second one of each. */
  const endSheet = (): void => {
    const sheet = [...sheets.values()].at(-1);
    if (!sheet || sheet.namesakes.size === 0) return;
    const { reader, rows, namesakes } = sheet;
    const taken = new Set(rows.map(({ id }) => id));
    for (const [index, row] of rows.entries()) {
      const { given, ids } = namesakes.get(row) ?? {};
      if (!given) continue;
      const id = ids?.find((each) => !taken.has(each));
      rows[index] = register(sheet, id ? reader.takeRow(given, id) : row);
      taken.add(id);
    }
    namesakes.clear();
  };

  return {
    startSheet: (sheet, titles) => {
      endSheet();
      const reader = createSheetReader({ ...source, isNew }, sheet, titles, (id, name) => owners.find(sheet, id, name));
      sheets.set(sheet, { reader, rows: [], namesakes: new Map() });
      checkTitles(applying, reader, isNew);
    },
    takeRow: (given) => {
      const sheet = [...sheets.values()].at(-1);
      if (!sheet) throw new Error('No sheet has been started');
      if (!hasTitles(sheet.reader)) return;
      const row = sheet.reader.takeRow(given);
      if (!isNew && (row.existing ? row.outdated.length > 0 : isGone(row))) keptRows += 1;
      if (!isNew && isGone(row)) return;
      const ids = sheet.reader.findNamesakes(given);
      if (ids.length > 0) sheet.namesakes.set(row, { given, ids });
      sheet.rows.push(ids.length > 0 ? row : register(sheet, row));
    },
    finish: function* finish() {
      endSheet();
      let model = before;
      for (const { reader, rows } of sheets.values()) {
        if (rows.length > 0) model = yield* applySheet({ applying, model, reader, rows });
      }
      const { boxChanges, faults, warnings } = applying;
      const found = new Map([...sheets].map(([sheet, { rows }]) => [sheet, countObjects(sheet, rows)]));
      if (model === before) return { model, boxChanges, faults, warnings, found, keptRows };

      const settled = yield* settleModel(model, describeChange(applying, sheets, isNew));
      yield* noteRepeatedNames(applying, settled, { sheets: sheets.values(), isNew });
      return { model: settled, boxChanges, faults, warnings, found, keptRows };
    },
  };
};

const checkTitles = ({ target, faults, warnings }: Applying, reader: SheetReader, isNew: boolean): void => {
  const place = reader.locate({ number: 1 });
  for (const title of reader.unknownTitles)
    warnings.push({ place, message: getTargetText(target, 'WORKBOOKS___UNKNOWN_COLUMN', { title }) });
  if (!hasTitles(reader)) faults.push({ place, message: getTargetText(target, 'WORKBOOKS___NO_TITLES') });
  else if (!reader.findColumn('id') && !isNew)
    warnings.push({ place, message: getTargetText(target, 'WORKBOOKS___NO_GUIDS') });
};

/** What the rows have changed, as far as other items may repeat it. */
const describeChange = (applying: Applying, sheets: ReadonlyMap<ModelSheet, ReadSheet>, isNew: boolean): Settling => {
  const { target, before, createdIds, warnings } = applying;
  const isRenamed = [...sheets.values()].some(({ rows }) =>
    rows.some(({ id, existing, changes, newId }) =>
      // A field that its entity doesn't have may come from another.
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

/** A diagram view has a row for each object that it shows. */
const countObjects = (sheet: ModelSheet, rows: readonly ReadRow[]): number =>
  sheet === 'diagramViews' ? new Set(rows.map(({ id, name }) => id ?? name)).size : rows.length;

/** Somebody may have put a heading above them. */
const hasTitles = ({ findColumn }: SheetReader): boolean =>
  findColumn('id', 'name', 'collectionName', 'modelName') !== undefined;

const isName = ({ column: { keyword } }: ReadCell): boolean => ['name', 'collectionName', 'code'].includes(keyword);

interface ChangedReference {
  readonly place: CellPlace;
  /** Its path of ids is still the old one. */
  readonly isRedirected: boolean;
}

/** Those of the model that rows don't mention may have been broken before. */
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

/** Relationships name the fields at their ends as the attribute sheet does. Most imports bring none. */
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

/** Ids are unique in a model. Those of a workbook hold where nothing has them: so its references find their ends. */
const createIdGiver = (model: Model): Applying['takeId'] => {
  let taken: Set<Id> | undefined;
  return (id) => {
    taken ??= new Set(listNames(getTopItems(model)).map(([each]) => each));
    const given = id && !taken.has(id) ? id : getNewGuid();
    taken.add(given);
    return given;
  };
};
