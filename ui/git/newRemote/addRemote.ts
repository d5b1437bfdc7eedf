import { getDefaultRemote, parseRemoteAddress } from '../../../common/git/remoteAddress.ts';
import type { RepoFork } from '../../../common/git/providers.ts';
import type { RemoteRecord } from '../../../common/git/records.ts';
import { memoize } from '../../../common/memoize.ts';
import { getText } from '../../../config/texts/getText.ts';
import { defineDialog, openDialog } from '../../frame/dialogs/dialogs.ts';
import type { Thunk } from '../../store/store.ts';
import { getRepoForksFromProvider } from '../pullRequests/newPullRequest.ts';
import type { PullRequestsState } from '../pullRequests/pullRequests.ts';
import { isReferenceName } from '../referenceNames.ts';
import { setRemote, type NewRemote } from './setRemote.ts';

export const newRemoteDialog = defineDialog<NewRemote, NewRemote>('gitNewRemote');

/** Asks where else the repository is, and fetches what is there. After a failure, what was typed can be mended. */
export const addNewRemote: Thunk<Promise<void>> = async function addNewRemoteAction(dispatch, getState) {
  const isFirst = getState().gitContext.remotes.length === 0;
  let remote: NewRemote | undefined = { remoteName: isFirst ? 'origin' : '', remoteUrl: '' };
  do remote = await dispatch(openDialog(newRemoteDialog, remote));
  while (remote && !(await dispatch(setRemote(remote))));
};

/** What is wrong with a new remote, in words. Nothing is said of what isn't typed yet. */
export const findRemoteFaults = (
  { remoteName, remoteUrl }: NewRemote,
  remotes: readonly RemoteRecord[],
): { readonly name?: string | undefined; readonly url?: string | undefined } => {
  const isTaken = remotes.some(({ name }) => name === remoteName);
  const isBadName = remoteName !== '' && !isReferenceName(remoteName);
  const isBadUrl = remoteUrl !== '' && !parseRemoteAddress(remoteUrl) && !isFolder(remoteUrl);
  return {
    name: isTaken
      ? getText('GIT_HISTORY_VIEW_ADD_NEW_REMOTE_REMOTE_EXISTS_ERROR_MESSAGE', { newRemoteName: remoteName })
      : isBadName
        ? getText('GIT_VALIDATE_NAME_ERROR_MODAL___NO_FORBIDDEN_CHARACTERS')
        : undefined,
    url: isBadUrl ? getText('GIT_HISTORY_VIEW_ADD_NEW_REMOTE_URL_INVALID_ERROR_MESSAGE') : undefined,
  };
};

/** A team may share a folder in place of a server. */
const isFolder = (address: string): boolean => /^(\/|[a-z]:[/\\]|\\\\|file:\/\/)/i.test(address);

/** What the repository was forked from, its forks, and theirs. */
export const listRelatedRepositories = memoize(({ metadata, forks }: PullRequestsState): readonly RepoFork[] => {
  const { parentRepoFullName, parentRepoGitUrl = '', parentRepoGitSSHUrl = '' } = metadata ?? {};
  const parent = parentRepoFullName
    ? [{ nameWithOwner: parentRepoFullName, url: parentRepoGitUrl, sshUrl: parentRepoGitSSHUrl }]
    : [];
  return [...parent, ...(forks?.childForks ?? []), ...(forks?.grandchildForks ?? [])];
});

/** The place of the first fork in the list of all is the cursor of its page. */
export const turnForksPage = (where: 'first' | 'previous' | 'next'): Thunk<Promise<void>> =>
  function turnForksPageAction(dispatch, getState) {
    const { childForks = [], pageInfo } = getState().pullRequests.forks ?? {};
    const start = Number(pageInfo?.startCursor ?? 0);
    const pages = {
      first: {},
      previous: { before: String(start) },
      next: { after: String(start + childForks.length - 1) },
    };
    return dispatch(getRepoForksFromProvider(pages[where]));
  };

/** The remote that leads there already. */
export const findRemoteOf = ({ url, sshUrl }: RepoFork, remotes: readonly RemoteRecord[]): RemoteRecord | undefined =>
  remotes.find(({ ref }) => ref === url || ref === sshUrl);

/**
 * A remote for this repository: named after its owner, and reached by the same protocol as the repository's own remote.
 */
export const toNewRemote = (repository: RepoFork, remotes: readonly RemoteRecord[]): NewRemote => ({
  remoteName: repository.nameWithOwner.split('/')[0] ?? '',
  remoteUrl: getDefaultRemote(remotes)?.refData?.protocol === 'ssh' ? repository.sshUrl : repository.url,
});
