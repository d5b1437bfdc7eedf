/*
 * Translates the client's pull request operations into requests to Bitbucket Cloud, and the
 * answers into the shared types. The operations are closures over the api, the target repository
 * and the current user, and keep no state between calls. Answers that hold pull requests pass
 * through `toPullRequest`. Edits go through `change`, which reads the current state first and then
 * writes it back with the changes. Queries are put together from the terms in `states` and the
 * filters of the lists.
 */
import { createGitError } from '../../../../common/git/errorCodes.ts';
import type { AssignableUser, MergeMethod, PullRequest, PullRequestList } from '../../../../common/git/providers.ts';
import { unknownOwner } from '../branches.ts';
import { countPullRequests } from '../countPullRequests.ts';
import { isFoundBy } from '../../../../common/git/isFoundBy.ts';
import { findMergeBase } from '../mergeBase.ts';
import { findMergeMethod } from '../mergeMethods.ts';
import { toOffset, toPageInfo, withCursors } from '../offsetPaging.ts';
import { withoutPeople } from '../people.ts';
import type { ProviderClient } from '../providerClient.ts';
import { waitForMerge } from '../waitForMerge.ts';
import { whenGone } from '../whenGone.ts';
import {
  findBranch,
  findNextPage,
  joinTerms,
  toCloneAddresses,
  toPageQuery,
  toPath,
  toTerm,
  toUser,
  type CloudApi,
} from './api.ts';
import { findMergeTask, perPage } from './constants.ts';
import { collectPages } from './collectPages.ts';
import {
  pullRequest as onePullRequest,
  pullRequests,
  repository,
  type CloudCommit,
  type CloudPage,
  type CloudPullRequest,
  type CloudUser,
} from './routes.ts';

interface Person {
  readonly userId?: string;
  readonly currentRepo?: { readonly owner: string; readonly name: string };
}

