/*
 * Prepares the REST and GraphQL callers for one GitHub connection, and reads links to files on its
 * server. Both callers share their headers and differ in the address, which depends on where
 * GitHub is hosted. A GraphQL answer that lacks what was asked for becomes an error shaped like a
 * failed HTTP response; any other is returned without the list entries that the person may not
 * see.
 */
import type { components, paths } from '@octokit/openapi-types';
import { mapValues } from '../../../../common/records.ts';
import { withoutEscapes } from '../../../../common/withoutEscapes.ts';
import type { RepositoryPlace } from '../../../../common/git/providerOperations.ts';
import type { ConnectionData } from '../../../../common/git/providers.ts';
import { isRecord } from '../../../../model/objects.ts';
import type { HttpAnswer } from '../../../http/httpClient.ts';
import type { HttpResponseError } from '../../../http/responses.ts';
import { createApi, type Api } from '../api.ts';
import { findPathOnServer } from '../linkedFiles.ts';
import type { ClientContext } from '../providerClient.ts';
import type { RoutesOf } from '../routes.ts';
import { parseDomain } from '../../../../common/git/providerAddress.ts';
import { accept, apiVersion, companyHost, rawFiles, serverPaths } from './constants.ts';

export type GithubRoutes = RoutesOf<paths>;
export type GithubRecords = components['schemas'];

export interface GithubApi {
  readonly rest: Api<GithubRoutes>;
  /**
   * Data is the caller's claim: the answer isn't checked against it.
   */
  readonly askGraphql: <Data>(query: string, variables: object) => Promise<Data>;
  /** The repository that contains the pull requests. */
  readonly repository: { readonly owner: string; readonly repo: string };
}

interface LinkedFile extends RepositoryPlace {
  readonly branchName: string;
  readonly filePath: string;
}

export const createGithubApi = ({ connectionData, ...context }: ClientContext): GithubApi => {
  const headers = getGithubHeaders(connectionData);
  const { rest, graphql } = getAddresses(connectionData);
  // The target repository goes before the current one. Without either, both names are empty
  // strings, and creating the API still succeeds.
  const { owner = '', name = '' } = connectionData.targetRepoData ?? connectionData.currentRepo ?? {};
  const api = createApi<GraphqlRoutes>({ ...context, headers, address: graphql });

  return {
    rest: createApi({ ...context, headers, address: rest }),
    askGraphql: async <Data>(query: string, variables: object) => {
      const { body, headers: answered } = await api('POST /graphql', { body: { query, variables } });
      const { data, errors } = body;
      // Looks at the top level only: `{ repository: null }` is missing, while a null inside a list
      // of forks isn't.
      const isMissing = !isRecord(data) || Object.values(data).includes(null);
      // Errors next to complete data are passed over. Otherwise one hidden fork would cost the
      // person the whole list.
      if (errors?.[0] && isMissing) throw createRefusal(errors[0], answered);
      return withoutHidden(data) as Data;
    },
    repository: { owner, repo: name },
  };
};

/** GitHub's lists contain null for items that the person may not see, and an error that names them. */
const withoutHidden = (value: unknown): unknown => {
  // Drops null itself and edges whose node is null. Entries without a `node` stay, as undefined
  // isn't null: `[null, { node: null }, { name: 'a' }]` keeps only the last.
  if (Array.isArray(value)) return value.filter((entry) => entry !== null && entry?.node !== null).map(withoutHidden);
  return isRecord(value) ? mapValues(value, withoutHidden) : value;
};

/**
 * Without a token the header is left out, instead of being sent as “Bearer undefined”.
 */
const getGithubHeaders = ({ accessToken }: ConnectionData) => ({
  accept,
  'x-github-api-version': apiVersion,
  ...(accessToken && { authorization: `Bearer ${accessToken}` }),
});

const getAddresses = ({ provider, domain }: ConnectionData) => {
  const { origin, host, basePath } = parseDomain(domain);
  // A `.ghe.com` host is in the cloud even if the provider says githubServer, so it gets an `api.`
  // host and not the paths of a server.
  if (provider === 'githubServer' && !companyHost.test(host)) {
    const server = origin + basePath;
    // The route adds `/graphql` itself, so the address ends in `/api` and gives `/api/graphql`.
    return { rest: server + serverPaths.rest, graphql: server + serverPaths.graphql };
  }
  const cloud = `${origin.replace(host, `api.${host}`)}${basePath}`;
  return { rest: cloud, graphql: cloud };
};

/**
 * Parses a link to a file on this server, as people copy it from the browser. Such a link doesn't show where the name
 * of the branch ends, so one with a slash, or a tag, is taken for another file.
 */
export const findLinkedFile = (url: string, { domain }: Pick<ConnectionData, 'domain'>): LinkedFile | undefined => {
  const isOnCloud = parseDomain(domain).origin === 'https://github.com';
  // Plain links lack the word between repository and branch. `/shop/models/main/a.json` becomes
  // `/shop/models/raw/main/a.json`, so one pattern fits both kinds.
  const bare = isOnCloud ? findPathOnServer(url, rawFiles)?.path.replace(/^(\/[^/]+\/[^/]+)\//, '$1/raw/') : undefined;
  const path = findPathOnServer(url, domain)?.path ?? bare ?? '';
  const [, ...words] = /^\/([^/]+)\/([^/]+)\/(?:blob|raw)\/(?:refs\/heads\/)?([^/]+)\/(.+)$/.exec(path) ?? [];
  if (words.length === 0) return undefined;
  // Escapes are resolved after the split, so a slash written as %2F doesn't shift the parts.
  const [repoOwner = '', repoName = '', branchName = '', filePath = ''] = words.map(withoutEscapes);
  return { repoOwner, repoName, branchName, filePath };
};

interface GraphqlRoutes {
  readonly 'POST /graphql': {
    readonly body: { readonly query: string; readonly variables: object };
    readonly answer: { readonly data?: unknown; readonly errors?: readonly GraphqlError[] };
  };
}

interface GraphqlError {
  readonly message: string;
  readonly type?: string;
}

/** The refusal comes with the status of a success. With the status of its kind, it is explained like any other. */
const createRefusal = (
  { message, type = '' }: GraphqlError,
  headers: HttpAnswer<unknown>['headers'],
): HttpResponseError =>
  Object.assign(new Error(message), {
    status: statuses[type] ?? 422,
    statusText: type,
    url: 'graphql',
    headers: { 'x-ratelimit-reset': headers.get('x-ratelimit-reset') ?? '' },
    body: { message },
  });

/**
 * A type that isn't listed gets 422 in createRefusal, and its own message is shown.
 */
const statuses: Readonly<Record<string, number>> = {
  FORBIDDEN: 403,
  INSUFFICIENT_SCOPES: 403,
  NOT_FOUND: 404,
  RATE_LIMIT: 429,
  RATE_LIMITED: 429,
};
