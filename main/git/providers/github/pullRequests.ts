/*
 * Opens, reads, edits, merges and closes pull requests through GitHub's REST routes. Paths combine
 * the repository of the API object with a number, and answers that hold a pull request go through
 * toPullRequest, which brings the long and the short form to the common type. After a merge or a
 * change of assignees the route answers with something else, so the pull request is read again.
 */
import { createGitError } from '../../../../common/git/errorCodes.ts';
import type { AssignableUser, MergeMethod, PullRequest } from '../../../../common/git/providers.ts';
import type { HttpAnswer } from '../../../http/httpClient.ts';
import { deleteMergedBranch, unknownOwner } from '../branches.ts';
import { findLinkedPage } from '../linkHeader.ts';
import { findMergeBase } from '../mergeBase.ts';
import { offerMergeMethods } from '../mergeMethods.ts';
import type { ProviderClient } from '../providerClient.ts';
import type { GithubApi, GithubRecords } from './api.ts';
import { mostListedCommits, perPage } from './constants.ts';

export const createPullRequests = ({ rest, repository }: GithubApi) => {
  // Needs just the number, so it serves whole pull requests as well as a bare number from a
  // caller.
  const pathOf = ({ number }: Pick<PullRequest, 'number'>) => ({ ...repository, pull_number: number });
  const getPullRequestByNumber = async ({ prNumber }: { readonly prNumber: number }) => {
    const path = pathOf({ number: prNumber });
    const { body } = await rest('GET /repos/{owner}/{repo}/pulls/{pull_number}', { path });
    return toPullRequest(body);
  };
  // GitHub changes the fields that are sent and keeps the others. The answer is the changed pull
  // request, so no second read is needed.
  const change = async (pullRequest: Pick<PullRequest, 'number'>, body: Change) => {
    const path = pathOf(pullRequest);
    return toPullRequest((await rest('PATCH /repos/{owner}/{repo}/pulls/{pull_number}', { path, body })).body);
  };
  // The name is split at its slashes and handed over as separate path segments: "feature/login"
  // becomes heads, feature, login.
  const deleteBranch = (branch: string) =>
    rest('DELETE /repos/{owner}/{repo}/git/refs/{ref}', {
      path: { ...repository, ref: ['heads', ...branch.split('/')] },
    });
  // To GitHub, a pull request is also an issue with the same number. Assignees belong to the
  // issue, which is why the number goes into issue_number.
  const toAssigneesRequest = ({ number }: PullRequest, assignees: readonly AssignableUser[]) => ({
    path: { ...repository, issue_number: number },
    body: { assignees: loginsOf(assignees) },
  });

  return {
    getPullRequestByNumber,
    // Hands findMergeBase two ways to list commits, one page at a time: those of the pull request
    // itself, and the history that ends in its merge commit.
    getMergeBase: ({ pullRequest: { number, mergeCommitSha: sha } }) =>
      findMergeBase({
        listedAtMost: mostListedCommits,
        getOwn: async (page?: number) => {
          const given = { path: pathOf({ number }), query: { per_page: perPage, page } };
          return toCommitPage(await rest('GET /repos/{owner}/{repo}/pulls/{pull_number}/commits', given));
        },
        getMerged: async (page) => {
          const query = { sha, per_page: perPage, page };
          return toCommitPage(await rest('GET /repos/{owner}/{repo}/commits', { path: repository, query }));
        },
      }),
    openPullRequest: async ({ pullRequest }) => {
      const { title, description, targetBranch, currentBranch, currentBranchOwner } = pullRequest;
      // A branch of a fork needs its owner in front: owner "ann" and branch "fix" give "ann:fix".
      // A bare name refers to the repository that receives the pull request.
      const head = currentBranchOwner ? `${currentBranchOwner}:${currentBranch}` : currentBranch;
      const body = { title, body: description, head, base: targetBranch };
      return toPullRequest((await rest('POST /repos/{owner}/{repo}/pulls', { path: repository, body })).body);
    },
    getSimplePullRequests: async ({ headBranch, baseBranch, headBranchOwner = repository.owner }) => {
      // GitHub's filter for the head wants the owner too, so the repository's own owner is the
      // default. Without a head branch the filter is dropped, and the base alone decides. No state
      // is sent, so GitHub lists open pull requests.
      const query = { base: baseBranch, ...(headBranch && { head: `${headBranchOwner}:${headBranch}` }) };
      return (await rest('GET /repos/{owner}/{repo}/pulls', { path: repository, query })).body.map(toPullRequest);
    },
    // Title and description are sent together, so both are overwritten with what the caller holds,
    // even if just one was edited.
    updatePR: ({ pullRequest }) => change(pullRequest, { title: pullRequest.title, body: pullRequest.description }),
    closePR: ({ pullRequest }) => change(pullRequest, { state: 'closed' }),
    mergePR: async ({ pullRequest, mergeMethod, commitTitle, deleteSourceBranch }) => {
      // A method that GitHub doesn't know is left out of the body, and GitHub then makes an
      // ordinary merge commit.
      const { body } = await rest('PUT /repos/{owner}/{repo}/pulls/{pull_number}/merge', {
        path: pathOf(pullRequest),
        body: {
          ...(isGithubMethod(mergeMethod) && { merge_method: mergeMethod }),
          ...(commitTitle && { commit_title: commitTitle }),
          commit_message: '',
        },
      });
      // Must come after the merge request: if that is refused, it throws, and the source branch
      // stays.
      if (deleteSourceBranch) await deleteMergedBranch(pullRequest, deleteBranch);
      // The pull request is merged, even if it can't be read now.
      const merged = { ...pullRequest, state: 'merged', mergeCommitSha: body.sha } as const;
      // A rejection here would look to the caller like a failed merge, so the given pull request
      // is returned with its new state and the hash of the merge commit.
      return getPullRequestByNumber({ prNumber: pullRequest.number }).catch(() => merged);
    },
    getDefaultMergeMethod: async ({ recentMergeMethod, defaultEnabledMethods }) => {
      // A method is dropped only for an explicit false. If squash is false and the other two are
      // undefined, merge and rebase stay. A method without an entry in the table stays as well.
      const { body } = await rest('GET /repos/{owner}/{repo}', { path: repository });
      const isAllowed: Partial<Record<MergeMethod, boolean | undefined>> = {
        merge: body.allow_merge_commit,
        squash: body.allow_squash_merge,
        rebase: body.allow_rebase_merge,
      };
      // People who may not merge aren't told what is allowed.
      const enabled = defaultEnabledMethods.filter((method) => isAllowed[method] !== false);
      return offerMergeMethods(enabled, recentMergeMethod);
    },
    checkRepositoryPermissions: async () => {
      const { body } = await rest('GET /repos/{owner}/{repo}', { path: repository });
      // Missing permissions count as no right to push.
      if (!body.permissions?.push) {
        throw createGitError('providerNotEnoughPermissions', `You may not write to ${body.full_name}.`);
      }
    },

    addReviewers: async ({ pullRequest, reviewers }) => {
      const { body } = await rest('POST /repos/{owner}/{repo}/pulls/{pull_number}/requested_reviewers', {
        path: pathOf(pullRequest),
        body: { reviewers: loginsOf(reviewers) },
      });
      // Unlike the routes for assignees, this one answers with the pull request.
      return toPullRequest(body);
    },
    removeReviewers: async ({ pullRequest, reviewers }) => {
      await rest('DELETE /repos/{owner}/{repo}/pulls/{pull_number}/requested_reviewers', {
        path: pathOf(pullRequest),
        body: { reviewers: loginsOf(reviewers) },
      });
    },
    // Both requests return the issue of the pull request, which has no branches.
    addAssignees: async ({ pullRequest, assignees }) => {
      await rest(
        'POST /repos/{owner}/{repo}/issues/{issue_number}/assignees',
        toAssigneesRequest(pullRequest, assignees),
      );
      // The change is awaited first, so this read already shows the new assignees.
      return getPullRequestByNumber({ prNumber: pullRequest.number });
    },
    removeAssignees: async ({ pullRequest, assignees }) => {
      await rest(
        'DELETE /repos/{owner}/{repo}/issues/{issue_number}/assignees',
        toAssigneesRequest(pullRequest, assignees),
      );
      return getPullRequestByNumber({ prNumber: pullRequest.number });
    },
  } satisfies Partial<ProviderClient>;
};

