/*
 * Leads an import from the menu to its report. The person picks a kind, then a target if no model
 * is open, then fills in the form; the request is run, and its report decides what is shown. A
 * model made for the import lives on if something came, and is closed if the form was cancelled or
 * nothing could be read. Cancelling and a thrown error both arrive as a missing report, so they
 * share one path.
 */
import type { TargetConfigs } from '../../config/target.ts';
import { getText } from '../../config/texts/getText.ts';
import type { FailedFile } from '../../formats/importing/channels.ts';
import { shortenList } from '../../common/shortenList.ts';
import { describeFailures, type ImportWarning } from '../../formats/importing/describeImport.ts';
import { findDialectOf } from '../../formats/sql/dialectNames.ts';
import { isReadFailure } from '../../formats/reading/readFailure.ts';
import { errorFromPlain } from '../../common/messages/plainError.ts';
import { showDiagramAnew } from '../editing/diagramViews/arrangeNewObjects.ts';
import { isModelOpen, showActivity } from '../frame/activity.ts';
import { defineDialog, openDialog } from '../frame/dialogs/dialogs.ts';
import { getFailureButtons } from '../frame/errors/failureButtons.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import { reportError } from '../frame/errors/reportError.ts';
import { showToast } from '../frame/toast/toast.ts';
import { closeProject } from '../lifecycle/closeModel.ts';
import { createNewProjectHandle } from '../lifecycle/newModel/newModel.ts';
import { showNewModelDialog, type NewModelRequest } from '../lifecycle/newModel/newModelDialog.ts';
import { openProject } from '../lifecycle/opening/openModel.ts';
import type { Thunk } from '../store/store.ts';
import type { ImportForm } from './importForm.ts';
import { canImport, type KindName } from './importKinds.ts';
import { runImport, type ImportReport, type ImportRequest } from './runImport.ts';

export const kindDialog = defineDialog<object, KindName>('importKind');

export interface ImportQuestion {
  readonly kind: KindName;
  /** The form as it was filled in for an import that failed. */
  readonly form?: ImportForm;
}

/**
 * The request as it is run, together with the way back to the form that it was made from.
 */
export interface ImportAnswer extends ImportRequest {
  /** Opens the dialog as it was left. */
  readonly again?: ImportQuestion;
}

export const importDialog = defineDialog<ImportQuestion, ImportAnswer>('import');

export interface ImportResult {
  /**
   * Empty when nothing came, which the report treats like a missing text. It may have several
   * lines.
   */
  readonly imported: string;
  readonly warnings: readonly ImportWarning[];
}

export const resultDialog = defineDialog<ImportResult>('importResult');

/** Asks for the kind of file first. */
export const importSomeFiles: Thunk<Promise<void>> = async function importSomeFilesAction(dispatch) {
  const kind = await dispatch(openDialog(kindDialog, {}));
  if (kind) await dispatch(importFiles(kind));
};

/**
 * For scripts, targets with a known dialect count as likely. The other kinds pass undefined, so
 * the default of importInto applies and no target does.
 */
export const importFiles = (kind: KindName): Thunk<Promise<void>> =>
  importInto(
    (target) => canImport(target, kind),
    openDialog(importDialog, { kind }),
    kind === 'ddl' ? (target) => findDialectOf(target) !== undefined : undefined,
  );

/** What is read joins the open model. Where none is open it becomes a new one, whose target the person chooses. */
export const importInto = (
  isOffered: (target: TargetConfigs) => boolean,
  ask: Thunk<Promise<ImportAnswer | undefined>>,
  isLikely: NewModelRequest['isLikely'] = () => false,
): Thunk<Promise<void>> =>
  async function importIntoAction(dispatch, getState) {
    // Has to be read before the new model is made, as it decides later whether that model may be
    // closed again.
    const isNew = !isModelOpen(getState());
    if (isNew) {
      const task = getText('IMPORT___INTO_NEW_MODEL');
      const choice = await dispatch(showNewModelDialog({ task, isOffered, isLikely }));
      if (!choice) return;
      dispatch(createNewProjectHandle(choice));
    }
    // A cancelled form is passed on as undefined instead of ending here, because a model that was
    // just made still has to be closed.
    await dispatch(importAndReport(await dispatch(ask), { isNew }));
  };