export const createPullRequests = ({ ask, target }: CloudApi, { userId, currentRepo }: Person) => {
  // `joinTerms` leaves out undefined terms, so 'allReviews' is narrowed by the state alone.
  const filters: Readonly<Record<PullRequestList, string | undefined>> = {
    openByMe: toTerm('author.uuid', userId),
    assignedToMe: undefined,
    myReviews: toTerm('reviewers.uuid', userId),
    allReviews: undefined,
  };
  const pathOf = (number: number) => ({ ...target, pull_request_id: number });
  const countOpen = async (list: PullRequestList): Promise<number> => {
    // Just the total in `size` is needed, so the page is asked for without entries.
    const query = { q: joinTerms(states.open, filters[list]), pagelen: 0 };
    return (await ask(`GET ${pullRequests}`, { path: target, query })).body.size ?? 0;
  };
  /** Adds the addresses of a fork, which the pull request itself doesn't contain. */
  const addFork = async (given: CloudPullRequest): Promise<PullRequest> => {
    const pullRequest = toPullRequest(given);
    // The owner is empty when both branches are in one repository, so there is no name and the
    // lookup is skipped. For a fork it is a full name: 'ann/models' gives the owner ann and the
    // name models.
    const [repoOwner = '', repoName] = pullRequest.sourceBranchOwner.split('/');
    if (!repoName) return pullRequest;
    const path = toPath({ repoOwner, repoName });
    const found = await ask(`GET ${repository}`, { path }).catch(whenGone(undefined));
    return { ...pullRequest, ...(found && { sourceBranchRepoUrl: toCloneAddresses(found.body) }) };
  };
  const read = async (number: number) => (await ask(`GET ${onePullRequest}`, { path: pathOf(number) })).body;
  // Returns undefined while the task has no result yet. `mergePR` hands this to `waitForMerge` to
  // ask repeatedly.
  const readMerged = async (number: number, task: string): Promise<CloudPullRequest | undefined> => {
    const path = { ...pathOf(number), task_id: task };
    return (await ask(`GET ${onePullRequest}/merge/task-status/{task_id}`, { path })).body.merge_result;
  };
  /** Changes a pull request. Bitbucket expects all of its reviewers and its title each time. */
  const change = async (number: number, toChanges: (now: PullRequest) => Change): Promise<PullRequest> => {
    // Read afresh, because what is written back must rest on the current title and reviewers, not
    // on what the caller last saw.
    const given = await read(number);
    const now = toPullRequest(given);
    const { title, description, deleteSourceBranch, reviewers } = { ...now, ...toChanges(now) };
    // Participants are left out, as they are listed for their vote and were not asked to review.
    // Removing the last reviewer does send an empty list, provided that the answer above named the
    // reviewers. If it didn't, newly added ones are still sent, since the list then isn't empty.
    const { body } = await ask(`PUT ${onePullRequest}`, {
      path: pathOf(number),
      body: {
        title,
        description,
        close_source_branch: deleteSourceBranch,
        // If the pull request came without its reviewers, none are sent: an empty list would remove them all.
        ...((given.reviewers ?? reviewers.length > 0) && {
          reviewers: reviewers.filter(({ participant }) => !participant).map(({ userId: uuid }) => ({ uuid })),
        }),
      },
    });
    return addFork(body);
  };

  return {
    openPullRequest: async ({ pullRequest }) => {
      // The source may be a fork of the target, so its repository is named explicitly when it is
      // known.
      const source = currentRepo && { repository: { full_name: `${currentRepo.owner}/${currentRepo.name}` } };
      const { body } = await ask(`POST ${pullRequests}`, {
        path: target,
        body: {
          title: pullRequest.title,
          description: pullRequest.description,
          source: { branch: { name: pullRequest.currentBranch }, ...source },
          destination: { branch: { name: pullRequest.targetBranch } },
          close_source_branch: pullRequest.deleteSourceBranch,
        },
      });
      return toPullRequest(body);
    },
    getSimplePullRequests: async ({ headBranch, baseBranch }) => {
      const q = joinTerms(
        toTerm('source.branch.name', headBranch),
        toTerm('destination.branch.name', baseBranch),
        states.open,
      );
      const { body } = await ask(`GET ${pullRequests}`, { path: target, query: { q } });
      // Other forks may have branches with the same name.
      const own = currentRepo && `${currentRepo.owner}/${currentRepo.name}`.toLowerCase();
      // Both names are compared in lower case, so 'Shop/Models' and 'shop/models' are the same
      // repository.
      return (body.values ?? [])
        .filter(({ source }) => source?.repository?.full_name?.toLowerCase() === own)
        .map(toPullRequest);
    },
    // Without a sort or an order this asks for '-updated_on', the latest update first.
    getPullRequests: async ({ list = 'allReviews', state = 'open', sort = 'updated', order, ...paging }) => {
      // This list is read by page number, unlike the others here, which go on with the query from
      // the link. `start` is needed again below for the cursors.
      const { start, size, page } = toOffset(paging);
      const { body } = await ask(`GET ${pullRequests}`, {
        path: target,
        query: {
          q: joinTerms(states[state], filters[list]),
          sort: `${order === 'asc' ? '' : '-'}${sort}_on`,
          pagelen: size,
          page,
        },
      });
      return {
        pullRequests: withCursors((body.values ?? []).map(toPullRequest), start),
        pageInfo: toPageInfo(start, findNextPage(body) !== undefined),
      };
    },
    getOpenPullRequestCounts: () => countPullRequests({ countOpen }),
    getPullRequestByNumber: async ({ prNumber }) => addFork(await read(prNumber)),
    // Supplies two histories: the pull request's own commits, and those of the target repository
    // that are reached from the merge commit.
    getMergeBase: ({ pullRequest: { number, mergeCommitSha: include } }) =>
      findMergeBase({
        // `page` is undefined at first and later the `next` of the page before.
        getOwn: async (page?: string) => {
          const given = { path: pathOf(number), query: toPageQuery(page, { pagelen: perPage }) };
          return toCommitPage((await ask(`GET ${onePullRequest}/commits`, given)).body);
        },
        getMerged: async (page) => {
          // `include` is added for the first page only. After that the query is taken whole from
          // the link, which has to carry it.
          const given = { path: target, query: toPageQuery(page, { include, pagelen: perPage }) };
          return toCommitPage((await ask(`GET ${repository}/commits`, given)).body);
        },
      }),
    // The fallback to the current value is needed because `change` spreads these fields over the
    // old ones, and an undefined field would replace what was set.
    updatePR: ({ pullRequest: { number, title, description, deleteSourceBranch } }) =>
      change(number, (now) => ({
        title,
        description,
        deleteSourceBranch: deleteSourceBranch ?? now.deleteSourceBranch,
      })),
    closePR: async ({ pullRequest: { number } }) =>
      toPullRequest((await ask(`POST ${onePullRequest}/decline`, { path: pathOf(number) })).body),
    mergePR: async ({ pullRequest: { number }, mergeMethod, deleteSourceBranch }) => {
      // `merge_strategy` is undefined when no method is given or when the method has no
      // counterpart in `strategies`.
      const { body, headers } = await ask(`POST ${onePullRequest}/merge`, {
        path: pathOf(number),
        body: { merge_strategy: mergeMethod && strategies[mergeMethod], close_source_branch: deleteSourceBranch },
      });
      // A slow merge continues in the background, and only this address reports its end.
      const task = findMergeTask(headers.get('location'));
      // Without a task, the answer is already the merged pull request. With one, such as t1 from
      // '/merge/task-status/t1', the result comes from polling. If neither brings a pull request,
      // it is read again below.
      const given = task === undefined ? body : await waitForMerge(() => readMerged(number, task));
      return toPullRequest(given ?? (await read(number)));
    },
    // A missing branch isn't an error here: it gives the method for 'merge_commit' as the default,
    // an empty list of enabled methods and the flag at the end. Strategies without a matching
    // method are dropped from the list.
    getDefaultMergeMethod: async ({ targetBranchName }) => {
      const branch = await findBranch(ask, target, targetBranchName);
      return {
        defaultMergeMethod: findMergeMethod(strategies, branch?.default_merge_strategy ?? 'merge_commit'),
        enabledMergeMethods: (branch?.merge_strategies ?? []).flatMap(
          (word) => findMergeMethod(strategies, word) ?? [],
        ),
        isTargetBranchDoesNotExist: branch === undefined,
      };
    },
    // Asks for the repositories of the workspace in which the user is a contributor, narrowed to
    // the target. An empty answer therefore means that writing isn't allowed, and success returns
    // nothing.
    checkRepositoryPermissions: async () => {
      const name = `${target.workspace}/${target.repo_slug}`;
      const { body } = await ask('GET /repositories/{workspace}', {
        path: { workspace: target.workspace },
        query: { role: 'contributor', q: toTerm('full_name', name) },
      });
      if (body.values?.length) return;
      throw createGitError('providerNotEnoughPermissions', `You may not write to ${name}.`);
    },

    // Bitbucket can't search members by name.
    getAssignableUsers: async ({ searchQuery, elementsPerPage, after }) => {
      // A search filters full pages here until enough people are found; without one, the first
      // page with an entry is enough. Pages aren't cut: if 20 are wanted and two pages hold 12 and
      // 15 matches, 27 are returned. Cutting would lose people, as `next` starts after the whole
      // page.
      const { found, next } = await collectPages({
        getPage: (query) =>
          ask('GET /workspaces/{workspace}/members', { path: { workspace: target.workspace }, query }),
        toFound: ({ user }) => [toUser(user)].filter((each) => isFoundBy(searchQuery, each.displayName, each.login)),
        query: toPageQuery(after, { pagelen: searchQuery ? perPage : elementsPerPage }),
        wanted: searchQuery ? elementsPerPage : 1,
      });
      return { assignableUsers: found, hasMoreAssignableUsers: next !== undefined, ...(next && { nextPage: next }) };
    },
    // The added people are first taken out of the current list, so nobody who is already on it is
    // sent twice.
    addReviewers: ({ pullRequest: { number }, reviewers: added }) =>
      change(number, ({ reviewers }) => ({ reviewers: [...withoutPeople(reviewers, added), ...added] })),
    removeReviewers: async ({ pullRequest: { number }, reviewers: removed }) => {
      await change(number, ({ reviewers }) => ({ reviewers: withoutPeople(reviewers, removed) }));
    },
    getDefaultReviewers: async () => {
      // No number is wanted, so this reads to the last page.
      const { found } = await collectPages({
        getPage: (query) => ask(`GET ${repository}/default-reviewers`, { path: target, query }),
        toFound: (user: CloudUser) => [toUser(user)],
        query: { pagelen: perPage },
      });
      return found;
    },
  } satisfies Partial<ProviderClient>;
};

