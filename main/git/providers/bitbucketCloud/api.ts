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
  /** The repository whose pull requests are meant. */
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

/** `source.branch.name="orders"`. Nothing for a value that isn't given. */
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

/** By its whole name, which may have a slash: paths don't take those. */
export const findBranch = async (ask: Api<CloudRoutes>, path: CloudPlace, name: string) =>
  (await ask(`GET ${repository}/refs/branches`, { path, query: { q: toTerm('name', name) } })).body.values?.[0];

/**
 * What the next page is asked with. Some lists number their pages, and others name them, so that only the address in the
 * answer tells. Nothing else is taken from it: it must not lead to another server.
 */
export const findNextPage = ({ next }: CloudPage<unknown>): string | undefined =>
  next ? new URL(next).search : undefined;

/** The question that `findNextPage` has found, or that for the first page. */
export const toPageQuery = <Query extends object>(page: ListPage | undefined, first: Query): Query =>
  page === undefined ? first : (Object.fromEntries(new URLSearchParams(String(page))) as Query);
