/*
 * Lets a person commit, stash or discard changed files, by describing each of these as a panel of
 * texts, checks and button actions. The functions of a panel read a PanelView and answer with a
 * text, a notice, an obstacle or git steps; the work begins when the thunk that a button's run
 * returns is dispatched. An unfinished merge takes precedence: it blocks stashing and discarding,
 * but lets a commit through once no conflict is left.
 */
import { gitActions } from '../../../common/git/actions.ts';
import { shortenList } from '../../../common/shortenList.ts';
import { getText } from '../../../config/texts/getText.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import { saveProject } from '../../lifecycle/saving/saveModel.ts';
import { isModelChanged } from '../../store/openFile.ts';
import type { Thunk } from '../../store/store.ts';
import { findPathInRepository } from '../openModel.ts';
import { commitFiles, discardChanges, getDiscardRequest, pushAfter, stashFiles } from '../actions/localChanges.ts';
import { clearInputs, getFilesOfAction } from '../actions/runGitAction.ts';
import { getAction, type GitAction } from '../gitContext.ts';
import { showGitScreen } from '../gitMenu.ts';
import { getChangedFiles } from '../repositoryFiles.ts';
import {
  countCommitsInTheWay,
  describePush,
  findMergeObstacle,
  findPushObstacle,
  getPushSteps,
  getDetachmentNotice,
} from './obstacles.ts';
import type { Panel, PanelNotice, PanelView } from './panel.ts';

const countFiles = ({ state }: PanelView, action: GitAction): number => getFilesOfAction(state, action).length;

const listPaths = ({ state }: PanelView, action: GitAction): readonly string[] =>
  getFilesOfAction(state, action).map(({ filePath }) => filePath);

/** A merge has its message already, and may end without a change. */
const findCommitObstacle = (view: PanelView): string | undefined => {
  const { isMergeInProgress, mergeConflicts } = view.state.gitContext;
  // Has to come before the next check: a merge with conflicts is in progress too, and would pass
  // there as ready to be committed.
  if (mergeConflicts.length > 0) return findMergeObstacle(view.state);
  if (isMergeInProgress) return undefined;
  if (countFiles(view, 'commit') === 0) return getText('GIT_CONTEXT_ACTIONS__TOOLTIP_NOTHING_TO_COMMIT');
  // Spaces alone don't count as a message. The buttons trim it in the same way, so what is checked
  // here is what is committed.
  return view.inputs.message.trim() === '' ? getText('GIT_CONTEXT_ACTIONS__TOOLTIP_NO_COMMIT_MESSAGE') : undefined;
};

/**
 * Commits of others block the push only if they wait in the place that the branch is pushed to;
 * elsewhere they count as 0.
 */
const findObstacleToPush = ({ state }: PanelView): string | undefined =>
  findPushObstacle(state) ??
  (countCommitsInTheWay(state) > 0 ? getText('GIT_CONTEXT_ACTIONS__TOOLTIP_PULL_BEFORE_AUTO_PUSH') : undefined);

/**
 * Answers with false when the commit fails, and then pushes nothing. Otherwise the answer is that
 * of the push, so false can also mean that only the push failed.
 */
const commitAndPush = (message: string): Thunk<Promise<boolean>> =>
  async function commitAndPushAction(dispatch) {
    if (!(await dispatch(commitFiles(message)))) return false;
    // The message is used up once the commit exists. Cleared only after the push, it would stay in
    // the field when the push fails, and could go into a second commit.
    dispatch(clearInputs('commit'));
    return dispatch(pushAfter('commit'));
  };

/** Files in conflict are missing in the list, and can't be committed: this notice leads to where they are solved. */
const getMergeNotice = ({ state }: PanelView): PanelNotice | undefined => {
  const text = findMergeObstacle(state);
  if (text === undefined) return undefined;
  const button = {
    text: getText('GIT_CONTEXT_MENU___SOLVE_CONFLICTS'),
    run: showGitScreen('solveConflicts'),
  };
  return state.gitContext.mergeConflicts.length > 0 ? { text, button } : { text };
};

/** Git sees only what is saved. Without this notice, the newest work would silently be missing in a commit. */
const getUnsavedNotice = ({ state }: PanelView): PanelNotice | undefined => {
  // The path is undefined both when nothing is unsaved and when the open model has no path in the
  // repository. In the second case, saving would add nothing to a commit.
  const path = isModelChanged(state) ? findPathInRepository(state) : undefined;
  return path === undefined
    ? undefined
    : {
        text: getText('GIT_CONTEXT_ACTIONS_COMMIT__UNSAVED_CHANGES', { path }),
        button: { text: getText('TOOLBAR___SAVE'), run: saveProject() },
      };
};