/** @param isNew the model was made for this import, and goes again when nothing came */
const importAndReport = (
  request: ImportAnswer | undefined,
  { isNew }: { readonly isNew: boolean },
): Thunk<Promise<void>> =>
  async function importAndReportAction(dispatch) {
    // Stands after the spread, so that it wins over a value in the request.
    const report = request && (await dispatch(tryToImport({ ...request, canModelBeOpened: true })));
    const { imported, warnings = [], failures = [], modelToOpen } = report ?? {};
    // Closing the new model would cost the person all that they have chosen, for one wrong dialect.
    if (isNew && !imported && failures.length > 0 && request?.again) {
      // The message comes before the form, so the person knows what to change when it opens again.
      await dispatch(showFailures(failures, request.files.length));
      // Goes round until something is imported or the person cancels the form. Cancelling gives
      // undefined, which has no failures, and so the next round closes the new model.
      return dispatch(importAndReport(await dispatch(openDialog(importDialog, request.again)), { isNew }));
    }
    if (imported) dispatch(showDiagram);
    else if (isNew) await dispatch(closeProject());

    // Comes after the awaited closing, so the empty model made for the import is gone before the
    // saved one opens.
    if (modelToOpen) await dispatch(openProject({ path: modelToOpen }));
    if (failures.length > 0) await dispatch(showFailures(failures, request?.files.length ?? 0));
    if (!imported) return;
    // Names are there to be read, and a toast has a short line.
    const isShort = warnings.length === 0 && !imported.includes('\n') && imported.length <= longestToast;
    if (isShort) dispatch(showToast(imported));
    else await dispatch(openDialog(resultDialog, { imported, warnings }));
  };

/**
 * Counted in characters and inclusive: a single line of 90 without warnings is a toast, one of 91
 * opens the dialog.
 */
const longestToast = 90;

const tryToImport = (request: ImportRequest): Thunk<Promise<ImportReport | undefined>> =>
  async function tryToImportAction(dispatch) {
    try {
      // Without this await a rejected import would leave the function past the catch.
      return await dispatch(runImport(request));
    } catch (error) {
      const title = getText('MODAL_WINDOW___SOMETHING_WENT_WRONG_DURING_RE');
      // A source that was part of the request shows the failure in its own way. Without one the
      // optional call gives undefined, and the general report takes over.
      await dispatch(request.source?.showFailure(error) ?? reportError(error, title));
      return undefined;
    }
  };

const showDiagram: Thunk = function showDiagramAction(dispatch) {
  dispatch(showActivity('modelView'));
  dispatch(showDiagramAnew);
};

const showFailures = (failures: readonly FailedFile[], fileCount: number): Thunk<Promise<unknown>> => {
  // Failures to read are the file's matter and need just the message. Other errors add their
  // stacks as details. The errors come in plain form and are rebuilt for this check.
  const bugs = failures.filter(({ error }) => !isReadFailure(errorFromPlain(error)));
  const described = describeFailures(failures, fileCount);
  const failure = {
    ...described,
    // The log has them all.
    message: shortenList(described.message.split('\n'), 30).join('\n'),
    ...(bugs.length > 0 && { details: bugs.map(({ error }) => error.stack).join('\n\n') }),
  };
  // The ending of the first failed file stands for all of them: 'in/shop.sql' gives 'SQL'.
  const input = failures[0]?.path.split('.').at(-1)?.toUpperCase();
  return showMessageBox({ ...failure, buttons: getFailureButtons({ ...failure, log: 'reverseEngineering', input }) });
};
