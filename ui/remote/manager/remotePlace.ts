import type {
  GitProviderId,
  ListPage,
  PagedList,
  RemoteRepository,
  RepositoryGroup,
} from '../../../common/git/providers.ts';
import type { RepositoryPlace } from '../../../common/git/providerOperations.ts';
import type { TextKey } from '../../../config/texts/getText.ts';
import { askProvider, type ProviderAccount } from '../../providers/accounts.ts';
import type { Thunk } from '../../store/store.ts';

/** How far somebody has come on the way to a folder of a repository. */
export interface RemotePlace {
  /** The organization, workspace or project, where the provider has them. */
  readonly group?: RepositoryGroup | undefined;
  readonly repository?: RemoteRepository | undefined;
  readonly branchName?: string | undefined;
  readonly folders: readonly FolderStep[];
}

interface FolderStep {
  readonly name: string;
  /** The repository gets it with the first file that is saved there. */
  readonly isNew?: true;
}

export type PlaceLevel = 'groups' | 'repositories' | 'folder';

export const getLevel = (provider: GitProviderId, { group, repository }: RemotePlace): PlaceLevel => {
  if (repository) return 'folder';
  return groupings[provider] && !group ? 'groups' : 'repositories';
};

interface Grouping {
  readonly operation: 'getOrganizations' | 'getProjects';
  /** The title of the list, and of the line that finds one of its entries. */
  readonly title: TextKey;
  readonly prompt: TextKey;
}

/** What the repositories of a provider are gathered in. Elsewhere all of a person's repositories are one list. */
export const groupings: Readonly<Partial<Record<GitProviderId, Grouping>>> = {
  azureDevOps: {
    operation: 'getOrganizations',
    title: 'DATA_SOURCE_MANAGER__MODAL_ORGANIZATIONS',
    prompt: 'DATA_SOURCE_MANAGER__SEARCH_ORGANIZATIONS_PLACEHOLDER',
  },
  bitbucketCloud: {
    operation: 'getOrganizations',
    title: 'DATA_SOURCE_MANAGER__MODAL_WORKSPACES',
    prompt: 'DATA_SOURCE_MANAGER__SEARCH_WORKSPACES_PLACEHOLDER',
  },
  bitbucketServer: {
    operation: 'getProjects',
    title: 'DATA_SOURCE_MANAGER__MODAL_PROJECTS',
    prompt: 'DATA_SOURCE_MANAGER__SEARCH_PROJECTS_PLACEHOLDER',
  },
};

export interface PlaceEntry {
  readonly key: string;
  readonly name: string;
  readonly detail?: string;
  /** Where the entry leads. A file leads nowhere. */
  readonly place?: RemotePlace;
}

export interface PlaceRequest {
  readonly account: ProviderAccount;
  readonly place: RemotePlace;
  readonly searchName?: string | undefined;
  readonly page?: ListPage | undefined;
}

/** What stands at a place, a page at a time. */
export const listPlace = ({ account, place, searchName, page }: PlaceRequest): Thunk<Promise<PagedList<PlaceEntry>>> =>
  async function listPlaceAction(dispatch) {
    const subject = { accountId: account.id };
    const search = { ...(searchName && { searchName }), ...(page !== undefined && { page }) };
    const { group, repository, branchName, folders } = place;
    const grouping = groupings[account.provider];
    if (repository) {
      const directoryPath = folders.map(({ name }) => name).join('/');
      const request = { ...getRepositoryPlace(account.provider, place), branchName, directoryPath, ...search };
      return mapList(
        await dispatch(askProvider('getRepositoryDirectoryEntries', subject, request)),
        ({ name, entryPath, type }) => ({
          key: entryPath,
          name,
          ...(type === 'directory' && { place: { ...place, folders: [...folders, { name }] } }),
        }),
      );
    }
    if (grouping && !group) {
      return mapList(await dispatch(askProvider(grouping.operation, subject, search)), (found) => ({
        key: found.id,
        name: found.name,
        place: { group: found, folders: [] },
      }));
    }
    const request = { ...(group && { groupId: group.id }), ...search };
    return mapList(await dispatch(askProvider('getRepositories', subject, request)), (found) => ({
      key: `${found.ownerName}/${found.name}`,
      name: found.name,
      detail: found.ownerName,
      place: { group, repository: found, branchName: found.defaultBranch || undefined, folders: [] },
    }));
  };

const mapList = <From, To>({ list, paginationData }: PagedList<From>, change: (each: From) => To): PagedList<To> => ({
  list: list.map(change),
  paginationData,
});

/** The place as requests name the repository. */
export const getRepositoryPlace = (
  provider: GitProviderId,
  { group, repository }: Pick<RemotePlace, 'group' | 'repository'>,
): RepositoryPlace => ({
  repoOwner: repository?.ownerName ?? '',
  repoName: repository?.name ?? '',
  ...(provider === 'azureDevOps' && group && { organizationName: group.id }),
});

/** "crm/eu" are two of them, each in the one before. No ".." leads out of the repository. */
export const addFolders = (place: RemotePlace, typed: string): RemotePlace => {
  const names = typed.split('/').map((name) => name.trim());
  const added = names.filter((name) => !/^\.*$/.test(name)).map((name): FolderStep => ({ name, isNew: true }));
  return { ...place, folders: [...place.folders, ...added] };
};