export const commitPanel: Panel = {
  // Only the first notice that applies is shown, so a merge hides unsaved changes, and these hide
  // the lack of a branch.
  getNotice: (view) => getMergeNotice(view) ?? getUnsavedNotice(view) ?? getDetachmentNotice(view),
  action: 'commit',
  heading: ['GIT_CONTEXT_ACTIONS__COMMIT', 'GIT_CONTEXT_ACTIONS_COMMIT__ACTION_TITLE'],
  tip: 'GIT_CONTEXT_ACTIONS_COMMIT__TIP',
  proTip: 'GIT_CONTEXT_ACTIONS_COMMIT__PRO_TIP',
  fields: [
    {
      kind: 'text',
      name: 'message',
      label: 'GIT_CONTEXT_ACTIONS_COMMIT__COMMIT_MESSAGE',
      placeholder: 'GIT_CONTEXT_ACTIONS_COMMIT__COMMIT_MESSAGE_PLACEHOLDER',
    },
    {
      kind: 'fact',
      label: 'GIT_CONTEXT_ACTIONS_COMMIT__COMMIT_ON_BRANCH',
      getValue: ({ state }) => state.gitContext.currentBranch.name,
    },
  ],
  files: {
    all: 'GIT_CONTEXT_ACTIONS_COMMIT__COMMIT_ALL_CHANGES',
    later: 'GIT_CONTEXT_ACTIONS_COMMIT__COMMIT_LATER',
    now: 'GIT_CONTEXT_ACTIONS_COMMIT__COMMIT_NOW',
  },
  describe: (view) => {
    const filesNumber = countFiles(view, 'commit');
    if (filesNumber > 0) return getText('GIT_CONTEXT_ACTIONS__COMMIT_FILES_NUMBER', { filesNumber });
    // A merge can be ended without a changed file, so saying that there is nothing to commit would
    // mislead.
    if (findMergeObstacle(view.state) !== undefined) return '';
    const isNothingLeft = getChangedFiles(view.state.gitContext.files).length === 0;
    // Success is claimed only if no changed file is left at all and this action has results to
    // show. After a commit that left b.json out, that file is still changed, so the second text is
    // used.
    return isNothingLeft && getAction(view.state, 'commit').actionStatuses.length > 0
      ? getText('GIT_CONTEXT_ACTIONS__ALL_CHANGES_COMMITTED')
      : getText('GIT_CONTEXT_ACTIONS__NO_CHANGES_TO_COMMIT');
  },
  reviewTooltip: 'GIT_CONTEXT_ACTIONS__TOOLTIP_REVIEW_COMMIT_CHANGES',
  buttons: [
    {
      text: 'GIT_CONTEXT_ACTIONS_COMMIT__COMMIT_BUTTON',
      findObstacle: findCommitObstacle,
      run: ({ inputs }) => commitFiles(inputs.message.trim()),
    },
    {
      text: 'GIT_CONTEXT_ACTIONS_COMMIT__COMMIT_AND_PUSH_BUTTON',
      // What blocks the commit is told first. In a repository without a remote, the button asks
      // for a message, and names the lack of a remote once that is typed.
      findObstacle: (view) => findCommitObstacle(view) ?? findObstacleToPush(view),
      tip: describePush,
      run: ({ inputs }) => commitAndPush(inputs.message.trim()),
    },
  ],
  // The push is listed too, though the first button doesn't run it. Without a place to push to,
  // getPushSteps adds nothing.
  getSteps: (view) => [
    ...gitActions.commitFiles({
      filePaths: listPaths(view, 'commit'),
      commitMessage: view.inputs.message.trim(),
      isMergeCommit: view.state.gitContext.isMergeInProgress,
      stoppedOperation: view.state.gitContext.stoppedOperation,
    }),
    ...getPushSteps(view.state),
  ],
};

/**
 * The message is optional here: no obstacle is raised for an empty one.
 */
