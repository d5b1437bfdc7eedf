import { createGitError } from '../../../../common/git/errorCodes.ts';
import type {
  AssignableUser,
  ConnectionData,
  MergeMethod,
  PullRequest,
  PullRequestList,
} from '../../../../common/git/providers.ts';
import { isResponseError } from '../../../http/responses.ts';
import { unknownOwner } from '../branches.ts';
import { countPullRequests } from '../countPullRequests.ts';
import { toOffset, toPageInfo, withCursors } from '../offsetPaging.ts';
import { withoutPeople } from '../people.ts';
import type { ProviderClient } from '../providerClient.ts';
import { whenGone } from '../whenGone.ts';
import type { GitlabApi, GitlabMergeRequest, GitlabRoutes, GitlabUser } from './api.ts';
import { developer, mergeObstacles, mergeRefusals, shortestSearch } from './constants.ts';
import { explainRefusal } from './explainRefusal.ts';

/** Reads and changes merge requests, which is GitLab's name for pull requests. */
export const createMergeRequests = ({ ask, source, target }: GitlabApi, { userId }: ConnectionData) => {
  const filters: Readonly<Record<PullRequestList, object>> = {
    openByMe: { author_id: userId },
    assignedToMe: { assignee_id: userId },
    myReviews: { reviewer_id: userId },
    allReviews: {},
  };
  const countOpen = async (list: PullRequestList): Promise<number> => {
    const query = { ...filters[list], scope: 'all', state: 'opened', per_page: 1 } as const;
    const { headers } = await ask('GET /projects/{id}/merge_requests', { path: { id: target }, query });
    // Above this number, GitLab leaves out the header.
    return Number(headers.get('x-total') ?? 10_000);
  };
  const findProjectId = async (id: string): Promise<number> =>
    (await ask('GET /projects/{id}', { path: { id } })).body.id;
  /** Adds the fork, of which a merge request only contains the id. */
  const addFork = async (given: GitlabMergeRequest): Promise<PullRequest> => {
    const { source_project_id: fork, target_project_id: own } = given;
    if (fork === own) return toPullRequest(given);
    // A fork that was deleted has no number any more.
    const found = fork && (await ask('GET /projects/{id}', { path: { id: fork } }).catch(whenGone(undefined)));
    if (!found) return { ...toPullRequest(given), sourceBranchOwner: unknownOwner };
    const { namespace, ssh_url_to_repo: ssh, http_url_to_repo: https } = found.body;
    return { ...toPullRequest(given), sourceBranchOwner: namespace.full_path, sourceBranchRepoUrl: { ssh, https } };
  };
  const change = async ({ number }: Pick<PullRequest, 'number'>, body: Change) => {
    const path = { id: target, iid: number };
    return addFork((await ask('PUT /projects/{id}/merge_requests/{iid}', { path, body })).body);
  };

  /** Explains why a merge was refused, since the answer only says "405 Method Not Allowed". */
  const explainObstacle =
    ({ number }: PullRequest) =>
    async (error: unknown): Promise<never> => {
      if (!isResponseError(error) || !mergeRefusals.includes(error.status)) throw error;
      const path = { id: target, iid: number };
      const now = await ask('GET /projects/{id}/merge_requests/{iid}', { path }).catch(() => undefined);
      const obstacle = now && mergeObstacles[now.body.detailed_merge_status];
      throw obstacle ? createGitError('providerMergePRIssue', obstacle) : error;
    };

  // Reads the current people first. GitLab replaces whole lists, which somebody else may have changed.
  const readPeople = async ({ number }: PullRequest) => {
    const path = { id: target, iid: number };
    const { reviewers, assignees } = toPullRequest(
      (await ask('GET /projects/{id}/merge_requests/{iid}', { path })).body,
    );
    return { reviewers, assignees };
  };

  return {
    openPullRequest: async ({ pullRequest }) => {
      const targetId = source === target ? undefined : await findProjectId(target);
      const { body } = await ask('POST /projects/{id}/merge_requests', {
        path: { id: source },
        body: {
          title: pullRequest.title,
          description: pullRequest.description,
          source_branch: pullRequest.currentBranch,
          target_branch: pullRequest.targetBranch,
          remove_source_branch: pullRequest.deleteSourceBranch,
          squash: pullRequest.squashCommits,
          reviewer_ids: idsOf(pullRequest.reviewers ?? []),
          assignee_ids: idsOf(pullRequest.assignees ?? []),
          ...(targetId !== undefined && { target_project_id: targetId }),
        },
      });
      return addFork(body);
    },
    getSimplePullRequests: async ({ headBranch, baseBranch }) => {
      const query = { state: 'opened', source_branch: headBranch, target_branch: baseBranch } as const;
      const { body } = await ask('GET /projects/{id}/merge_requests', { path: { id: target }, query });
      if (!body?.length) return [];
      // Other forks may have branches with the same name.
      const fork = source === target ? undefined : await findProjectId(source);
      return body.filter((each) => each.source_project_id === (fork ?? each.target_project_id)).map(toPullRequest);
    },
    getPullRequests: async ({ list = 'allReviews', state = 'open', sort, order, ...paging }) => {
      const { start, size, page } = toOffset(paging);
      const { body, headers } = await ask('GET /projects/{id}/merge_requests', {
        path: { id: target },
        query: {
          ...filters[list],
          scope: 'all',
          state: wireStates[state],
          order_by: sort === 'created' ? 'created_at' : 'updated_at',
          sort: order === 'asc' ? 'asc' : 'desc',
          per_page: size,
          page,
        },
      });
      return {
        pullRequests: withCursors(body.map(toPullRequest), start),
        pageInfo: toPageInfo(start, Boolean(headers.get('x-next-page'))),
      };
    },
    getOpenPullRequestCounts: () => countPullRequests({ countOpen, hasAssignees: true }),
    getPullRequestByNumber: async ({ prNumber }) => {
      const path = { id: target, iid: prNumber };
      return addFork((await ask('GET /projects/{id}/merge_requests/{iid}', { path })).body);
    },
    updatePR: ({ pullRequest }) =>
      change(pullRequest, {
        title: pullRequest.title,
        description: pullRequest.description,
        squash: pullRequest.squashCommits,
        remove_source_branch: pullRequest.deleteSourceBranch,
      }),
    closePR: ({ pullRequest }) => change(pullRequest, { state_event: 'close' }),
    mergePR: async ({ pullRequest, deleteSourceBranch = pullRequest.deleteSourceBranch }) => {
      const path = { id: target, iid: pullRequest.number };
      const body = { should_remove_source_branch: deleteSourceBranch, squash: pullRequest.squashCommits };
      const merged = await ask('PUT /projects/{id}/merge_requests/{iid}/merge', { path, body })
        .catch(explainRefusal(ask))
        .catch(explainObstacle(pullRequest));
      // The merge request is merged, even if it can't be read now.
      return addFork(merged.body).catch(() => toPullRequest(merged.body));
    },
    getDefaultMergeMethod: async () => {
      const { body } = await ask('GET /projects/{id}', { path: { id: target } });
      const method = mergeMethods[body.merge_method] ?? 'merge';
      return { defaultMergeMethod: method, enabledMergeMethods: [method] };
    },
    getRepoPRDefaultData: async () => {
      const { body } = await ask('GET /projects/{id}', { path: { id: target } });
      const { squash_option: squash } = body;
      return {
        repoDefaultBranch: body.default_branch ?? '',
        deleteSourceBranchDefault: body.remove_source_branch_after_merge ?? false,
        squashCommitsDefaultOptions: {
          isChecked: squash === 'always' || squash === 'default_on',
          isDisabled: squash === 'always' || squash === 'never',
        },
      };
    },
    checkRepositoryPermissions: async () => {
      const path = { id: target, user_id: userId ?? '' };
      const level = await ask('GET /projects/{id}/members/all/{user_id}', { path }).then(
        ({ body }) => body.access_level,
        async (error: unknown) => {
          if (!isResponseError(error) || error.status !== 404) throw error;
          // Not everybody who can see the project is a member of it.
          await ask('HEAD /projects/{id}', { path: { id: target } });
          return 0;
        },
      );
      if (level >= developer) return;
      throw createGitError('providerNotEnoughPermissions', `Not enough permissions, access level: ${level}`);
    },

    getAssignableUsers: async ({ searchQuery = '', elementsPerPage, after }) => {
      const { body, headers } = await ask('GET /projects/{id}/users', {
        path: { id: target },
        query: {
          search: searchQuery.length < shortestSearch ? undefined : searchQuery,
          per_page: elementsPerPage,
          page: Number(after ?? 1),
        },
      });
      const nextPage = headers.get('x-next-page') || undefined;
      return { assignableUsers: body.map(toUser), hasMoreAssignableUsers: nextPage !== undefined, nextPage };
    },
    addReviewers: async ({ pullRequest, reviewers }) => {
      const now = await readPeople(pullRequest);
      return change(pullRequest, { reviewer_ids: idsOf([...now.reviewers, ...reviewers]) });
    },
    removeReviewers: async ({ pullRequest, reviewers }) => {
      const now = await readPeople(pullRequest);
      await change(pullRequest, { reviewer_ids: idsOf(withoutPeople(now.reviewers, reviewers)) });
    },
    addAssignees: async ({ pullRequest, assignees }) => {
      const now = await readPeople(pullRequest);
      return change(pullRequest, { assignee_ids: idsOf([...now.assignees, ...assignees]) });
    },
    removeAssignees: async ({ pullRequest, assignees }) => {
      const now = await readPeople(pullRequest);
      return change(pullRequest, { assignee_ids: idsOf(withoutPeople(now.assignees, assignees)) });
    },
  } satisfies Partial<ProviderClient>;
};

