import type { components, paths } from '@coderabbitai/bitbucket/cloud/openapi';
import type { Exact, RoutesOf, Said } from '../routes.ts';

type Records = components['schemas'];

/** The description knows neither name by which people call each other. */
export type CloudUser = Exact<Records['account']> & { readonly nickname?: string; readonly username?: string };
export type CloudRepository = Exact<Records['repository']>;
/** The description has its text as `summary` only, though it comes as both, and is changed as this. */
export type CloudPullRequest = Exact<Records['pullrequest']> & { readonly description?: string };
export type CloudComment = Exact<Records['comment']>;
export type CloudCommit = Exact<Records['base_commit']>;

export type CloudEntry = Exact<Records['treeentry']> & {
  readonly attributes?: readonly Records['commit_file']['attributes'][];
};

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

interface Verdict {
  readonly date?: string;
  readonly user?: CloudUser;
}

/** One of these. */
export interface CloudActivity {
  readonly approval?: Verdict;
  readonly changes_requested?: Verdict;
  readonly comment?: CloudComment;
  readonly update?: CloudUpdate;
}

/** The pull request as it was afterwards. */
export interface CloudUpdate extends Pick<CloudPullRequest, 'title' | 'state'> {
  readonly date?: string;
  readonly author?: CloudUser;
  readonly reviewers?: readonly CloudUser[];
  /** Not every answer has them. */
  readonly changes?: CloudChanges;
}

export interface CloudChanges {
  readonly reviewers?: { readonly added?: readonly CloudUser[]; readonly removed?: readonly CloudUser[] };
  readonly title?: Changed<string>;
  readonly status?: Changed<string>;
}

/** The description still has these, but the service has removed them: it answers 410. */
type Removed =
  `GET ${'/workspaces' | '/repositories' | '/user/permissions/workspaces' | '/user/permissions/repositories'}`;

type Described = Omit<RoutesOf<paths>, Removed>;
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
  { readonly body: Said<CloudPullRequest>; readonly answer: CloudPullRequest }
> &
  Record<
    `POST ${typeof pullRequest}/comments` | `PUT ${typeof pullRequest}/comments/{comment_id}`,
    {
      readonly body: Said<CloudComment>;
      readonly answer: CloudComment;
    }
  > &
  // Neither of these two is searched or sorted.
  Record<
    'GET /workspaces/{workspace}/members',
    {
      readonly query?: Pick<ListQuery, 'page' | 'pagelen'>;
      readonly answer: CloudPage<{ readonly user?: CloudUser }>;
    }
  > &
  Record<
    'GET /user/workspaces',
    {
      readonly query?: Pick<ListQuery, 'page' | 'pagelen'>;
      readonly answer: CloudPage<{ readonly workspace?: Pick<Exact<Records['workspace']>, 'slug' | 'name'> }>;
    }
  > &
  Record<`GET ${typeof pullRequest}/activity`, { readonly query?: object; readonly answer: CloudPage<CloudActivity> }> &
  Record<
    `GET ${typeof pullRequest}/merge/task-status/{task_id}`,
    { readonly answer: { readonly task_status?: 'PENDING' | 'SUCCESS'; readonly merge_result?: CloudPullRequest } }
  > &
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
      readonly answer: CloudPage<CloudEntry>;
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