export const stashPanel: Panel = {
  action: 'stash',
  heading: ['GIT_CONTEXT_ACTIONS__STASH', 'GIT_CONTEXT_ACTIONS__STASH__ACTION_TITLE'],
  tip: 'GIT_CONTEXT_ACTIONS__STASH_TIP',
  proTip: 'GIT_CONTEXT_ACTIONS__STASH_PRO_TIP',
  fields: [
    {
      kind: 'text',
      name: 'message',
      label: 'GIT_CONTEXT_ACTIONS__STASH_MESSAGE',
      placeholder: 'GIT_CONTEXT_ACTIONS__STASH_MESSAGE_PLACEHOLDER',
    },
  ],
  files: {
    all: 'GIT_CONTEXT_ACTIONS__STASH_ALL_CHANGES',
    later: 'GIT_CONTEXT_ACTIONS__STASH_LATER',
    now: 'GIT_CONTEXT_ACTIONS__STASH_NOW',
  },
  describe: (view) => {
    const filesNumber = countFiles(view, 'stash');
    return filesNumber > 0
      ? getText('GIT_CONTEXT_ACTIONS__FILES_TO_STASH_NUMBER', { filesNumber })
      : getText('GIT_CONTEXT_ACTIONS__NO_CHANGES_TO_STASH');
  },
  buttons: [
    {
      text: 'GIT_CONTEXT_ACTIONS__STASH_BUTTON',
      findObstacle: (view) =>
        findMergeObstacle(view.state) ??
        (countFiles(view, 'stash') === 0 ? getText('GIT_CONTEXT_ACTIONS__TOOLTIP_NOTHING_TO_STASH') : undefined),
      run: ({ inputs }) => stashFiles(inputs.message.trim()),
    },
  ],
  getSteps: (view) => {
    const filePaths = listPaths(view, 'stash');
    // Comparing lengths is enough as long as the chosen files are a part of the changed ones. With
    // 2 of 3 chosen, filePaths is handed on; with 3 of 3 it is left out.
    const isAll = filePaths.length === getChangedFiles(view.state.gitContext.files).length;
    return gitActions.stashFiles({ stashMessage: view.inputs.message.trim(), ...(!isAll && { filePaths }) });
  },
};

/** Nothing brings the changes back, so the person is asked. */
const askAndDiscard: Thunk<Promise<boolean>> = async function askAndDiscardAction(dispatch, getState) {
  // Read before the question: what another program changes while that is open isn't discarded.
  const files = getDiscardRequest(getState());
  // New files are kept apart from modified ones because git has no earlier state to bring back for
  // them: discarding them means deleting, which the question has to say.
  const { addedFilePaths } = files;
  const filesToDiscardNumber = addedFilePaths.length + files.modifedFilePaths.length;
  const number = getText('GIT_CONTEXT_ACTIONS_DISCARD__FILES_NUMBER', { filesToDiscardNumber });
  const deleted = getText('GIT_CONTEXT_ACTIONS_DISCARD__DELETED');
  // Only new files are listed by path, shortened. The full list goes into details when shortenList
  // answers with a different array, which relies on its handing back the very same array when
  // nothing is cut.
  const choice = await dispatch(
    showMessageBox({
      type: 'warning',
      title: getText('GIT_CONTEXT_ACTIONS_DISCARD__DISCARD_CHANGES'),
      message: addedFilePaths.length > 0 ? [number, '', deleted, ...shortenList(addedFilePaths)].join('\n') : number,
      ...(shortenList(addedFilePaths) !== addedFilePaths && { details: addedFilePaths.join('\n') }),
      advice: getText('MODAL_WINDOW___YOUR_LOCAL_CHANGES_WILL_BE_LOST'),
      buttons: {
        discard: getText('GIT_CONTEXT_ACTIONS_DISCARD__DISCARD_CHANGES'),
        keep: getText('GIT_CONTEXT_ACTIONS_DISCARD__KEEP_CHANGES'),
      },
      isDestructive: true,
    }),
  );
  // Any choice but discard answers with false and changes nothing.
  return choice === 'discard' && dispatch(discardChanges(files));
};

export const discardPanel: Panel = {
  action: 'discard',
  heading: ['GIT_CONTEXT_ACTIONS__DISCARD', 'GIT_CONTEXT_ACTIONS_DISCARD__ACTION_TITLE'],
  tip: 'GIT_CONTEXT_ACTIONS_DISCARD__TIP',
  files: {
    all: 'GIT_CONTEXT_ACTIONS_DISCARD__DISCARD_ALL_CHANGES',
    later: 'GIT_CONTEXT_ACTIONS_DISCARD__KEEP_CHANGES',
    now: 'GIT_CONTEXT_ACTIONS_DISCARD__DISCARD_CHANGES',
  },
  describe: (view) => {
    const filesToDiscardNumber = countFiles(view, 'discard');
    return filesToDiscardNumber > 0
      ? getText('GIT_CONTEXT_ACTIONS_DISCARD__FILES_NUMBER', { filesToDiscardNumber })
      : getText('GIT_CONTEXT_ACTIONS_DISCARD__NO_CHANGES_TO_DISCARD');
  },
  buttons: [
    {
      text: 'GIT_CONTEXT_ACTIONS_DISCARD__DISCARD_BUTTON',
      // A merge that has stopped would go on without the changes that it has brought.
      findObstacle: (view) =>
        findMergeObstacle(view.state) ??
        (countFiles(view, 'discard') === 0 ? getText('GIT_CONTEXT_ACTIONS__TOOLTIP_NOTHING_TO_DISCARD') : undefined),
      run: () => askAndDiscard,
    },
  ],
  // Built by the same function as the request that is carried out, so the listed steps follow the
  // same choice of files.
  getSteps: (view) => gitActions.discardChanges(getDiscardRequest(view.state)),
};
