import type { components, paths } from '@coderabbitai/bitbucket/cloud/openapi';
import { parseDomain } from '../../../../common/git/providerAddress.ts';
import type { RepositoryPlace } from '../../../../common/git/providerOperations.ts';
import type { AssignableUser, ConnectionData } from '../../../../common/git/providers.ts';
import { createApi, toBasicLogin, type Api } from '../api.ts';
import type { ClientContext } from '../providerClient.ts';
import type { Exact, RoutesOf } from '../routes.ts';
import { apiHost, apiPath, operators } from './constants.ts';

type Records = components['schemas'];

/** The description knows neither name by which people call each other. */
export type CloudUser = Exact<Records['account']> & { readonly nickname?: string; readonly username?: string };
export type CloudRepository = Exact<Records['repository']>;
export type CloudPullRequest = Exact<Records['pullrequest']>;
export type CloudComment = Exact<Records['comment']>;
export type CloudCommit = Exact<Records['base_commit']>;

/** The places from which most routes go on. */
export const repository = '/repositories/{workspace}/{repo_slug}';
export const pullRequests = `${repository}/pullrequests` as const;
export const pullRequest = `${pullRequests}/{pull_request_id}` as const;

/** Lists know these, whatever the description says of each. */
interface ListQuery {
  readonly q?: string;
  readonly sort?: string;
  readonly page?: number | string;
  readonly pagelen?: number;
}

export interface CloudPage<Entry> {
  readonly values?: readonly Entry[];
  /** The address of another page. */
  readonly next?: string;
}

interface Changed<Value> {
  readonly old?: Value;
  readonly new?: Value;
}

/** One of these. */
export interface CloudActivity {
  readonly approval?: { readonly date?: string; readonly user?: CloudUser };
  readonly comment?: CloudComment;
  readonly update?: {
    readonly date?: string;
    readonly author?: CloudUser;
    readonly changes?: {
      readonly reviewers?: { readonly added?: readonly CloudUser[]; readonly removed?: readonly CloudUser[] };
      readonly title?: Changed<string>;
      readonly status?: Changed<string>;
    };
  };
}

/** Records that are sent need only what is said. */
type Said<Value> = Value extends readonly (infer Item)[]
  ? readonly Said<Item>[]
  : Value extends object
    ? { readonly [Name in keyof Value]?: Said<Value[Name]> }
    : Value;

type Described = RoutesOf<paths>;
type DescribedInFull = {
  readonly [Name in keyof Described]: {
    readonly query?: Described[Name]['query'] & ListQuery;
    readonly body?: Described[Name] extends { readonly body?: infer Body } ? Said<Exact<Body>> : undefined;
    readonly answer: Exact<Described[Name]['answer']>;
  };
};

/** The description tells of these in words only. */
type ToldInWords = Record<
  `POST ${typeof pullRequests}` | `PUT ${typeof pullRequest}`,
  { readonly body: Said<CloudPullRequest> & { readonly description?: string }; readonly answer: CloudPullRequest }
> &
  Record<
    `POST ${typeof pullRequest}/comments` | `PUT ${typeof pullRequest}/comments/{comment_id}`,
    {
      readonly body: Said<CloudComment>;
      readonly answer: CloudComment;
    }
  > &
  Record<`GET ${typeof pullRequest}/activity`, { readonly query?: object; readonly answer: CloudPage<CloudActivity> }> &
  Record<`GET ${typeof pullRequest}/commits`, { readonly query?: object; readonly answer: CloudPage<CloudCommit> }> &
  Record<
    `GET ${typeof repository}/commits`,
    {
      readonly query: ListQuery & { readonly include?: string; readonly exclude?: string; readonly path?: string };
      readonly answer: CloudPage<CloudCommit>;
    }
  > &
  Record<
    `GET ${typeof repository}/src/{commit}/{path}`,
    {
      readonly query?: ListQuery;
      readonly answer: CloudPage<
        Exact<Records['treeentry']> & { readonly attributes?: readonly Records['commit_file']['attributes'][] }
      >;
    }
  > &
  Record<
    `POST ${typeof repository}/src`,
    {
      readonly form: {
        readonly branch: string;
        readonly message: string;
        readonly parents?: string;
        readonly [path: `/${string}`]: File;
      };
      readonly answer: undefined;
    }
  > &
  Record<
    `GET ${typeof repository}/refs/branches`,
    {
      readonly query: ListQuery;
      readonly answer: CloudPage<Omit<Exact<Records['branch']>, 'target'> & { readonly target?: CloudCommit }>;
    }
  > &
  Record<
    `POST ${typeof repository}/refs/branches`,
    {
      readonly body: { readonly name: string; readonly target: { readonly hash: string } };
      readonly answer: Exact<Records['branch']>;
    }
  >;

export type CloudRoutes = Omit<DescribedInFull, keyof ToldInWords> & ToldInWords;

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

/** Answers only have its address. */
export const findNextPage = ({ next }: CloudPage<unknown>, page: number): number | undefined =>
  next === undefined ? undefined : page + 1;
