/*
 * Scripts the talks with Azure DevOps that the shared behaviours of providers need: for each
 * behaviour, the requests that are expected and the answers they get. Routes come from the code
 * under test, while queries, bodies and answers are written out here. The constants describe one
 * small world of two people, a repository and a pull request, and the exchanges vary it by
 * spreading. Ids tie the steps together: what one answer gives, such as a commit or a project id,
 * turns up in the request that follows.
 */
import { hosts, mergePolicy, noCommit, repositoryRights } from '../../main/git/providers/azureDevOps/constants.ts';
import {
  pullRequest,
  repository,
  type AzureRoutes,
  type GraphRoutes,
  type ProfileRoutes,
} from '../../main/git/providers/azureDevOps/routes.ts';
import { exchangesOf } from '../servers/exchanges.ts';
import type { ProviderStage } from './behaviours.ts';

/**
 * These values fill the placeholders of a route unless an exchange brings its own path. So the
 * pull request is number 7 everywhere but in the fork case, which asks for 8. The three route
 * types are joined because finding people and checking rights use other routes than the repository
 * does.
 */
export const azureDevOps = exchangesOf<AzureRoutes & GraphRoutes & ProfileRoutes>({
  organization: 'acme',
  project: 'shop',
  repository: 'models',
  number: '7',
});

/**
 * The user of the connection below, whose userId is the same 11. Approving therefore sends the
 * vote to reviewer 11, and the counts by creator and by reviewer ask for 11 too.
 */
const ann = { id: '11', uniqueName: 'ann', displayName: 'Ann' };
/**
 * The other person: the author of the merged pull request from a fork, and the reviewer who is
 * added and removed. When Ann approves, he is in the list of reviewers as well, so her entry has
 * to be picked by its id.
 */
const bob = { id: '12', uniqueName: 'bob', displayName: 'Bob' };
/**
 * Both ids are used again in later requests. The question about rights joins project and
 * repository to repoV2/s1/m1, and the one about merge policies asks for repository m1. That is why
 * both behaviours read the repository first.
 */
const models = { id: 'm1', name: 'models', project: { id: 's1', name: 'shop' } };
/**
 * The open pull request that most answers start from; they spread it and change what the case is
 * about, such as the status or the reviewers. It has a merge commit although it is still active,
 * so that member alone doesn't prove a merge. The fork case has the status completed along with
 * its commit c0ffee.
 */
const orders = {
  pullRequestId: 7,
  title: 'Add orders',
  description: 'All of them',
  status: 'active',
  sourceRefName: 'refs/heads/orders',
  targetRefName: 'refs/heads/main',
  createdBy: ann,
  reviewers: [ann],
  lastMergeCommit: { commitId: 'a test merge' },
} as const;
/**
 * Method and path form one string, and as const keeps it a literal, which the type of the
 * exchanges can match with a known route.
 */
const pullRequests = `GET ${repository}/pullrequests` as const;
/**
 * One route serves for changing the title, closing and merging, so the body alone tells them
 * apart. For a merge the first answer may just say queued, and a second request then finds the
 * status completed. A refusal comes in the answer itself, as a merge status with a message.
 */
const change = `PATCH ${pullRequest}` as const;
/**
 * Serves folders and files alike. A folder is asked for by scopePath with one level, and its
 * answer lists the folder itself, /crm, among the entries. A file is asked for by path.
 */
const items = `GET ${repository}/items` as const;
/**
 * Shared by the three counts. One adds the creator, one the reviewer and one nothing, and their
 * answers differ (1, 2 and 4) so that mixed-up counts would show.
 */
const counted = { 'searchCriteria.status': 'active', $top: 26 } as const;
/**
 * Here the branch goes by its short name, main. Requests about refs and pull requests use the full
 * refs/heads/main.
 */
const atBranch = { 'versionDescriptor.versionType': 'branch', 'versionDescriptor.version': 'main' } as const;
/**
 * Pins a read to one commit. For the latest version of a file, the first request finds commit c1
 * and the second reads the content at c1, so a push in between can't pair the content with the
 * wrong commit.
 */
const atCommit = (commit: string) =>
  ({ 'versionDescriptor.versionType': 'commit', 'versionDescriptor.version': commit }) as const;
/**
 * Asks for a file without its content, since its objectId is enough to see whether it has changed.
 * The case of the missing file spreads this and puts another path after it.
 */
