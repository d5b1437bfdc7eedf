import { printModelAhead } from '../../../formats/modelFile/writeModelFile.ts';
import { withTimeLimit } from '../../../common/withTimeLimit.ts';
import { changeGeneralOptions, isAutoSaveOn } from '../../store/options.ts';
import { getText } from '../../../config/texts/getText.ts';
import { isDialogOpen } from '../../frame/dialogs/dialogs.ts';
import { showToast } from '../../frame/toast/toast.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { removeBackup, saveBackupToTempDirectory } from '../backups/backupFiles.ts';
import { autoSaveSuspended, isEdited, isModelChanged, isSameFile } from '../../store/openFile.ts';
import { findOutsideChange, isOvertaken, tellFileIsLost } from '../outsideChanges.ts';
import { saveProjectAs, showSavingFailure, writeModel } from './saveModel.ts';

/** Keeps unsaved work safe: in the model's own file where the person wants that, otherwise in a backup. */
export const autoSaveModel = (): Thunk<Promise<void>> =>
  async function autoSaveModelAction(dispatch, getState, { host }) {
    const { openFile } = getState();
    const { path, fileId } = openFile;
    if (!isModelChanged(getState())) return dispatch(removeBackup());
    await printModelAhead(getState().mainModel, getTarget(getState()));
    // Behind a question such as "Close without saving?" the file stays as it is.
    const mayWrite = isAutoSaveOn(getState()) && !unfinished.has(openFile.session) && isEdited(getState());
    const change = mayWrite ? await dispatch(findOutsideChange) : undefined;
    const isOwnFile = mayWrite && !change && !isDialogOpen(getState());
    // Meanwhile the file may have become another one. Its turn comes next time.
    if (!isSameFile(getState().openFile, openFile)) return;
    // One that was removed isn't brought back: whoever removed it meant to.
    if (change?.kind === 'lost') void dispatch(tellFileIsLost(change.message));
    if (change?.kind === 'changed') dispatch(tellItWaits(change.changedAt));
    if (path === undefined || !isOwnFile) {
      await dispatch(saveBackupToTempDirectory());
      return;
    }

    const writing = dispatch(writeModel({ path, fileId }));
    unfinished.add(openFile.session);
    const end = () => void unfinished.delete(openFile.session);
    writing.then(end, end);
    try {
      await withTimeLimit(writing, patience);
    } catch (error) {
      // The person decided about the changes when the model was closed.
      if (getState().openFile.session !== openFile.session) return;
      // The next time tells that somebody else has saved in the same moment.
      if (unfinished.has(openFile.session) || isOvertaken(error)) {
        await dispatch(saveBackupToTempDirectory());
        return;
      }
      dispatch(autoSaveSuspended(true));
      await dispatch(saveBackupToTempDirectory({ isSilent: true }));
      await host.beginUnasked?.();
      if (getState().openFile.session !== openFile.session) return;
      if (await dispatch(showSavingFailure(error, path))) await dispatch(saveProjectAs());
    }
  };

/** Nothing is written over what somebody else has put into the file, such as a merge that has stopped there. */
const tellItWaits = (changedAt: number): Thunk =>
  function tellItWaitsAction(dispatch, getState) {
    const change = `${getState().openFile.session} ${changedAt}`;
    if (change === toldChange) return;
    toldChange = change;
    dispatch(showToast(getText('MODAL_WINDOW___AUTO_SAVE_WAITS')));
  };

let toldChange = '';

/** The sessions whose own file is still being written. Its disk may not answer, and until then there are only backups. */
const unfinished = new Set<string>();

/** In milliseconds. */
const patience = 10_000;

export const toggleAutoSave: Thunk = function toggleAutoSaveAction(dispatch, getState) {
  const autoSave = !isAutoSaveOn(getState());
  dispatch(autoSaveSuspended(false));
  dispatch(changeGeneralOptions({ autoSave }));
};
