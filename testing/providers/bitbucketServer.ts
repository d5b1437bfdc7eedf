/*
 * Plays Bitbucket Server for the shared cases, with the requests that the provider code is
 * expected to send and the answers to them. Much of the work lies in following up: lists are paged
 * with `start`, `limit` and `nextPageStart`, changes carry the version that was last seen, and the
 * merge commit has to be looked for in the activities. The samples are varied by spreading, and
 * the builder fills in the usual path. Where the server's project keys differ from the owners in
 * `behaviours`, the stage brings its own expected answers.
 */
import {
  pullRequest,
  pullRequests,
  repository,
  type ServerRoutes,
} from '../../main/git/providers/bitbucketServer/routes.ts';
import { exchangesOf } from '../servers/exchanges.ts';
import type { ProviderStage } from './behaviours.ts';

/**
 * Requests use the key as the application has it, 'shop', although the server answers with 'SHOP'.
 * An exchange's `path` replaces single values: { projectKey: 'UP' } means the repository 'models'
 * of that project. {commentId}, {userSlug} and {path} have no default and must be given.
 */
export const bitbucketServer = exchangesOf<ServerRoutes>({
  projectKey: 'shop',
  repositorySlug: 'models',
  pullRequestId: '7',
});

/**
 * `name` identifies a user in queries and bodies and becomes the `login`, while `slug` goes into
 * paths, as in the approval, which sets the status of the participant 'ann'.
 */
const ann = { name: 'ann', displayName: 'Ann', slug: 'ann' };
/**
 * Added as a reviewer by `name` in the body of a POST, but removed by `slug` in the path of a
 * DELETE. Neither sends the whole list, so ann isn't mentioned; after the addition, a GET fetches
 * the reviewers that are expected back.
 */
const bob = { name: 'bob', displayName: 'Bob', slug: 'bob' };
/**
 * Because `name` and `slug` differ, a mix-up shows: the slug is the expected repository name, and
 * 'Our Models' is what the permission search takes. That search also finds other repositories, so
 * the `id` decides: it gives 3 on the first page and 4, with the very same name, on the second.
 * Neither is 1, so access is refused. The list of repositories is requested without the search
 * text 'mod', so 'site' has to be dropped afterwards, and the archived one too.
 */
const models = { id: 1, slug: 'models', name: 'Our Models', project: { key: 'SHOP', name: 'Shop' } };
/**
 * A personal project, whose key starts with a tilde. The key, not the project's `name`, forms the
 * owner, so '~bob/models' is expected in the list of forks. The clone link is told by its `name`;
 * the one called 'http' has an https address.
 */
const fork = {
  id: 2,
  slug: 'models',
  project: { key: '~bob', name: 'bob' },
  links: {
    clone: [
      { href: 'https://git.example/scm/~bob/models.git', name: 'http' },
      { href: 'git@git.example:bob/models.git', name: 'ssh' },
    ],
  },
};
/**
 * `version` 3 has to come back with an update, a decline and a merge. A ref has a full `id`, which
 * requests use, and a short `displayId`. The search between branches asks only for the source, and
 * its first hit differs from `orders` in nothing but the target's `displayId` 'next', so the
 * filter on the target has to read that property.
 */
const orders = {
  id: 7,
  version: 3,
  title: 'Add orders',
  description: 'All of them',
  state: 'OPEN',
  fromRef: { id: 'refs/heads/orders', displayId: 'orders', repository: models },
  toRef: { id: 'refs/heads/main', displayId: 'main', repository: models },
  author: { user: ann },
  reviewers: [{ user: ann }],
} as const;
/**
 * The event is expected to have the comment's id 5, not the activity's 9. Changing or deleting
 * sends version 1, which comes from the application's request; after the change the server answers
 * with version 2.
 */
const comment = { id: 5, version: 1, text: 'Well done', author: ann };
/**
 * The pull request itself doesn't name its merge commit, so it is looked up here, page by page.
 * For number 8 the first page has only a comment and `nextPageStart` 100; the second, from 100,
 * has the 'MERGED' entry with 'c0ffee'. The story uses the same route with the application's page
 * size: page 1 with 2 elements starts at 0.
 */
const activities = `GET ${pullRequest}/activities` as const;
/**
 * Shared by the three counts. On its own it covers all open pull requests of the repository, 4;
 * with a user and a role it covers those that ann wrote, 1, or reviews, 2. The two flags are texts
 * here, unlike the booleans in the folder's query.
 */
