/*
 * Lists, opens, edits, declines and merges pull requests of the target repository, and manages
 * their reviewers. The helpers at the end turn the server's records into the program's own types
 * and fill in missing fields. Requests go to the target, except where the source matters, which
 * may be a fork. Updating, declining and merging send the version that the caller got from an
 * earlier read. Lists are read in pages, and findNextStart tells whether another one follows.
 */
import { createGitError } from '../../../../common/git/errorCodes.ts';
import type { AssignableUser, MergeMethod, PullRequest, PullRequestList } from '../../../../common/git/providers.ts';
import { toBranchReference } from '../../../../common/git/references.ts';
import type { HttpAnswer } from '../../../http/httpClient.ts';
import { deleteMergedBranch, toBranchName, unknownOwner } from '../branches.ts';
import { countPullRequests } from '../countPullRequests.ts';
import { findMergeBase } from '../mergeBase.ts';
import { findMergeMethod } from '../mergeMethods.ts';
import { toOffset, toPageInfo, withCursors } from '../offsetPaging.ts';
import type { ProviderClient } from '../providerClient.ts';
import { findNextStart, toDate, toSlug, type ServerApi } from './api.ts';
import {
  pullRequest as onePullRequest,
  pullRequests,
  repository,
  type ServerPage,
  type ServerRecords,
  type ServerRepository,
  type ServerUser,
} from './routes.ts';
import { countedAtMost, perPage } from './constants.ts';
import { findLink, toCloneAddresses } from './links.ts';

