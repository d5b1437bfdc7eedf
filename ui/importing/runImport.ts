import { createCancellation } from '../../common/cancellation.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { isEqual } from '../../common/records.ts';
import { serializeTarget } from '../../config/registry/serializeTarget.ts';
import { getTargetText, getText, type TextKey } from '../../config/texts/getText.ts';
import { warnOfLostObjects } from '../../formats/importing/asDefinitions.ts';
import type { ChosenFile, FailedFile, FileOutcome, ReadFile } from '../../formats/importing/channels.ts';
import { createStrategyChooser, type Strategy } from '../../formats/importing/conflicts.ts';
import {
  describeFailures,
  describeGone,
  describeImported,
  describeWarning,
  listWarnings,
  type ImportWarning,
} from '../../formats/importing/describeImport.ts';
import { getFileParts } from '../../formats/importing/fileParts.ts';
import { formats } from '../../formats/importing/formats.ts';
import { importParts } from '../../formats/importing/importParts.ts';
import { nameLostParts } from '../../formats/importing/lostParts.ts';
import { nameForeignKey, nameInSchema } from '../../formats/importing/namesOfModel.ts';
import { inReferenceOrder } from '../../formats/importing/referenceOrder.ts';
import { createReadFailure, isReadFailure } from '../../formats/reading/readFailure.ts';
import type { ReadOptions } from '../../formats/reading/reader.ts';
import type { Document } from '../../model/document.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { hasNewNotes, withSourceDigests } from '../../model/sourceDigest.ts';
import { definitionBlocks, itemLists, listEntitiesAndViews } from '../../model/modelParts.ts';
import { omit } from '../../model/objects.ts';
import { withoutBoxes } from '../../modelling/edits/withoutObjects.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { getEmptyDefinitions } from '../../modelling/items/newEntities.ts';
import type { NameKind } from '../../modelling/labels/objectName.ts';
import { moveShapedLines } from '../editing/diagramViews/lineShapes.ts';
import { arrangeImportedViews, arrangeNewObjects } from '../editing/diagramViews/arrangeNewObjects.ts';
import { showModelViews } from '../editing/diagramViews/hiddenBoxes.ts';
import { withNewLineSizes } from '../editing/relationships/lineSize.ts';
import { linkImportedFiles } from '../external/linkImportedFiles.ts';
import { openDialog } from '../frame/dialogs/dialogs.ts';
import { listEntries } from '../frame/hook.ts';
import { runLong, type LongRun, type LongRunRequest } from '../frame/longRun/longRun.ts';
import { layoutChanged } from '../store/layout.ts';
import { modelReplaced } from '../store/mainModel.ts';
import { selectionReset } from '../store/selection.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';
import { importSteps } from './hooks.ts';
import { reverseEngineeringOptions } from '../store/reverseEngineeringOptions.ts';
import {
  askAboutModelFile,
  askForReader,
  askHowShouldNamingOptionsBeApplied,
  conflictDialog,
  showChoiceWarning,
} from './questions.ts';
import { getWholeConvention } from '../editing/names/namingConvention.ts';

/** What a dialog or a command has decided. The person is asked about what is left open, where it matters. */
export interface ImportRequest {
  readonly files: readonly ChosenFile[];
  /** The source that is read in place of files. */
  readonly source?: ImportSource;
  readonly options?: ReadOptions;
  /** The name of the container that gets all. */
  readonly container?: string | undefined;
  /** The answer to all conflicts. */
  readonly strategy?: Strategy | 'cancel' | undefined;
  readonly namesAre?: NameKind | undefined;
  /** Switches lineage on or off for the model, in the same step. */
  readonly isLineageEnabled?: boolean | undefined;
  /** The names of those of `importSteps` that are wanted. */
  readonly steps?: readonly string[];
  /** Boxes show all their rows, however many. */
  readonly enableMaxExpandErdEntityBoxes?: boolean | undefined;
  /** With false, new boxes are placed without regard to their relationships. */
  readonly distribution?: boolean | undefined;
  /** One file that fails keeps all others out, too. */
  readonly isAllOrNothing?: boolean;
  readonly canModelBeOpened?: boolean;
}

