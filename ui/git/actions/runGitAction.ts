import type { ChainAnswer, GitFailure, RepositoryFile } from '../../../common/git/records.ts';
import { memoizeWith } from '../../../common/memoize.ts';
import { getText } from '../../../config/texts/getText.ts';
import { pick } from '../../../model/objects.ts';
import { closeButton, showMessageBox } from '../../frame/dialogs/messageBox.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { getAction, gitActionChanged, type ActionInputs, type GitAction } from '../gitContext.ts';
import { showGitError } from '../gitErrors.ts';
import { showGitScreen } from '../gitMenu.ts';
import { getChangedFiles } from '../repositoryFiles.ts';

/**
 * Failures that need no message box: the panels show them, with what can be done, and the last one was shown when the
 * person was asked for another message.
 */
const shownElsewhere: readonly (string | number | undefined)[] = [
  'mergeConflictsOnPull',
  'applyStashConflicts',
  'commitMessageRefused',
];

/**
 * Does something in several steps. The panel of the action is disabled meanwhile, and shows the steps afterwards; a
 * failure is shown in a message box, too. Returns whether all went well.
 */
export const runGitAction = (
  action: GitAction,
  work: Thunk<Promise<ChainAnswer | undefined>>,
): Thunk<Promise<boolean>> =>
  async function runGitActionAction(dispatch, getState) {
    // Enter pressed twice.
    if (getAction(getState(), action).isLoading) return false;
    dispatch(gitActionChanged({ action, isLoading: true, actionStatuses: [] }));
    let failure: GitFailure | undefined;
    let conflictsNumber = 0;
    try {
      const answer = await dispatch(work);
      if (!answer) return false;
      const { gitOperationStatuses, error, mergeConflicts = [] } = answer;
      conflictsNumber = mergeConflicts.length;
      dispatch(gitActionChanged({ action, actionStatuses: gitOperationStatuses }));
      failure = error ?? gitOperationStatuses.find(({ result }) => result === 'error')?.error;
    } catch (error) {
      failure = error as Error;
    } finally {
      dispatch(gitActionChanged({ action, isLoading: false }));
    }
    if (failure && !shownElsewhere.includes(failure.code)) await dispatch(showGitError(failure));
    if (!failure && conflictsNumber > 0) await dispatch(showNextConflicts(conflictsNumber));
    return !failure;
  };

/** Without this message, the same file in conflict again would look as if nothing had been solved. */
const showNextConflicts = (conflictsNumber: number): Thunk<Promise<void>> =>
  async function showNextConflictsAction(dispatch) {
    dispatch(showGitScreen('solveConflicts'));
    const title = getText('GIT_CONTEXT_SOLVE_CONFLICTS_SCREEN___TITLE');
    const message = getText('GIT_CONTEXT_ACTIONS__NEXT_CONFLICTS', { conflictsNumber });
    await dispatch(showMessageBox({ type: 'info', title, message, buttons: closeButton }));
  };

/**
 * What a commit, a stash or a discard takes: all that has changed, but for what the person has left out. A file in
 * conflict is for solving: committed as it is, its marks would go to everybody.
 */
export const getFilesOfAction = (state: WindowState, action: GitAction): readonly RepositoryFile[] =>
  chooseFiles(getAction(state, action).filesToSkip, getChangedFiles(state.gitContext.files));

const chooseFiles = memoizeWith((skipped: readonly string[], changed: readonly RepositoryFile[]) => {
  const left = new Set(skipped);
  return changed.filter(({ filePath, fileStatus }) => fileStatus !== 'conflict' && !left.has(filePath));
});

/** Clears what was typed and chosen for an action that is done. Files that the person has left out stay left out. */
export const clearInputs = (action: GitAction, kept: readonly (keyof ActionInputs)[] = []): Thunk =>
  function clearInputsAction(dispatch, getState) {
    const { filesToSkip: skipped, inputs } = getAction(getState(), action);
    const changed = new Set(getChangedFiles(getState().gitContext.files).map(({ filePath }) => filePath));
    const filesToSkip = skipped.filter((path) => changed.has(path));
    const choice = filesToSkip.length > 0 && { isAll: false };
    dispatch(gitActionChanged({ action, inputs: { ...pick(inputs, kept), ...choice }, filesToSkip }));
  };
