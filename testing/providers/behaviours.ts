/*
 * Holds one table of cases that the hosting providers have in common, written as calls to the
 * application's provider operations, and the type of the setup that one provider brings to it. The
 * case name joins the two: `exchanges` is keyed by the names in `behaviours`, so a request and its
 * expected answer here meet the HTTP traffic there. The fixtures are shared knowledge as well:
 * pull request 7 goes from `orders` to `main`, and the stages repeat such values in the provider's
 * own form, so both sides have to change together.
 */
import { expect } from 'vitest';
import type { ProviderOperations } from '../../common/git/providerOperations.ts';
import type { AssignableUser, ConnectionData, PullRequest } from '../../common/git/providers.ts';
import type { Exchange } from '../servers/exchanges.ts';

/** The operations that every hosting provider must support, in the application's own terms. */
export type Behaviour = {
  /**
   * The mapped type is indexed with its own keys at the end, which turns it into a union with one
   * member per operation. That ties `operation` to `request`: a case with 'closePR' can't carry
   * the request of 'getRepositories'.
   */
  readonly [Name in keyof ProviderOperations]: {
    readonly operation: Name;
    /**
     * Taken from the operation's first parameter, so a new required property there stops the cases
     * that lack it from compiling. `answer` has no such link, because it is `unknown`.
     */
    readonly request: Parameters<ProviderOperations[Name]>[0];
    /** The expected answer or error, as far as it matters. */
    readonly answer: unknown;
  };
}[keyof ProviderOperations];

/** The setup of one provider for these tests. */
export interface ProviderStage {
  /**
   * Only `provider` is required, because the connected user is named in different ways: Bitbucket
   * Cloud sets `userId` '11', which its queries compare with a `uuid`, while Bitbucket Server sets
   * `username` 'ann' and no `userId`.
   */
  readonly connection: Pick<ConnectionData, 'provider'> & Partial<ConnectionData>;
  /** The hosts of a provider in the cloud, whose address isn't entered: "https://api.bitbucket.org". */
  readonly hosts?: readonly string[];
  /** The path of the API on the server. */
  readonly pathBefore: string;
  /**
   * The complete value with its scheme, `Basic` or `Bearer`. It has to be formed from the same
   * credentials as `connection`, or the two contradict each other.
   */
  readonly authorization: string;
  /**
   * A `Record` over the case names makes a missing or misspelt case a compile error, so a new case
   * in `behaviours` needs an entry in every stage. It is a list because one operation can take
   * several requests; merging on Bitbucket Server takes four.
   */
  readonly exchanges: Readonly<Record<keyof typeof behaviours, readonly Exchange[]>>;
  /** Different answers of providers that lack some of the information. */
  readonly answers?: Partial<Record<keyof typeof behaviours, unknown>>;
}

/**
 * The user whom the Bitbucket connections stand for, and the reviewer that `orders` starts with.
 * The stages repeat `userId` as the Cloud's `uuid` and `login` as the Server's `name`, so neither
 * can change here alone.
 */
const ann: AssignableUser = { userId: '11', login: 'ann', displayName: 'Ann' };
/**
 * Not yet a reviewer of `orders`, which makes the addition visible: [ann] becomes [ann, bob]. For
 * the removal, the request lists both first.
 */
const bob: AssignableUser = { userId: '12', login: 'bob', displayName: 'Bob' };

/** The pull request, as a window that shows it has it. */
export const orders: PullRequest = {
  url: '',
  number: 7,
  version: 3,
  title: 'Add orders',
  description: 'All of them',
  state: 'open',
  sourceBranch: 'orders',
  targetBranch: 'main',
  user: { login: 'ann', name: 'Ann' },
  reviewers: [ann],
  assignees: [],
  sourceBranchOwner: '',
};
/**
 * The part of `orders` that is expected back when it is read, opened or found. `version` is left
 * out, as Bitbucket Cloud's sample has none. The empty `sourceBranchOwner` is an expectation of
 * its own: both branches lie in the same repository, whereas a fork has an owner here.
 */
const shown = {
  number: 7,
  title: 'Add orders',
  description: 'All of them',
  state: 'open',
  sourceBranch: 'orders',
  targetBranch: 'main',
  user: { login: 'ann' },
  sourceBranchOwner: '',
};

