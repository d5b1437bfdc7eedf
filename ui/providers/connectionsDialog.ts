import { isForSamePlace } from '../../common/git/providerAddress.ts';
import type { GitProviderConnection, GitProviderId } from '../../common/git/providers.ts';
import { mapValues } from '../../common/records.ts';
import { defineDialog, openDialog } from '../frame/dialogs/dialogs.ts';
import { defineHook, runHook } from '../frame/hook.ts';
import type { Thunk } from '../store/store.ts';
import { readAccounts, saveAccount, type ProviderAccount } from './accounts.ts';

export interface ConnectionsRequest {
  readonly selectedConnectionId?: string | undefined;
  /** For a new connection, where none is selected: whose server, and which. */
  readonly providerToSelect?: GitProviderId | undefined;
  readonly domain?: string | undefined;
  /** At Azure DevOps: to whom the repository belongs for which the person connects. */
  readonly organizationName?: string | undefined;
  /** Only these are offered. All where it is left out. */
  readonly availableProviders?: readonly GitProviderId[] | undefined;
  /** The person came to connect, and goes on with something else afterwards. */
  readonly isForOne?: boolean | undefined;
}

export const connectionsDialog = defineDialog<ConnectionsRequest, ProviderAccount>('gitProviderConnections');

/** Shows the accounts at hosting providers. With `isForOne`, the one that the person has connected comes back. */
export const showGitProviderConnectionsModal = (
  request: ConnectionsRequest = {},
): Thunk<Promise<ProviderAccount | undefined>> => openDialog(connectionsDialog, request);

export interface ConnectedAccount {
  readonly connection: GitProviderConnection;
  /** The connection as it was before. */
  readonly stored?: GitProviderConnection | undefined;
}

/** Runs after a new login, for features that can use it. Their failures are ignored. */
export const accountConnected = defineHook<(account: ConnectedAccount) => Thunk<Promise<void>>>();

/** Shows the repositories that an account reaches. */
export const repositoriesWanted = defineHook<(account: ProviderAccount) => Thunk<unknown>>();

/** Asks the provider who this is. Nothing is kept yet. */
export const tryConnection = (connection: GitProviderConnection): Thunk<Promise<GitProviderConnection>> =>
  function tryConnectionAction(_dispatch, _getState, { host: { main } }) {
    const typed = mapValues(connection, (value, name) =>
      typeof value === 'string' && name !== 'password' ? value.trim() : value,
    );
    // Copied addresses may have a login in them, and a server's name is shown and logged.
    const domain = connection.domain.trim().replace(/^(https?:\/\/)?[^/]*@|\/+$/gi, '$1');
    return main.request('providers:connectGitProvider', {
      connection: { ...(typed as GitProviderConnection), domain },
    });
  };

/**
 * Saves a connection. There is one for each place: if git's own login was saved as that while the person was typing,
 * it is replaced.
 */
export const saveConnection = ({ connection, stored }: ConnectedAccount): Thunk<Promise<GitProviderConnection>> =>
  async function saveConnectionAction(dispatch) {
    const before = stored ?? (await dispatch(readAccounts)).find((account) => isForSamePlace(account, connection));
    const saved = { ...connection, id: before?.id ?? connection.id };
    await dispatch(saveAccount(saved));
    await Promise.allSettled(dispatch(runHook(accountConnected, { connection: saved, stored: before })));
    return saved;
  };

/** Ends the wait for the person's browser. */
export const cancelSignIn: Thunk = function cancelSignInAction(_dispatch, _getState, { host: { main } }) {
  void main.request('providers:cancelSignIn');
};
