import { modelLinkProtocol } from '../../../common/git/modelLinks.ts';
import type { RepositorySource } from '../../../common/git/modelSource.ts';
import { cloudDomains } from '../../../common/git/providerAddress.ts';
import { gitProviderIds, type GitProviderId } from '../../../common/git/providers.ts';
import { defineDialog } from '../../frame/dialogs/dialogs.ts';
import type { FileFilter } from '../../frame/dialogs/files/chooseFiles.ts';
import type { ModelOrigin } from '../../lifecycle/opening/readModel.ts';
import type { ProviderAccount } from '../../providers/accounts.ts';
import { saveSetting } from '../../store/savedSettings.ts';
import type { FileCategory } from '../../store/options.ts';
import { createSlice } from '../../store/slice.ts';
import type { Thunk } from '../../store/store.ts';
import { getRepositoryPlace, type PlaceEntry, type RemotePlace } from './remotePlace.ts';

/** Where files come from and go to: this computer, what was copied, an account, or a provider without one. */
export type DataSource = 'thisComputer' | 'clipboard' | GitProviderId | ProviderAccount['id'];

export interface OpenRequest {
  readonly title: string;
  /** The files that are wanted, by the ends of their names. */
  readonly filter: FileFilter;
  readonly category: FileCategory;
  readonly isForModel?: boolean;
  /** Shown first. Otherwise that is where the person was last. */
  readonly source?: DataSource | undefined;
}

/** In place of a file dialog. */
export const openFromDialog = defineDialog<OpenRequest, ModelOrigin>('openFrom');

export interface SaveRequest {
  readonly fileName: string;
}

/** `thisComputer` asks for a file in a dialog of its own. */
export const saveToDialog = defineDialog<SaveRequest, RepositorySource | 'thisComputer'>('saveTo');

export interface LastSource {
  readonly source: DataSource;
  readonly place?: RemotePlace | undefined;
}

declare module '../../store/state.ts' {
  interface WindowState {
    /** Where somebody has opened or saved a model last in this run. */
    readonly lastSource: LastSource | null;
  }
}

const { sourceUsed } = createSlice('lastSource', null, {
  sourceUsed: (_, source: LastSource): LastSource => source,
}).actions;

const settingsKey = 'defaultRemoteSource';

/** The source that was used last in this run, or else in the run before. */
export const getLastSource: Thunk<LastSource> = function getLastSourceAction(_dispatch, getState, { host }) {
  const { lastSource, providerAccounts } = getState();
  const last = lastSource ?? (host.start.settings[settingsKey] as LastSource | undefined);
  const isThere = last && (last.source === 'thisComputer' || providerAccounts.some(({ id }) => id === last.source));
  return isThere ? last : { source: 'thisComputer' };
};

export const rememberSource = (source: LastSource): Thunk =>
  function rememberSourceAction(dispatch) {
    dispatch(sourceUsed(source));
    void dispatch(saveSetting(settingsKey, source));
  };

/** After a commit, the next dialog for repositories begins with the branch and the folders that the model went to. */
export const rememberPlaceOfCommit = ({ repoName, repoOwner, branchName }: RepositorySource): Thunk =>
  function rememberPlaceOfCommitAction(dispatch) {
    const { source, place } = dispatch(getLastSource);
    if (place?.repository?.name !== repoName || place.repository.ownerName !== repoOwner) return;
    dispatch(
      rememberSource({ source, place: { ...place, branchName, folders: place.folders.map(({ name }) => ({ name })) } }),
    );
  };

/** The providers that the person can connect to. A server or an organization may be one of many, so its kind stays. */
export const listOtherProviders = (accounts: readonly ProviderAccount[]): readonly GitProviderId[] =>
  gitProviderIds.filter(
    (id) => !cloudDomains[id] || !accounts.some((account) => account.provider === id && !account.organizationName),
  );

/** A file of the place that is shown. */
export const toSource = (
  { provider, domain }: ProviderAccount,
  place: RemotePlace,
  { key: filePath }: Pick<PlaceEntry, 'key'>,
): RepositorySource => ({
  type: 'gitProviderApi',
  gitProvider: provider,
  gitProviderDomain: domain,
  ...getRepositoryPlace(provider, place),
  filePath,
  ...(place.branchName && { branchName: place.branchName }),
});

export const isModelLink = (text: string): boolean => text.trim().startsWith(`${modelLinkProtocol}:`);
