/*
 * Offers the operations on pull requests of Azure DevOps, in the general form that all providers
 * share. Each operation asks the target repository, even if the changes come from a fork, and
 * toPullRequest converts what the service answers. Words for states and merge methods are
 * translated by wireStates and strategies. Merging takes the longest way: the request only starts
 * it, and findMerged then judges each answer until the merge has ended or was refused. Permissions
 * and merge policies are looked up by the repository's id, which has to be read first.
 */
import { createGitError } from '../../../../common/git/errorCodes.ts';
import type { AssignableUser, MergeMethod, PullRequest, PullRequestList } from '../../../../common/git/providers.ts';
import { toBranchReference } from '../../../../common/git/references.ts';
import { toBranchName, unknownOwner } from '../branches.ts';
import { offerMergeMethods } from '../mergeMethods.ts';
import { countPullRequests } from '../countPullRequests.ts';
import { toOffset, toPageInfo, withCursors } from '../offsetPaging.ts';
import type { ProviderClient } from '../providerClient.ts';
import { waitForMerge } from '../waitForMerge.ts';
import type { AzureApi, AzurePlace } from './api.ts';
import { acceptPreview, contribute, countedAtMost, hosts, mergePolicy, repositoryRights } from './constants.ts';
import {
  pullRequest as onePullRequest,
  repository,
  type AzurePullRequest,
  type AzureRoutes,
  type AzureUser,
  type NewReviewer,
} from './routes.ts';