const model = { path: '/crm/a.json', $format: 'json', includeContent: false } as const;
/**
 * The old id c9 is the tip of main that the refs request has just given; Azure refuses the push if
 * the branch has moved on since. The filter heads/main also matches main2, whose tip is c5, so the
 * tip has to be taken by the full name.
 */
const push = (text: string) => ({
  refUpdates: [{ name: 'refs/heads/main', oldObjectId: 'c9' }],
  commits: [
    {
      comment: 'Orders',
      changes: [
        {
          changeType: 'edit' as const,
          item: { path: '/crm/a.json' },
          newContent: { content: text, contentType: 'rawText' as const },
        },
      ],
    },
  ],
});

/**
 * Committing compares the file at c1, where it was read, with the file at the tip c9. With f1 at
 * both, the push follows; with f1 and f2, somebody else has changed it and the list ends without a
 * push. Approving first posts the comment, then reads the reviewers, so that the vote can repeat
 * Ann's isRequired instead of dropping it. Under answers stands the expected result for the story
 * of a pull request: thread 3, whose one comment is deleted, is absent, and thread 4 remains with
 * comment 5.
 */
export const azureDevOpsStage: ProviderStage = {
  connection: {
    provider: 'azureDevOps',
    domain: 'dev.azure.com',
    connectWith: 'token',
    accessToken: 'azure-secret',
    userId: '11',
    organizationName: 'acme',
  },
  hosts: Object.values(hosts),
  pathBefore: '',
  authorization: `Basic ${btoa(':azure-secret')}`,
  exchanges: {
    'reads a pull request': [azureDevOps(`GET ${pullRequest}`, { answer: orders })],
    'reads one that was merged from a fork': [
      azureDevOps(`GET ${pullRequest}`, {
        path: { number: 8 },
        answer: {
          ...orders,
          status: 'completed',
          createdBy: bob,
          lastMergeCommit: { commitId: 'c0ffee' },
          forkSource: { name: 'refs/heads/orders', repository: { remoteUrl: 'https://git.example/bob/models' } },
        },
      }),
    ],
    'opens a pull request': [
      azureDevOps(`POST ${repository}/pullrequests`, {
        body: {
          title: 'Add orders',
          description: 'All of them',
          sourceRefName: 'refs/heads/orders',
          targetRefName: 'refs/heads/main',
          reviewers: [],
        },
        answer: orders,
      }),
    ],
    'opens one with a reviewer': [
      azureDevOps(`POST ${repository}/pullrequests`, {
        body: {
          title: 'Add orders',
          description: '',
          sourceRefName: 'refs/heads/orders',
          targetRefName: 'refs/heads/main',
          reviewers: [{ id: '12', isRequired: true }],
        },
        answer: { ...orders, reviewers: [bob] },
      }),
    ],
    'finds the open ones between two branches': [
      azureDevOps(pullRequests, {
        query: {
          'searchCriteria.sourceRefName': 'refs/heads/orders',
          'searchCriteria.targetRefName': 'refs/heads/main',
          'searchCriteria.status': 'active',
        },
        answer: { value: [orders] },
      }),
    ],
    'lists pull requests by page': [
      azureDevOps(pullRequests, {
        query: { 'searchCriteria.creatorId': '11', 'searchCriteria.status': 'abandoned', $skip: 0, $top: 2 },
        answer: { value: [{ ...orders, status: 'abandoned' }, orders] },
      }),
    ],
    'counts the open ones': [
      azureDevOps(pullRequests, { query: { ...counted, 'searchCriteria.creatorId': '11' }, answer: { count: 1 } }),
      azureDevOps(pullRequests, { query: { ...counted, 'searchCriteria.reviewerId': '11' }, answer: { count: 2 } }),
      azureDevOps(pullRequests, { query: counted, answer: { count: 4 } }),
    ],
    'changes the title': [
      azureDevOps(change, {
        body: { title: 'Add all orders', description: 'All of them' },
        answer: { ...orders, title: 'Add all orders' },
      }),
    ],
    'closes a pull request': [
      azureDevOps(change, { body: { status: 'abandoned' }, answer: { ...orders, status: 'abandoned' } }),
    ],
    // Azure merges shortly after its answer.
    'merges a pull request': [
      azureDevOps(change, {
        body: {
          status: 'completed',
          completionOptions: { deleteSourceBranch: true, mergeStrategy: 'squash' },
          lastMergeSourceCommit: {},
        },
        answer: { ...orders, mergeStatus: 'queued' },
      }),
      azureDevOps(`GET ${pullRequest}`, { answer: { ...orders, status: 'completed' } }),
    ],
    'says that a merge was refused': [
      azureDevOps(change, {
        body: { status: 'completed', completionOptions: {}, lastMergeSourceCommit: {} },
        answer: { ...orders, mergeStatus: 'rejectedByPolicy', mergeFailureMessage: 'Not mergeable' },
      }),
    ],
    'offers the ways to merge that a repository allows': [
      azureDevOps(`GET ${repository}`, { answer: models }),
      azureDevOps('GET /{organization}/{project}/_apis/git/policy/configurations', {
        query: { repositoryId: 'm1', refName: 'refs/heads/main', policyType: mergePolicy },
        answer: { value: [{ isEnabled: true, settings: { allowSquash: true, allowNoFastForward: false } }] },
      }),
    ],
    'refuses whom the repository refuses': [
      azureDevOps(`GET ${repository}`, { answer: models }),
      azureDevOps('GET /{organization}/_apis/permissions/{namespace}/{permissions}', {
        path: { namespace: repositoryRights, permissions: 4 },
        query: { tokens: 'repoV2/s1/m1', alwaysAllowAdministrators: false },
        answer: { value: [false] },
      }),
    ],

    'tells the story of a pull request': [
      azureDevOps(`GET ${pullRequest}/threads`, {
        answer: {
          value: [
            { id: 3, comments: [{ id: 1, commentType: 'text', isDeleted: true }] },
            { id: 4, comments: [{ id: 5, commentType: 'text', author: ann, content: 'Well done' }] },
          ],
        },
      }),
    ],
    'comments on a pull request': [
      azureDevOps(`POST ${pullRequest}/threads`, {
        body: { comments: [{ content: 'Well done', commentType: 'text' }] },
      }),
    ],
    'changes a comment': [
      azureDevOps(`PATCH ${pullRequest}/threads/{thread}/comments/{comment}`, {
        path: { thread: 4, comment: 5 },
        body: { content: 'Better' },
        answer: { id: 5, content: 'Better' },
      }),
    ],
    'deletes a comment': [
      azureDevOps(`DELETE ${pullRequest}/threads/{thread}/comments/{comment}`, { path: { thread: 4, comment: 5 } }),
    ],
    'approves, and says why': [
      azureDevOps(`POST ${pullRequest}/threads`, {
        body: { comments: [{ content: 'Well done', commentType: 'text' }] },
      }),
      azureDevOps(`GET ${pullRequest}/reviewers`, { answer: { value: [bob, { ...ann, isRequired: true }] } }),
      azureDevOps(`PUT ${pullRequest}/reviewers/{reviewer}`, {
        path: { reviewer: 11 },
        body: { vote: 10, isRequired: true },
      }),
    ],

    'finds people who can review': [
      azureDevOps('POST /{organization}/_apis/graph/subjectquery', {
        body: { query: 'ann', subjectKind: ['User', 'Group'] },
        answer: { value: [{ descriptor: 'aad.1', principalName: 'ann', displayName: 'Ann' }] },
      }),
      azureDevOps('GET /{organization}/_apis/graph/storagekeys/{descriptor}', {
        path: { descriptor: 'aad.1' },
        answer: { value: '11' },
      }),
    ],
    'adds a reviewer to those that there are': [
      azureDevOps(`POST ${pullRequest}/reviewers`, { body: [{ id: '12', isRequired: true }] }),
      azureDevOps(`GET ${pullRequest}`, { answer: { ...orders, reviewers: [ann, bob] } }),
    ],
    'removes a reviewer': [azureDevOps(`DELETE ${pullRequest}/reviewers/{reviewer}`, { path: { reviewer: 12 } })],

    'lists repositories': [
      azureDevOps('GET /{organization}/_apis/git/repositories', {
        path: { organization: 'shop' },
        answer: { value: [models, { ...models, isDisabled: true }, { ...models, name: 'other' }] },
      }),
    ],
    'lists branches': [
      azureDevOps(`GET ${repository}/refs`, {
        query: { filter: 'heads' },
        answer: { value: [{ name: 'refs/heads/main' }, { name: 'refs/heads/orders/new' }] },
      }),
    ],
    'lists a folder, its folders first': [
      azureDevOps(items, {
        query: { scopePath: '/crm', recursionLevel: 'oneLevel', ...atBranch },
        answer: {
          value: [
            { path: '/crm', gitObjectType: 'tree' },
            { path: '/crm/a.json', gitObjectType: 'blob' },
            { path: '/crm/submodule', gitObjectType: 'commit' },
            { path: '/crm/old', gitObjectType: 'tree' },
          ],
        },
      }),
    ],
    'knows a missing file from a missing repository': [
      azureDevOps(items, { query: { ...model, path: '/crm/b.json', ...atBranch }, status: 404 }),
      azureDevOps(`GET ${repository}`, { answer: models }),
    ],
    'reads the latest version of a file': [
      azureDevOps(`GET ${repository}/commits`, {
        query: {
          'searchCriteria.itemPath': '/crm/ä b.json',
          'searchCriteria.itemVersion.versionType': 'branch',
          'searchCriteria.itemVersion.version': 'main',
          'searchCriteria.$top': 1,
        },
        answer: { value: [{ commitId: 'c1' }] },
      }),
      azureDevOps(items, {
        query: { path: '/crm/ä b.json', $format: 'json', includeContent: true, ...atCommit('c1') },
        answer: { content: '{"é":1}' },
      }),
    ],
    'commits a file': [
      azureDevOps(`GET ${repository}/refs`, {
        query: { filter: 'heads/main' },
        answer: {
          value: [
            { name: 'refs/heads/main2', objectId: 'c5' },
            { name: 'refs/heads/main', objectId: 'c9' },
          ],
        },
      }),
      azureDevOps(items, { query: { ...model, ...atCommit('c1') }, answer: { objectId: 'f1' } }),
      azureDevOps(items, { query: { ...model, ...atCommit('c9') }, answer: { objectId: 'f1' } }),
      azureDevOps(`POST ${repository}/pushes`, {
        body: push('{"é":1}'),
        answer: { commits: [{ commitId: 'c2' }] },
      }),
    ],
    'commits nothing over what somebody else has changed': [
      azureDevOps(`GET ${repository}/refs`, {
        query: { filter: 'heads/main' },
        answer: { value: [{ name: 'refs/heads/main', objectId: 'c9' }] },
      }),
      azureDevOps(items, { query: { ...model, ...atCommit('c1') }, answer: { objectId: 'f1' } }),
      azureDevOps(items, { query: { ...model, ...atCommit('c9') }, answer: { objectId: 'f2' } }),
    ],
    'creates a branch': [
      azureDevOps(`POST ${repository}/refs`, {
        body: [{ name: 'refs/heads/orders/new', oldObjectId: noCommit, newObjectId: 'c1' }],
        answer: { value: [{ success: true, newObjectId: 'c1' }] },
      }),
    ],
    'says that a branch is there already': [
      azureDevOps(`POST ${repository}/refs`, {
        body: [{ name: 'refs/heads/main', oldObjectId: noCommit, newObjectId: 'c1' }],
        answer: { value: [{ success: false, updateStatus: 'staleOldObjectId' }] },
      }),
    ],
    'knows what a repository was forked from': [
      azureDevOps(`GET ${repository}`, {
        query: { includeParent: true },
        answer: { ...models, isFork: true, parentRepository: { name: 'models', project: { name: 'upstream' } } },
      }),
      azureDevOps(`GET ${repository}`, {
        path: { project: 'upstream' },
        answer: {
          name: 'models',
          project: { name: 'upstream' },
          defaultBranch: 'refs/heads/main',
          remoteUrl: 'https://git.example/upstream/models.git',
          sshUrl: 'git@git.example:upstream/models.git',
        },
      }),
    ],
    'lists forks': [
      azureDevOps('GET /{organization}/_apis/projectcollections', { answer: { value: [{ id: 'k1' }] } }),
      azureDevOps(`GET ${repository}/forks/{collection}`, {
        path: { collection: 'k1' },
        answer: {
          value: [{ name: 'models', project: { name: 'bob' }, sshUrl: 'git@git.example:bob/models.git' }],
        },
      }),
    ],
  },
  answers: {
    'tells the story of a pull request': {
      reviewEvents: [{ event: 'thread', id: '4', comments: [{ id: '5', author: { username: 'ann' } }] }],
    },
  },
};