export const createPullRequests = (
  { ask, target, source }: ServerApi,
  { username = '' }: { readonly username?: string },
) => {
  // The keys with the same number belong together: "username.1" names a participant, and "role.1"
  // is the role that this participant must have. An empty object adds no condition to the query.
  const filters: Readonly<Record<PullRequestList, object>> = {
    openByMe: { 'username.1': username, 'role.1': 'AUTHOR' },
    assignedToMe: {},
    myReviews: { 'username.1': username, 'role.1': 'REVIEWER' },
    allReviews: {},
  };
  const pathOf = (number: number) => ({ ...target, pullRequestId: number });
  const countOpen = async (list: PullRequestList): Promise<number> => {
    // The count is the size of this one page, so a result of 26 means "26 or more".
    const query = { ...filters[list], state: 'OPEN', start: 0, limit: countedAtMost };
    const { body } = await ask(`GET ${pullRequests}`, {
      path: target,
      query: { ...query, withAttributes: 'false', withProperties: 'false' },
    });
    return body.size ?? 0;
  };
  const read = async (number: number) => (await ask(`GET ${onePullRequest}`, { path: pathOf(number) })).body;
  /** A pull request doesn't name its merge commit, but its activities do. Later comments come before the merge. */
  const findMergeCommit = async (number: number, start = 0): Promise<string | undefined> => {
    const query = { start, limit: perPage };
    const { body } = await ask(`GET ${onePullRequest}/activities`, { path: pathOf(number), query });
    const merge = body.values?.find(({ action }) => action === 'MERGED');
    const next = findNextStart(body);
    // Stops at the first page with a merge, or else at the last page, where the result is
    // undefined. Otherwise it goes on with the next page, so a long discussion after the merge
    // costs more requests.
    return merge || next === undefined ? merge?.commit?.id : findMergeCommit(number, next);
  };
  const getPullRequestByNumber = async ({ prNumber }: { readonly prNumber: number }): Promise<PullRequest> => {
    const given = toPullRequest(await read(prNumber));
    // Other states have no merge commit, so they are spared the search through the activities. If
    // none is found, the property is left out of the result.
    const mergeCommitSha = given.state === 'merged' ? await findMergeCommit(prNumber) : undefined;
    return { ...given, ...(mergeCommitSha && { mergeCommitSha }) };
  };

  return {
    getPullRequestByNumber,
    // Compares two lists of commits: those of the pull request itself, and those of the target
    // repository going back from the merge commit. Each function reads one page from a given start
    // and returns the start of the next one.
    getMergeBase: ({ pullRequest: { number, mergeCommitSha: until } }) =>
      findMergeBase({
        getOwn: async (start?: number) => {
          const query = { start, limit: perPage };
          return toCommitPage((await ask(`GET ${onePullRequest}/commits`, { path: pathOf(number), query })).body);
        },
        getMerged: async (start) => {
          const query = { until, start, limit: perPage };
          return toCommitPage((await ask(`GET ${repository}/commits`, { path: target, query })).body);
        },
      }),
    openPullRequest: async ({ pullRequest }) => {
      // The request is sent to the target repository, so toRef needs only a branch. The source may
      // be a fork, which is why fromRef names its repository as well.
      const { body } = await ask(`POST ${pullRequests}`, {
        path: target,
        body: {
          title: pullRequest.title,
          description: pullRequest.description,
          toRef: { id: toBranchReference(pullRequest.targetBranch) },
          fromRef: {
            id: toBranchReference(pullRequest.currentBranch),
            repository: { slug: source.repositorySlug, project: { key: source.projectKey } },
          },
        },
      });
      return toPullRequest(body);
    },
    getSimplePullRequests: async ({ headBranch, baseBranch }) => {
      // Asked from the side of the source: OUTGOING selects the pull requests that leave this
      // repository, whatever their target. One page of up to 100 is read, and the filter below is
      // applied to that page.
      const { body } = await ask(`GET ${pullRequests}`, {
        path: source,
        query: {
          state: 'OPEN',
          direction: 'OUTGOING',
          at: headBranch && toBranchReference(headBranch),
          limit: perPage,
        },
      });
      const wanted = describePlace(target.projectKey, target.repositorySlug);
      // A fork can have pull requests into itself or into other repositories, so the target must
      // match too. Without a baseBranch, every branch of the target will do. The places are
      // compared in lower case, so "SHOP/models" equals "shop/models".
      const isWanted = ({ toRef: { displayId, repository: into } = {} }: ServerRecords['RestPullRequest']) =>
        (baseBranch === undefined || displayId === baseBranch) &&
        describePlace(into?.project?.key, into?.slug) === wanted;
      return (body.values ?? []).filter(isWanted).map(toPullRequest);
    },
    getPullRequests: async ({ list = 'allReviews', state = 'open', order, ...paging }) => {
      const { start, size } = toOffset(paging);
      // The server's word for closed is DECLINED, while the other states differ only in case, as
      // "merged" and MERGED do. Without an order, the newest come first.
      const { body } = await ask(`GET ${pullRequests}`, {
        path: target,
        query: {
          ...filters[list],
          state: state === 'closed' ? 'DECLINED' : state.toUpperCase(),
          order: order === 'asc' ? 'OLDEST' : 'NEWEST',
          start,
          limit: size,
        },
      });
      return {
        pullRequests: withCursors((body.values ?? []).map(toPullRequest), start),
        pageInfo: toPageInfo(start, findNextStart(body) !== undefined),
      };
    },
    getOpenPullRequestCounts: () => countPullRequests({ countOpen }),
    updatePR: async ({ pullRequest: { number, title, description, version } }) => {
      // The server expects the whole list of reviewers, and would remove all if it were left out.
      const reviewers = ((await read(number)).reviewers ?? []).map(({ user }) => ({ user: { name: user?.name } }));
      // The reviewers were read just now, while the version is the caller's. The server refuses an
      // outdated version, so a change that someone else has made in between isn't overwritten.
      const body = { title, description, version, reviewers };
      return toPullRequest((await ask(`PUT ${onePullRequest}`, { path: pathOf(number), body })).body);
    },
    closePR: async ({ pullRequest: { number, version = 0 } }) => {
      // A pull request that was never changed has version 0, which is also sent if the caller
      // gives none. As for a merge, the version goes into both the query and the body.
      const query = { version: String(version) };
      const { body } = await ask(`POST ${onePullRequest}/decline`, { path: pathOf(number), query, body: { version } });
      return toPullRequest(body);
    },
    mergePR: async ({ pullRequest, mergeMethod, deleteSourceBranch }) => {
      const { number, version } = pullRequest;
      // Without a mergeMethod, or with one that has no entry in strategies, strategyId is
      // undefined and no particular strategy is requested.
      const { body } = await ask(`POST ${onePullRequest}/merge`, {
        path: pathOf(number),
        // Older servers read the version from the query, and newer ones from the body.
        query: { version: version === undefined ? undefined : String(version) },
        body: { strategyId: mergeMethod && strategies[mergeMethod], version },
      });
      // A refused merge has thrown before this step, so its branch is kept. The deletion uses a
      // separate API of the server, and dryRun must be false for the branch to be really removed.
      if (deleteSourceBranch) {
        await deleteMergedBranch(pullRequest, (name) =>
          ask('DELETE /branch-utils/latest/projects/{projectKey}/repos/{repositorySlug}/branches', {
            path: target,
            body: { name: toBranchReference(name), dryRun: false },
          }),
        );
      }
      // The pull request is merged, even if it can't be read now.
      return getPullRequestByNumber({ prNumber: pullRequest.number }).catch(() => toPullRequest(body));
    },
    getDefaultMergeMethod: async () => {
      const { mergeConfig } = (await ask(`GET ${repository}/settings/pull-requests`, { path: target })).body;
      const enabled = (mergeConfig?.strategies ?? []).filter((strategy) => strategy.enabled);
      // Translates ids such as "ff-only" back into merge methods. An enabled strategy without a
      // matching method becomes an empty array, which flatMap drops from the list.
      return {
        defaultMergeMethod: findMergeMethod(strategies, mergeConfig?.defaultStrategy?.id),
        enabledMergeMethods: enabled.flatMap(({ id }) => findMergeMethod(strategies, id) ?? []),
      };
    },
    checkRepositoryPermissions: async () => {
      // The permission is checked by a search: the server lists the repositories with this name
      // that the user may write to, and the target must be among them. The id decides, and the
      // name only keeps the list short.
      const { id, name } = (await ask(`GET ${repository}`, { path: target })).body;
      // Other projects may have many repositories with this name.
      for (let start: number | undefined = 0; start !== undefined;) {
        const query = { name, permission: 'REPO_WRITE', start, limit: perPage } as const;
        const { body }: HttpAnswer<ServerPage<ServerRepository>> = await ask('GET /api/latest/repos', { query });
        // Returning without an error is the positive answer, and it saves reading the remaining
        // pages.
        if (body.values?.some((writable) => writable.id === id)) return;
        start = findNextStart(body);
      }
      // Reached when the last page has been read without a match, which includes an empty list.
      throw createGitError('providerNotEnoughPermissions', `You may not write to ${name}.`);
    },

    getAssignableUsers: async ({ searchQuery, elementsPerPage, after }) => {
      // The two "permission." parameters limit the result to users who may write to the target
      // repository. The start is the nextPage of the previous answer, turned back into a number,
      // or 0 for the first page.
      const { body } = await ask('GET /api/latest/users', {
        query: {
          permission: 'REPO_WRITE',
          'permission.projectKey': target.projectKey,
          'permission.repositorySlug': target.repositorySlug,
          filter: searchQuery || undefined,
          limit: elementsPerPage,
          start: Number(after ?? 0),
        },
      });
      const next = findNextStart(body);
      return {
        assignableUsers: (body.values ?? []).map(toUser),
        hasMoreAssignableUsers: next !== undefined,
        ...(next !== undefined && { nextPage: String(next) }),
      };
    },
    addReviewers: async ({ pullRequest: { number }, reviewers }) => {
      // Sends one request for each reviewer, all at the same time. If one fails, the call fails,
      // although other reviewers may have been added already.
      await Promise.all(
        reviewers.map(({ login }) =>
          ask(`POST ${onePullRequest}/participants`, {
            path: pathOf(number),
            body: { user: { name: login }, role: 'REVIEWER' },
          }),
        ),
      );
      // Read after all requests are done, so that the result contains the new reviewers.
      return getPullRequestByNumber({ prNumber: number });
    },
    removeReviewers: async ({ pullRequest: { number }, reviewers }) => {
      // Here the user is part of the address, so the login must become a slug. When reviewers are
      // added, the login is sent in the body as it is. As there, a failure may leave some of the
      // changes done.
      await Promise.all(
        reviewers.map(({ login }) =>
          ask(`DELETE ${onePullRequest}/participants/{userSlug}`, {
            path: { ...pathOf(number), userSlug: toSlug(login) },
          }),
        ),
      );
    },
    getDefaultReviewers: async ({ sourceBranch, targetBranch }) => {
      // The route for default reviewers identifies repositories by id, but only their keys and
      // slugs are known here, so the ids are looked up first.
      const findId = async (path: typeof target) => String((await ask(`GET ${repository}`, { path })).body.id);
      const targetRepoId = await findId(target);
      // If both places are the same, the id of the target serves for the source as well, and the
      // second lookup is skipped.
      const isOfFork =
        describePlace(source.projectKey, source.repositorySlug) !==
        describePlace(target.projectKey, target.repositorySlug);
      const { body } = await ask(
        'GET /default-reviewers/latest/projects/{projectKey}/repos/{repositorySlug}/reviewers',
        {
          path: target,
          query: {
            sourceRepoId: isOfFork ? await findId(source) : targetRepoId,
            sourceRefId: toBranchReference(sourceBranch),
            targetRepoId,
            targetRefId: toBranchReference(targetBranch),
          },
        },
      );
      return body.map(toUser);
    },
  } satisfies Partial<ProviderClient>;
};