/**
 * Names the repository for operations on its files, branches and commits. The first two values
 * have to equal the path defaults of the stages, 'shop' and 'models'.
 */
const models = { repoOwner: 'shop', repoName: 'models', organizationName: 'acme' };

/**
 * `satisfies` checks the cases but keeps their names as literal keys; with the annotation
 * `Record<string, Behaviour>`, the names would widen to `string` and a stage could leave out cases
 * unnoticed. Failures are described in `answer` too, by their `code`. Where requests are nearly
 * equal, the stage's exchanges decide the outcome: both commits build on 'c1', yet one gives 'c2'
 * and the other 'requestConflictError'. The counts 1, 2 and 4 differ, so swapped results would
 * show.
 */
export const behaviours = {
  'reads a pull request': { operation: 'getPullRequestByNumber', request: { prNumber: 7 }, answer: shown },
  'reads one that was merged from a fork': {
    operation: 'getPullRequestByNumber',
    request: { prNumber: 8 },
    answer: { state: 'merged', mergeCommitSha: 'c0ffee', sourceBranchOwner: expect.stringContaining('bob') },
  },
  'opens a pull request': {
    operation: 'openPullRequest',
    request: {
      pullRequest: {
        title: 'Add orders',
        description: 'All of them',
        currentBranch: 'orders',
        targetBranch: 'main',
      },
    },
    answer: shown,
  },
  'opens one with a reviewer': {
    operation: 'openPullRequest',
    request: {
      pullRequest: {
        title: 'Add orders',
        description: '',
        currentBranch: 'orders',
        targetBranch: 'main',
        reviewers: [bob],
      },
    },
    // Some providers only accept these after the pull request was created.
    answer: { number: 7 },
  },
  'finds the open ones between two branches': {
    operation: 'getSimplePullRequests',
    request: { headBranch: 'orders', baseBranch: 'main' },
    answer: [shown],
  },
  'lists pull requests by page': {
    operation: 'getPullRequests',
    request: { list: 'openByMe', state: 'closed', sort: 'created', order: 'asc', first: 1 },
    answer: {
      pullRequests: [{ number: 7, state: 'closed', cursor: expect.any(String) }],
      pageInfo: { hasNextPage: true, hasPreviousPage: false },
    },
  },
  'counts the open ones': {
    operation: 'getOpenPullRequestCounts',
    request: {},
    answer: { openByMe: 1, myReviews: 2, allReviews: 4 },
  },
  'changes the title': {
    operation: 'updatePR',
    request: { pullRequest: { ...orders, title: 'Add all orders' } },
    answer: { title: 'Add all orders', reviewers: [{ login: 'ann' }] },
  },
  'closes a pull request': { operation: 'closePR', request: { pullRequest: orders }, answer: { state: 'closed' } },
  'merges a pull request': {
    operation: 'mergePR',
    request: { pullRequest: orders, mergeMethod: 'squash', commitTitle: 'Orders', deleteSourceBranch: true },
    answer: { state: 'merged' },
  },
  'says that a merge was refused': {
    operation: 'mergePR',
    request: { pullRequest: orders },
    answer: { code: 'providerMergePRIssue', message: 'Not mergeable' },
  },
  'offers the ways to merge that a repository allows': {
    operation: 'getDefaultMergeMethod',
    request: { targetBranchName: 'main', defaultEnabledMethods: ['merge', 'squash'], recentMergeMethod: 'merge' },
    answer: { enabledMergeMethods: ['squash'], defaultMergeMethod: 'squash' },
  },
  'refuses whom the repository refuses': {
    operation: 'checkRepositoryPermissions',
    request: {},
    answer: { code: 'providerNotEnoughPermissions' },
  },

  'tells the story of a pull request': {
    operation: 'getReviewEvents',
    request: { prNumber: 7, reviewEventsPage: 1, elementsPerPage: 2 },
    answer: {
      reviewEvents: [{ event: 'commented', id: '5', message: 'Well done', author: { username: 'ann' } }],
      hasMoreReviewEvents: false,
    },
  },
  'comments on a pull request': {
    operation: 'createPRComment',
    request: { pullRequest: orders, body: 'Well done' },
    answer: undefined,
  },
  'changes a comment': {
    operation: 'updatePRComment',
    request: { prNumber: 7, comment: { id: '5', threadId: '4', version: 1, body: 'Better' } },
    answer: { event: 'commented', id: '5', message: 'Better' },
  },
  'deletes a comment': {
    operation: 'deletePRComment',
    request: { prNumber: 7, comment: { id: '5', threadId: '4', version: 1 } },
    answer: undefined,
  },
  'approves, and says why': {
    operation: 'createPRReview',
    request: { pullRequest: orders, event: 'approve', body: 'Well done' },
    answer: undefined,
  },

  'finds people who can review': {
    operation: 'getAssignableUsers',
    request: { searchQuery: 'ann', elementsPerPage: 20 },
    answer: { assignableUsers: [{ login: 'ann', displayName: 'Ann' }], hasMoreAssignableUsers: false },
  },
  'adds a reviewer to those that there are': {
    operation: 'addReviewers',
    request: { pullRequest: orders, reviewers: [bob] },
    answer: { reviewers: [{ login: 'ann' }, { login: 'bob' }] },
  },
  'removes a reviewer': {
    operation: 'removeReviewers',
    request: { pullRequest: { ...orders, reviewers: [ann, bob] }, reviewers: [bob] },
    answer: undefined,
  },

  'lists repositories': {
    operation: 'getRepositories',
    request: { searchName: 'mod', groupId: 'shop' },
    answer: { list: [{ name: 'models', ownerName: 'shop' }], paginationData: {} },
  },
  'lists branches': {
    operation: 'getRepositoryBranches',
    request: models,
    answer: { list: [{ name: 'main' }, { name: 'orders/new' }], paginationData: {} },
  },
  'lists a folder, its folders first': {
    operation: 'getRepositoryDirectoryEntries',
    request: { ...models, branchName: 'main', directoryPath: 'crm' },
    answer: {
      list: [
        { name: 'old', entryPath: 'crm/old', type: 'directory' },
        { name: 'a.json', entryPath: 'crm/a.json', type: 'file' },
      ],
    },
  },
  'knows a missing file from a missing repository': {
    operation: 'checkRepositoryFileExists',
    request: { ...models, filePath: 'crm/b.json', branchName: 'main' },
    answer: { exists: false },
  },
  'reads the latest version of a file': {
    operation: 'getRepositoryFile',
    request: { ...models, filePath: 'crm/ä b.json', branchName: 'main' },
    answer: { fileTextContent: '{"é":1}', commitSHA: 'c1' },
  },
  'commits a file': {
    operation: 'createCommitInRemoteRepository',
    request: {
      ...models,
      branchName: 'main',
      filePath: 'crm/a.json',
      fileTextContent: '{"é":1}',
      commitMessage: 'Orders',
      changeType: 'edit',
      parentCommitSHA: 'c1',
      parentFileSHA: 'f1',
    },
    answer: { commitSHA: 'c2' },
  },
  'commits nothing over what somebody else has changed': {
    operation: 'createCommitInRemoteRepository',
    request: {
      ...models,
      branchName: 'main',
      filePath: 'crm/a.json',
      fileTextContent: '{}',
      commitMessage: 'Orders',
      changeType: 'edit',
      parentCommitSHA: 'c1',
      parentFileSHA: 'f1',
    },
    answer: { code: 'requestConflictError' },
  },
  'creates a branch': {
    operation: 'createBranchInRemoteRepository',
    request: { ...models, branchName: 'orders/new', parentCommitSHA: 'c1' },
    answer: { commitSHA: 'c1' },
  },
  'says that a branch is there already': {
    operation: 'createBranchInRemoteRepository',
    request: { ...models, branchName: 'main', parentCommitSHA: 'c1' },
    answer: { code: 'createBranchValidationError', message: expect.stringContaining('exists') },
  },
  'knows what a repository was forked from': {
    operation: 'getRepoMetadata',
    request: {},
    answer: {
      isFork: true,
      parentRepoFullName: 'upstream/models',
      parentDefaultBranch: 'main',
      parentRepoGitUrl: 'https://git.example/upstream/models.git',
      parentRepoGitSSHUrl: 'git@git.example:upstream/models.git',
    },
  },
  'lists forks': {
    operation: 'getRepoForks',
    request: { first: 10 },
    answer: { childForks: [{ nameWithOwner: 'bob/models', sshUrl: 'git@git.example:bob/models.git' }] },
  },
} satisfies Readonly<Record<string, Behaviour>>;
