/*
 * Describes, as types, the requests a client can send to Bitbucket Server and the answers it gets,
 * and builds the path prefixes they share. The generated API description becomes a map whose keys
 * join a method and a path, such as `GET /api/latest/repos`. Routes described by hand take the
 * place of generated ones with the same key, so callers look up both kinds in `ServerRoutes`. Only
 * the path constants exist at runtime.
 */
import type { components, paths } from '@coderabbitai/bitbucket/server/openapi';
import type { RoutesOf } from '../routes.ts';

export type ServerRecords = components['schemas'];
export type ServerUser = ServerRecords['RestApplicationUser'];
export type ServerRepository = ServerRecords['RestRepository'];

/** The first parts of most routes. */
export const repository = '/api/latest/projects/{projectKey}/repos/{repositorySlug}';
/**
 * `as const` keeps the literal type of the joined path. Without it the type would widen to
 * `string`, and the keys made from `typeof pullRequests` below would no longer name a single
 * route.
 */
export const pullRequests = `${repository}/pull-requests` as const;
export const pullRequest = `${pullRequests}/{pullRequestId}` as const;

/**
 * Each field is optional, so a reader has to cope with a page that lacks `values` or
 * `nextPageStart`.
 */
export interface ServerPage<Entry> {
  readonly values?: readonly Entry[];
  readonly size?: number;
  readonly start?: number;
  readonly isLastPage?: boolean;
  readonly nextPageStart?: number;
}

/**
 * `Omit` allows `user` to be declared anew with a type that needn't be compatible with the
 * generated one.
 */
export interface ServerActivity extends Omit<ServerRecords['RestPullRequestActivity'], 'user'> {
  readonly user?: ServerUser;
  readonly comment?: ServerRecords['RestComment'];
  /** The merge commit. */
  readonly commit?: ServerRecords['RestCommit'];
  /** The commits of a push. */
  readonly added?: { readonly commits?: readonly ServerRecords['RestCommit'][] };
  readonly addedReviewers?: readonly ServerUser[];
  readonly removedReviewers?: readonly ServerUser[];
}

export interface ServerEntry {
  /** The path of an entry. It has several components if a folder only contains another folder. */
  readonly path: { readonly components: readonly string[] };
  readonly type: 'DIRECTORY' | 'FILE' | 'SUBMODULE';
}

interface Paged {
  readonly start?: number;
  readonly limit?: number;
}

interface Folder {
  readonly query?: Paged & { readonly at?: string; readonly blame?: boolean; readonly noContent?: boolean };
  /**
   * The page lies under `children` here, whereas the answer for pull requests or activities is the
   * page itself.
   */
  readonly answer: { readonly children: ServerPage<ServerEntry> };
}

type Described = RoutesOf<paths>;

/** The documentation only mentions these in its text, or doesn't describe their answers. */
type ToldInWords = Record<
  `GET ${typeof pullRequests}`,
  {
    readonly query?: Described[`GET ${typeof pullRequests}`]['query'] & {
      /**
       * The number ties the two together: `role.1` says how the person in `username.1` takes part.
       */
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
    /** Parameters that older servers don't know are left out: they would return the repositories of all projects. */
    readonly 'GET /api/latest/repos': {
      readonly query?: Omit<NonNullable<Described['GET /api/latest/repos']['query']>, 'projectkey' | 'archived'>;
      readonly answer: ServerPage<ServerRepository>;
    };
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

/**
 * Generated routes with the same key are removed first. A plain intersection would demand both
 * answers of such a route at once instead of letting the one written by hand win.
 */
export type ServerRoutes = Omit<Described, keyof ToldInWords> & ToldInWords;