/** A server, or whatever else isn't read by the import's own worker. */
export interface ImportSource {
  readonly progress: LongRunRequest;
  /** External definitions can't refer to these files, since they are removed after the import. */
  readonly hasTemporaryFiles?: boolean;
  /** The model has no items. */
  readonly read: (
    given: { readonly model: Model; readonly options: ReadOptions },
    run: LongRun,
    /** Reads files that a source has put on this computer. */
    readFiles: (files: readonly ChosenFile[], options: ReadOptions) => Thunk<Promise<readonly FileOutcome[]>>,
  ) => Thunk<Promise<readonly FileOutcome[]>>;
  /** Tells the person what `read` has failed with. */
  readonly showFailure: (error: unknown) => Thunk<Promise<void>>;
}

export interface ImportReport {
  /** What came, in words. Nothing where the model is as it was. */
  readonly imported?: string;
  /** The same for the log, with all names. */
  readonly importedInFull?: string;
  /** The part of it that names what the source has lost. */
  readonly gone?: readonly string[];
  readonly warnings: readonly ImportWarning[];
  readonly failures: readonly FailedFile[];
  /** The file was a model, and the person wants it opened. */
  readonly modelToOpen?: string;
}

/**
 * Brings files into the open model, for dialogs and commands alike. All is read, asked and computed first; then one
 * step puts the new document in place. After a cancel nothing comes back, and nothing has changed.
 */
export const runImport = (request: ImportRequest): Thunk<Promise<ImportReport | undefined>> =>
  async function runImportAction(dispatch, getState, { host }) {
    const { session } = getState().openFile;
    const title = getText('MODAL_WINDOW___REVERSE_ENGINEER');
    const message = getText('MODAL_WINDOW___REVERSE_ENGINEERING_PROGRESS_START').trim();
    const done = await dispatch(
      runLong({ title, message, ...request.source?.progress }, (run) =>
        dispatch((request.files.some(isWorkbook) ? importWorkbook : computeImport)(request, run)),
      ),
    );
    // The file changed outside and was loaded anew meanwhile: what was computed would put the old model back.
    if (getState().openFile.session !== session) return undefined;
    if (done?.document) dispatch(showImported(done.document));

    const { imported, importedInFull = imported, warnings = [], failures = [] } = done?.report ?? {};
    if (failures.length > 0) {
      const { title, message: data } = describeFailures(failures, request.files.length);
      host.main.push('log:write', { log: 'reverseEngineering', kind: 'error', title, data });
    }
    if (imported !== undefined) {
      const data = [importedInFull, ...warnings.map(describeWarning)].join('\n');
      host.main.push('log:write', { log: 'reverseEngineering', kind: 'info', title: 'Finished', data });
    }
    return done?.report;
  };

const showImported = ({ model, layout }: Document): Thunk =>
  function importFilesAction(dispatch, getState, { host }) {
    const { mainModel, layout: before } = getState();
    const sized = withNewLineSizes(getState(), model);
    // A source without news leaves nothing to undo or to save. That it has no notes any more of what a person has removed
    // is none.
    const isNoted = hasNewNotes(sized, mainModel);
    const noted = isNoted ? sized : withSourceDigests(sized, mainModel.quorvelanMeta?.sourceDigests);
    if (isEqual({ model: noted, layout }, { model: mainModel, layout: before })) return;
    dispatch(modelReplaced({ model: sized }));
    dispatch(layoutChanged({ layout }));
    dispatch(moveShapedLines(before));
    dispatch(selectionReset());
    const known = indexById(mainModel.views);
    if (!host.unattended && sized.views?.some(({ id }) => !known.has(id))) dispatch(showModelViews);
  };

type Computation = Thunk<Promise<{ readonly report: ImportReport; readonly document?: Document }>>;

const isWorkbook = ({ format }: ChosenFile): boolean => format === 'excel';

