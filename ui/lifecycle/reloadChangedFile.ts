import { getText } from '../../config/texts/getText.ts';
import { isDialogOpen } from '../frame/dialogs/dialogs.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { Thunk } from '../store/store.ts';
import { isModelChanged, outsideChangeIgnored } from '../store/openFile.ts';
import { isFileInConflict, showConflicts } from './conflictsInFile.ts';
import { describeOutsideChange, type DescribedChange } from './describeOutsideChange.ts';
import { openProject } from './opening/openModel.ts';
import { findOutsideChange, tellFileIsLost } from './outsideChanges.ts';
import { mergeAndSave } from './saving/saveModel.ts';
import { isWriting } from './saving/writings.ts';

const offerChange = ({ isJustMade }: { readonly isJustMade: boolean }): Thunk<Promise<void>> =>
  async function offerToReloadAction(dispatch, getState, { host }) {
    const { session } = getState().openFile;
    const change = await dispatch(findOutsideChange);
    const { path, ignoredChange } = getState().openFile;
    // The change was found for the model that was open before.
    if (getState().openFile.session !== session) return;
    // The message stays until the person is back: somebody who changes the branch in another window isn't looking at
    // this one.
    if (change?.kind === 'lost') await dispatch(tellFileIsLost(change.message));
    // Nobody is asked two questions at once. The open one may also be about closing this model.
    if (change?.kind !== 'changed' || path === undefined || isDialogOpen(getState())) return;
    const { changedAt } = change;
    // A save that is on its way finds the change, too, and asks about it.
    if (changedAt === ignoredChange || isWriting()) return;

    const isStopped = await dispatch(isFileInConflict(path));
    const described = await dispatch(describeOutsideChange(changedAt));
    // A text that is still being written is work, too: loading the file would ask about it, and saving it once more.
    // While it grows, the question waits, and the answer is followed by another look.
    if (!host.untilKeysRest?.()) await host.endTyping?.();
    if (getState().openFile.session !== session || isDialogOpen(getState())) return;
    // A merge in another program has stopped at this file. There is nothing to show before that is solved, and then the
    // file changes again.
    if (isStopped) {
      if (isJustMade) return;
      dispatch(outsideChangeIgnored(changedAt));
      await dispatch(showConflicts('MODAL_WINDOW___OPEN_FILE_IN_CONFLICT'));
      return;
    }

    if (isModelChanged(getState())) {
      await dispatch(offerToMerge(described, changedAt));
      return;
    }
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('WELCOME_PAGE___OPEN_MODEL'),
        message: getText('MODAL_WINDOW___UPDATE_FILE', described),
        buttons: { yes: getText('MODAL_WINDOW___YES'), no: getText('MODAL_WINDOW___NO') },
        comesAgain: true,
      }),
    );
    if (getState().openFile.session !== session) return;
    if (choice === 'no') dispatch(outsideChangeIgnored(changedAt));
    if (choice !== 'yes') return;
    // The person went on writing, and the question waited.
    if (isModelChanged(getState())) {
      await dispatch(offerToMerge(described, changedAt));
      return;
    }
    // A merge may have stopped at the file while the question was open.
    if (await dispatch(isFileInConflict(path))) await dispatch(offerToReload);
    else await dispatch(openProject({ path }));
  };

/** Loading the file would lose the work that no file has. */
const offerToMerge = (described: DescribedChange, changedAt: number): Thunk<Promise<void>> =>
  async function offerToMergeAction(dispatch, getState) {
    const { session, path = '' } = getState().openFile;
    // Who comes back to the window may be asked by two watchers at once.
    if (getState().dialogs.length > 0) return;
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('MODAL_WINDOW___UNSAVED_CHANGES'),
        message: getText('MODAL_WINDOW___FILE_CHANGED_BESIDE_WORK', described),
        buttons: {
          merge: getText('WELCOME_PAGE___COMPARE_AND_MERGE_MODELS'),
          no: getText('MODAL_WINDOW___NOT_NOW'),
        },
        comesAgain: true,
      }),
    );
    if (getState().openFile.session !== session) return;
    if (choice === 'no') dispatch(outsideChangeIgnored(changedAt));
    if (choice !== 'merge') return;
    if (await dispatch(isFileInConflict(path))) await dispatch(offerToReload);
    else await dispatch(mergeAndSave);
  };

/** Tells of changes that came into the open model's file from elsewhere, and shows them if the person wants to. */
export const offerToReload = offerChange({ isJustMade: false });

/**
 * The same at the moment of a change. Conflicts are only reported when the person comes back to the window: another
 * window that merges the model leaves some in its file for seconds, and then solves them itself.
 */
export const offerToReloadAtOnce = offerChange({ isJustMade: true });