const counted = { state: 'OPEN', start: 0, limit: 26, withAttributes: 'false', withProperties: 'false' };
/** Creates an answer that only has the number of entries, which is at most the requested limit. */
const listOf = (count: number) => ({ size: count, isLastPage: true, values: [] });

/**
 * The same status 409 has to end in three different errors, depending on the operation: a refused
 * merge, a conflict on a file and a branch that exists. Decline and merge give the version twice,
 * as the text '3' in the query and the number 3 in the body. Deleting the source branch is a
 * request of its own after the merge, and the pull request is then read again. Only the file
 * 'old/b.json' tells of the folder 'old', so that entry comes from the first path component.
 */
export const bitbucketServerStage: ProviderStage = {
  connection: { provider: 'bitbucketServer', connectWith: 'token', accessToken: 'BBDC-secret', username: 'ann' },
  pathBefore: '/base/rest',
  authorization: 'Bearer BBDC-secret',
  exchanges: {
    'reads a pull request': [bitbucketServer(`GET ${pullRequest}`, { answer: orders })],
    'reads one that was merged from a fork': [
      bitbucketServer(`GET ${pullRequest}`, {
        path: { pullRequestId: 8 },
        answer: { ...orders, id: 8, state: 'MERGED', fromRef: { ...orders.fromRef, repository: fork } },
      }),
      bitbucketServer(activities, {
        path: { pullRequestId: 8 },
        query: { start: 0, limit: 100 },
        answer: { values: [{ action: 'COMMENTED', comment }], isLastPage: false, nextPageStart: 100 },
      }),
      bitbucketServer(activities, {
        path: { pullRequestId: 8 },
        query: { start: 100, limit: 100 },
        answer: { values: [{ action: 'MERGED', commit: { id: 'c0ffee' } }], isLastPage: true },
      }),
    ],
    'opens a pull request': [
      bitbucketServer(`POST ${pullRequests}`, {
        body: {
          title: 'Add orders',
          description: 'All of them',
          toRef: { id: 'refs/heads/main' },
          fromRef: { id: 'refs/heads/orders', repository: { slug: 'models', project: { key: 'shop' } } },
        },
        answer: orders,
      }),
    ],
    'opens one with a reviewer': [
      bitbucketServer(`POST ${pullRequests}`, {
        body: {
          title: 'Add orders',
          description: '',
          toRef: { id: 'refs/heads/main' },
          fromRef: { id: 'refs/heads/orders', repository: { slug: 'models', project: { key: 'shop' } } },
        },
        answer: { ...orders, reviewers: [] },
      }),
    ],
    'finds the open ones between two branches': [
      bitbucketServer(`GET ${pullRequests}`, {
        query: { state: 'OPEN', direction: 'OUTGOING', at: 'refs/heads/orders', limit: 100 },
        answer: { values: [{ ...orders, toRef: { ...orders.toRef, displayId: 'next' } }, orders] },
      }),
    ],
    'lists pull requests by page': [
      bitbucketServer(`GET ${pullRequests}`, {
        query: { 'username.1': 'ann', 'role.1': 'AUTHOR', state: 'DECLINED', order: 'OLDEST', start: 0, limit: 1 },
        answer: { values: [{ ...orders, state: 'DECLINED' }], isLastPage: false, nextPageStart: 1 },
      }),
    ],
    'counts the open ones': [
      bitbucketServer(`GET ${pullRequests}`, {
        query: { ...counted, 'username.1': 'ann', 'role.1': 'AUTHOR' },
        answer: listOf(1),
      }),
      bitbucketServer(`GET ${pullRequests}`, {
        query: { ...counted, 'username.1': 'ann', 'role.1': 'REVIEWER' },
        answer: listOf(2),
      }),
      bitbucketServer(`GET ${pullRequests}`, { query: counted, answer: listOf(4) }),
    ],
    'changes the title': [
      bitbucketServer(`GET ${pullRequest}`, { answer: orders }),
      bitbucketServer(`PUT ${pullRequest}`, {
        body: {
          title: 'Add all orders',
          description: 'All of them',
          version: 3,
          reviewers: [{ user: { name: 'ann' } }],
        },
        answer: { ...orders, title: 'Add all orders' },
      }),
    ],
    'closes a pull request': [
      bitbucketServer(`POST ${pullRequest}/decline`, {
        query: { version: '3' },
        body: { version: 3 },
        answer: { ...orders, state: 'DECLINED' },
      }),
    ],
    'merges a pull request': [
      bitbucketServer(`POST ${pullRequest}/merge`, {
        query: { version: '3' },
        body: { strategyId: 'squash', version: 3 },
        answer: { ...orders, state: 'MERGED' },
      }),
      bitbucketServer('DELETE /branch-utils/latest/projects/{projectKey}/repos/{repositorySlug}/branches', {
        body: { name: 'refs/heads/orders', dryRun: false },
        status: 204,
      }),
      bitbucketServer(`GET ${pullRequest}`, { answer: { ...orders, state: 'MERGED' } }),
      bitbucketServer(activities, {
        query: { start: 0, limit: 100 },
        answer: { values: [{ action: 'MERGED', commit: { id: 'c0ffee' } }] },
      }),
    ],
    'says that a merge was refused': [
      bitbucketServer(`POST ${pullRequest}/merge`, {
        query: { version: '3' },
        body: { version: 3 },
        status: 409,
        raw: { errors: [{ context: null, message: 'Not mergeable', exceptionName: 'VetoedException' }] },
      }),
    ],
    'offers the ways to merge that a repository allows': [
      bitbucketServer(`GET ${repository}/settings/pull-requests`, {
        answer: {
          mergeConfig: {
            defaultStrategy: { id: 'squash' },
            strategies: [
              { id: 'no-ff', enabled: false },
              { id: 'squash', enabled: true },
            ],
          },
        },
      }),
    ],
    'refuses whom the repository refuses': [
      bitbucketServer(`GET ${repository}`, { answer: models }),
      bitbucketServer('GET /api/latest/repos', {
        query: { name: 'Our Models', permission: 'REPO_WRITE', start: 0, limit: 100 },
        answer: { values: [{ id: 3, name: 'Our Models too' }], isLastPage: false, nextPageStart: 100 },
      }),
      bitbucketServer('GET /api/latest/repos', {
        query: { name: 'Our Models', permission: 'REPO_WRITE', start: 100, limit: 100 },
        answer: { values: [{ id: 4, name: 'Our Models' }], isLastPage: true },
      }),
    ],

    'tells the story of a pull request': [
      bitbucketServer(activities, {
        query: { limit: 2, start: 0 },
        answer: {
          values: [{ id: 9, action: 'COMMENTED', user: ann, comment }, { action: 'DELETED' }],
          isLastPage: true,
        },
      }),
    ],
    'comments on a pull request': [
      bitbucketServer(`POST ${pullRequest}/comments`, { body: { text: 'Well done' }, status: 201, answer: comment }),
    ],
    'changes a comment': [
      bitbucketServer(`PUT ${pullRequest}/comments/{commentId}`, {
        path: { commentId: 5 },
        body: { text: 'Better', version: 1 },
        answer: { ...comment, text: 'Better', version: 2 },
      }),
    ],
    'deletes a comment': [
      bitbucketServer(`DELETE ${pullRequest}/comments/{commentId}`, {
        path: { commentId: 5 },
        query: { version: '1' },
        status: 204,
      }),
    ],
    'approves, and says why': [
      bitbucketServer(`POST ${pullRequest}/comments`, { body: { text: 'Well done' }, status: 201 }),
      bitbucketServer(`PUT ${pullRequest}/participants/{userSlug}`, {
        path: { userSlug: 'ann' },
        body: { status: 'APPROVED' },
      }),
    ],

    'finds people who can review': [
      bitbucketServer('GET /api/latest/users', {
        query: {
          permission: 'REPO_WRITE',
          'permission.projectKey': 'shop',
          'permission.repositorySlug': 'models',
          filter: 'ann',
          limit: 20,
          start: 0,
        },
        answer: { values: [ann], isLastPage: true },
      }),
    ],
    'adds a reviewer to those that there are': [
      bitbucketServer(`POST ${pullRequest}/participants`, { body: { user: { name: 'bob' }, role: 'REVIEWER' } }),
      bitbucketServer(`GET ${pullRequest}`, { answer: { ...orders, reviewers: [{ user: ann }, { user: bob }] } }),
    ],
    'removes a reviewer': [
      bitbucketServer(`DELETE ${pullRequest}/participants/{userSlug}`, { path: { userSlug: 'bob' }, status: 204 }),
    ],

    'lists repositories': [
      bitbucketServer('GET /api/latest/projects/{projectKey}/repos', {
        query: { start: 0, limit: 1000 },
        answer: {
          values: [
            models,
            { ...models, slug: 'models-2019', archived: true },
            { ...models, slug: 'site', name: 'Site' },
          ],
          isLastPage: true,
        },
      }),
    ],
    'lists branches': [
      bitbucketServer(`GET ${repository}/branches`, {
        query: { start: 0, limit: 1000, orderBy: 'MODIFICATION' },
        answer: { values: [{ displayId: 'orders/new' }, { displayId: 'main' }], isLastPage: true },
      }),
      bitbucketServer(`GET ${repository}/default-branch`, { answer: { displayId: 'main' } }),
    ],
    'lists a folder, its folders first': [
      bitbucketServer(`GET ${repository}/browse/{path}`, {
        path: { path: 'crm' },
        query: { start: 0, limit: 1000, at: 'main', blame: true, noContent: true },
        answer: {
          children: {
            values: [
              { path: { components: ['a.json'] }, type: 'FILE' },
              { path: { components: ['submodule'] }, type: 'SUBMODULE' },
              { path: { components: ['old', 'b.json'] }, type: 'FILE' },
            ],
            isLastPage: true,
          },
        },
      }),
    ],
    'knows a missing file from a missing repository': [
      bitbucketServer(`HEAD ${repository}/browse/{path}`, {
        path: { path: ['crm', 'b.json'] },
        query: { at: 'main', limit: 1 },
        status: 404,
      }),
      bitbucketServer(`HEAD ${repository}`),
    ],
    'reads the latest version of a file': [
      bitbucketServer(`GET ${repository}/commits`, {
        query: { until: 'main', path: 'crm/ä b.json', limit: 1 },
        answer: { values: [{ id: 'c1' }] },
      }),
      bitbucketServer(`GET ${repository}/raw/{path}`, {
        path: { path: ['crm', 'ä b.json'] },
        query: { at: 'c1' },
        raw: '{"é":1}',
      }),
    ],
    'commits a file': [
      bitbucketServer(`PUT ${repository}/browse/{path}`, {
        path: { path: ['crm', 'a.json'] },
        form: { content: '{"é":1}', message: 'Orders', branch: 'main', sourceCommitId: 'c1' },
        answer: { id: 'c2' },
      }),
    ],
    'commits nothing over what somebody else has changed': [
      bitbucketServer(`PUT ${repository}/browse/{path}`, {
        path: { path: ['crm', 'a.json'] },
        form: { content: '{}', message: 'Orders', branch: 'main', sourceCommitId: 'c1' },
        status: 409,
        raw: { errors: [{ message: 'The file has changed since.' }] },
      }),
    ],
    'creates a branch': [
      bitbucketServer(`POST ${repository}/branches`, {
        body: { name: 'orders/new', startPoint: 'c1' },
        answer: { displayId: 'orders/new', latestCommit: 'c1' },
      }),
    ],
    'says that a branch is there already': [
      bitbucketServer(`POST ${repository}/branches`, {
        body: { name: 'main', startPoint: 'c1' },
        status: 409,
        raw: { errors: [{ message: 'Branch "main" already exists.' }] },
      }),
    ],
    'knows what a repository was forked from': [
      bitbucketServer(`GET ${repository}`, {
        answer: {
          ...models,
          origin: {
            id: 3,
            slug: 'models',
            project: { key: 'UP', name: 'upstream' },
            links: {
              clone: [
                { href: 'https://git.example/upstream/models.git', name: 'http' },
                { href: 'git@git.example:upstream/models.git', name: 'ssh' },
              ],
            },
          },
        },
      }),
      // Older servers only have this route.
      bitbucketServer(`GET ${repository}/default-branch`, { path: { projectKey: 'UP' }, status: 404 }),
      bitbucketServer(`GET ${repository}/branches/default`, {
        path: { projectKey: 'UP' },
        answer: { displayId: 'main' },
      }),
    ],
    'lists forks': [
      bitbucketServer(`GET ${repository}/forks`, {
        query: { start: 0, limit: 10 },
        answer: { values: [fork], isLastPage: true },
      }),
    ],
  },
  answers: {
    'lists repositories': { list: [{ name: 'models', ownerName: 'SHOP' }] },
    'lists forks': {
      childForks: [{ nameWithOwner: '~bob/models', sshUrl: 'git@git.example:bob/models.git' }],
    },
  },
};
