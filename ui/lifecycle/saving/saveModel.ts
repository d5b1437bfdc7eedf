import type {} from '../../../common/channels/files.ts';
import { succeeds } from '../../../common/succeeds.ts';
import { withTimeLimit } from '../../../common/withTimeLimit.ts';
import { printModelAhead } from '../../../formats/modelFile/writeModelFile.ts';
import { getTargetText, getText } from '../../../config/texts/getText.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { explainSavingFailure } from '../../frame/dialogs/files/explainSavingFailure.ts';
import { getParentFolder } from '../../frame/dialogs/files/paths.ts';
import { isMessageShown, showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { listEntries } from '../../frame/hook.ts';
import { renameModel } from '../../editing/names/renameModel.ts';
import type { Document } from '../../../model/document.ts';
import { getDocument } from '../../store/document.ts';
import { inLastStep, type Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { trackWriting } from './writings.ts';
import { saveBackupToTempDirectory } from '../backups/backupFiles.ts';
import { documentSaved, type SavedFile } from '../../store/openFile.ts';
import { modelSources } from '../hooks.ts';
import { isFileInConflict, showConflicts } from '../conflictsInFile.ts';
import { mergeOutsideChange } from '../mergeOutsideChange.ts';
import { describeLink, findOutsideChange, isOvertaken, type OutsideChange } from '../outsideChanges.ts';
import { addModelToRecentFiles } from '../recent/recentFiles.ts';
import { saveUiSettings } from '../uiSettings/uiSettingsFile.ts';
import { choosePathToSave } from './choosePathToSave.ts';
import { createLinkMover, type Move } from '../../../modelling/external/moveLinks.ts';
import { historyRewritten } from '../../store/history.ts';
import { modelReplaced } from '../../store/mainModel.ts';
import { getModelNameOfFile } from './modelExtension.ts';
import { printToSave } from './printToSave.ts';

/** Saves the open model, and asks where if it has no file yet. Tells whether it is on disk. */
export const saveProject = (): Thunk<Promise<boolean>> =>
  async function saveProjectAction(dispatch, getState) {
    const { path, fileId, source } = getState().openFile;
    const [sources] = listEntries(modelSources);
    if (source && sources) return dispatch(sources.saveModel);
    return path === undefined ? dispatch(saveProjectAs()) : dispatch(saveToFile({ path, fileId }));
  };

/**
 * Lets the person merge the open model with what somebody else has put into its file, and saves what comes out: whoever
 * pulls, commits or closes next relies on the file. Tells whether both are on disk.
 */
export const mergeAndSave: Thunk<Promise<boolean>> = async function mergeAndSaveAction(dispatch) {
  return (await dispatch(mergeOutsideChange)) && dispatch(saveProject());
};

/** From then on the window works on the new file; the one before stays as it was saved last. */
export const saveProjectAs = (): Thunk<Promise<boolean>> =>
  async function saveProjectAsAction(dispatch, getState, { host }) {
    const path = await dispatch(choosePathToSave());
    if (path === undefined) return false;
    // The chosen path may lead to the open file through a link, or spell it in other letters.
    const isOpenFile = await host.main.request('files:isAmong', { path, others: [getState().openFile.path] });
    if (isOpenFile) return dispatch(saveProject());

    // Two files with the same id would count as one model: for what is open in them, and for models that refer to them.
    const { path: before, fileId, session, source } = getState().openFile;
    const isCopy = source !== undefined || (before !== undefined && before !== path);
    if (before === undefined) dispatch(inLastStep(nameAfterFile(path)));
    const isSaved = await dispatch(saveToFile({ path, fileId: isCopy ? getNewGuid() : fileId }));
    // Only now is it certain where the model lies.
    const { openFile } = getState();
    const hasMoved = isSaved && isCopy && openFile.path === path && openFile.session === session;
    return hasMoved && before !== undefined && dispatch(moveLinks({ from: before, to: path }))
      ? dispatch(saveProject())
      : isSaved;
  };

/**
 * Changes links after the model has moved. That is no edit: an undo mustn't lead to links that are seen from the old
 * folder. Returns whether the model changed.
 */
const moveLinks = (move: Move): Thunk<boolean> =>
  function moveLinksAction(dispatch, getState) {
    const moveIn = createLinkMover(move);
    const { mainModel } = getState();
    const model = moveIn(mainModel);
    dispatch(historyRewritten((moment) => ({ ...moment, model: moveIn(moment.model) })));
    if (model !== mainModel) dispatch(modelReplaced({ model }));
    return model !== mainModel;
  };

/** A new model is called like its file, unless the person has named it. */
export const nameAfterFile = (path: string): Thunk =>
  function nameAfterFileAction(dispatch, getState) {
    if (getState().mainModel.modelName !== getTargetText(getTarget(getState()), 'NEW___MODEL_NAME')) return;
    dispatch(renameModel({ fieldKeyword: 'modelName', value: getModelNameOfFile(path) }));
  };

interface Destination {
  readonly path: string;
  readonly fileId?: Id | undefined;
  /** The model as it was when the person asked to save it; as it is now when left out. */
  readonly document?: Document;
  /** When the file was changed that the person has agreed to replace. Left out, that is the one which the window knows. */
  readonly replaces?: number | undefined;
}

const saveToFile = (destination: Destination): Thunk<Promise<boolean>> =>
  async function saveToFileAction(dispatch, getState) {
    const { path, session } = getState().openFile;
    const document = getDocument(getState());
    const isSameFile = destination.path === path;
    const change = isSameFile ? await dispatch(findOutsideChange) : undefined;
    const choice = await dispatch(askToOverwrite(destination.path, { isSameFile, change }));
    if (choice === 'saveAs') return dispatch(saveProjectAs());
    if (choice === 'merge') return dispatch(mergeAndSave);
    // Meanwhile another model may have been opened, and that one doesn't belong into this file.
    if (choice !== 'overwrite' || getState().openFile.session !== session) return false;

    const writing = dispatch(writeModel({ ...destination, document, replaces: change?.changedAt }));
    writings.add(writing);
    try {
      await withTimeLimit(writing, patience, getText('MODAL_WINDOW___ERROR_DISK_SILENT'));
      return true;
    } catch (error) {
      // Somebody else has saved in the same moment: now there is something to ask about.
      if (isOvertaken(error))
        return getState().openFile.session === session && (await dispatch(saveToFile(destination)));
      const isElsewhere = await dispatch(showSavingFailure(error, destination.path));
      return isElsewhere ? dispatch(saveProjectAs()) : false;
    } finally {
      writings.delete(writing);
    }
  };

const writings = new Set<Promise<void>>();

/** In milliseconds. After that, nobody believes any more that the disk of a server still answers. */
const patience = 60_000;

/**
 * Waits until the model is on disk, which takes a while for a large one, but only for some seconds if the disk doesn't
 * answer.
 */
export const finishSaving = async (): Promise<void> => {
  if (writings.size === 0) return;
  await succeeds(withTimeLimit(Promise.allSettled(writings), 5000));
};

/** Whether another file may be replaced was asked when it was chosen. */
const askToOverwrite = (
  path: string,
  { isSameFile, change }: { readonly isSameFile: boolean; readonly change: OutsideChange | undefined },
): Thunk<Promise<string | undefined>> =>
  async function askToOverwriteAction(dispatch, getState, { host }) {
    // If the disk doesn't answer, the write that follows reports that.
    if (isSameFile && (!change || change.kind === 'silent')) return 'overwrite';
    const saveAs = { saveAs: getText('MAIN_MENU___SAVE_AS') };
    const cancel = { cancel: getText('MODAL_WINDOW___CANCEL') };
    if (change?.kind === 'lost') {
      const folder = getParentFolder(path, host.start.pathSeparator);
      // Without its folder, the write fails, and reports that.
      const isFolderThere = folder && (await host.main.request('files:describe', { path: folder }));
      const link = await dispatch(describeLink(path));
      if ((getState().openFile.isLossTold && link.length === 0) || !isFolderThere) return 'overwrite';
      return dispatch(
        showMessageBox({
          type: 'warning',
          title: getText('MODAL_WINDOW___SAVE_MODEL'),
          message: [change.message, ...link].join('\n\n'),
          buttons: { overwrite: getText('MODAL_WINDOW___SAVE'), ...saveAs, ...cancel },
        }),
      );
    }
    // Git would then take the conflicts for solved.
    if (await dispatch(isFileInConflict(path))) {
      return dispatch(showConflicts('MODAL_WINDOW___SAVE_FILE_IN_CONFLICT', saveAs));
    }
    if (change?.kind !== 'changed') return 'overwrite';
    // Commands save, too, and have nobody to ask: they shouldn't load a comparison.
    const { describeOutsideChange } = await import('../describeOutsideChange.ts');
    const described = await dispatch(describeOutsideChange(change.changedAt));
    return dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('MODAL_WINDOW___SAVE_MODEL'),
        message: getText('MODAL_WINDOW___FILE_CHANGED_OUTSIDE', described),
        buttons: {
          merge: getText('WELCOME_PAGE___COMPARE_AND_MERGE_MODELS'),
          ...saveAs,
          overwrite: getText('MODAL_WINDOW___OVERWRITE'),
          ...cancel,
        },
      }),
    );
  };

