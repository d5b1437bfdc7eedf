/*
 * Reads an edited workbook back and works out the document that results, without touching the open
 * one. The main process opens the file and hands out rows in portions; the information sheet
 * decides first whether the workbook fits the target and the model. The rows are then read against
 * that source, conflicts are settled by one question, and the result is repaired, arranged and
 * traced. Each step hands its result to the next, and undefined stands for a cancel. The workbook
 * has to stay open until conflicts are settled, since that can mean reading it twice.
 */
import { createBreather, inSlices } from '../../common/breathe.ts';
import { tryParseJson } from '../../common/parseJson.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText, getText, type TextKey } from '../../config/texts/getText.ts';
import { repairInSlices } from '../../formats/modelFile/repairs/repairDocument.ts';
import { withoutMadeUpBoxes } from '../../formats/modelFile/repairs/repairLayout.ts';
import { hasSoundShapes } from '../../model/repairShapes.ts';
import { createReadFailure } from '../../formats/reading/readFailure.ts';
import type {} from '../../formats/workbooks/channels.ts';
import type { CellMessage } from '../../formats/workbooks/applying.ts';
import { changeBoxColors, changeBoxOptions, type BoxChange } from '../../formats/workbooks/boxLooks.ts';
import { getAllColumns } from '../../formats/workbooks/columns.ts';
import { describeCells } from '../../formats/workbooks/describeCells.ts';
import { describeChanges, describeFound } from '../../formats/workbooks/describeChanges.ts';
import { readInformation, type WorkbookInformation } from '../../formats/workbooks/information.ts';
import { identifyWorkbook } from '../../formats/workbooks/lastImport.ts';
import { createWorkbookReading, type ReadWorkbook } from '../../formats/workbooks/readWorkbook.ts';
import type { ReadingSource } from '../../formats/workbooks/readRows.ts';
import type { CellRow, SheetRow } from '../../formats/workbooks/sheet.ts';
import { getSheetNames, informationSheet, listSheet, modelSheets } from '../../formats/workbooks/sheetNames.ts';
import type { Document } from '../../model/document.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getTopItems } from '../../model/modelParts.ts';
import { isRecord } from '../../model/objects.ts';
import type { View } from '../../model/view.ts';
import { createLinkMover } from '../../modelling/external/moveLinks.ts';
import { getEmptyDefinitions } from '../../modelling/items/newEntities.ts';
import { createModelSource } from '../../modelling/lineage/sources.ts';
import { traceFile } from '../../modelling/lineage/traceEdits.ts';
import { arrangeImportedViews, arrangeNewObjects } from '../editing/diagramViews/arrangeNewObjects.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { LongRun } from '../frame/longRun/longRun.ts';
import { getDocument } from '../store/document.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

/**
 * What the caller chooses; the target and the model come from the store.
 */
export interface WorkbookImport {
  /**
   * Serves also as the title of the log entries, as the source noted for lineage and as the
   * starting point for moving links.
   */
  readonly path: string;
  /** New boxes are arranged by their relationships. */
  readonly distribution: boolean;
}

export interface ImportedWorkbook {
  /** Nothing where the workbook says what the model says already. */
  readonly document?: Document;
  /** What came, in words. */
  readonly imported: string;
  /**
   * Missing sheets come first, then the note on sources, then single cells. Empty where there is
   * nothing to tell.
   */
  readonly warnings: readonly string[];
}

/**
 * The document with what was changed in a workbook. The open one stays as it is: the caller puts the new one in place.
 * Nothing comes after a cancel. A wrong workbook ends it with a failure that names the wrong cells.
 */
