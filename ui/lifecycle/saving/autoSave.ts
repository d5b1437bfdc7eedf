import { printModelAhead } from '../../../formats/modelFile/writeModelFile.ts';
import { changeGeneralOptions } from '../../store/options.ts';
import { isDialogOpen } from '../../frame/dialogs/dialogs.ts';
import type { Thunk } from '../../store/store.ts';
import { getTarget } from '../../store/targets.ts';
import { removeBackup, saveBackupToTempDirectory } from '../backups/backupFiles.ts';
import { autoSaveSuspended, isEdited, isModelChanged, isSameFile } from '../../store/openFile.ts';
import { findOutsideChange } from '../outsideChanges.ts';
import { saveProjectAs, showSavingFailure, writeModel } from './saveModel.ts';

/** Keeps unsaved work safe: in the model's own file where the person wants that, otherwise in a backup. */
export const autoSaveModel = (): Thunk<Promise<void>> =>
  async function autoSaveModelAction(dispatch, getState) {
    const { openFile, options } = getState();
    const { path, fileId, isAutoSaveSuspended } = openFile;
    if (!isModelChanged(getState())) return dispatch(removeBackup());
    await printModelAhead(getState().mainModel, getTarget(getState()));
    // Behind a question such as "Close without saving?" the file stays as it is, and one that was removed isn't brought back.
    const mayWrite = options.general.autoSave && !isAutoSaveSuspended && isEdited(getState());
    const isOwnFile = mayWrite && !(await dispatch(findOutsideChange)) && !isDialogOpen(getState());
    // Meanwhile the file may have become another one. Its turn comes next time.
    if (!isSameFile(getState().openFile, openFile)) return;
    if (path === undefined || !isOwnFile) {
      await dispatch(saveBackupToTempDirectory());
      return;
    }

    try {
      await dispatch(writeModel({ path, fileId }));
    } catch (error) {
      // The person decided about the changes when the model was closed.
      if (getState().openFile.session !== openFile.session) return;
      dispatch(autoSaveSuspended());
      await dispatch(saveBackupToTempDirectory({ isSilent: true }));
      if (await dispatch(showSavingFailure(error, path))) await dispatch(saveProjectAs());
    }
  };

export const toggleAutoSave: Thunk = function toggleAutoSaveAction(dispatch, getState) {
  dispatch(changeGeneralOptions({ autoSave: !getState().options.general.autoSave }));
};