/**
 * A field that is left out keeps its current value in `change`.
 */
type Change = Partial<Pick<PullRequest, 'title' | 'description' | 'deleteSourceBranch' | 'reviewers'>>;

/**
 * The names on the left must stay in the order of the words on the right. Each becomes a term such
 * as `state="OPEN"`.
 */
const [open, merged, declined, superseded] = ['OPEN', 'MERGED', 'DECLINED', 'SUPERSEDED'].map((state) =>
  toTerm('state', state),
);

/**
 * The parentheses keep the alternatives together when `joinTerms` adds a filter with AND. Without
 * them the filter could apply to just one of the states.
 */
const states = {
  open,
  merged,
  closed: `(${declined} OR ${superseded})`,
  all: `(${open} OR ${merged} OR ${declined} OR ${superseded})`,
} as const;

type Strategy = NonNullable<
  NonNullable<NonNullable<CloudPullRequest['destination']>['branch']>['merge_strategies']
>[number];

/**
 * Two methods share 'merge_commit', so the way back from a strategy to a method isn't unique and
 * is left to `findMergeMethod`.
 */
const strategies: Readonly<Partial<Record<MergeMethod, Strategy>>> = {
  merge: 'merge_commit',
  mergeCommit: 'merge_commit',
  squash: 'squash',
  squashAndFastForwardOnly: 'squash_fast_forward',
  fastForward: 'fast_forward',
  rebaseAndMerge: 'rebase_merge',
  rebaseAndFastForwardOnly: 'rebase_fast_forward',
};