/** A workbook brings no new parts: it changes the model's own objects. */
const importWorkbook = ({ files: [file], distribution = false }: ImportRequest, run: LongRun): Computation =>
  async function importWorkbookAction(dispatch) {
    if (!file) return { report: { warnings: [], failures: [] } };
    const { readWorkbookFile } = await import('../workbooks/importWorkbook.ts');
    try {
      const read = await dispatch(readWorkbookFile({ path: file.path, distribution }, run));
      const { document, imported, warnings = [] } = read ?? {};
      const report = {
        ...(imported !== undefined && { imported }),
        warnings: warnings.map((text) => ({ message: text, place: { file: file.path } })),
        failures: [],
      };
      return { report, ...(document && { document }) };
    } catch (error) {
      if (!isReadFailure(error)) throw error;
      return { report: { warnings: [], failures: [{ ...file, error: toPlainError(error) }] } };
    }
  };

const computeImport = (request: ImportRequest, run: LongRun): Computation =>
  async function computeImportAction(dispatch, getState, { host }) {
    const { mainModel } = getState();
    const { definitions = getEmptyDefinitions() } = mainModel;
    const { isLineageEnabled } = request;
    const model: Model = { ...mainModel, definitions, ...(isLineageEnabled !== undefined && { isLineageEnabled }) };
    const isOfDatabase = Boolean(request.source) || request.files.some(({ format }) => formats[format].isOfDatabase);
    const askForNames = async () =>
      request.namesAre ?? (await dispatch(askHowShouldNamingOptionsBeApplied({ isOfDatabase })));
    // A server takes long to read, so its questions come first. A file may be a model that is opened instead.
    const namesOfSource = request.source && (await askForNames());

    const outcomes = await dispatch(readInWorker(model, request, run));
    const failures = outcomes.filter((outcome) => 'error' in outcome);
    if (failures.length > 0 && request.isAllOrNothing) return { report: { warnings: [], failures } };

    const read: ReadFile[] = [];
    for (const file of outcomes.filter((outcome) => 'result' in outcome)) {
      const canModelBeOpened = Boolean(request.canModelBeOpened) && outcomes.length === 1;
      const answer = file.result.isModelFile ? await dispatch(askAboutModelFile(file, canModelBeOpened)) : 'read';
      if (answer === 'open') return { report: { warnings: [], failures, modelToOpen: file.path } };
      if (answer === 'read') read.push(file);
    }
    if (read.length === 0) return { report: { warnings: [], failures } };

    const namesAre = request.source ? namesOfSource : await askForNames();
    const choices = read.flatMap(({ result }) => result.reducedChoices ?? []);
    if (choices.length > 0) await dispatch(showChoiceWarning([...new Set(choices)]));
    const asRead = { model, files: read, lost: [] };
    const {
      model: linked,
      files,
      lost = [],
    } = request.source?.hasTemporaryFiles ? asRead : await dispatch(linkImportedFiles(asRead, run));
    const { document, refused, isReplacing, ...described } = await dispatch(
      mergeAndArrange({ model: linked, former: mainModel, files, request: { ...request, namesAre }, run }),
    );

    const isNew = itemLists.every((list) => !mainModel[list]?.length);
    // What comes behind the place would go from the model with all that is replaced. In a new one, nobody would miss it.
    const broken = isReplacing || (host.unattended && isNew) ? listBrokenScripts(files) : [];
    if (broken.length > 0) return { report: { warnings: [], failures: broken } };

    const isDefinitions = request.options?.destination === 'model_definition';
    const place = { file: files[0]?.lineage?.path ?? files[0]?.path ?? '' };
    const warnings = [
      ...listWarnings(isDefinitions ? files.map(warnOfLostObjects) : files),
      ...refused.map((message) => ({ message, place })),
      ...(lost.length > 0
        ? [{ message: [getText('EXTERNAL_DEFINITIONS___OWN_VALUES_GONE'), ...lost].join('\n'), place }]
        : []),
    ];
    // A command that is run every night would say it every night.
    const isNews = !host.unattended || isNew;
    const { nameCoupling } = getState().options.namingConvention;
    if (isNews && namesAre === 'technical' && nameCoupling === 'businessToTechnical') {
      const message = getText('MODAL_WINDOW___NAMING_CONVENTION_WAS_APPLIED_AFTER_RE');
      warnings.push({ message, place });
    }
    return { document, report: { ...described, warnings, failures } };
  };

