import type {
  AcceptMergeRequestOptions,
  AllCommitsOptions,
  AllMergeRequestsOptions,
  AllProjectsOptions,
  AllRepositoryTreesOptions,
  BranchSchema,
  CommitSchema,
  DiscussionNoteSchema,
  DiscussionSchema,
  EditMergeRequestOptions,
  ExpandedMergeRequestSchema,
  MergeRequestLevelMergeRequestApprovalSchema,
  MergeRequestSchema,
  MetadataSchema,
  PersonalAccessTokenSchema,
  ProjectSchema,
  RepositoryFileExpandedSchema,
  RepositoryTreeSchema,
  SimpleMemberSchema,
  SimpleProjectSchema,
  SimpleUserSchema,
  StateEventSchema,
} from '@gitbeaker/core';
import type { ConnectionData, ProviderRepository } from '../../../../common/git/providers.ts';
import { createApi, type Api } from '../api.ts';
import type { ClientContext } from '../providerClient.ts';
import type { Exact } from '../routes.ts';
import { parseDomain } from '../../../../common/git/providerAddress.ts';
import { apiPath } from './constants.ts';

/** Converts names of the library that describes GitLab, such as "refName", to those in the JSON: "ref_name". */
type OnWire<Options> = { [Name in keyof Options & string as ToSnakeCase<Name>]?: Options[Name] };
type ToSnakeCase<Name extends string> = Name extends `${infer Letter}${infer Rest}`
  ? `${Letter extends Lowercase<Letter> ? Letter : `_${Lowercase<Letter>}`}${ToSnakeCase<Rest>}`
  : '';

interface Paged {
  readonly page?: number;
  readonly per_page?: number;
}

export type GitlabUser = Exact<Pick<SimpleUserSchema, 'id' | 'name' | 'username' | 'avatar_url'>>;
export type GitlabProject = Exact<SimpleProjectSchema>;
/** Some members are missing in lists. */
export type GitlabMergeRequest = Exact<MergeRequestSchema & Partial<Pick<ExpandedMergeRequestSchema, 'diff_refs'>>>;
export type GitlabDiscussion = Exact<DiscussionSchema>;
export type GitlabNote = Exact<DiscussionNoteSchema>;
/** The library only has the events of issues. */
export interface GitlabStateEvent extends Exact<Pick<StateEventSchema, 'id' | 'created_at'>> {
  readonly user: Pick<GitlabUser, 'username' | 'name'> | null;
  readonly state: 'closed' | 'reopened' | 'merged';
}

interface Changed<Options, Answer> {
  readonly body: OnWire<Options>;
  readonly answer: Answer;
}

interface NewMergeRequest extends EditMergeRequestOptions {
  sourceBranch: string;
  targetProjectId: number;
}

interface FileChange {
  readonly action: 'create' | 'update';
  readonly file_path: string;
  readonly content: string;
  readonly last_commit_id?: string;
}

/** Projects are identified by their full path: "group/subgroup/models". */
export interface GitlabRoutes {
  'GET /user': { answer: GitlabUser };
  'GET /personal_access_tokens/self': { answer: Exact<PersonalAccessTokenSchema> };
  'GET /version': { answer: Exact<Pick<MetadataSchema, 'version'>> };

  'GET /projects': { query: OnWire<AllProjectsOptions> & Paged; answer: GitlabProject[] };
  'GET /projects/{id}': { answer: Exact<ProjectSchema> & { forked_from_project?: GitlabProject } };
  'HEAD /projects/{id}': { answer: undefined };
  'GET /projects/{id}/forks': { query: Paged; answer: (GitlabProject & { forked_from_project?: GitlabProject })[] };
  'GET /projects/{id}/users': { query: Paged & { search?: string }; answer: GitlabUser[] };
  'GET /projects/{id}/members/all/{user_id}': { answer: Exact<SimpleMemberSchema> };