type Change = GitlabRoutes['PUT /projects/{id}/merge_requests/{iid}']['body'];

const wireStates = { open: 'opened', closed: 'closed', merged: 'merged', all: undefined } as const;

/** The methods by the setting of the project, which only allows one. */
const mergeMethods: Readonly<Record<string, MergeMethod>> = {
  merge: 'merge',
  rebase_merge: 'rebaseAndMerge',
  ff: 'fastForward',
};

const idsOf = (users: readonly AssignableUser[]): number[] => [...new Set(users.map(({ userId }) => Number(userId)))];

const toPullRequest = (given: GitlabMergeRequest): PullRequest => ({
  url: given.web_url,
  number: given.iid,
  title: given.title,
  description: given.description ?? '',
  state: given.state === 'merged' || given.state === 'closed' ? given.state : 'open',
  sourceBranch: given.source_branch,
  targetBranch: given.target_branch,
  created: given.created_at,
  updated: given.updated_at,
  user: { login: given.author.username, name: given.author.name },
  ...findMerge(given),
  reviewers: (given.reviewers ?? []).map(toUser),
  assignees: (given.assignees ?? []).map(toUser),
  deleteSourceBranch: given.should_remove_source_branch ?? given.force_remove_source_branch,
  squashCommits: given.squash,
  sourceBranchOwner: '',
});

/** A fast-forward doesn't create a merge commit. */
const findMerge = (given: GitlabMergeRequest): Pick<PullRequest, 'mergeCommitSha' | 'mergeBaseSha'> => {
  const mergeCommitSha = given.merge_commit_sha ?? given.squash_commit_sha;
  if (mergeCommitSha) return { mergeCommitSha };
  return given.state === 'merged' ? { mergeCommitSha: given.sha, mergeBaseSha: given.diff_refs?.base_sha } : {};
};

const toUser = ({ id, username, name, avatar_url: avatarUrl }: GitlabUser): AssignableUser => ({
  userId: String(id),
  login: username,
  displayName: name,
  avatarUrl,
});
