import { parseDomain } from '../../../../common/git/providerAddress.ts';
import type { RepositoryPlace } from '../../../../common/git/providerOperations.ts';
import type { AssignableUser, ConnectionData, ListPage } from '../../../../common/git/providers.ts';
import { createApi, toBasicLogin, type Api } from '../api.ts';
import type { ClientContext } from '../providerClient.ts';
import { repository, type CloudPage, type CloudRepository, type CloudRoutes, type CloudUser } from './routes.ts';
import { apiHost, apiPath, operators } from './constants.ts';

interface CloudPlace {
  readonly workspace: string;
  readonly repo_slug: string;
}

export interface CloudApi {
  readonly ask: Api<CloudRoutes>;
  /** The repository that contains the pull requests. */
  readonly target: CloudPlace;
}

export const createCloudApi = ({ connectionData, ...context }: ClientContext): CloudApi => {
  const { origin, host } = parseDomain(connectionData.domain);
  const { owner = '', name = '' } = connectionData.targetRepoData ?? connectionData.currentRepo ?? {};
  return {
    ask: createApi({
      ...context,
      address: origin.replace(host, apiHost(host)) + apiPath,
      headers: { accept: 'application/json', 'cache-control': 'no-cache', ...getLogin(connectionData) },
    }),
    target: toPath({ repoOwner: owner, repoName: name }),
  };
};

const getLogin = ({ connectWith, username, password, email, accessToken }: ConnectionData) => ({
  authorization: connectWith === 'token' ? toBasicLogin(email, accessToken) : toBasicLogin(username, password),
});

export const toPath = ({ repoOwner, repoName }: RepositoryPlace): CloudPlace => ({
  workspace: repoOwner,
  repo_slug: repoName,
});

export const toCloneAddresses = ({ links }: Pick<CloudRepository, 'links'>) => {
  const find = (kind: string) => links?.clone?.find(({ name }) => name === kind)?.href ?? '';
  return { ssh: find('ssh'), https: find('https') };
};

/** Creates a term such as `source.branch.name="orders"`. Returns undefined without a value. */
export const toTerm = (
  key: string,
  value: string | undefined,
  operator: keyof typeof operators = 'equals',
): string | undefined => (value ? `${key}${operators[operator]}${JSON.stringify(value)}` : undefined);

export const joinTerms = (...terms: readonly (string | undefined)[]): string | undefined =>
  terms.filter(Boolean).join(' AND ') || undefined;

export const toUser = (user: CloudUser | undefined): AssignableUser => {
  const login = user?.nickname ?? user?.display_name ?? '';
  return {
    userId: user?.uuid ?? '',
    login,
    displayName: user?.display_name ?? login,
    avatarUrl: user?.links?.avatar?.href,
  };
};

/** Finds a branch by its full name with a search, since names with a slash can't be used in paths. */
export const findBranch = async (ask: Api<CloudRoutes>, path: CloudPlace, name: string) =>
  (await ask(`GET ${repository}/refs/branches`, { path, query: { q: toTerm('name', name) } })).body.values?.[0];

/**
 * Returns the query for the next page. Some lists number their pages and others name them, so it is taken from the
 * address in the answer. The rest of that address is ignored, since it could lead to another server.
 */
export const findNextPage = ({ next }: CloudPage<unknown>): string | undefined =>
  next ? new URL(next).search : undefined;

/** The query that `findNextPage` has returned, or that for the first page. */
export const toPageQuery = <Query extends object>(page: ListPage | undefined, first: Query): Query =>
  page === undefined ? first : (Object.fromEntries(new URLSearchParams(String(page))) as Query);