export const readWorkbookFile = (
  { path, distribution }: WorkbookImport,
  run: LongRun,
): Thunk<Promise<ImportedWorkbook | undefined>> =>
  async function readWorkbookFileAction(dispatch, getState, { host: { main } }) {
    const { report, signal } = run;
    report({ message: getText('EXCEL_IMPORT___LOG_IMPORTING_DATA') });
    const log = (kind: 'info' | 'error', data: string) =>
      main.push('log:write', { log: 'reverseEngineering', kind, title: path, data });
    try {
      const { target: given, plugin } = getTarget(getState());
      const facts = { appTarget: given.link, pluginVersion: plugin?.version };
      const sheetNames = await main.request('workbooks:open', { path, run: facts });
      const source = await dispatch(findSource(path, sheetNames));
      // An import into an empty model replaces nothing, so there the question is left out.
      if (!source.isNew && !(await dispatch(confirmImport))) return undefined;

      const read = await dispatch(readAndSettle(source, sheetNames, run));
      if (!read) return undefined;
      // Frees the memory of the workbook's worker for what follows.
      await main.request('workbooks:close');
      log('info', describeFound(source.target, read.found));
      // All faults go to the log, but the failure names the first 20 and counts the rest. Nothing
      // is applied, not even the cells that were right.
      if (read.faults.length > 0) {
        log('error', describeCells(read.faults).join('\n'));
        throw createReadFailure(listCells(read.faults, 'WORKBOOKS___MORE_FAULTS'));
      }

      // The note is for a model that was made from the workbook, and only where the information
      // sheet names sources.
      const isIndependent = source.isNew && source.sources;
      const warnings = [
        ...listMissingSheets(source.target, sheetNames),
        ...(isIndependent ? [getText('WORKBOOKS___INDEPENDENT', { names: source.sources })] : []),
        ...describeCells(read.warnings),
      ];
      report({ message: getText('EXCEL_IMPORT___LOG_FINISHING_IMPORT') });
      const { model: openModel, layout } = getDocument(getState());
      // Compared by identity: for a model with content, findSource hands on the very object from
      // the store. A model made from the workbook is another object, so it goes on to be completed
      // even if no row changed anything.
      if (!read.isChanged && source.model === openModel) {
        // The reading can hand back another model although no change is reported. It is passed on
        // with the layout as it is, without repairing or arranging.
        const document = read.model === openModel ? {} : { document: { model: read.model, layout } };
        return { ...document, imported: addKeptRows(getText('WORKBOOKS___NOTHING_NEW'), read), warnings };
      }

      const document = await dispatch(completeDocument(source, read, { path, distribution }, signal));
      // Looks of boxes are part of the layout, which a comparison of two models can't show. So the
      // diagrams whose boxes changed are named separately.
      const { summary, details } = describeChanges({
        target: source.target,
        before: source.model,
        after: document.model,
        redrawn: new Set(read.boxChanges.map(({ diagramId }) => diagramId)),
      });
      log('info', details.join('\n'));
      return { document, imported: addKeptRows(summary, read), warnings };
    } finally {
      // Needed for a cancel or a failure before the close above. After a full reading it is the
      // second close, so the request has to bear being repeated.
      await main.request('workbooks:close');
    }
  };

/**
 * The number of kept rows gets a line of its own below the text, and none at all when it is zero.
 */
const addKeptRows = (text: string, { keptRows }: ReadWorkbook): string =>
  keptRows > 0 ? `${text}\n${getText('WORKBOOKS___KEPT', { count: keptRows })}` : text;

/** The model that was read, made sound, with a place for all that is new and the looks that its boxes were given. */
const completeDocument = (
  { target, model: before }: ReadingSource,
  { model: read, boxChanges }: ReadWorkbook,
  { path, distribution }: WorkbookImport,
  signal: AbortSignal,
): Thunk<Promise<Document>> =>
  async function completeDocumentAction(dispatch, getState) {
    const { layout } = getDocument(getState());
    // Done in slices with the run's signal, so that the window stays responsive and a cancel gets
    // through.
    const repaired = await inSlices(repairInSlices({ model: read, layout }, target), createBreather(signal));
    // Uses the model from before the import, so new objects aren't listed here; arranging finds a
    // place for those anyway.
    const resizedIds = findResized(before, boxChanges);
    // Boxes that the repair made up are taken out again, which leaves new objects to be placed by
    // arrangeNewObjects. The options go in before arranging because they decide whether a box has
    // a fixed size. The diagram views are the old ones until arrangeImportedViews deals with them.
    const placed = {
      ...changeBoxOptions(withoutMadeUpBoxes(repaired, layout) ?? repaired.layout, boxChanges),
      diagramViews: layout.diagramViews,
    };
    const listIf = (isMeant: (old: Placed, item: Placed) => boolean) => listChanged(before, repaired.model, isMeant);
    // Identity is enough to find changes as long as reading and repairing hand on untouched items
    // as the same objects; a copy would count as changed. The set drops ids that are both changed
    // and resized.
    const changedIds = [...new Set([...listIf((old, item) => old !== item), ...resizedIds])];
    // The old boxes of these items would stretch the frame of the new container over that of the old one.
    const movedIds = listIf((old, item) => (old.bucketId ?? '') !== (item.bucketId ?? ''));
    const arranged = await dispatch(
      arrangeNewObjects({ model: repaired.model, layout: placed }, { signal, changedIds, movedIds, distribution }),
    );
    // Runs on the arranged document, not on the repaired one, so that the places found above are
    // kept.
    const shown = await dispatch(arrangeImportedViews(arranged, { before, movedIds, signal }));
    // Lineage is traced against the model from before the import, so that what differs gets the
    // workbook as its source. Colors are put in last, when the boxes made by arranging are there
    // to take them.
    return {
      model: traceFile(shown.model, before, createModelSource('excel', path)),
      layout: changeBoxColors(shown.layout, boxChanges),
    };
  };

