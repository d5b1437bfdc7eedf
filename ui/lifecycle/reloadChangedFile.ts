import { getText } from '../../config/texts/getText.ts';
import { isDialogOpen } from '../frame/dialogs/dialogs.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { Thunk } from '../store/store.ts';
import { outsideChangeIgnored } from '../store/openFile.ts';
import { isFileInConflict, tellConflicts } from './conflictsInFile.ts';
import { openProject } from './opening/openModel.ts';
import { findOutsideChange } from './outsideChanges.ts';

const offerChange = ({ isJustMade }: { readonly isJustMade: boolean }): Thunk<Promise<void>> =>
  async function offerToReloadAction(dispatch, getState) {
    const { isFileLost: wasLost, session } = getState().openFile;
    const changedAt = await dispatch(findOutsideChange);
    const { path, ignoredChange, isFileLost } = getState().openFile;
    // What was found is of the model before.
    if (getState().openFile.session !== session) return;
    // It waits for the person: whoever has changed the branch in another window isn't looking at this one.
    if (isFileLost && !wasLost) await dispatch(tellThatFileIsGone);
    // Whoever answers another question is not to be asked two at once, nor about a model that is on its way out.
    if (isDialogOpen(getState())) return;
    if (changedAt === undefined || changedAt === ignoredChange || path === undefined) return;

    const isStopped = await dispatch(isFileInConflict(path));
    if (getState().openFile.session !== session || isDialogOpen(getState())) return;
    // A merge elsewhere has stopped at it. There is nothing to show before that is solved, and then it changes again.
    if (isStopped) {
      if (isJustMade) return;
      dispatch(outsideChangeIgnored(changedAt));
      await dispatch(tellConflicts('MODAL_WINDOW___OPEN_FILE_IN_CONFLICT'));
      return;
    }

    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('WELCOME_PAGE___OPEN_MODEL'),
        message: getText('MODAL_WINDOW___UPDATE_FILE'),
        buttons: { yes: getText('MODAL_WINDOW___YES'), no: getText('MODAL_WINDOW___NO') },
      }),
    );
    if (getState().openFile.session !== session) return;
    if (choice === 'no') dispatch(outsideChangeIgnored(changedAt));
    if (choice !== 'yes') return;
    // It may have stopped while the question stood.
    if (await dispatch(isFileInConflict(path))) await dispatch(offerToReload);
    else await dispatch(openProject({ path }));
  };

/** Tells of changes that came into the open model's file from elsewhere, and shows them if the person wants to. */
export const offerToReload = offerChange({ isJustMade: false });

/**
 * The same at the moment of a change. Of conflicts, people hear when they come back to the window: another one that merges
 * the model leaves some in its file for seconds, and then solves them itself.
 */
export const offerToReloadAtOnce = offerChange({ isJustMade: true });

const tellThatFileIsGone = showMessageBox({
  type: 'warning',
  title: getText('MODAL_WINDOW___UNSAVED_CHANGES'),
  message: getText('MODAL_WINDOW___FILE_IS_GONE'),
});