/** In the addresses of clones, the keys of projects are in lower case. */
const describePlace = (projectKey = '', slug = ''): string => `${projectKey}/${slug}`.toLowerCase();

/**
 * Used in both directions: a merge looks up the id for a method, and the settings need the method
 * for an id. Two methods share "no-ff", so the way back isn't unique.
 */
const strategies: Readonly<Partial<Record<MergeMethod, string>>> = {
  merge: 'no-ff',
  mergeCommit: 'no-ff',
  fastForward: 'ff',
  fastForwardOnly: 'ff-only',
  squash: 'squash',
  squashAndFastForwardOnly: 'squash-ff-only',
  rebaseAndMerge: 'rebase-no-ff',
  rebaseAndFastForwardOnly: 'rebase-ff-only',
};

/** The documentation lacks the author. */
interface Given extends Omit<ServerRecords['RestPullRequest'], 'reviewers'> {
  readonly author?: Pick<ServerRecords['RestPullRequestParticipant'], 'user'>;
  readonly reviewers?: readonly Pick<ServerRecords['RestPullRequestParticipant'], 'user'>[];
}

const toPullRequest = ({ fromRef, toRef, ...given }: Given): PullRequest => {
  const author = toUser(given.author?.user);
  // A source repository that is missing from the answer also differs from the target. The pull
  // request then counts as one from a fork, but fork is undefined, so the owner becomes
  // unknownOwner and there are no addresses for a clone.
  const isFromFork = fromRef?.repository?.id !== toRef?.repository?.id;
  const fork = isFromFork ? fromRef?.repository : undefined;
  // Any state other than DECLINED and MERGED counts as open. The owner of the source branch is
  // empty within one repository, and the name of the project with the slug for a fork.
  return {
    url: findLink(given.links, 'self'),
    number: given.id ?? 0,
    version: given.version,
    title: given.title ?? '',
    description: given.description ?? '',
    state: given.state === 'DECLINED' ? 'closed' : given.state === 'MERGED' ? 'merged' : 'open',
    sourceBranch: fromRef?.displayId ?? toBranchName(fromRef?.id),
    targetBranch: toRef?.displayId ?? toBranchName(toRef?.id),
    created: toDate(given.createdDate),
    updated: toDate(given.updatedDate),
    user: { login: author.login, name: author.displayName },
    reviewers: (given.reviewers ?? []).map(({ user }) => toUser(user)),
    assignees: [],
    sourceBranchOwner: fork ? `${fork.project?.name}/${fork.slug}` : isFromFork ? unknownOwner : '',
    ...(fork && { sourceBranchRepoUrl: toCloneAddresses(fork) }),
  };
};

/**
 * Reduces the commits to what the search for the merge base takes. Parents become a number, so a
 * merge commit has at least 2 and the first commit of a repository has 0.
 */
const toCommitPage = (page: ServerPage<ServerRecords['RestCommit']>) => ({
  commits: (page.values ?? []).map(({ id: hash, message, authorTimestamp: written, parents = [] }) => ({
    hash,
    message,
    written,
    parents: parents.length,
  })),
  next: findNextStart(page),
});

/**
 * The default of displayName is the name, so { name: 'builder' } gives "builder" for all three
 * fields. Without a user, all three are empty.
 */
const toUser = ({ name = '', displayName = name }: ServerUser = {}): AssignableUser => ({
  userId: name,
  login: name,
  displayName,
});