/** What was changed in a renamed sheet isn't read, so the person is told which sheets are missing. */
const listMissingSheets = (target: TargetConfigs, present: readonly string[]): readonly string[] =>
  [...getAllColumns(target).keys()]
    .map((sheet) => getSheetNames(target)[sheet])
    .filter((name) => !present.includes(name))
    .map((name) => getTargetText(target, 'WORKBOOKS___MISSING_SHEET', { name }));

/** The key of the target that a workbook was written for. */
export const readWorkbookTarget = (path: string): Thunk<Promise<string>> =>
  async function readWorkbookTargetAction(_dispatch, _getState, { host: { main } }) {
    // Opens and closes the workbook by itself, independent of an import, and needs no open model.
    try {
      const sheetNames = await main.request('workbooks:open', { path });
      checkInformation(sheetNames);
      // Asks for the first portion alone, so the target has to stand near the top of the sheet.
      const rows = await main.request('workbooks:read', { sheet: informationSheet, isFirst: true });
      const { target } = readInformation(rows.map(({ cells }) => cells));
      // Here a missing target is a failure, whereas findSource lets a workbook without one pass.
      if (!target) throw createReadFailure(getText('WORKBOOKS___NO_MODEL'));
      return target;
    } finally {
      await main.request('workbooks:close');
    }
  };

/** Without it, nobody knows whether a cell shows a definition's content or somebody's own. */
const checkInformation = (sheetNames: readonly string[]): void => {
  // A workbook that has the list sheet but lacks the information sheet gets a message of its own;
  // any other file is said to hold no model.
  if (sheetNames.includes(informationSheet)) return;
  const key = sheetNames.includes(listSheet) ? 'WORKBOOKS___NO_INFORMATION' : 'WORKBOOKS___NO_MODEL';
  throw createReadFailure(getText(key, { name: informationSheet }));
};

/**
 * Goes by the top items alone: a model with just a name or an author still counts as empty.
 */
const isEmpty = (model: Model): boolean => getTopItems(model).length === 0;

