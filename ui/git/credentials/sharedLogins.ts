import type { CredentialAnswer, Credentials, CredentialQuestion } from '../../../common/git/channels.ts';
import { findRemoteConnection, parseDomain, toProviderRepository } from '../../../common/git/providerAddress.ts';
import { gitProviderIds, type GitProviderConnection, type GitProviderId } from '../../../common/git/providers.ts';
import type { RemoteAddress } from '../../../common/git/records.ts';
import { parseRemoteAddress } from '../../../common/git/remoteAddress.ts';
import { readAccounts, saveAccount } from '../../providers/accounts.ts';
import {
  changeConnection,
  createConnection,
  findConnectObstacle,
  guessProvider,
} from '../../providers/connectionForm.ts';
import type { ConnectedAccount } from '../../providers/connectionsDialog.ts';
import { providerForms } from '../../providers/providerForms.ts';
import type { WindowState } from '../../store/state.ts';
import type { Thunk } from '../../store/store.ts';
import { gitContextChanged } from '../gitContext.ts';
import { findRepositoryAccount } from '../repositoryAccount.ts';
import { getRepositoryRequest } from '../runOnRepository.ts';

// Git and the hosting providers take the same logins: a person who has logged in to one of them needn't do it for the
// other.

const findSecret = ({ connectWith, accessToken, password }: GitProviderConnection): string | undefined =>
  connectWith === 'token' ? accessToken : connectWith === 'usernamePassword' ? password : undefined;

/** Stores the login of a new connection for git as well, unless the person has given git another one. */
export const storeLoginForGit = ({ connection, stored }: ConnectedAccount): Thunk<Promise<void>> =>
  async function storeLoginForGitAction(dispatch, getState, { host: { main } }) {
    const { domain, organizationName, username = '' } = connection;
    const password = findSecret(connection);
    if (!password) return;
    const { origin, basePath } = parseDomain(domain);
    const url = [`${origin}${basePath}`, organizationName].filter(Boolean).join('/');
    const known = await main.request('git:extractGitCredentialsFromCredentialsStore', { repoRemoteUrl: url });
    if (known && known.token !== (stored && findSecret(stored))) return;
    await main.request('git:setGitCredentialsToCredentialsStore', { url, username, password });

    if (findRepositoryAccount(getState())?.id !== connection.id) return;
    const gitCredentialsToSetUp = { username, password };
    await main.request('git:fetch', { ...getRepositoryRequest(getState()), gitCredentialsToSetUp });
    dispatch(gitContextChanged({ isRepoCredentialsValid: true, newsOfRemotes: 'known' }));
  };

/** Answers a question of git with the person's account, but only once: if that is refused, the person is asked. */
export const findLogin = (question: CredentialQuestion): Thunk<Promise<CredentialAnswer | undefined>> =>
  async function findLoginAction(dispatch, getState) {
    if (question.kind !== 'login' || question.errorMessage) return undefined;
    const server = findOrigin(question.url);
    const accounts = (await dispatch(readAccounts)).filter(
      ({ domain, error }) => !error && server !== undefined && parseDomain(domain).origin === server,
    );
    const remote = findAskedRemote(getState(), question);
    const connection =
      // Azure DevOps has the organization in the place of the user when it gives the address for a clone.
      accounts.find(({ organizationName }) => organizationName && organizationName === question.username) ??
      (remote && findRemoteConnection(remote, accounts));
    const password = connection && findSecret(connection);
    const username = question.username ?? connection?.username;
    return password && username ? { username, password } : undefined;
  };

export type LoginQuestion = Extract<CredentialQuestion, { readonly kind: 'login' }>;

/** The remote that git wants to log in to. It only names the server, so the open repository has to say more. */
export const findAskedRemote = (
  { gitContext }: Pick<WindowState, 'gitContext'>,
  { url, repositoryFolderPath }: LoginQuestion,
): RemoteAddress | undefined => {
  const asked = parseRemoteAddress(`${url}/`);
  const isOpen = repositoryFolderPath === gitContext.repositoryFolderPath;
  const remote = isOpen && gitContext.remotes.find(({ refData }) => refData?.host === asked?.host);
  return (remote && remote.refData) || asked;
};

const findOrigin = (url: string): string | undefined => {
  try {
    return new URL(url).origin;
  } catch {
    return undefined;
  }
};

interface GitLogin {
  /** The address of the remote. */
  readonly url: string;
  /** What git's own store has when left out. */
  readonly login?: Credentials;
}

/** Tries what git logs in with at the provider of the remote, and keeps it as the person's account if it works there. */
export const adoptGitLogin = ({ url, login }: GitLogin): Thunk<Promise<void>> =>
  async function adoptGitLoginAction(dispatch, getState, { host: { main } }) {
    const address = parseRemoteAddress(`${url}/`);
    const origin = findOrigin(url);
    if (!address || !origin || (address.protocol !== 'https' && address.protocol !== 'http')) return;
    const accounts = await dispatch(readAccounts);
    const stored = findRemoteConnection(address, accounts);
    const hasParted = getState().partedDomains.some((domain) => parseDomain(domain).host === address.host);
    if ((stored && !stored.error) || (hasParted && !login)) return;

    const { username, token } = login
      ? { username: login.username, token: login.password }
      : ((await main.request('git:extractGitCredentialsFromCredentialsStore', { repoRemoteUrl: url })) ?? {});
    if (!token) return;
    const providers: readonly GitProviderId[] = stored
      ? [stored.provider]
      : [guessProvider(address.host) ?? serverProviders].flat();
    const candidates = providers.flatMap((provider) =>
      providerForms[provider].map(({ connectWith }): GitProviderConnection => {
        const begun = stored ?? createConnection(provider, provider.endsWith('Server') ? origin : undefined);
        const { organizationName } = toProviderRepository(address, begun);
        const email = username?.includes('@') && { email: username };
        const secret = connectWith === 'token' ? { accessToken: token, ...email } : { username, password: token };
        return changeConnection(begun, { connectWith, ...(organizationName && { organizationName }), ...secret });
      }),
    );
    for (const connection of candidates) {
      if (connection.connectWith === 'oAuth' || findConnectObstacle(connection, [])) continue;
      const { isSuccessful, ...user } = await main.request('providers:checkProviderConnection', { connection });
      if (!isSuccessful) continue;
      // The person may have connected meanwhile.
      if (findConnectObstacle(connection, getState().providerAccounts)) return;
      return dispatch(saveAccount({ ...connection, ...user, error: false }));
    }
  };

/** Providers whose servers may have any name. */
const serverProviders = gitProviderIds.filter((provider) => provider.endsWith('Server'));