  'GET /projects/{id}/merge_requests': { query: OnWire<AllMergeRequestsOptions> & Paged; answer: GitlabMergeRequest[] };
  'POST /projects/{id}/merge_requests': Changed<NewMergeRequest, GitlabMergeRequest>;
  'GET /projects/{id}/merge_requests/{iid}': { answer: GitlabMergeRequest };
  'PUT /projects/{id}/merge_requests/{iid}': Changed<EditMergeRequestOptions, GitlabMergeRequest>;
  'PUT /projects/{id}/merge_requests/{iid}/merge': Changed<AcceptMergeRequestOptions, GitlabMergeRequest>;
  'GET /projects/{id}/merge_requests/{iid}/approvals': {
    answer: Exact<MergeRequestLevelMergeRequestApprovalSchema> & {
      user_has_approved: boolean;
      user_can_approve: boolean;
    };
  };
  'POST /projects/{id}/merge_requests/{iid}/approve': { answer: unknown };
  'POST /projects/{id}/merge_requests/{iid}/unapprove': { answer: unknown };

  'GET /projects/{id}/merge_requests/{iid}/discussions': { query: Paged; answer: GitlabDiscussion[] };
  'GET /projects/{id}/merge_requests/{iid}/resource_state_events': { query: Paged; answer: GitlabStateEvent[] };
  'POST /projects/{id}/merge_requests/{iid}/discussions': { body: { body: string }; answer: GitlabDiscussion };
  'POST /projects/{id}/merge_requests/{iid}/discussions/{discussion_id}/notes': {
    body: { body: string };
    answer: GitlabNote;
  };
  'PUT /projects/{id}/merge_requests/{iid}/discussions/{discussion_id}/notes/{note_id}': {
    body: { body: string };
    answer: GitlabNote;
  };
  'DELETE /projects/{id}/merge_requests/{iid}/discussions/{discussion_id}/notes/{note_id}': { answer: undefined };

  'GET /projects/{id}/repository/tree': {
    query: OnWire<AllRepositoryTreesOptions> & Paged;
    answer: Exact<RepositoryTreeSchema>[];
  };
  'GET /projects/{id}/repository/branches': { query: Paged; answer: Exact<BranchSchema>[] };
  'POST /projects/{id}/repository/branches': {
    body: { branch: string; ref: string };
    answer: Exact<BranchSchema>;
  };
  'GET /projects/{id}/repository/commits': { query: OnWire<AllCommitsOptions> & Paged; answer: Exact<CommitSchema>[] };
  'POST /projects/{id}/repository/commits': {
    body: { branch: string; commit_message: string; actions: readonly FileChange[] };
    answer: Exact<CommitSchema>;
  };
  'GET /projects/{id}/repository/files/{file_path}': {
    query: { ref: string };
    answer: Exact<RepositoryFileExpandedSchema>;
  };
  'HEAD /projects/{id}/repository/files/{file_path}': { query: { ref: string }; answer: undefined };
}

export interface GitlabApi {
  readonly ask: Api<GitlabRoutes>;
  /** The project of the open clone, and the one that contains the merge requests. They only differ for a fork. */
  readonly source: string;
  readonly target: string;
}

export const createGitlabApi = ({ connectionData, ...context }: ClientContext): GitlabApi => {
  const { origin, basePath } = parseDomain(connectionData.domain);
  const { currentRepo, targetRepoData = currentRepo } = connectionData;
  return {
    ask: createApi({ ...context, address: `${origin}${basePath}${apiPath}`, headers: getHeaders(connectionData) }),
    source: toProjectId(currentRepo),
    target: toProjectId(targetRepoData),
  };
};

/** Unlike GitLab's own header for tokens, this one isn't sent to another host after a redirect. */
const getHeaders = ({ accessToken }: ConnectionData) => ({ authorization: `Bearer ${accessToken ?? ''}` });

const toProjectId = (repository: ProviderRepository | undefined): string =>
  repository ? `${repository.owner}/${repository.name}` : '';
