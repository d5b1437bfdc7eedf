import type { Comparison } from '../../../common/git/records.ts';
import type { PullRequest } from '../../../common/git/providers.ts';
import { getDefaultRemote, maskAddress, parseRemoteAddress } from '../../../common/git/remoteAddress.ts';
import { escapeHtml } from '../../../common/escape.ts';
import { getText } from '../../../config/texts/getText.ts';
import { showMessageBox } from '../../frame/dialogs/messageBox.ts';
import type { Thunk } from '../../store/store.ts';
import { fetchRemotes } from '../fetchRemotes.ts';
import { gitContextChanged } from '../gitContext.ts';
import { reviewChanges } from '../review.ts';
import { getRepositoryRequest, runOnRepository } from '../runOnRepository.ts';
import { showRepositoryError } from './questions.ts';

/** Shows what the pull request changes: models as differences of the model, other files line by line. */
export const reviewPullRequest: Thunk<Promise<void>> = async function reviewPullRequestAction(dispatch, getState) {
  const { pullRequest } = getState().pullRequests.review ?? {};
  const remote = getDefaultRemote(getState().gitContext.remotes)?.name;
  if (!pullRequest || remote === undefined) return;
  const { mergeCommitSha, sourceBranch, targetBranch } = pullRequest;

  const source = mergeCommitSha ? remote : await dispatch(findSourceRemote(pullRequest, remote));
  if (source === undefined) return;
  // Somebody else has pushed what is to be looked at.
  await dispatch(runOnRepository(fetchRemotes()));
  const comparison: Comparison = {
    compareType: 'pr',
    comparisonData: {
      from: `${remote}/${targetBranch}`,
      to: `${source}/${sourceBranch}`,
      ...(mergeCommitSha && { mergeCommitSha }),
    },
  };
  await dispatch(reviewChanges(comparison));
};

/** A fork is a remote of its own, named after its owner. Nothing when the person keeps that name for another one. */
const findSourceRemote = (
  { sourceBranchOwner, sourceBranchRepoUrl }: PullRequest,
  remote: string,
): Thunk<Promise<string | undefined>> =>
  async function findSourceRemoteAction(dispatch, getState, { host: { main } }) {
    if (!sourceBranchOwner) return remote;
    if (!sourceBranchRepoUrl) {
      const reason = 'The fork that this pull request comes from is gone, or you may not read it.';
      await dispatch(showRepositoryError(new Error(reason)));
      return undefined;
    }
    const { remotes } = getState().gitContext;
    const { ssh, https } = sourceBranchRepoUrl;
    const known = remotes.find(({ ref }) => ref === ssh || ref === https);
    if (known) return known.name;

    const remoteUrl = getDefaultRemote(remotes)?.refData?.protocol === 'ssh' ? ssh : https;
    if (!parseRemoteAddress(remoteUrl)) {
      const message = getText(undefined, 'GIT_HISTORY_VIEW_ADD_NEW_REMOTE_URL_INVALID_ERROR_MESSAGE');
      await dispatch(showRepositoryError(new Error(message)));
      return undefined;
    }
    const remoteName = sourceBranchOwner.replaceAll(/[^\w-]+/g, '-').replace(/^-+/, '') || 'fork';
    const taken = remotes.find(({ name }) => name === remoteName);
    if (taken && !(await dispatch(askToReplace({ remoteName, from: taken.ref, to: remoteUrl })))) return undefined;
    const added = await dispatch(
      runOnRepository(() =>
        main.request('git:addNewRemote', { ...getRepositoryRequest(getState()), remoteName, remoteUrl }),
      ),
    );
    if (!added) return undefined;
    dispatch(gitContextChanged(added));
    return remoteName;
  };

const askToReplace = ({
  remoteName,
  from,
  to,
}: Readonly<Record<'remoteName' | 'from' | 'to', string>>): Thunk<Promise<boolean>> =>
  async function askToReplaceAction(dispatch) {
    const [safeFrom, safeTo] = [from, to].map((address) => escapeHtml(maskAddress(address)));
    const choice = await dispatch(
      showMessageBox({
        type: 'warning',
        title: getText(undefined, 'GIT_DETAIL_PANE___TAB_REVIEW'),
        html: getText(undefined, 'GIT_CONTEXT_ACTIONS_MERGE_PR___REVIEW_CHANGES_NEEDS_TO_RESET_REMOTE_REF_WARNING', {
          remoteName: escapeHtml(remoteName),
          from: safeFrom ?? '',
          to: safeTo ?? '',
        }),
        buttons: { yes: getText(undefined, 'MODAL_WINDOW___YES'), no: getText(undefined, 'MODAL_WINDOW___NO') },
      }),
    );
    return choice === 'yes';
  };
