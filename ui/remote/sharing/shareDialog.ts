/*
 * Opens the share dialog for the current model and finds out what its recipients would not see
 * yet. The link is made first, and the dialog gets it as its request; if there is no link, a
 * message box gives the reason. The check for missing changes is a separate action that returns
 * text keys, not texts. It goes to git for a file with a path and to the repository source for a
 * model without one.
 */
import { isCancellation } from '../../../common/cancellation.ts';
import { getText, type TextKey } from '../../../config/texts/getText.ts';
import { defineDialog, openDialog } from '../../frame/dialogs/dialogs.ts';
import { closeButton, showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { isModelChanged } from '../../store/openFile.ts';
import type { Thunk } from '../../store/store.ts';
import { findRemoteChange, getRepositorySource } from '../saving/checkForRemoteChanges.ts';
import { getShareModelLink, type SharedModel } from './getShareModelLink.ts';

export const shareDialog = defineDialog<SharedModel>('shareModel');

export const shareModelLink: Thunk<Promise<void>> = async function shareModelLinkAction(dispatch) {
  try {
    // The inner dispatch finishes before the dialog opens, so a model that can't be shared leads
    // to the message below and not to a dialog without a link.
    await dispatch(openDialog(shareDialog, await dispatch(getShareModelLink)));
  } catch (error) {
    // Whoever cancelled knows it already, so no message follows.
    if (isCancellation(error)) return;
    await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText('MODEL_SHARE_MANAGER__ERROR_SHARING_NOT_AVAILABLE_TITLE'),
        message: (error as Error).message,
        buttons: closeButton,
      }),
    );
  }
};

/**
 * Stands for work that is only here: unsaved, uncommitted or unpushed.
 */
const unsent: TextKey = 'MODEL_SHARE_MANAGER__MODAL_WARNING_PUSH_CHANGES';
const unseen: TextKey = 'MODEL_SHARE_MANAGER__MODAL_WARNING_PULL_CHANGES';

/** What others don't see yet of the open model, or the person of theirs. The remote is asked. */
export const findMissingChanges: Thunk<Promise<readonly TextKey[]>> = async function findMissingChangesAction(
  dispatch,
  getState,
  { host: { main } },
) {
  const { path: filePath } = getState().openFile;
  const isUnsaved = isModelChanged(getState());
  try {
    if (filePath === undefined) {
      // A source with a commitHash is fixed to that commit, so the remote is not asked about
      // changes. A file deleted there counts as unsent, because others can't see it any more.
      const source = getRepositorySource(getState());
      const change = source && !source.commitHash ? await dispatch(findRemoteChange(source)) : 'none';
      return [...(isUnsaved || change === 'deleted' ? [unsent] : []), ...(change === 'newer' ? [unseen] : [])];
    }
    // An unsaved model settles the question, and git is not asked.
    const isUncommitted =
      isUnsaved || (await main.request('git:checkRepositoryFileForUncommittedChanges', { filePath }));
    const status = await main.request('git:getRepositoryFileSyncStatus', { filePath });
    // Being zero commits ahead is not enough: if the commit is not in the remote, the work still
    // counts as unpushed.
    const isUnpushed = status.aheadCommitsCount > 0 || !status.isCommitExistsInRemote;
    // Both keys can appear together: 2 commits ahead and 1 behind gives the push warning, then the
    // pull warning. An empty list means that nothing is missing on either side.
    return [...(isUncommitted || isUnpushed ? [unsent] : []), ...(status.behindCommitsCount > 0 ? [unseen] : [])];
  } catch {
    // If a request fails, this key replaces the other two, and the caller gets an answer instead
    // of a rejection.
    return ['MODEL_SHARE_MANAGER__SYNC_UNKNOWN_MESSAGE'];
  }
};