export const createPullRequests = (
  { ask, askGraph, target, forkId }: AzureApi,
  { userId }: { readonly userId?: string },
) => {
  const filters: Readonly<Record<PullRequestList, object>> = {
    openByMe: { 'searchCriteria.creatorId': userId },
    assignedToMe: {},
    myReviews: { 'searchCriteria.reviewerId': userId },
    allReviews: {},
  };
  // Takes one parameter, so that it can be given to `map`. With toPullRequest itself, the index
  // would arrive as the place.
  const toRecord = (given: AzurePullRequest) => toPullRequest(given, target);
  const pathOf = (number: number) => ({ ...target, number });
  // Counts the entries of one page, so the result ends at the page's size: with 40 open pull
  // requests, it is 26.
  const countOpen = async (list: PullRequestList): Promise<number> => {
    const query = { ...filters[list], 'searchCriteria.status': 'active', $top: countedAtMost } as const;
    return (await ask(`GET ${repository}/pullrequests`, { path: target, query })).body.count ?? 0;
  };
  const read = async (number: number) => (await ask(`GET ${onePullRequest}`, { path: pathOf(number) })).body;
  // Returns the pull request as it is right after the request. For a merge, that may still be the
  // active one.
  const change = async (number: number, body: AzureRoutes[`PATCH ${typeof onePullRequest}`]['body']) =>
    (await ask(`PATCH ${onePullRequest}`, { path: pathOf(number), body })).body;

  return {
    openPullRequest: async ({ pullRequest }) => {
      // The pull request is created in the target repository. For a fork, forkSource says where
      // the source branch is; otherwise the spread of undefined adds nothing, and the branch is
      // looked for in the target itself.
      const { body } = await ask(`POST ${repository}/pullrequests`, {
        path: target,
        body: {
          title: pullRequest.title,
          description: pullRequest.description,
          sourceRefName: toBranchReference(pullRequest.currentBranch),
          targetRefName: toBranchReference(pullRequest.targetBranch),
          reviewers: toNewReviewers(pullRequest),
          ...(forkId && { forkSource: { repository: { id: forkId } } }),
        },
      });
      return toRecord(body);
    },
    // Finds the active pull requests between two branches. A branch that is undefined stays
    // undefined here, and toQuery then leaves out its criterion.
    getSimplePullRequests: async ({ headBranch, baseBranch }) => {
      const { body } = await ask(`GET ${repository}/pullrequests`, {
        path: target,
        query: {
          'searchCriteria.sourceRefName': headBranch && toBranchReference(headBranch),
          'searchCriteria.targetRefName': baseBranch && toBranchReference(baseBranch),
          'searchCriteria.sourceRepositoryId': forkId,
          'searchCriteria.status': 'active',
        },
      });
      // Forks may have branches with the same name.
      return (body.value ?? []).filter(({ forkSource }) => forkId || !forkSource).map(toRecord);
    },
    getPullRequests: async ({ list = 'allReviews', state = 'open', ...paging }) => {
      const { start, size } = toOffset(paging);
      const { value = [] } = (
        await ask(`GET ${repository}/pullrequests`, {
          path: target,
          // One more is requested, to know whether there is another page.
          query: { ...filters[list], 'searchCriteria.status': wireStates[state], $skip: start, $top: size + 1 },
        })
      ).body;
      // For a size of 20, 21 are requested. If all 21 arrive, there is another page, and the last
      // one is cut off here, since it will be the first of that page.
      return {
        pullRequests: withCursors(value.slice(0, size).map(toRecord), start),
        pageInfo: toPageInfo(start, value.length > size),
      };
    },
    getOpenPullRequestCounts: () => countPullRequests({ countOpen }),
    getPullRequestByNumber: async ({ prNumber }) => toRecord(await read(prNumber)),
    updatePR: async ({ pullRequest: { number, title, description } }) =>
      toRecord(await change(number, { title, description })),
    closePR: async ({ pullRequest: { number } }) => toRecord(await change(number, { status: 'abandoned' })),
    mergePR: async ({ pullRequest, mergeMethod, deleteSourceBranch }) => {
      const { number } = pullRequest;
      // The commit is the one that the caller's copy of the pull request holds, which
      // toPullRequest took from an earlier answer. A method that is missing in strategies leaves
      // mergeStrategy undefined.
      const given = await change(number, {
        status: 'completed',
        completionOptions: { deleteSourceBranch, mergeStrategy: mergeMethod && strategies[mergeMethod]?.name },
        lastMergeSourceCommit: { commitId: pullRequest.lastMergeSourceCommitId },
      });
      // Azure merges in the background.
      return toRecord(findMerged(given) ?? (await waitForMerge(async () => findMerged(await read(number)))));
    },
    getDefaultMergeMethod: async ({ targetBranchName, recentMergeMethod, defaultEnabledMethods }) => {
      // The policies are filtered by the repository's id, while the target has only its name.
      const { id } = (await ask(`GET ${repository}`, { path: target })).body;
      const { body } = await ask('GET /{organization}/{project}/_apis/git/policy/configurations', {
        path: target,
        query: { repositoryId: id, refName: toBranchReference(targetBranchName), policyType: mergePolicy },
        headers: { accept: acceptPreview },
      });
      // Only the first policy is considered, even if there are several for this branch.
      const policy = body.value?.[0];
      const isInForce = policy?.isEnabled && !policy.isDeleted;
      // Without a policy in force, each method is allowed. Otherwise its setting has to be on: if
      // allowSquash is the only one, just "squash" is left to offer.
      const isAllowed = (method: MergeMethod) => !isInForce || policy.settings?.[strategies[method]?.setting ?? ''];
      return offerMergeMethods(defaultEnabledMethods.filter(isAllowed), recentMergeMethod);
    },
    getRepoPRDefaultData: async () => {
      const { defaultBranch } = (await ask(`GET ${repository}`, { path: target })).body;
      return { repoDefaultBranch: toBranchName(defaultBranch) };
    },
    checkRepositoryPermissions: async () => {
      const { id, name, project } = (await ask(`GET ${repository}`, { path: target })).body;
      // The token names the project and the repository by their ids, as in
      // "repoV2/<project>/<repository>". The value false for administrators is really sent, since
      // toQuery drops only undefined and null.
      const { body } = await ask('GET /{organization}/_apis/permissions/{namespace}/{permissions}', {
        path: { ...target, namespace: repositoryRights, permissions: contribute },
        query: { tokens: `repoV2/${project?.id}/${id}`, alwaysAllowAdministrators: false },
      });
      // Returning means that writing is allowed. An answer without values counts as a refusal.
      if (body.value?.some(Boolean)) return;
      throw createGitError('providerNotEnoughPermissions', `You may not write to ${name}.`);
    },

    getAssignableUsers: async ({ searchQuery, elementsPerPage }) => {
      // Without a text to search for, nothing is requested and the list is empty.
      if (!searchQuery) return { assignableUsers: [], hasMoreAssignableUsers: false };
      const { organization } = target;
      const { value: people = [] } = (
        await askGraph('POST /{organization}/_apis/graph/subjectquery', {
          path: { organization },
          body: { query: searchQuery, subjectKind: ['User', 'Group'] },
        })
      ).body;

      const assignableUsers: AssignableUser[] = [];
      // Each person needs a request of their own, so they are handled in groups: 45 people with 20
      // per page make groups of 20, 20 and 5. The requests of a group run at the same time, but
      // the next group waits for them. The size has to be above 0, or the loop wouldn't advance.
      for (let start = 0; start < people.length; start += elementsPerPage) {
        const some = people.slice(start, start + elementsPerPage).map(async (person): Promise<AssignableUser> => {
          // The display name serves as the login of an entry without a principal name.
          const { descriptor = '', displayName = '', principalName: login = displayName } = person;
          const path = { organization, descriptor };
          // Reviewers have a different id.
          const { value = '' } = (await askGraph('GET /{organization}/_apis/graph/storagekeys/{descriptor}', { path }))
            .body;
          return { userId: value, login, displayName };
        });
        // Promise.all keeps the order of the search, whichever request ends first. If one fails,
        // the whole search fails.
        assignableUsers.push(...(await Promise.all(some)));
      }
      // All people found are returned at once, so there is no further page to ask for.
      return { assignableUsers, hasMoreAssignableUsers: false };
    },
    addReviewers: async ({ pullRequest: { number }, ...added }) => {
      // The answer to this request isn't used. The pull request is read again afterwards, so that
      // the record has the new reviewers.
      await ask(`POST ${onePullRequest}/reviewers`, { path: pathOf(number), body: toNewReviewers(added) });
      return toRecord(await read(number));
    },
    removeReviewers: async ({ pullRequest: { number }, reviewers }) => {
      // There is one request for each reviewer. If one of them fails, the others may have been
      // carried out already.
      await Promise.all(
        reviewers.map(({ userId: reviewer }) =>
          ask(`DELETE ${onePullRequest}/reviewers/{reviewer}`, { path: { ...pathOf(number), reviewer } }),
        ),
      );
    },
  } satisfies Partial<ProviderClient>;
};

