import { createGitError, isLoginRefused } from '../../common/git/errorCodes.ts';
import type { ProviderOperations } from '../../common/git/providerOperations.ts';
import type { ConnectionData, GitProviderConnection } from '../../common/git/providers.ts';
import { isEqual } from '../../common/records.ts';
import { getText } from '../../config/texts/getText.ts';
import { getNewGuid } from '../../model/ids.ts';
import { omit } from '../../model/objects.ts';
import { watchSettings, saveSetting } from '../store/savedSettings.ts';
import { createSlice } from '../store/slice.ts';
import type { Thunk } from '../store/store.ts';

/** An account at a hosting provider as windows know it: without what it takes to log in. */
export type ProviderAccount = Omit<GitProviderConnection, (typeof secrets)[number]>;

const secrets = ['accessToken', 'refreshToken', 'password'] as const;

declare module '../store/state.ts' {
  interface WindowState {
    readonly providerAccounts: readonly ProviderAccount[];
    /** The domains whose accounts the person has removed. They aren't connected again unasked. */
    readonly partedDomains: readonly string[];
  }
}

const providerAccounts = createSlice('providerAccounts', [], {
  providerAccountsRead: (known, accounts: readonly ProviderAccount[]) => (isEqual(known, accounts) ? known : accounts),
});

const { providerAccountsRead } = providerAccounts.actions;

const { domainParted } = createSlice('partedDomains', [], {
  domainParted: (known, domain: string): readonly string[] => [...known, domain],
}).actions;

/** Changes with every change of the accounts, so that all other windows read them again. */
const revisionKey = 'gitProviderConnectionsRevision';

export const readAccounts: Thunk<Promise<readonly GitProviderConnection[]>> = async function readAccountsAction(
  dispatch,
  _getState,
  { host: { main } },
) {
  const connections = await main.request('providers:getConnections');
  dispatch(providerAccountsRead(connections.map((connection) => omit(connection, secrets))));
  return connections;
};

export const watchAccounts: Thunk = function watchAccountsAction(dispatch, _getState, { host: { main } }) {
  void dispatch(readAccounts);
  watchSettings(main, (settings) => {
    if (revisionKey in settings) void dispatch(readAccounts);
  });
};

/** Stores the account in the place of the one with its id, or as a new one. */
export const saveAccount = (connection: GitProviderConnection): Thunk<Promise<void>> =>
  async function saveAccountAction(dispatch, _getState, { host: { main } }) {
    await main.request('providers:saveConnection', { connection });
    await dispatch(updateAccountsEverywhere);
  };

export const removeAccount = ({ id, domain }: Pick<ProviderAccount, 'id' | 'domain'>): Thunk<Promise<void>> =>
  async function removeAccountAction(dispatch, _getState, { host: { main } }) {
    dispatch(domainParted(domain));
    await main.request('providers:removeConnection', { id });
    await dispatch(updateAccountsEverywhere);
  };

const updateAccountsEverywhere: Thunk<Promise<void>> = async function updateAccountsEverywhereAction(dispatch) {
  await dispatch(readAccounts);
  await dispatch(saveSetting(revisionKey, getNewGuid()));
};

/** The account that asks, and the repository that it asks about. */
export interface ProviderSubject extends Pick<ConnectionData, 'currentRepo' | 'targetRepoData'> {
  readonly accountId: string;
}

/**
 * Asks a hosting provider:
 *
 *     const pullRequest = await dispatch(askProvider('getPullRequestByNumber', subject, { prNumber }));
 */
export const askProvider = <Name extends keyof ProviderOperations>(
  operation: Name,
  { accountId, ...repositories }: ProviderSubject,
  request: Parameters<ProviderOperations[Name]>[0],
): Thunk<Promise<ReturnType<ProviderOperations[Name]>>> =>
  async function askProviderAction(dispatch, _getState, { host: { main } }) {
    const connection = (await dispatch(readAccounts)).find(({ id }) => id === accountId);
    if (!connection) {
      throw createGitError('providerBadCredentials', getText('DATA_SOURCE_MANAGER__ERROR_BAD_CREDENTIALS'));
    }
    try {
      const connectionData = { ...connection, ...repositories };
      const answer = await main.request(`providers:${operation}`, { ...request, connectionData } as never);
      if (connection.error) await dispatch(readAccounts);
      return answer as ReturnType<ProviderOperations[Name]>;
    } catch (error) {
      // The account is marked as refused, and above as good again.
      if (isLoginRefused(error)) await dispatch(readAccounts);
      throw error;
    }
  };
