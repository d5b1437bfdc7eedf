import type { components, paths } from '@coderabbitai/bitbucket/server/openapi';
import { parseDomain } from '../../../../common/git/providerAddress.ts';
import type { RepositoryPlace } from '../../../../common/git/providerOperations.ts';
import type { ConnectionData } from '../../../../common/git/providers.ts';
import { createApi, toBasicLogin, type Api } from '../api.ts';
import type { ClientContext } from '../providerClient.ts';
import type { RoutesOf } from '../routes.ts';
import { apiPath, noForgery } from './constants.ts';

export type ServerRecords = components['schemas'];
export type ServerUser = ServerRecords['RestApplicationUser'];
export type ServerRepository = ServerRecords['RestRepository'];

/** The places from which most routes go on. */
export const repository = '/api/latest/projects/{projectKey}/repos/{repositorySlug}';
export const pullRequests = `${repository}/pull-requests` as const;
export const pullRequest = `${pullRequests}/{pullRequestId}` as const;

export interface ServerPage<Entry> {
  readonly values?: readonly Entry[];
  readonly size?: number;
  readonly start?: number;
  readonly isLastPage?: boolean;
  readonly nextPageStart?: number;
}

/** Where the next page starts. Nothing at the end of the list. */
export const findNextStart = ({ isLastPage, nextPageStart }: ServerPage<unknown>): number | undefined =>
  isLastPage === false ? nextPageStart : undefined;

export interface ServerActivity extends Omit<ServerRecords['RestPullRequestActivity'], 'user'> {
  readonly user?: ServerUser;
  readonly comment?: ServerRecords['RestComment'];
  /** The one that a merge has made. */
  readonly commit?: ServerRecords['RestCommit'];
  /** What a push has brought. */
  readonly added?: { readonly commits?: readonly ServerRecords['RestCommit'][] };
  readonly addedReviewers?: readonly ServerUser[];
  readonly removedReviewers?: readonly ServerUser[];
}

export interface ServerEntry {
  /** Has several components where a folder holds nothing but one other. */
  readonly path: { readonly components: readonly string[] };
  readonly type: 'DIRECTORY' | 'FILE' | 'SUBMODULE';
}

interface Paged {
  readonly start?: number;
  readonly limit?: number;
}

interface Folder {
  readonly query?: Paged & { readonly at?: string; readonly blame?: boolean; readonly noContent?: boolean };
  readonly answer: { readonly children: ServerPage<ServerEntry> };
}

type Described = RoutesOf<paths>;

/** The description tells of these in words only, or leaves their answers open. */
type ToldInWords = Record<
  `GET ${typeof pullRequests}`,
  {
    readonly query?: Described[`GET ${typeof pullRequests}`]['query'] & {
      readonly 'username.1'?: string;
      readonly 'role.1'?: 'AUTHOR' | 'REVIEWER';
    };
    readonly answer: ServerPage<ServerRecords['RestPullRequest']>;
  }
> &
  Record<
    `GET ${typeof pullRequest}/activities`,
    { readonly query?: Paged; readonly answer: ServerPage<ServerActivity> }
  > &
  Record<`GET ${typeof repository}/browse` | `${'GET' | 'HEAD'} ${typeof repository}/browse/{path}`, Folder> &
  Record<
    `PUT ${typeof repository}/browse/{path}`,
    {
      readonly form: Omit<ServerRecords['ExampleMultipartFormData'], 'content'> & { readonly content: File };
      readonly answer: ServerRecords['RestCommit'];
    }
  > & {
    readonly 'GET /api/latest/users': {
      readonly query?: Paged & {
        readonly filter?: string;
        readonly permission?: 'REPO_WRITE';
        readonly 'permission.projectKey'?: string;
        readonly 'permission.repositorySlug'?: string;
      };
      readonly answer: ServerPage<ServerUser>;
    };
    readonly 'GET /default-reviewers/latest/projects/{projectKey}/repos/{repositorySlug}/reviewers': {
      readonly query?: Described['GET /default-reviewers/latest/projects/{projectKey}/repos/{repositorySlug}/reviewers']['query'];
      readonly answer: readonly ServerUser[];
    };
  };

export type ServerRoutes = Omit<Described, keyof ToldInWords> & ToldInWords;

interface ServerPlace {
  readonly projectKey: string;
  readonly repositorySlug: string;
}

export interface ServerApi {
  readonly ask: Api<ServerRoutes>;
  /** The repository whose pull requests are meant. */
  readonly target: ServerPlace;
  /** That of the open clone: the same one, but for a fork. */
  readonly source: ServerPlace;
}

export const createServerApi = ({ connectionData, ...context }: ClientContext): ServerApi => {
  const { origin, basePath } = parseDomain(connectionData.domain);
  const { currentRepo, targetRepoData = currentRepo } = connectionData;
  const toPlace = ({ owner, name } = { owner: '', name: '' }) => toPath({ repoOwner: owner, repoName: name });
  const headers = getHeaders(connectionData);
  return {
    ask: createApi({ ...context, headers, address: `${origin}${basePath}${apiPath}` }),
    target: toPlace(targetRepoData),
    source: toPlace(currentRepo),
  };
};

export const getHeaders = ({ connectWith, username, password, accessToken = '' }: ConnectionData) => ({
  authorization: connectWith === 'usernamePassword' ? toBasicLogin(username, password) : `Bearer ${accessToken}`,
  ...noForgery,
});

export const toPath = ({ repoOwner, repoName }: RepositoryPlace): ServerPlace => ({
  projectKey: repoOwner,
  repositorySlug: repoName,
});

/** The server takes names in bodies, and these in paths. */
export const toSlug = (username: string): string => username.replace(/[^\w\s.-]/g, '_');

export const toDate = (milliseconds: number | undefined): string | undefined =>
  milliseconds === undefined ? undefined : new Date(milliseconds).toISOString();
