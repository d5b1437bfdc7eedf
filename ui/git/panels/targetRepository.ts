import { getDefaultRemote } from '../../../common/git/remoteAddress.ts';
import type { RemoteRecord } from '../../../common/git/records.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { ensureRemote } from '../newRemote/setRemote.ts';
import type { SearchOption } from '../searchOption.ts';

/** The usual name of the remote for the repository that this one was forked from. */
const parentRemote = 'upstream';

/**
 * The repositories that a pull request can go to: the person's own, the one that it was forked from, and all others
 * that this one knows.
 */
export const getTargetOptions = ({ gitContext, pullRequests }: WindowState): readonly SearchOption[] => {
  const { isFork, parentRepoFullName } = pullRequests.metadata ?? {};
  const own = getDefaultRemote(gitContext.remotes);
  const toOption = (remote: RemoteRecord): SearchOption => {
    const { owner, name } = remote.refData ?? {};
    const isOwnFork = isFork && remote === own;
    return {
      value: remote.name,
      label: isOwnFork ? getText('GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_SELECT_THIS_FORK_LABEL') : remote.name,
      subLabel: [owner, name].filter(Boolean).join('/'),
    };
  };
  const others = gitContext.remotes.filter(({ name }) => name !== parentRemote || !isFork).map(toOption);
  return isFork ? [...others, { value: parentRemote, label: parentRepoFullName ?? parentRemote }] : others;
};

/** Makes sure that a remote leads to the chosen repository. Tells whether it does. */
export const ensureTargetRemote = (remoteName: string): Thunk<Promise<boolean>> =>
  async function ensureTargetRemoteAction(dispatch, getState) {
    const { gitContext, pullRequests } = getState();
    const { remotes } = gitContext;
    const known = remotes.find(({ name }) => name === remoteName);
    // Without a parent, it is a remote like any other.
    if (known && (remoteName !== parentRemote || !pullRequests.metadata?.isFork)) return true;
    if (known && known.ref === getParentAddress(getState(), known)) return true;

    const remoteUrl = getParentAddress(getState(), getDefaultRemote(remotes));
    if (!remoteUrl) return false;
    return dispatch(
      ensureRemote({
        remoteName: parentRemote,
        remoteUrl,
        title: getText('GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_SELECT_TARGET_REPOSITORY'),
        warning: 'GIT_CONTEXT_ACTIONS__SUBMIT_REVIEW_UPSTREAM_REMOTE_REPLACE_WARNING',
      }),
    );
  };

/** The address for the same protocol as that of the remote. */
const getParentAddress = ({ pullRequests }: WindowState, remote: RemoteRecord | undefined): string | undefined => {
  const { parentRepoGitUrl, parentRepoGitSSHUrl } = pullRequests.metadata ?? {};
  return remote?.refData?.protocol === 'ssh' ? parentRepoGitSSHUrl : parentRepoGitUrl;
};
