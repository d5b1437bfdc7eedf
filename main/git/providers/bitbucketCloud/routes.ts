import type { components, paths } from '@coderabbitai/bitbucket/cloud/openapi';
import type { Exact, RoutesOf, Said } from '../routes.ts';

type Records = components['schemas'];

/** The service's documentation lacks both names that people see. */
export type CloudUser = Exact<Records['account']> & { readonly nickname?: string; readonly username?: string };
export type CloudRepository = Exact<Records['repository']>;
/**
 * In the documentation, the text is only called `summary`. It is also returned as `description`, and can only be
 * changed as such.
 */
export type CloudPullRequest = Exact<Records['pullrequest']> & { readonly description?: string };
export type CloudComment = Exact<Records['comment']>;
export type CloudCommit = Exact<Records['base_commit']>;

export type CloudEntry = Exact<Records['treeentry']> & {
  readonly attributes?: readonly Records['commit_file']['attributes'][];
};

/** The first parts of most routes. */
export const repository = '/repositories/{workspace}/{repo_slug}';
export const pullRequests = `${repository}/pullrequests` as const;
export const pullRequest = `${pullRequests}/{pull_request_id}` as const;

/** All lists accept these parameters, although the documentation doesn't always mention them. */
interface ListQuery {
  readonly q?: string;
  readonly sort?: string;
  readonly page?: number | string;
  readonly pagelen?: number;
}

export interface CloudPage<Entry> {
  readonly values?: readonly Entry[];
  /** The address of the next page. */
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

/** An activity. It has one of these members. */
export interface CloudActivity {
  readonly approval?: Verdict;
  readonly changes_requested?: Verdict;
  readonly comment?: CloudComment;
  readonly update?: CloudUpdate;
}

/** The new state of the pull request. */
export interface CloudUpdate extends Pick<CloudPullRequest, 'title' | 'state'> {
  readonly date?: string;
  readonly author?: CloudUser;
  readonly reviewers?: readonly CloudUser[];
  /** Only some answers contain the changes. */
  readonly changes?: CloudChanges;
}

export interface CloudChanges {
  readonly reviewers?: { readonly added?: readonly CloudUser[]; readonly removed?: readonly CloudUser[] };
  readonly title?: Changed<string>;
  readonly status?: Changed<string>;
}

/** The documentation still contains these routes, but the service has removed them and answers with 410. */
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

/** The documentation only mentions these in its text. */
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
  // Neither of these lists can be searched or sorted.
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
