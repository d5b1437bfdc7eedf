import type { ConnectionOptions } from '../../common/git/channels.ts';
import {
  cloudDomains,
  findBitbucketPath,
  findCloudProvider,
  findRemoteConnection,
  toProviderRepository,
  toRepositoryPage,
} from '../../common/git/providerAddress.ts';
import type { GitProviderId } from '../../common/git/providers.ts';
import type { RemoteAddress } from '../../common/git/records.ts';
import { getDefaultRemote } from '../../common/git/remoteAddress.ts';
import type { ProviderAccount, ProviderSubject } from '../providers/accounts.ts';
import { guessProvider } from '../providers/connectionForm.ts';
import type { WindowState } from '../store/state.ts';
import { getWebAddress } from './remotes.ts';

type State = Pick<WindowState, 'gitContext' | 'providerAccounts'>;

/** Where the open repository is hosted. Nothing for one that no server has. */
export const findRepositoryAddress = ({ gitContext }: Pick<State, 'gitContext'>): RemoteAddress | undefined =>
  getDefaultRemote(gitContext.remotes)?.refData;

/** The person's account there. */
export const findRepositoryAccount = (
  state: State,
  address = findRepositoryAddress(state),
): ProviderAccount | undefined => address && findRemoteConnection(address, state.providerAccounts);

/** If there is no account, the provider is known by the host's name, or by the form of the address. */
export const findRepositoryProvider = (state: State): GitProviderId | undefined => {
  const address = findRepositoryAddress(state);
  if (!address) return undefined;
  const known = findRepositoryAccount(state)?.provider ?? findCloudProvider(address) ?? guessProvider(address.host);
  return known ?? (findBitbucketPath(address) === undefined ? undefined : 'bitbucketServer');
};

/** Whom to ask about the open repository, and by which name. */
export const findRepositorySubject = (state: State): ProviderSubject | undefined => {
  const address = findRepositoryAddress(state);
  const account = findRepositoryAccount(state);
  return address && account && { accountId: account.id, currentRepo: toProviderRepository(address, account) };
};

/** Where a browser shows the open repository. Nothing for one that no server has. */
export const findRepositoryPage = (state: State): string | undefined => {
  const address = findRepositoryAddress(state);
  const provider = findRepositoryProvider(state);
  const domain = findRepositoryAccount(state)?.domain ?? (provider && cloudDomains[provider]);
  if (!address || !provider || !domain) return address && getWebAddress({ refData: address });
  return toRepositoryPage(toProviderRepository(address, { provider, domain }), { provider, domain });
};

/** What git has to trust there beside what the system does. */
export const getConnectionOptions = (state: State, address?: RemoteAddress): ConnectionOptions | undefined => {
  const account = findRepositoryAccount(state, address);
  if (!account?.useCustomCa) return undefined;
  const { domain, useCustomCa, sslCustomCaPath } = account;
  return { domain, useCustomCa, sslCustomCaPath };
};