/** What the workbook is read against. One of another model would mix up the objects of both. */
const findSource = (
  path: string,
  sheetNames: readonly string[],
): Thunk<Promise<ReadingSource & Pick<WorkbookInformation, 'sources'> & { readonly isNew: boolean }>> =>
  async function findSourceAction(dispatch, getState, { host: { main } }) {
    const { mainModel, openFile } = getState();
    const target = getTarget(getState());
    checkInformation(sheetNames);
    const information = await dispatch(readInformationSheet);
    // A sheet that isn't there gives no rows, so that a renamed one doesn't make the request fail.
    const readStart = async (sheet: string): Promise<readonly SheetRow[]> =>
      sheetNames.includes(sheet) ? main.request('workbooks:read', { sheet, isFirst: true }) : [];
    if (information.target && information.target !== target.target.link) {
      const own = target.target.link;
      throw createReadFailure(getText('WORKBOOKS___ANOTHER_TARGET', { target: information.target, own }));
    }
    // The first row holds the headings, so the model is in the second.
    const [, modelRow] = await readStart(getSheetNames(target).model);
    // The cell in the model sheet comes first; the information sheet steps in where that sheet,
    // its row or the cell's value is missing.
    const modelId = modelRow?.cells[0] ?? information.modelId;
    // A cell can hold something other than text, such as a number, and that is no id.
    if (typeof modelId !== 'string') throw createReadFailure(getText('WORKBOOKS___NO_MODEL'));
    // An empty model isn't compared, since it takes over the workbook's id in asModel.
    if (!isEmpty(mainModel) && modelId !== mainModel.id) {
      throw createReadFailure(getText('MODAL_WINDOW___EXCEL_IMPORT_INTO_MODEL_NOT_ALLOWED_MESSAGE'), {
        title: getText('MODAL_WINDOW___EXCEL_IMPORT_INTO_MODEL_NOT_ALLOWED_TITLE'),
      });
    }
    const workbook = information.workbookId && identifyWorkbook(information.workbookId, path);
    const known = { ...information, workbook, target };
    if (!isEmpty(mainModel)) return { ...known, isNew: false, ...getDocument(getState()) };

    // Undoes for the new place what the export did for the workbook's: links that are relative to
    // the workbook become relative to the open file.
    const moveLinks = createLinkMover({ from: path, to: openFile.path });
    return { ...known, isNew: true, model: moveLinks(asModel(mainModel, modelId, information)) };
  };

/** The information sheet of a large model has more than one portion. */
const readInformationSheet: Thunk<Promise<WorkbookInformation>> = async function readInformationAction(
  _dispatch,
  _getState,
  { host: { main } },
) {
  const rows: CellRow[] = [];
  // Only the first request starts at the top; the later ones go on from there. An empty portion
  // marks the end, and the rows are interpreted together, as a value may be spread over several
  // portions.
  for (let isFirst = true; ; isFirst = false) {
    const portion = await main.request('workbooks:read', { sheet: informationSheet, isFirst });
    if (portion.length === 0) return readInformation(rows);
    rows.push(...portion.map(({ cells }) => cells));
  }
};

/** An empty model becomes the workbook's own: its references fit, and the workbook can be read again. */
const asModel = (model: Model, id: Id, { definitionsId, externalDefinitions = '' }: WorkbookInformation): Model => {
  // The external definitions stand in the sheet as JSON text, which somebody may have cut or
  // edited.
  const external = { externalDefinitions: tryParseJson(externalDefinitions) };
  // Text that can't be parsed or has unsound shapes is left out as a whole. Spreading false adds
  // nothing, so the model then keeps what it had.
  const isWhole = isRecord(external.externalDefinitions) && hasSoundShapes(external);
  return {
    ...model,
    id,
    definitions: getEmptyDefinitions(definitionsId ?? model.definitions?.id),
    ...(isWhole && (external as Pick<Model, 'externalDefinitions'>)),
  };
};

const confirmImport: Thunk<Promise<boolean>> = async function confirmImportAction(dispatch, _getState, { host }) {
  // Where nobody is there to ask, the import goes ahead.
  if (host.unattended) return true;
  const answer = await dispatch(
    showMessageBox({
      type: 'warning',
      title: getText('MODAL_WINDOW___WARNING'),
      message: getText('MODAL_WINDOW___EXCEL_IMPORT_WARNING_MESSAGE'),
      buttons: {
        proceed: getText('MODAL_WINDOW___PROCEED'),
        cancel: getText('MODAL_WINDOW___CANCEL'),
      },
    }),
  );
  return answer === 'proceed';
};

