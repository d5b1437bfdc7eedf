import { createGitError, hasGitErrorCode } from '../../common/git/errorCodes.ts';
import type { LinkSource, ModelSourceMeta, RepositorySource } from '../../common/git/modelSource.ts';
import { findConnection, parseDomain } from '../../common/git/providerAddress.ts';
import type { FilePlace, ProviderOperations } from '../../common/git/providerOperations.ts';
import type { GitProviderId } from '../../common/git/providers.ts';
import { getText } from '../../config/texts/getText.ts';
import { findModelName } from '../../formats/modelFile/modelKinds.ts';
import { allowReading, readLinkedText } from '../lifecycle/linked/linkedFiles.ts';
import { askProvider, readAccounts, type ProviderAccount } from '../providers/accounts.ts';
import type { Thunk } from '../store/store.ts';

/** What stands in a remote file, and where that is now. */
export interface RemoteText {
  readonly text: string;
  readonly source: ModelSourceMeta;
}

/** Fails with a `GitErrorCode`, or with a sentence. */
export const readRemoteFile = (source: ModelSourceMeta): Thunk<Promise<RemoteText>> =>
  source.type === 'gitProviderApi' ? readFromRepository(source) : download(source);

const readFromRepository = (source: RepositorySource): Thunk<Promise<RemoteText>> =>
  async function readFromRepositoryAction(dispatch, _getState, { host: { main } }) {
    const account = await dispatch(findAccount(source));
    if (!account && source.gitProvider !== 'github') throw missingAccount();

    const place = getFilePlace(source);
    const providerDetails = { provider: source.gitProvider, domain: source.gitProviderDomain };
    const file = account
      ? await dispatch(askProvider('getRepositoryFile', { accountId: account.id }, place))
      : await main.request('providers:getPublicRepositoryFile', { ...place, providerDetails });
    const { fileTextContent, commitSHA, fileSHA } = file;
    const gitProviderDomain = account?.domain ?? source.gitProviderDomain;
    return {
      text: fileTextContent,
      source: { ...source, gitProviderDomain, latestCommitSHA: commitSHA, latestFileSHA: fileSHA },
    };
  };

export const getFilePlace = (source: RepositorySource): FilePlace => {
  const { repoOwner, repoName, organizationName, filePath, branchName, commitHash } = source;
  return { repoOwner, repoName, organizationName, filePath, branchName, commitHash };
};

/** Asks the provider of a repository, with the person's login there. */
export const askRepository = <Name extends keyof ProviderOperations>(
  operation: Name,
  source: RepositorySource,
  request: Parameters<ProviderOperations[Name]>[0],
): Thunk<Promise<ReturnType<ProviderOperations[Name]>>> =>
  async function askRepositoryAction(dispatch) {
    const account = await dispatch(findAccount(source));
    if (!account) throw createGitError('providerBadCredentials', describeMissingAccount(source));
    return dispatch(askProvider(operation, { accountId: account.id }, request));
  };

/**
 * The person's login at the server of that name, for that organization. Requests with it go to that very server, whatever address a link
 * names.
 */
export const findAccount = ({
  gitProvider,
  gitProviderDomain,
  organizationName,
}: Pick<RepositorySource, 'gitProvider' | 'gitProviderDomain' | 'organizationName'>): Thunk<
  Promise<ProviderAccount | undefined>
> =>
  async function findAccountAction(dispatch) {
    const accounts = await dispatch(readAccounts);
    const { host } = parseDomain(gitProviderDomain);
    return findConnection(
      { protocol: 'https', host, organizationName },
      accounts.filter(({ provider }) => provider === gitProvider),
    );
  };

export const describeMissingAccount = ({ gitProviderDomain: domain }: RepositorySource): string =>
  getText('SAVE_TO_REMOTE_REPOSITORY__NO_CONNECTION', { domain });

const missingAccount = (): Error =>
  createGitError('providerBadCredentials', getText('MODEL_SHARE_MANAGER__MODAL_ERROR_AUTHORIZATION_REQUIRED'));

/** Providers answer so for what isn't there, and for what they hide from the person. */
export const isMissing = (error: unknown): boolean =>
  hasGitErrorCode(error, 'providerHostIssue') && 'status' in (error as object);

/** The providers that can find a file by the address that people copy from their browser. */
const readsAddresses: ReadonlySet<GitProviderId | undefined> = new Set<GitProviderId>([
  'github',
  'githubServer',
  'bitbucketCloud',
  'bitbucketServer',
]);

/** The person has seen the address, and wants what is there. */
const download = (source: LinkSource): Thunk<Promise<RemoteText>> =>
  async function downloadAction(dispatch) {
    const { downloadUrl: url, host } = source.shareableModelParams;
    const server = new URL(url).host.replace(/^raw\.githubusercontent\.com$/, 'github.com');
    const account =
      host && readsAddresses.has(host)
        ? await dispatch(findAccount({ gitProvider: host, gitProviderDomain: server }))
        : undefined;
    if (account) {
      const { fileTextContent: text } = await dispatch(
        askProvider('getRepositoryFileFromUrl', { accountId: account.id }, { url }),
      );
      return nameAfterModel(text, source);
    }
    dispatch(allowReading([url]));
    return nameAfterModel(await dispatch(readLinkedText(url)), source);
  };

/** Adds the model's name for the list of recent models, since an address says little. */
const nameAfterModel = (text: string, source: LinkSource): RemoteText => ({
  text,
  source: { ...source, modelName: findModelName(text.slice(0, 4096)) },
});
