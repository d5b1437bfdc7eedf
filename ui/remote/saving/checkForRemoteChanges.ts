/*
 * Finds out whether the repository has a newer version of the open model and offers to merge or
 * review it. The menu command reports every outcome, while the watcher runs when the window
 * becomes active and speaks up only about a newer version. Both use the same lookup and the same
 * offer. The source object of the open file serves as its identity throughout: if it has been
 * replaced during a request, the result no longer belongs to what is shown and is dropped.
 */
import type { RepositorySource } from '../../../common/git/modelSource.ts';
import { getText, type TextKey } from '../../../config/texts/getText.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { runLong } from '../../frame/longRun/longRun.ts';
import type { Host } from '../../host/host.ts';
import { onceAtATime } from '../../lifecycle/onceAtATime.ts';
import { showProviderError } from '../../providers/providerFailures.ts';
import { gitOptions } from '../../store/gitOptions.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk, WindowStore } from '../../store/store.ts';
import { askRepository, getFilePlace } from '../remoteFiles.ts';
import { readRemoteVersion, reviewRemoteChanges, showMerged } from './remoteVersion.ts';

const title = getText('MAIN_MENU___CHECK_FOR_REMOTE_CHANGES');
const merge = getText('SYNC_REMOTE_CHANGES__MERGE_CHANGES');
const close = getText('MODAL_WINDOW___CLOSE');

/**
 * Gives nothing for a model that doesn't come from a provider's API, which ends both kinds of
 * check.
 */
export const getRepositorySource = ({ openFile: { source } }: Pick<WindowState, 'openFile'>) =>
  source?.type === 'gitProviderApi' ? source : undefined;

/** Asks whether somebody else has committed the open model since it was opened or saved, and merges what they did. */
export const checkForRemoteChanges: Thunk<Promise<void>> = async function checkForRemoteChangesAction(
  dispatch,
  getState,
) {
  const source = getRepositorySource(getState());
  if (!source) return;
  // A model opened at a fixed commit has no later version to look for, so this is explained
  // instead of asking the provider.
  if (source.commitHash) {
    await dispatch(showInfo('SYNC_REMOTE_CHANGES__COMMIT_REF_TITLE_WARN', 'SYNC_REMOTE_CHANGES__COMMIT_REF_WARN'));
    return;
  }
  try {
    const message = getText('MODEL_SHARE_MANAGER__LOADING_MESSAGE');
    // Only the lookup is a long run; it is over before a message or the offer appears.
    const change = await dispatch(runLong({ title, message }, () => dispatch(findRemoteChange(source))));
    if (change === 'deleted') {
      await dispatch(
        showInfo('SYNC_REMOTE_CHANGES__FILE_DELETED_TITLE_WARN', 'SYNC_REMOTE_CHANGES__FILE_DELETED_WARN'),
      );
    }
    if (change === 'none') {
      await dispatch(showInfo('SYNC_REMOTE_CHANGES__NO_CHANGES_TITLE', 'SYNC_REMOTE_CHANGES__NO_CHANGES_MESSAGE'));
    }
    if (change === 'newer') await dispatch(offerToMerge(source));
  } catch (error) {
    await dispatch(showProviderError(error));
  }
};

const showInfo = (heading: TextKey, message: TextKey): Thunk<Promise<unknown>> =>
  showMessageBox({
    type: 'info',
    title: getText(heading),
    message: getText(message),
    buttons: { close },
  });

/** What has become of the version that the open model was made of. */
export const findRemoteChange = (source: RepositorySource): Thunk<Promise<'none' | 'newer' | 'deleted'>> =>
  async function findRemoteChangeAction(dispatch) {
    // The path is separated because the second request expects it under another name.
    const { filePath, ...place } = getFilePlace(source);
    const { exists } = await dispatch(askRepository('checkRepositoryFileExists', source, { ...place, filePath }));
    // Has to be asked first: a file that is gone has no last commit to compare.
    if (!exists) return 'deleted';
    const request = { ...place, pathToLocation: filePath };
    const { commitSHA } = await dispatch(askRepository('getRepositoryLocationHeadReference', source, request));
    // Compares the last commit that touched this file, so commits to other files don't count as a
    // change.
    return commitSHA === source.latestCommitSHA ? 'none' : 'newer';
  };

const offerToMerge = (source: RepositorySource): Thunk<Promise<void>> =>
  async function offerToMergeAction(dispatch, getState) {
    const answer = await dispatch(
      showMessageBox({
        type: 'info',
        title: getText('SYNC_REMOTE_CHANGES__DETECTED_TITLE'),
        message: getText('SYNC_REMOTE_CHANGES__DETECTED_MESSAGE'),
        buttons: {
          merge,
          review: getText('SAVE_TO_REMOTE_REPOSITORY_REVIEW_CHANGES'),
          cancel: getText('MODAL_WINDOW___CANCEL'),
        },
      }),
    );
    if (answer !== 'merge' && answer !== 'review') return;
    const remote = await dispatch(readRemoteVersion(source));
    // The person may have opened or saved something while the remote version was read. Merging
    // into that would mix two models.
    if (!remote || getState().openFile.source !== source) return;
    // Without a merged result, "merge" leads to the review as well, where the person decides.
    if (answer === 'merge' && remote.merged) dispatch(showMerged(remote.merged, remote));
    else await dispatch(reviewRemoteChanges(remote, merge));
  };

/**
 * The same unasked, when the person comes back to the window: at most as often as the remotes of a repository are
 * asked. After a "no", the person isn't asked again before the next save.
 */
export const watchRemoteModel = ({ host, store }: { readonly host: Host; readonly store: WindowStore }): void => {
  // Starts at the setup, so the first check waits for the full interval too.
  let lastTime = performance.now();
  // The source for which the offer was last made. A save that sets a new source object makes this
  // one outdated, and the question may come again.
  let known: unknown;
  const check = onceAtATime(async () => {
    const { dispatch, getState } = store;
    const source = getRepositorySource(getState());
    const { autoDetectRemote, autoDetectRemoteTimeout: seconds } = gitOptions.get(getState());
    // With 60 seconds, coming back after 59 does nothing and after 61 starts a check.
    const isDue = performance.now() - lastTime > seconds * 1000;
    if (!source || source.commitHash || source === known || !autoDetectRemote || !isDue) return;
    // Set before the request, so a failed attempt also counts and isn't repeated at every return
    // to the window.
    lastTime = performance.now();
    // Without a network or a login, the person is told so when they save.
    const change = await dispatch(findRemoteChange(source)).catch(() => 'none');
    await host.beginUnasked?.();
    // Looked up only now, because a dialog may have opened or the model changed during the waiting
    // above.
    const isFree = getState().dialogs.length === 0 && getState().openFile.source === source;
    if (change !== 'newer' || !isFree) return;
    // Remembered before the answer is known, so it holds for a "no" and also if the merge fails.
    known = source;
    await dispatch(offerToMerge(source)).catch((error: unknown) => dispatch(showProviderError(error)));
  });
  // Losing the focus is reported to the same listener and must not start a check.
  host.onActivation((isActive) => void (isActive && check()));
};
