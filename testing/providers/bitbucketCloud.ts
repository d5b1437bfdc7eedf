/*
 * Plays Bitbucket Cloud for the shared cases: under each case name it lists the requests that the
 * provider code is expected to send and the answers that it gets. The samples at the top have the
 * API's own shape and are varied by spreading, while the builder fills in the usual workspace,
 * repository and pull request. Within a case, data flows from one exchange to the next: a hash,
 * page token or reviewer in an answer comes back in a later request, so such values have to be
 * changed in both places.
 */
import {
  pullRequest,
  pullRequests,
  repository,
  type CloudRoutes,
} from '../../main/git/providers/bitbucketCloud/routes.ts';
import { exchangesOf } from '../servers/exchanges.ts';
import type { ProviderStage } from './behaviours.ts';

/**
 * Binds the placeholders of the routes to shop/models and pull request 7. An exchange's `path`
 * replaces only what it names: with { workspace: 'bob' }, `repo_slug` is still 'models'.
 * Placeholders without a default, such as {commit} and {comment_id}, have to be given by the
 * exchange.
 */
export const bitbucketCloud = exchangesOf<CloudRoutes>({
  workspace: 'shop',
  repo_slug: 'models',
  pull_request_id: '7',
});

/**
 * `uuid` is the identity: it equals the connection's `userId`, appears in the filter
 * author.uuid="11" and is the only property sent for a reviewer. `nickname` becomes the
 * application's `login`.
 */
const ann = { uuid: '11', nickname: 'ann', display_name: 'Ann' };
/**
 * Comes first in the list of members although the search is for 'ann'. That request carries no
 * search text, so the provider code has to drop this one itself.
 */
const bob = { uuid: '12', nickname: 'bob', display_name: 'Bob' };
/**
 * Source and destination of `orders` share it, which is why the expected `sourceBranchOwner` is
 * empty. With 'bob/models' as the source, the owner has to contain 'bob'.
 */
const models = { full_name: 'shop/models' };
/**
 * `state` is mapped: 'OPEN' is expected as 'open', and both 'DECLINED' and 'SUPERSEDED' as
 * 'closed'. The description is read from `summary.raw`, though it is sent as `description`.
 */
const orders = {
  id: 7,
  title: 'Add orders',
  summary: { raw: 'All of them' },
  state: 'OPEN',
  author: ann,
  source: { branch: { name: 'orders' }, repository: models },
  destination: { branch: { name: 'main' }, repository: models },
  reviewers: [ann],
  close_source_branch: true,
} as const;
/**
 * The number 5 is expected as the text '5' in the event. In the story of the pull request, the
 * `update` entry beside it adds no event, and the 404 for the commits must not make the operation
 * fail.
 */
const comment = { id: 5, content: { raw: 'Well done' }, user: ann, created_on: '2026-03-31T14:05:00Z' };
/**
 * What an update sends back from the pull request that was just read, so these values must equal
 * those in `orders`. A changed property has to follow the spread, as the new title does. Reviewers
 * go out as a complete list: 11 and 12 after bob joins ann.
 */
const own = { title: 'Add orders', description: 'All of them', close_source_branch: true };
/**
 * Asks for just the newest commit on main. With a `path` it is the newest that touched that file,
 * and with `exclude: 'c1'` as well, one that c1 doesn't contain yet. An empty list then lets the
 * commit go ahead, while 'c5' means a conflict, and no POST follows.
 */
const latest = { include: 'main', pagelen: 1 };
/**
 * Serves for listing and, with a filter on the exact name, for looking up one branch: its merge
 * strategies, its head or whether it exists. For 'orders/new' the lookup finds nothing and the
 * POST follows; for 'main' it already leads to the error.
 */
const branches = `GET ${repository}/refs/branches` as const;
/**
 * Resolves the branch to a hash before files are read, so that both pages of a folder come from
 * the same commit, c9, even if main moves on.
 */