/**
 * Two separate forms: closing sends no title or body and so can't overwrite them.
 */
type Change = { readonly title: string; readonly body: string } | { readonly state: 'closed' };

/**
 * Narrows the method to the values that the merge route accepts. Undefined fails the test too, so
 * mergePR needs no check of its own.
 */
const isGithubMethod = (method: MergeMethod | undefined): method is 'merge' | 'squash' | 'rebase' =>
  method === 'merge' || method === 'squash' || method === 'rebase';

const loginsOf = (users: readonly AssignableUser[]): string[] => users.map(({ login }) => login);

/**
 * Brings both commit listings to one shape for findMergeBase. The number of parents tells merge
 * commits, with two or more, from ordinary ones. The next page comes from the Link header and is
 * undefined on the last page.
 */
const toCommitPage = ({ body, headers }: HttpAnswer<readonly GithubRecords['commit'][]>) => ({
  commits: body.map(({ sha: hash, commit, parents }) => ({
    hash,
    message: commit.message,
    written: commit.author?.date,
    parents: parents.length,
  })),
  next: findLinkedPage(headers, 'next'),
});

/**
 * Lists return the short form, single requests the long one. Only the long one can have
 * "rebaseable", hence the "in" test below.
 */
type GithubPullRequest = GithubRecords['pull-request'] | GithubRecords['pull-request-simple'];

