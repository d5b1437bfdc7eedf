import type { MergeType } from '../../../common/git/records.ts';
import { getText } from '../../../config/texts/getText.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';
import { resolveConflicts } from '../actions/resolveConflicts.ts';
import { clearInputs } from '../actions/runGitAction.ts';
import { getAction, gitActionChanged, type ActionInputs, type GitAction } from '../gitContext.ts';
import { showGitError } from '../gitErrors.ts';
import { reviewChanges } from '../review.ts';
import { getRepositoryRequest } from '../runOnRepository.ts';
import { mergeTypes } from './mergeTypes.ts';
import { getComparison, getPanelView, type Panel, type PanelButton } from './panel.ts';

interface PressedButton {
  readonly panel: Panel;
  readonly button: PanelButton;
  readonly subject?: string | undefined;
}

/** Does what the button says, unless something stands in the way. What was typed stays until it has worked. */
export const runPanel = ({ panel: { action, keptInputs }, button, subject }: PressedButton): Thunk<Promise<boolean>> =>
  async function runPanelAction(dispatch, getState) {
    const view = getPanelView(getState(), action, subject);
    if (button.findObstacle(view) !== undefined) return false;
    const isDone = await dispatch(button.run(view));
    if (isDone) dispatch(clearInputs(action, keptInputs));
    return isDone;
  };

/** Clears the message of a success when the person leaves: beside new changes, it would seem to be about those. */
export const clearSuccess = (action: GitAction): Thunk =>
  function clearSuccessAction(dispatch, getState) {
    const { isLoading, actionStatuses } = getAction(getState(), action);
    const hasNews = isLoading || actionStatuses.length === 0 || actionStatuses.some(({ result }) => result === 'error');
    if (!hasNews) dispatch(gitActionChanged({ action, actionStatuses: [] }));
  };

export const changeInputs = (action: GitAction, changes: Partial<ActionInputs>): Thunk =>
  function changeInputsAction(dispatch, getState) {
    const { inputs } = getAction(getState(), action);
    // Changing between all files and chosen ones begins with all of them again.
    const isOtherChoice = changes.isAll !== undefined;
    dispatch(
      gitActionChanged({ action, inputs: { ...inputs, ...changes }, ...(isOtherChoice && { filesToSkip: [] }) }),
    );
  };

export const reviewPanel = (panel: Panel, subject?: string): Thunk<Promise<void>> =>
  async function reviewPanelAction(dispatch, getState) {
    const comparison = getComparison(panel, getPanelView(getState(), panel.action, subject));
    if (comparison) await dispatch(reviewChanges(comparison));
  };

/** Asks which commits the panel would bring along. The answer for a range that was given up meanwhile is dropped. */
export const getCommitDetails = ({ action, getRange }: Panel): Thunk<Promise<void>> =>
  async function getCommitDetailsAction(dispatch, getState, { host }) {
    const findRange = () => getRange?.(getPanelView(getState(), action));
    const range = findRange();
    if (!range) {
      if (getAction(getState(), action).commits) dispatch(gitActionChanged({ action, commits: undefined }));
      return;
    }
    const isWanted = () => findRange()?.from === range.from && findRange()?.to === range.to;
    try {
      const commits = await host.main.request('git:getCommitDetails', {
        ...getRepositoryRequest(getState()),
        ...range,
      });
      if (isWanted()) dispatch(gitActionChanged({ action, commits }));
    } catch (error) {
      if (isWanted()) await dispatch(showGitError(error));
    }
  };

/** Ends a merge as the person has chosen. What would cost one side its changes is asked about first. */
export const endMerge = (mergeType: MergeType, action: GitAction): Thunk<Promise<boolean>> =>
  async function endMergeAction(dispatch) {
    const { label, warning, advice } = mergeTypes[mergeType];
    if (warning) {
      const title = getText(label);
      const choice = await dispatch(
        showMessageBox({
          type: 'warning',
          title,
          message: getText(warning),
          ...(advice && { advice: getText(advice) }),
          buttons: { go: title, cancel: getText('GIT_CONTEXT_ACTIONS__CANCEL_BUTTON') },
          isDestructive: true,
        }),
      );
      if (choice !== 'go') return false;
    }
    return dispatch(resolveConflicts(mergeType, action));
  };
