/*
 * Works out a link under which others can open the model that is open now. A source already in the
 * store is used as it stands; otherwise one is derived from the git clone around the file, by
 * asking the main process for the remote, the first proof of a commit and the current head, in
 * that order. The link is then built from that source alone. Each state that rules out sharing
 * becomes an Error with a translated text, which a caller can show as it is.
 */
import { isCancellation } from '../../../common/cancellation.ts';
import { getFileName } from '../../../common/fileName.ts';
import { buildModelLink } from '../../../common/git/modelLinks.ts';
import type { ModelSourceMeta, RepositorySource } from '../../../common/git/modelSource.ts';
import {
  cloudDomains,
  findCloudProvider,
  findRemoteConnection,
  toProviderRepository,
} from '../../../common/git/providerAddress.ts';
import { getText, type TextKey } from '../../../config/texts/getText.ts';
import { getParentFolder } from '../../frame/dialogs/files/paths.ts';
import { readAccounts } from '../../providers/accounts.ts';
import type { Thunk } from '../../store/store.ts';

export interface SharedModel {
  /** Opens the model wherever this application is. */
  readonly shareModelLink: string;
  /**
   * The repository, file and branch or commit that the link was built from.
   */
  readonly source: ModelSourceMeta;
}

/** Fails with a sentence that says why nobody else could open the model. */
export const getShareModelLink: Thunk<Promise<SharedModel>> = async function getShareModelLinkAction(
  dispatch,
  getState,
) {
  // With a source in the store no git request is made, and the path plays no part.
  const { source: ownSource, path } = getState().openFile;
  const source = ownSource ?? (await dispatch(findInClone(path)));
  return { source, shareModelLink: buildModelLink(source) };
};

/** Where the remote of a clone has the file. */
const findInClone = (path: string | undefined): Thunk<Promise<RepositorySource>> =>
  async function findInCloneAction(dispatch, _getState, { host: { main, start } }) {
    // A model without a path leaves this undefined, so git is not asked and the first error below
    // is thrown.
    const folderPath = path && getParentFolder(path, start.pathSeparator);
    const clone = folderPath ? await main.request('git:getRepositoryRemoteUrl', { folderPath }) : undefined;
    if (!path || !folderPath || !clone?.isRepository) throw explain('MODEL_SHARE_MANAGER__ERROR_NO_REPOSITORY');
    if (!clone.originRemoteUrl) throw explain('MODAL_SHARE_MANAGER__ERROR_REPOSITORY_WITHOUT_REMOTE');

    const repositoryFolderPath = clone.repositoryRootFolderPath ?? folderPath;
    // The hash is dropped: the request only has to succeed, which shows that there is a commit to
    // link to. A cancellation passes through unchanged, so that callers can still tell it from a
    // failure.
    await main.request('git:getBranchHeadCommitHash', { repositoryFolderPath }).catch((error: unknown) => {
      throw isCancellation(error) ? error : explain('MODEL_SHARE_MANAGER__ERROR_REPOSITORY_IS_EMPTY');
    });
    const head = await main.request('git:getCurrentHeadReference', { folderPath });
    // The remote reported with the head wins; origin steps in only when that one is undefined.
    const { branchName, detachedState, remote = clone.originRemoteUrl } = head;

    const { refData } = remote;
    // The user's accounts are searched first and win over the cloud hosts. They are read only if
    // the remote has refData.
    const account = refData && findRemoteConnection(refData, await dispatch(readAccounts));
    // Everybody reaches these at the same host, with or without a login.
    const cloud = refData && findCloudProvider(refData);
    const server = account ?? (cloud && { provider: cloud, domain: cloudDomains[cloud] ?? '' });
    if (!refData || !server) throw explain('MODEL_SHARE_MANAGER__ERROR_REPOSITORY_HOST_IS_UNKNOWN');

    const { owner, name, organizationName } = toProviderRepository(refData, server);
    // The folder and the file name are joined without a separator, so pathInRepository has to end
    // with its own: 'models/' and 'a.json' give 'models/a.json'. A detached head has no branch to
    // name, so the commit is given instead; a source carries one or the other.
    return {
      type: 'gitProviderApi',
      gitProvider: server.provider,
      gitProviderDomain: server.domain,
      repoOwner: owner,
      repoName: name,
      ...(organizationName && { organizationName }),
      filePath: `${clone.pathInRepository ?? ''}${getFileName(path)}`,
      ...(detachedState ? { commitHash: detachedState.latestCommitHash } : { branchName }),
    };
  };

const explain = (key: TextKey): Error => new Error(getText(key));