const listBrokenScripts = (files: readonly ReadFile[]): readonly FailedFile[] =>
  listWarnings(files).flatMap(({ breaksOff, message, place }) => {
    const error = toPlainError(createReadFailure(getText('IMPORT___BREAKS_OFF', { message })));
    return breaksOff ? { path: place.file, format: 'ddl', error: { ...error, place } } : [];
  });

/** The names of an object and of its container, which the other one of two models may have under another id. */
const getPlace = ({ buckets }: Model, item: TreeItem): string =>
  [indexById(buckets).get(item.bucketId ?? '') ?? {}, item].map(getName).join('.');

/** Relationships that have gone with an entity that was replaced, such as "orders.fk_customer", without their tables. */
const listLostRelationships = (before: Model, after: Model): readonly string[] => {
  const { relationships = [] } = after;
  const there = new Set(relationships.map((each) => nameForeignKey(after, each)));
  return (before.relationships ?? []).flatMap((each) => {
    const name = indexById(relationships).has(each.id) ? undefined : nameForeignKey(after, each);
    return name === undefined || there.has(name) ? [] : name;
  });
};

/** The model's own entities that have new relationships. The marks of these need room in their boxes. */
const listNewlyJoined = (before: Model, { relationships = [] }: Model): readonly Id[] =>
  relationships
    .filter(({ id }) => !indexById(before.relationships).has(id))
    .flatMap(({ parentCollection = '', childCollection = '' }) => [parentCollection, childCollection])
    .filter((id) => indexById(before.collections).has(id));

const readInWorker = (
  model: Model,
  { files, source, options: chosen }: ImportRequest,
  run: LongRun,
): Thunk<Promise<readonly FileOutcome[]>> =>
  async function readInWorkerAction(dispatch, getState, { host: { main } }) {
    const { signal, report } = run;
    signal.throwIfAborted();
    const settings = { ...reverseEngineeringOptions.get(getState()) };
    const options = { fieldOrder: settings.fieldInference.active, settings, ...chosen };
    const readFiles = (fetched: readonly ChosenFile[], more: ReadOptions) =>
      readInWorker(model, { files: fetched, options: { ...chosen, ...more } }, run);
    if (source) return dispatch(source.read({ model: withoutItems(model), options }, run, readFiles));

    const cancel = () => void main.request('importing:cancel');
    const endings = [
      main.listen('importing:progress', report),
      main.listen('importing:question', async (question) =>
        main.request('importing:answer', await dispatch(askForReader(question))),
      ),
      () => signal.removeEventListener('abort', cancel),
    ];
    signal.addEventListener('abort', cancel);
    try {
      return await main.request('importing:read', {
        files,
        target: serializeTarget(getTarget(getState())),
        model: files.some(({ format }) => formats[format].looksAtModel) ? model : withoutItems(model),
        options,
      });
    } finally {
      for (const end of endings) end();
    }
  };

const withoutItems = (model: Model): Model => ({
  ...omit(model, [...itemLists, ...definitionBlocks]),
  definitions: getEmptyDefinitions(model.definitions?.id),
});

interface Merge {
  /** The model with the definitions from other files that the import refers to. */
  readonly model: Model;
  /** The model before these have changed. */
  readonly former: Model;
  readonly files: readonly ReadFile[];
  readonly request: ImportRequest;
  readonly run: LongRun;
}

interface MergedDocument {
  readonly document: Document;
  /** What came, and what has changed, in words. */
  readonly imported: string;
  readonly importedInFull: string;
  readonly gone: readonly string[];
  readonly refused: readonly string[];
  /** Whether objects of the files were to replace those of the model. */
  readonly isReplacing: boolean;
}