/**
 * Fills gaps with defaults, since answers may be partial. A state other than OPEN or MERGED counts
 * as closed, which covers declined and superseded pull requests.
 */
const toPullRequest = ({ source, destination, ...given }: CloudPullRequest): PullRequest => {
  const author = toUser(given.author);
  // Equal names mean that there is no fork, and the owner stays empty. From 'ann/models' to
  // 'shop/models' the owner is 'ann/models', which `addFork` splits again. If just the source has
  // no name, `unknownOwner` stands in for it.
  const [from, to] = [source, destination].map((end) => end?.repository?.full_name);
  return {
    url: given.links?.html?.href ?? '',
    number: given.id ?? 0,
    title: given.title ?? '',
    description: given.summary?.raw ?? given.description ?? '',
    state: given.state === 'OPEN' ? 'open' : given.state === 'MERGED' ? 'merged' : 'closed',
    sourceBranch: source?.branch?.name ?? '',
    targetBranch: destination?.branch?.name ?? '',
    created: given.created_on,
    updated: given.updated_on,
    user: { login: author.login, name: author.displayName },
    ...(given.merge_commit?.hash && { mergeCommitSha: given.merge_commit.hash }),
    reviewers: toReviewers(given),
    assignees: [],
    deleteSourceBranch: given.close_source_branch,
    sourceBranchOwner: from === to ? '' : (from ?? unknownOwner),
  };
};

/**
 * Passes on the number of parents instead of the parents themselves. An undefined `next` marks the
 * last page.
 */
const toCommitPage = (page: CloudPage<CloudCommit>) => ({
  commits: (page.values ?? []).map(({ hash, message, date: written, parents = [] }) => ({
    hash,
    message,
    written,
    parents: parents.length,
  })),
  next: findNextPage(page),
});

/** People who have voted can't be taken off the list, and are on it without being asked. */
const toReviewers = ({ reviewers = [], participants = [] }: CloudPullRequest): readonly AssignableUser[] => {
  // A participant without a state has not voted and is ignored, unless they are also among the
  // reviewers.
  const voters = participants.filter(({ state }) => state);
  const hasVoted = (uuid: string | undefined) => voters.some(({ user }) => user?.uuid === uuid);
  // Someone who was asked and has voted is in both lists of the answer. They are taken from
  // `reviewers`, and the check of the role keeps them from being added a second time.
  return [
    ...reviewers.map((user) => ({ ...toUser(user), ...(hasVoted(user.uuid) && { disableRemoval: true }) })),
    ...voters
      .filter(({ role }) => role !== 'REVIEWER')
      .map(({ user }) => ({ ...toUser(user), disableRemoval: true, participant: true })),
  ];
};