/** Reads the sheets. Where the workbook and the model have both changed, the person decides once for all. */
const readAndSettle = (
  given: ReadingSource,
  sheetNames: readonly string[],
  run: LongRun,
): Thunk<Promise<ReadWorkbook | undefined>> =>
  async function readAndSettleAction(dispatch, _getState, { host }) {
    const source = { ...given, isUnattended: host.unattended !== undefined };
    const read = await dispatch(readSheets(source, sheetNames, run));
    // With faults the import fails anyway, so nobody is asked about conflicts first.
    if (read.conflicts.length === 0 || read.faults.length > 0) return read;

    // Where nobody is asked, this is all that is ever said of them.
    const most = host.unattended ? Infinity : shownCells;
    const cells = listCells(read.conflicts, 'WORKBOOKS___MORE_CONFLICTS', most);
    const answer = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('WORKBOOKS___CONFLICT_TITLE'),
        message: getText('WORKBOOKS___CONFLICT_MESSAGE', { cells }),
        buttons: {
          keep: getText('WORKBOOKS___CONFLICT_KEEP'),
          take: getText('WORKBOOKS___CONFLICT_TAKE'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
        unattendedAnswer: 'keep',
      }),
    );
    // Taking the workbook's side means reading all sheets again with that rule, because the first
    // reading has kept the model's values at the conflicts.
    if (answer === 'take') return dispatch(readSheets({ ...source, isWorkbookRight: true }, sheetNames, run));
    // "Keep" returns the first reading: its other changes still come in. A cancelled or closed
    // question gives undefined, which ends the import.
    return answer === 'keep' ? read : undefined;
  };

const readSheets = (
  source: ReadingSource,
  sheetNames: readonly string[],
  { signal, report }: LongRun,
): Thunk<Promise<ReadWorkbook>> =>
  async function readSheetsAction(_dispatch, _getState, { host: { main } }) {
    const breathe = createBreather(signal);
    const reading = createWorkbookReading(source);
    const names = getSheetNames(source.target);
    // The order is that of modelSheets, however the sheets are arranged in the file. Missing ones
    // are skipped here and reported by listMissingSheets.
    for (const sheet of modelSheets.filter((each) => sheetNames.includes(names[each]))) {
      report({ message: getText('WORKBOOKS___READING', { name: names[sheet] }) });
      // The first row of a sheet holds its headings and goes to startSheet; those after it are
      // data.
      let isStarted = false;
      const ask = (isFirst = false) => {
        const asked = main.request('workbooks:read', { sheet: names[sheet], isFirst });
        // Marks a rejection as handled while rows are still being read. The failure isn't lost:
        // awaiting the same promise throws it.
        asked.catch(() => {});
        return asked;
      };
      // While the rows of one portion are read, the next is on its way.
      for (let next = ask(true); ;) {
        const rows = await next;
        // The end is an empty portion, so a sheet of two portions takes three requests.
        if (rows.length === 0) break;
        // Has to stand before the loop over the rows, or the main process would idle while they
        // are read.
        next = ask();
        for (const row of rows) {
          if (isStarted) reading.readRow(row);
          else reading.startSheet(sheet, row.cells);
          isStarted = true;
          await breathe();
        }
      }
    }
    return inSlices(reading.finish(), breathe);
  };

/**
 * The two kinds of items that are listed here by their changes; both have an id and may be in a
 * container.
 */
type Placed = Entity | View;

/**
 * Lists ids of items that exist both before and after and pass the test. New items have no old
 * counterpart and are left out, as are deleted ones.
 */
const listChanged = (before: Model, after: Model, isMeant: (old: Placed, item: Placed) => boolean): readonly Id[] =>
  (['collections', 'views'] as const).flatMap((name) => {
    const known = indexById<Placed>(before[name]);
    return (after[name] ?? []).flatMap((item) => {
      const old = known.get(item.id);
      return old && isMeant(old, item) ? item.id : [];
    });
  });

/** The objects whose boxes change between a fixed size and one that follows their content. */
const findResized = ({ collections, views }: Model, changes: readonly BoxChange[]): readonly Id[] => {
  // Asks whether the option is named, not whether it is true: switching automatic size off changes
  // the box as well. Ids of anything but collections and views of the given model are ignored.
  const isSizeChanged = ({ id, look }: BoxChange): boolean =>
    ('autoWidth' in look || 'autoHeight' in look) && (indexById(collections).has(id) || indexById(views).has(id));
  return changes.filter(isSizeChanged).map(({ id }) => id);
};

/** More than these would hide the first. */
const shownCells = 20;

const listCells = (messages: readonly CellMessage[], moreKey: TextKey, most = shownCells): string => {
  const cells = describeCells(messages);
  // Of 23 messages with a limit of 20, the first 20 are listed and one more line counts 3. With
  // Infinity the count is negative, so all are listed without such a line.
  const count = cells.length - most;
  return [...cells.slice(0, most), ...(count > 0 ? [getText(moreKey, { count })] : [])].join('\n');
};
