/*
 * Opens a comparison of two versions of the repository. The files to look at are requested first;
 * an empty answer ends in a message, any other goes on to `compareVersions`, which gives
 * `gitModelComparison` the callbacks that fetch versions and commits. For a commit, the files to
 * send and the button that commits them are worked out before that request. Both steps run through
 * `runOnRepository`, which shows failures.
 */
import type { Comparison, RepositoryFile } from '../../common/git/records.ts';
import { getText } from '../../config/texts/getText.ts';
import { gitModelComparison, type GitModelComparison } from '../comparing/gitComparison.ts';
import { showMessageBox } from '../frame/dialogs/messageBox.ts';
import type { WindowState } from '../store/state.ts';
import type { Thunk } from '../store/store.ts';
import { commitReviewed } from './actions/commitReviewed.ts';
import { getFilesOfAction } from './actions/runGitAction.ts';
import { openRepositoryModelVersion } from './openVersion.ts';
import { getChangedFiles } from './repositoryFiles.ts';
import { getRepositoryRequest, getWholePath, runOnRepository } from './runOnRepository.ts';

/** Shows what lies between two versions of the repository, model by model, beginning with one of its files. */
export const reviewChanges = (comparison: Comparison, filePath?: string): Thunk<Promise<void>> =>
  async function reviewChangesAction(dispatch, getState, { host }) {
    const request = { ...getRepositoryRequest(getState()), ...comparison };
    // For other kinds of comparison both stay undefined: no files are sent along, and nothing can
    // be saved.
    const { filesData, merge } = comparison.compareType === 'commit' ? prepareCommit(getState(), filePath) : {};
    const filesForReview = await dispatch(
      runOnRepository(() => host.main.request('git:retrieveFilesForReview', { ...request, filesData })),
    );
    // Undefined means that the request failed and the error has been shown. An empty list is a
    // valid answer and gets a message of its own.
    if (!filesForReview) return;
    if (filesForReview.length === 0) {
      await dispatch(showNoChanges);
      return;
    }
    // Gives -1 without a path, or when the answer lacks the file; that becomes 0 below, so the
    // first file is shown.
    const fileIndex = filesForReview.findIndex((file) => file.filePath === filePath);
    await dispatch(compareVersions({ comparison, filesForReview, merge, fileIndex: Math.max(0, fileIndex) }));
  };

interface CommitToReview extends Pick<GitModelComparison, 'merge'> {
  readonly filesData: readonly RepositoryFile[];
}

/** The files to commit. A file that is left out is only looked at, and so is a merge: that is committed as a whole. */
const prepareCommit = (state: WindowState, filePath: string | undefined): CommitToReview => {
  const { files, isMergeInProgress } = state.gitContext;
  const chosen = getFilesOfAction(state, 'commit');
  const isLeftOut = filePath !== undefined && !chosen.some((file) => file.filePath === filePath);
  // Sends all changed files, because the chosen ones don't include the file that was asked for.
  // Without a path, nothing counts as left out.
  if (isLeftOut) return { filesData: getChangedFiles(files) };
  if (isMergeInProgress) return { filesData: chosen };
  const action = getText('GIT_CONTEXT_ACTIONS_COMMIT__COMMIT_BUTTON');
  // The button commits the same list that is sent for the comparison.
  return { filesData: chosen, merge: { action, save: commitReviewed(chosen) } };
};

const showNoChanges = showMessageBox({
  title: getText('GIT_DETAIL_PANE___TAB_REVIEW'),
  message: getText('MODAL_WINDOW___THERE_IS_NO_CHANGES'),
});

export interface VersionsToCompare extends Pick<GitModelComparison, 'merge' | 'fileIndex'> {
  readonly comparison: Comparison;
  readonly filesForReview: readonly RepositoryFile[];
  /** The open repository when left out. */
  readonly repositoryFolderPath?: string | undefined;
}

/** Asks git for each version when it is looked at. */
export const compareVersions = ({
  comparison,
  repositoryFolderPath,
  ...rest
}: VersionsToCompare): Thunk<Promise<void>> =>
  async function compareVersionsAction(dispatch, getState, { host: { main } }) {
    // Taken once, so that later calls of `getVersions` and `getCommit` still ask about the
    // repository that was open at the start.
    const repository = getRepositoryRequest(getState(), repositoryFolderPath);
    await dispatch(
      runOnRepository(
        gitModelComparison({
          ...rest,
          compareType: comparison.compareType,
          getVersions: ({ filePath }) =>
            main.request('git:getRepositoryFileVersions', { ...repository, ...comparison, filePath }),
          getPath: ({ filePath }) => dispatch(getWholePath(filePath)),
          getCommit: (commit) => main.request('git:getCommitInfo', { ...repository, commit }),
          openVersion: ({ filePath }, side) =>
            openRepositoryModelVersion({ comparison, filePath, side, repositoryFolderPath }),
        }),
      ),
    );
  };