interface Reviewers {
  readonly reviewers?: readonly AssignableUser[];
  readonly optionalReviewers?: readonly AssignableUser[];
}

/**
 * Required reviewers are marked, and optional ones have no mark at all. Someone in both lists
 * would be sent twice.
 */
const toNewReviewers = ({ reviewers = [], optionalReviewers = [] }: Reviewers): readonly NewReviewer[] => [
  ...reviewers.map(({ userId: id }) => ({ id, isRequired: true })),
  ...optionalReviewers.map(({ userId: id }) => ({ id })),
];

/** The merge methods, with their names in a merge request and in a policy. */
const strategies: Readonly<Partial<Record<MergeMethod, { readonly name: Strategy; readonly setting: string }>>> = {
  merge: { name: 'noFastForward', setting: 'allowNoFastForward' },
  squash: { name: 'squash', setting: 'allowSquash' },
  rebaseAndFastForwardOnly: { name: 'rebase', setting: 'allowRebase' },
  rebaseAndMerge: { name: 'rebaseMerge', setting: 'allowRebaseMerge' },
};

type Strategy = NonNullable<NonNullable<AzurePullRequest['completionOptions']>['mergeStrategy']>;

/** Undefined while Azure is still merging. */
const findMerged = (given: AzurePullRequest): AzurePullRequest | undefined => {
  // Any state other than active ends the wait, so a pull request that was abandoned in the
  // meantime is returned too, and its record says "closed".
  if (given.status !== 'active') return given;
  if (given.mergeStatus && refusals.includes(given.mergeStatus)) {
    // Thrown rather than returned, since waiting longer wouldn't help. Without a message from the
    // service, its status is shown, such as "conflicts".
    throw createGitError('providerMergePRIssue', given.mergeFailureMessage ?? given.mergeStatus);
  }
  return undefined;
};

/**
 * The results of a merge attempt that end the wait with an error. An active pull request with
 * another status, or none, counts as still merging.
 */
const refusals: readonly AzurePullRequest['mergeStatus'][] = ['conflicts', 'rejectedByPolicy', 'failure'];

/**
 * The service calls a pull request that was closed without a merge "abandoned". toPullRequest
 * translates the other way, so both have to agree.
 */
const wireStates = { open: 'active', closed: 'abandoned', merged: 'completed', all: 'all' } as const;

/**
 * Converts an answer to the general record. A status other than completed or abandoned counts as
 * open, and the merge commits are given only for a completed one. For a fork, the author's login
 * stands for the owner of the source branch, or unknownOwner if there is none; an empty owner
 * means that the branch is in the target repository.
 */
const toPullRequest = (
  given: AzurePullRequest,
  { organization, project, repository: name }: AzurePlace,
): PullRequest => {
  const author = toUser(given.createdBy);
  const fork = given.forkSource?.repository;
  // Each step is encoded by itself, since a project's name may contain spaces: "My Shop" becomes
  // "My%20Shop".
  const page = [organization, project, '_git', name, 'pullrequest', String(given.pullRequestId)];
  return {
    url: `${hosts.service}/${page.map(encodeURIComponent).join('/')}`,
    number: given.pullRequestId ?? 0,
    title: given.title ?? '',
    description: given.description ?? '',
    state: given.status === 'completed' ? 'merged' : given.status === 'abandoned' ? 'closed' : 'open',
    sourceBranch: toBranchName(given.forkSource?.name ?? given.sourceRefName),
    targetBranch: toBranchName(given.targetRefName),
    created: given.creationDate,
    user: { login: author.login, name: author.displayName },
    ...(given.status === 'completed' && {
      mergeCommitSha: given.lastMergeCommit?.commitId,
      mergeBaseSha: given.lastMergeTargetCommit?.commitId,
    }),
    lastMergeSourceCommitId: given.lastMergeSourceCommit?.commitId,
    reviewers: (given.reviewers ?? []).map(toUser),
    assignees: [],
    deleteSourceBranch: given.completionOptions?.deleteSourceBranch,
    sourceBranchOwner: given.forkSource ? author.login || unknownOwner : '',
    ...(fork && { sourceBranchRepoUrl: { ssh: fork.sshUrl ?? '', https: fork.remoteUrl ?? '' } }),
  };
};

/**
 * Accepts a missing user too, and gives empty texts for it. The name to display falls back to the
 * unique name, which has to be taken out before it. isRequired is present only if it is true.
 */
const toUser = ({
  id = '',
  uniqueName = '',
  displayName = uniqueName,
  isRequired,
}: AzureUser = {}): AssignableUser => ({
  userId: id,
  login: uniqueName,
  displayName,
  ...(isRequired && { isRequired }),
});