const commits = `GET ${repository}/commits` as const;
/**
 * Has no method because both GET and HEAD use it. A folder's second request takes `page` from the
 * `next` link of the first, and 'old' arrives only there, so folders can be put first only after
 * both pages are read. The submodule is to be left out. A file's 404 counts as a missing file
 * because HEAD on the repository then succeeds.
 */
const files = `${repository}/src/{commit}/{path}` as const;

/**
 * Counting asks for `pagelen` 0 and needs just `size`. The commit case shows how two parents meet:
 * the application knows c1, the branch is at c9 and nothing touched the file in between, so the
 * POST names c9 as the parent, and the new hash c2 is the end of the `location` header. Merging
 * takes no second request for the source branch, as `close_source_branch` goes with it. The search
 * between branches finds two pull requests, of which the one from bob's fork must be dropped.
 */
export const bitbucketCloudStage: ProviderStage = {
  connection: {
    provider: 'bitbucketCloud',
    domain: 'bitbucket.org',
    connectWith: 'token',
    email: 'ann@shop.example',
    accessToken: 'ATATT-secret',
    userId: '11',
  },
  hosts: ['https://api.bitbucket.org'],
  pathBefore: '/2.0',
  authorization: `Basic ${btoa('ann@shop.example:ATATT-secret')}`,
  exchanges: {
    'reads a pull request': [bitbucketCloud(`GET ${pullRequest}`, { answer: orders })],
    'reads one that was merged from a fork': [
      bitbucketCloud(`GET ${pullRequest}`, {
        path: { pull_request_id: 8 },
        answer: {
          ...orders,
          id: 8,
          state: 'MERGED',
          merge_commit: { hash: 'c0ffee' },
          source: { branch: { name: 'orders' }, repository: { full_name: 'bob/models' } },
        },
      }),
      bitbucketCloud(`GET ${repository}`, { path: { workspace: 'bob' }, answer: { full_name: 'bob/models' } }),
    ],
    'opens a pull request': [
      bitbucketCloud(`POST ${pullRequests}`, {
        body: {
          title: 'Add orders',
          description: 'All of them',
          source: { branch: { name: 'orders' }, repository: { full_name: 'shop/models' } },
          destination: { branch: { name: 'main' } },
        },
        answer: orders,
      }),
    ],
    'opens one with a reviewer': [
      bitbucketCloud(`POST ${pullRequests}`, {
        body: {
          title: 'Add orders',
          description: '',
          source: { branch: { name: 'orders' }, repository: { full_name: 'shop/models' } },
          destination: { branch: { name: 'main' } },
        },
        answer: { ...orders, reviewers: [] },
      }),
    ],
    'finds the open ones between two branches': [
      bitbucketCloud(`GET ${pullRequests}`, {
        query: { q: 'source.branch.name="orders" AND destination.branch.name="main" AND state="OPEN"' },
        answer: {
          values: [{ ...orders, source: { ...orders.source, repository: { full_name: 'bob/models' } } }, orders],
        },
      }),
    ],
    'lists pull requests by page': [
      bitbucketCloud(`GET ${pullRequests}`, {
        query: {
          q: '(state="DECLINED" OR state="SUPERSEDED") AND author.uuid="11"',
          sort: 'created_on',
          pagelen: 1,
          page: 1,
        },
        answer: { values: [{ ...orders, state: 'SUPERSEDED' }], next: 'https://api.bitbucket.org/2.0/any?page=2' },
      }),
    ],
    'counts the open ones': [
      bitbucketCloud(`GET ${pullRequests}`, {
        query: { q: 'state="OPEN" AND author.uuid="11"', pagelen: 0 },
        answer: { size: 1 },
      }),
      bitbucketCloud(`GET ${pullRequests}`, {
        query: { q: 'state="OPEN" AND reviewers.uuid="11"', pagelen: 0 },
        answer: { size: 2 },
      }),
      bitbucketCloud(`GET ${pullRequests}`, { query: { q: 'state="OPEN"', pagelen: 0 }, answer: { size: 4 } }),
    ],
    'changes the title': [
      bitbucketCloud(`GET ${pullRequest}`, { answer: orders }),
      bitbucketCloud(`PUT ${pullRequest}`, {
        body: { ...own, title: 'Add all orders', reviewers: [{ uuid: '11' }] },
        answer: { ...orders, title: 'Add all orders' },
      }),
    ],
    'closes a pull request': [
      bitbucketCloud(`POST ${pullRequest}/decline`, { answer: { ...orders, state: 'DECLINED' } }),
    ],
    'merges a pull request': [
      bitbucketCloud(`POST ${pullRequest}/merge`, {
        body: { merge_strategy: 'squash', close_source_branch: true },
        answer: { ...orders, state: 'MERGED' },
      }),
    ],
    'says that a merge was refused': [
      bitbucketCloud(`POST ${pullRequest}/merge`, {
        body: {},
        status: 400,
        raw: { type: 'error', error: { message: 'Not mergeable' } },
      }),
    ],
    'offers the ways to merge that a repository allows': [
      bitbucketCloud(branches, {
        query: { q: 'name="main"' },
        answer: { values: [{ name: 'main', default_merge_strategy: 'squash', merge_strategies: ['squash'] }] },
      }),
    ],
    'refuses whom the repository refuses': [
      bitbucketCloud('GET /repositories/{workspace}', {
        query: { role: 'contributor', q: 'full_name="shop/models"' },
        answer: { values: [] },
      }),
    ],

    'tells the story of a pull request': [
      bitbucketCloud(`GET ${pullRequest}/activity`, {
        query: { pagelen: 50 },
        answer: { values: [{ comment }, { update: { date: '2026-03-31T14:00:00Z' } }] },
      }),
      bitbucketCloud(`GET ${pullRequest}/commits`, { query: { pagelen: 100 }, status: 404 }),
    ],
    'comments on a pull request': [
      bitbucketCloud(`POST ${pullRequest}/comments`, { body: { content: { raw: 'Well done' } }, status: 201 }),
    ],
    'changes a comment': [
      bitbucketCloud(`PUT ${pullRequest}/comments/{comment_id}`, {
        path: { comment_id: 5 },
        body: { content: { raw: 'Better' } },
        answer: { ...comment, content: { raw: 'Better' } },
      }),
    ],
    'deletes a comment': [
      bitbucketCloud(`DELETE ${pullRequest}/comments/{comment_id}`, { path: { comment_id: 5 }, status: 204 }),
    ],
    'approves, and says why': [
      bitbucketCloud(`POST ${pullRequest}/comments`, { body: { content: { raw: 'Well done' } }, status: 201 }),
      bitbucketCloud(`POST ${pullRequest}/approve`),
    ],

    'finds people who can review': [
      bitbucketCloud('GET /workspaces/{workspace}/members', {
        query: { pagelen: 100 },
        answer: { values: [{ user: bob }, { user: ann }] },
      }),
    ],
    'adds a reviewer to those that there are': [
      bitbucketCloud(`GET ${pullRequest}`, { answer: orders }),
      bitbucketCloud(`PUT ${pullRequest}`, {
        body: { ...own, reviewers: [{ uuid: '11' }, { uuid: '12' }] },
        answer: { ...orders, reviewers: [ann, bob] },
      }),
    ],
    'removes a reviewer': [
      bitbucketCloud(`GET ${pullRequest}`, { answer: { ...orders, reviewers: [ann, bob] } }),
      bitbucketCloud(`PUT ${pullRequest}`, { body: { ...own, reviewers: [{ uuid: '11' }] }, answer: orders }),
    ],

    'lists repositories': [
      bitbucketCloud('GET /repositories/{workspace}', {
        query: { pagelen: 100, sort: 'name', q: 'name~"mod"' },
        answer: { values: [{ name: 'Our Models', full_name: 'shop/models', mainbranch: { name: 'main' } }] },
      }),
    ],
    'lists branches': [
      bitbucketCloud(branches, {
        query: { pagelen: 100, sort: 'name' },
        answer: { values: [{ name: 'main' }, { name: 'orders/new' }] },
      }),
    ],
    'lists a folder, its folders first': [
      bitbucketCloud(commits, { query: latest, answer: { values: [{ hash: 'c9' }] } }),
      bitbucketCloud(`GET ${files}`, {
        path: { commit: 'c9', path: 'crm' },
        query: { pagelen: 100, sort: 'type' },
        answer: {
          values: [
            { type: 'commit_file', path: 'crm/a.json', attributes: [] },
            { type: 'commit_file', path: 'crm/submodule', attributes: ['subrepository'] },
          ],
          next: 'https://api.bitbucket.org/2.0/any?pagelen=100&page=Kx7',
        },
      }),
      bitbucketCloud(`GET ${files}`, {
        path: { commit: 'c9', path: 'crm' },
        query: { pagelen: 100, page: 'Kx7' },
        answer: { values: [{ type: 'commit_directory', path: 'crm/old' }] },
      }),
    ],
    'knows a missing file from a missing repository': [
      bitbucketCloud(commits, { query: latest, answer: { values: [{ hash: 'c9' }] } }),
      bitbucketCloud(`HEAD ${files}`, {
        path: { commit: 'c9', path: ['crm', 'b.json'] },
        query: { format: 'meta' },
        status: 404,
      }),
      bitbucketCloud(`HEAD ${repository}`),
    ],
    'reads the latest version of a file': [
      bitbucketCloud(commits, { query: { ...latest, path: 'crm/ä b.json' }, answer: { values: [{ hash: 'c1' }] } }),
      bitbucketCloud(`GET ${files}`, { path: { commit: 'c1', path: ['crm', 'ä b.json'] }, raw: '{"é":1}' }),
    ],
    'commits a file': [
      bitbucketCloud(branches, { query: { q: 'name="main"' }, answer: { values: [{ target: { hash: 'c9' } }] } }),
      bitbucketCloud(commits, { query: { ...latest, exclude: 'c1', path: 'crm/a.json' }, answer: { values: [] } }),
      bitbucketCloud(`POST ${repository}/src`, {
        form: { branch: 'main', message: 'Orders', '/crm/a.json': '{"é":1}', parents: 'c9' },
        status: 201,
        headers: { location: 'https://api.bitbucket.org/2.0/repositories/shop/models/commit/c2' },
      }),
    ],
    'commits nothing over what somebody else has changed': [
      bitbucketCloud(branches, { query: { q: 'name="main"' }, answer: { values: [{ target: { hash: 'c9' } }] } }),
      bitbucketCloud(commits, {
        query: { ...latest, exclude: 'c1', path: 'crm/a.json' },
        answer: { values: [{ hash: 'c5' }] },
      }),
    ],
    'creates a branch': [
      bitbucketCloud(branches, { query: { q: 'name="orders/new"' }, answer: { values: [] } }),
      bitbucketCloud(`POST ${repository}/refs/branches`, {
        body: { name: 'orders/new', target: { hash: 'c1' } },
        status: 201,
      }),
    ],
    'says that a branch is there already': [
      bitbucketCloud(branches, { query: { q: 'name="main"' }, answer: { values: [{ name: 'main' }] } }),
    ],
    'knows what a repository was forked from': [
      bitbucketCloud(`GET ${repository}`, { answer: { ...models, parent: { full_name: 'upstream/models' } } }),
      bitbucketCloud(`GET ${repository}`, {
        path: { workspace: 'upstream' },
        answer: {
          full_name: 'upstream/models',
          mainbranch: { name: 'main' },
          links: {
            clone: [
              { name: 'https', href: 'https://git.example/upstream/models.git' },
              { name: 'ssh', href: 'git@git.example:upstream/models.git' },
            ],
          },
        },
      }),
    ],
    'lists forks': [
      bitbucketCloud(`GET ${repository}/forks`, {
        query: { page: 1, pagelen: 10 },
        answer: {
          values: [
            { full_name: 'bob/models', links: { clone: [{ name: 'ssh', href: 'git@git.example:bob/models.git' }] } },
          ],
        },
      }),
    ],
  },
};
