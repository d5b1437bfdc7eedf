/*
 * Prepares access to a Bitbucket Server: it combines the connection's address and login into a
 * function for requests, and adds the path parameters of the two repositories that a clone can be
 * related to. The other functions convert names, dates and page positions between the service's
 * form and the app's.
 */
import { parseDomain } from '../../../../common/git/providerAddress.ts';
import type { RepositoryPlace } from '../../../../common/git/providerOperations.ts';
import type { ConnectionData } from '../../../../common/git/providers.ts';
import { createApi, toBasicLogin, type Api } from '../api.ts';
import type { ClientContext } from '../providerClient.ts';
import { apiPath, noForgery } from './constants.ts';
import type { ServerPage, ServerRoutes } from './routes.ts';

interface ServerPlace {
  readonly projectKey: string;
  readonly repositorySlug: string;
}

export interface ServerApi {
  readonly ask: Api<ServerRoutes>;
  /** The repository that contains the pull requests. */
  readonly target: ServerPlace;
  /** The repository of the open clone: the same one, but for a fork. */
  readonly source: ServerPlace;
}

export const createServerApi = ({ connectionData, ...context }: ClientContext): ServerApi => {
  const { origin, basePath } = parseDomain(connectionData.domain);
  // Without separate target data, the target is the open repository itself, so `target` and
  // `source` are equal.
  const { currentRepo, targetRepoData = currentRepo } = connectionData;
  // The default lets a connection be made even if no repository is open.
  const toPlace = ({ owner, name } = { owner: '', name: '' }) => toPath({ repoOwner: owner, repoName: name });
  const headers = getHeaders(connectionData);
  return {
    ask: createApi({ ...context, headers, address: `${origin}${basePath}${apiPath}` }),
    target: toPlace(targetRepoData),
    source: toPlace(currentRepo),
  };
};

/**
 * Every way of connecting other than by username and password sends the token.
 */
export const getHeaders = ({ connectWith, username, password, accessToken = '' }: ConnectionData) => ({
  authorization: connectWith === 'usernamePassword' ? toBasicLogin(username, password) : `Bearer ${accessToken}`,
  ...noForgery,
});

export const toPath = ({ repoOwner, repoName }: RepositoryPlace): ServerPlace => ({
  projectKey: repoOwner,
  repositorySlug: repoName,
});

/** The form of a user's name in paths. */
export const toSlug = (username: string): string => username.replace(/[^\w\s.-]/g, '_');

/**
 * Compared with undefined because 0 is a valid time, which a check for truthiness would lose.
 */
export const toDate = (milliseconds: number | undefined): string | undefined =>
  milliseconds === undefined ? undefined : new Date(milliseconds).toISOString();

/** Returns the start of the next page, or undefined after the last one. */
export const findNextStart = ({ isLastPage, nextPageStart }: ServerPage<unknown>): number | undefined =>
  isLastPage === false ? nextPageStart : undefined;