/**
 * Writes the open model. Only what was written counts as saved: an edit made in the meantime is unsaved, and after a
 * failure all is as it was.
 */
export const writeModel = ({ path, fileId, document, replaces: agreed }: Destination): Thunk<Promise<void>> =>
  async function writeModelAction(dispatch, getState, { host }) {
    const { openFile } = getState();
    const replaces = agreed ?? (path === openFile.path ? (openFile.changedAt ?? 0) : undefined);
    const saved = document ?? getDocument(getState());
    const target = getTarget(getState());
    const write = async () => {
      await printModelAhead(saved.model, target);
      const text = dispatch(printToSave({ document: saved, fileId, target }));
      const changedAt = await host.main.request('files:writeText', { path, text, chosen: 'file', replaces });
      return { path, changedAt, fileId, saved };
    };
    await dispatch(saveModelWith(write));
  };

/**
 * Saves the open model with `write`, which returns where it put the model. From then on the window works on the model
 * there.
 */
export const saveModelWith = (write: () => Promise<SavedFile>): Thunk<Promise<void>> =>
  async function saveModelWithAction(dispatch, getState) {
    const before = getState().openFile;
    const written = await trackWriting(write());
    dispatch(addModelToRecentFiles(written));
    const { openFile } = getState();
    // The write took so long that another model is open by now, or this one has been saved elsewhere.
    const isSameModel = openFile.session === before.session && openFile.path === before.path;
    if (!isSameModel || openFile.source !== before.source) return;
    dispatch(documentSaved({ path: undefined, ...written }));
    // What was edited during the save is only in a backup.
    await Promise.all([dispatch(saveBackupToTempDirectory({ isSilent: true })), dispatch(saveUiSettings())]);
  };

/** Says why a file couldn't be written. Tells whether the person wants to save the model elsewhere. */
export const showSavingFailure = (error: unknown, path: string): Thunk<Promise<boolean>> =>
  async function showSavingFailureAction(dispatch, getState) {
    const message = explainSavingFailure(error, path);
    // People press Ctrl+S again while a disk takes its time.
    if (isMessageShown(getState(), message)) return false;
    const choice = await dispatch(
      showMessageBox({
        type: 'error',
        title: getText('MODAL_WINDOW___ERROR_CHANGES_COULD_NOT_BE_SAVED'),
        message,
        buttons: {
          saveAs: getText('MAIN_MENU___SAVE_AS'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    return choice === 'saveAs';
  };
