import { cloudDomains, findBitbucketPath, toProviderRepository } from '../../common/git/providerAddress.ts';
import type { Thunk } from '../store/store.ts';
import { readAccounts } from '../providers/accounts.ts';
import { showGitProviderConnectionsModal } from '../providers/connectionsDialog.ts';
import { refreshLocalRepositoryStatus } from './repository.ts';
import { findRepositoryAccount, findRepositoryAddress, findRepositoryProvider } from './repositoryAccount.ts';

/** Shows the connection that serves the open repository, or lets the person make one. */
export const connectRepository: Thunk<Promise<void>> = async function connectRepositoryAction(dispatch, getState) {
  const state = getState();
  const address = findRepositoryAddress(state);
  const provider = findRepositoryProvider(state);
  const account = findRepositoryAccount(state);
  // The port of a shell says nothing about that of the web server.
  const server =
    address?.protocol === 'https' || address?.protocol === 'http' ? address.host : address?.host.replace(/:\d+$/, '');
  const path = (provider === 'bitbucketServer' && address && findBitbucketPath(address)) || '';
  const origin = address?.protocol === 'http' ? `http://${server}` : server;
  const domain = (provider && cloudDomains[provider]) ?? (origin && origin + path);
  const repository = address && provider && domain ? toProviderRepository(address, { provider, domain }) : undefined;
  await dispatch(
    showGitProviderConnectionsModal({
      selectedConnectionId: account?.id,
      providerToSelect: provider,
      domain,
      organizationName: repository?.organizationName,
      isForOne: account === undefined,
    }),
  );
};

/**
 * After git's login was refused: lets the person correct the account, if the provider refuses that, and asks the
 * remotes again.
 */
export const repairLogin: Thunk<Promise<void>> = async function repairLoginAction(
  dispatch,
  getState,
  { host: { main } },
) {
  const account = findRepositoryAccount(getState());
  const connection = (await dispatch(readAccounts)).find(({ id }) => id === account?.id);
  if (connection && !connection.error) {
    await main.request('providers:checkProviderConnection', { connection });
    await dispatch(readAccounts);
  }
  if (findRepositoryAccount(getState())?.error) await dispatch(connectRepository);
  // If the person hasn't corrected it, git would only ask once more.
  if (findRepositoryAccount(getState())?.error) return;
  await dispatch(refreshLocalRepositoryStatus);
};