const mergeAndArrange = ({ model: before, former, files, request, run }: Merge): Thunk<Promise<MergedDocument>> =>
  async function mergeAndArrangeAction(dispatch, getState, { host }) {
    const { signal, report } = run;
    const { strategy, container, namesAre, options, steps = [] } = request;
    const target = getTarget(getState());
    const doubled: string[] = [];
    let isReplacing = strategy === 'replace';
    const choose = createStrategyChooser(async (conflict) => {
      if (strategy === 'cancel') throw createCancellation();
      if (strategy) return { strategy, applyToAll: true };
      const answer = await dispatch(openDialog(conflictDialog, conflict));
      isReplacing ||= answer?.strategy === 'replace';
      // Without a person to ask, both are kept, and the report says so.
      if (host.unattended && answer?.strategy === 'keepBoth') doubled.push(conflict.name);
      return answer;
    });

    report({ message: getTargetText(target, 'IMPORT___MERGING'), fraction: undefined });
    const { removedIds, droppedIds, replaced, ...merged } = await importParts({
      target,
      model: before,
      files: inReferenceOrder(files).map((file) => getFileParts(target, before, file, files.length > 1)),
      destination: options?.destination,
      convention: await dispatch(getWholeConvention),
      container,
      namesAre,
      choose,
      signal,
    });

    let { model } = merged;
    const { changedIds } = merged;
    for (const step of listEntries(importSteps).filter(({ name }) => steps.includes(name))) {
      const changed = new Set(changedIds);
      const ids = (model.collections ?? []).map(({ id }) => id);
      const entityIds = ids.filter((id) => changed.has(id) || !indexById(before.collections).has(id));
      model = await dispatch(step.run({ target, model, entityIds, run }));
    }

    report({ message: getTargetText(target, 'EXCEL_IMPORT___LOG_ARRANGING_ITEMS'), fraction: undefined });
    const layout = withoutBoxes(getState().layout, removedIds);
    const limit = request.enableMaxExpandErdEntityBoxes ? 'none' : undefined;
    const arranged = await dispatch(
      arrangeNewObjects(
        { model, layout },
        {
          signal,
          changedIds: [...new Set([...changedIds, ...listNewlyJoined(before, model)])],
          limit,
          distribution: request.distribution,
        },
      ),
    );
    const document = await dispatch(arrangeImportedViews(arranged, { before, signal }));
    // What one file lacks, the next one may have.
    const there = new Map(listEntitiesAndViews(model).map((item) => [getPlace(model, item), item]));
    const isRemoved = ({ id }: { readonly id: Id }): boolean => removedIds.has(id) && !droppedIds.has(id);
    const removed = listEntitiesAndViews(before).filter(
      (item) => isRemoved(item) && !there.has(getPlace(before, item)),
    );
    const warn = (text: TextKey, names: readonly string[]): readonly string[] =>
      names.length > 0 ? [getTargetText(target, text, { names: names.join(', ') })] : [];
    const listLostParts = (item: TreeItem): readonly string[] => {
      const after = there.get(getPlace(before, item)) ?? item;
      return nameLostParts(target, { before: item, after, name: nameInSchema(before, item) });
    };
    const lost = [
      ...removed.map((item) => nameInSchema(before, item)),
      ...(isReplacing ? listEntitiesAndViews(before).flatMap(listLostParts) : []),
      ...listLostRelationships(before, model),
    ];
    const warnings = [...warn('IMPORT___KEPT_BOTH', doubled), ...warn('IMPORT___REMOVED', lost)];
    const readAs = files.flatMap(({ result }) => result.readAs ?? []);
    const changes = { ...merged, before: former, after: document.model, readAs };
    return {
      document,
      imported: describeImported(target, changes),
      importedInFull: describeImported(target, { ...changes, hasAllNames: true }),
      gone: describeGone(target, merged),
      refused: [...merged.warnings, ...warnings, ...replaced],
      isReplacing,
    };
  };