/**
 * GitHub's REST state is "closed" for merged pull requests too, so the merge date is tested first.
 * The hash is passed on only after a merge, because before it GitHub may give the hash of a trial
 * merge there. Rebase conflicts are set only for an explicit false, as null means that GitHub
 * hasn't worked it out yet.
 */
const toPullRequest = (given: GithubPullRequest): PullRequest => {
  const { user, head, base, merged_at: mergedAt, merge_commit_sha: mergeCommitSha } = given;
  // After a fork was deleted, the repository is missing here.
  const isFromFork = head.repo?.id !== base.repo.id;
  // If the head repository is gone, its id is undefined and differs from that of the base, so the
  // pull request still counts as one from a fork. Its owner is then taken from the head's user or
  // is unknownOwner, and the clone addresses are left out.
  return {
    url: given.html_url,
    number: given.number,
    title: given.title,
    description: given.body ?? '',
    state: mergedAt ? 'merged' : given.state === 'closed' ? 'closed' : 'open',
    sourceBranch: head.ref,
    targetBranch: base.ref,
    created: given.created_at,
    updated: given.updated_at,
    user: { login: user?.login ?? '', name: user?.name || user?.login || '' },
    ...(mergedAt && mergeCommitSha && { mergeCommitSha }),
    ...('rebaseable' in given && given.rebaseable === false && { hasRebaseConflicts: true }),
    assignees: (given.assignees ?? []).map(toUser),
    reviewers: (given.requested_reviewers ?? []).map((reviewer) => toUser(reviewer as GithubUser)),
    sourceBranchOwner: isFromFork ? (head.user?.login ?? unknownOwner) : '',
    ...(isFromFork && head.repo && { sourceBranchRepoUrl: { ssh: head.repo.ssh_url, https: head.repo.clone_url } }),
  };
};

type GithubUser = GithubRecords['simple-user'];

/**
 * The login doubles as the id, since the requests above name people by login. An empty or missing
 * name falls back to the login.
 */
const toUser = ({ login, name, avatar_url: avatarUrl }: GithubUser): AssignableUser => ({
  userId: login,
  login,
  displayName: name || login,
  avatarUrl,
});
