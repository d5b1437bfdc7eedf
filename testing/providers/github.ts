/*
 * Describes, for each behaviour in a table, the requests that GitHub should receive and the
 * answers it gives back. REST exchanges are built with `github`, which takes its types from
 * `GithubRoutes` and carries a fixed answer. GraphQL exchanges are built with `askGraphql`, which
 * runs the received query against GitHub's schema, with plain objects as the data. Both kinds tell
 * of the same repository and largely the same pull request, once in REST's snake case and once in
 * GraphQL's camel case, so a change to one usually needs its counterpart.
 */
import { schema } from '@octokit/graphql-schema';
import { buildSchema, graphql } from 'graphql';
import type { GithubRoutes } from '../../main/git/providers/github/api.ts';
import { exchangesOf, type Exchange } from '../servers/exchanges.ts';
import type { ProviderStage } from './behaviours.ts';

/**
 * The pull request has the same number under two names, because GitHub serves the timeline and the
 * comments of a pull request under its issue routes. Exchanges that need another value, such as
 * `pull_number` 8 or a `comment_id`, give it in their own `path`.
 */
export const github = exchangesOf<GithubRoutes>({ owner: 'shop', repo: 'models', pull_number: '7', issue_number: '7' });

/**
 * Shares her login with the username of the connection below, so she is author, requested reviewer
 * and connected user at once. `person` is her GraphQL counterpart.
 */
const ann = { login: 'ann', name: 'Ann', avatar_url: 'https://git.example/ann.png' };
const bob = { login: 'bob', name: 'Bob', avatar_url: 'https://git.example/bob.png' };
/**
 * Head and base both have repository id 1, so this comes from a branch of the same repository.
 * `merge_commit_sha` is filled although `merged_at` is null, as GitHub does for the trial merge of
 * an open pull request: only `merged_at` tells whether it was merged.
 */
const orders = {
  html_url: 'https://git.example/shop/models/pull/7',
  number: 7,
  title: 'Add orders',
  body: 'All of them',
  state: 'open',
  user: ann,
  head: { ref: 'orders', repo: { id: 1 }, user: { login: 'shop' } },
  base: { ref: 'main', repo: { id: 1 } },
  merged_at: null,
  merge_commit_sha: 'a test merge',
  requested_reviewers: [ann],
  assignees: [],
} as const;
/**
 * Differs from `orders` in its head repository, id 2 against the base's id 1 that the spread
 * keeps. The spread is shallow, so `head` has to be given whole. The state is "closed" because
 * REST has no state for merged ones. The merge exchanges reuse this with number 7.
 */
const fromFork = {
  ...orders,
  number: 8,
  state: 'closed',
  head: { ref: 'orders', repo: { id: 2, ssh_url: 'git@git.example:bob/models.git' }, user: { login: 'bob' } },
  merged_at: '2026-03-31T14:05:00Z',
  merge_commit_sha: 'c0ffee',
} as const;

interface GraphqlRequest {
  readonly query: string;
  /**
   * Values by name, without the `$`. They stay unknown here because graphql checks them against
   * the types that the query declares.
   */
  readonly variables: Record<string, unknown>;
}

/** Answers with GitHub's real schema, so that invalid queries fail and answers have the right shape. */
export const answerGraphql = (data: object, { query, variables }: GraphqlRequest): Promise<object> =>
  graphql({
    schema: (builtSchema ??= buildSchema(schema.idl)),
    source: query,
    variableValues: variables,
    rootValue: data,
  });

/**
 * Computes its answer from the request instead of holding a fixed one, and expects no particular
 * body, so a query may be reworded as long as the schema and the data can answer it. The status is
 * 200 even for an invalid query, since graphql then resolves to an object with `errors`. The line
 * is written in full because this path lies beside `/base/api/v3`, not below it.
 */
export const askGraphql = (data: object): Exchange => ({
  asked: { line: 'POST /base/api/graphql' },
  status: 200,
  headers: {},
  answer: (body: unknown) => answerGraphql(data, body as GraphqlRequest),
});
/**
 * Built at the first GraphQL answer and then kept, since parsing the whole schema is slow. It may
 * stand below `answerGraphql` because that function reads it only when called: a call while the
 * module is still loading, before this line, would throw.
 */
let builtSchema: ReturnType<typeof buildSchema> | undefined;

/**
 * Keyed by the exact search text, so a changed word or order finds nothing. `issueCount` may not
 * be null in the schema, so an unlisted text ends in an error, not in zero. The four numbers
 * differ, which makes swapped counts visible.
 */
const counts: Readonly<Record<string, number>> = {
  'repo:shop/models type:pr state:open author:@me': 1,
  'repo:shop/models type:pr state:open assignee:@me': 0,
  'repo:shop/models type:pr state:open user-review-requested:@me': 2,
  'repo:shop/models type:pr state:open': 4,
};
/**
 * The first of several pages: there is a next one but no previous one. The two cursors differ, so
 * mixing them up shows.
 */
const page = { startCursor: 'first', endCursor: 'last', hasNextPage: true, hasPreviousPage: false };
/**
 * `__typename` is required wherever the schema has a union or an interface, as for authors and
 * reviewers: with plain objects, graphql has nothing else to tell the type by.
 */
const person = { __typename: 'User', login: 'ann', name: 'Ann', avatarUrl: 'https://git.example/ann.png' };
/**
 * The state is in capitals, as GraphQL's enum demands, unlike "closed" in REST. The second review
 * request is for a team, which has no login, so code that reads reviewers has to cope with more
 * than users.
 */
const found = {
  __typename: 'PullRequest',
  url: 'https://git.example/shop/models/pull/7',
  number: 7,
  title: 'Add orders',
  body: 'All of them',
  state: 'CLOSED',
  headRefName: 'orders',
  baseRefName: 'main',
  createdAt: '2026-03-31T14:05:00Z',
  updatedAt: '2026-03-31T14:05:00Z',
  isCrossRepository: false,
  author: person,
  assignees: { nodes: [] },
  reviewRequests: { nodes: [{ requestedReviewer: person }, { requestedReviewer: { __typename: 'Team' } }] },
};
/**
 * Graphql calls a function in the data with the arguments of its field. One exact text gets a page
 * with a single result, and others get only a count: "repo:shop/models type:pr state:open" gives
 * 4. Neither answer has the fields of the other.
 */
const search = ({ query }: { readonly query: string }) =>
  query === 'repo:shop/models type:pr state:closed is:unmerged author:@me sort:created-asc'
    ? { edges: [{ cursor: 'first', node: found }], pageInfo: page }
    : { issueCount: counts[query] };

const repositoryNamed = (name: string, forks: readonly object[] = []) => ({
  nameWithOwner: name,
  url: `https://git.example/${name}`,
  sshUrl: `git@git.example:${name}.git`,
  forks: { nodes: forks },
});

/**
 * Serves folders and files alike: a folder's answer is an array of entries, a file's is one object
 * with its content in base64.
 */
const content = 'GET /repos/{owner}/{repo}/contents/{path}';
/**
 * The `sha` in the body names the version being replaced. Both exchanges below send "f1": one is
 * accepted and returns "f2", the other gets 409 because the file has changed since.
 */
const write = 'PUT /repos/{owner}/{repo}/contents/{path}';

/**
 * `authorization` repeats the connection's token, so the two must change together. Some answers
 * hold details that matter: the first page of repositories has a `link` header to the next and the
 * second has none, which ends the paging. The content of a file that is read has line breaks
 * within its base64, while a commit sends it without. A submodule is listed with type "file" and
 * is told apart by its null `download_url`.
 */
export const githubStage: ProviderStage = {
  connection: { provider: 'githubServer', connectWith: 'token', accessToken: 'ghp_secret', username: 'ann' },
  pathBefore: '/base/api/v3',
  authorization: 'Bearer ghp_secret',
  exchanges: {
    'reads a pull request': [github('GET /repos/{owner}/{repo}/pulls/{pull_number}', { answer: orders })],
    'reads one that was merged from a fork': [
      github('GET /repos/{owner}/{repo}/pulls/{pull_number}', { path: { pull_number: 8 }, answer: fromFork }),
    ],
    'opens a pull request': [
      github('POST /repos/{owner}/{repo}/pulls', {
        body: { title: 'Add orders', body: 'All of them', head: 'orders', base: 'main' },
        answer: orders,
      }),
    ],
    'opens one with a reviewer': [
      github('POST /repos/{owner}/{repo}/pulls', {
        body: { title: 'Add orders', body: '', head: 'orders', base: 'main' },
        answer: { ...orders, requested_reviewers: [] },
      }),
    ],
    'finds the open ones between two branches': [
      github('GET /repos/{owner}/{repo}/pulls', { query: { head: 'shop:orders', base: 'main' }, answer: [orders] }),
    ],
    'lists pull requests by page': [askGraphql({ search, repository: { nameWithOwner: 'Shop/models' } })],
    'counts the open ones': [askGraphql({ search, repository: { nameWithOwner: 'shop/models' } })],
    'changes the title': [
      github('PATCH /repos/{owner}/{repo}/pulls/{pull_number}', {
        body: { title: 'Add all orders', body: 'All of them' },
        answer: { ...orders, title: 'Add all orders' },
      }),
    ],
    'closes a pull request': [
      github('PATCH /repos/{owner}/{repo}/pulls/{pull_number}', {
        body: { state: 'closed' },
        answer: { ...orders, state: 'closed' },
      }),
    ],
    'merges a pull request': [
      github('PUT /repos/{owner}/{repo}/pulls/{pull_number}/merge', {
        body: { merge_method: 'squash', commit_title: 'Orders', commit_message: '' },
        answer: { merged: true },
      }),
      github('DELETE /repos/{owner}/{repo}/git/refs/{ref}', { path: { ref: ['heads', 'orders'] }, status: 204 }),
      github('GET /repos/{owner}/{repo}/pulls/{pull_number}', { answer: { ...fromFork, number: 7 } }),
    ],
    'says that a merge was refused': [
      github('PUT /repos/{owner}/{repo}/pulls/{pull_number}/merge', {
        body: { commit_message: '' },
        status: 405,
        raw: { message: 'Not mergeable', documentation_url: 'https://docs.example' },
      }),
    ],
    'offers the ways to merge that a repository allows': [
      github('GET /repos/{owner}/{repo}', { answer: { allow_merge_commit: false, allow_squash_merge: true } }),
    ],
    'refuses whom the repository refuses': [
      github('GET /repos/{owner}/{repo}', { answer: { full_name: 'shop/models', permissions: { push: false } } }),
    ],

    'tells the story of a pull request': [
      github('GET /repos/{owner}/{repo}/issues/{issue_number}/timeline', {
        query: { per_page: 2, page: 1 },
        answer: [
          { event: 'labeled', id: 4 },
          { event: 'commented', id: 5, body: 'Well done', user: ann },
        ],
      }),
    ],
    'comments on a pull request': [
      github('POST /repos/{owner}/{repo}/issues/{issue_number}/comments', { body: { body: 'Well done' }, status: 201 }),
    ],
    'changes a comment': [
      github('PATCH /repos/{owner}/{repo}/issues/comments/{comment_id}', {
        path: { comment_id: 5 },
        body: { body: 'Better' },
        answer: { id: 5, body: 'Better', user: ann },
      }),
    ],
    'deletes a comment': [
      github('DELETE /repos/{owner}/{repo}/issues/comments/{comment_id}', { path: { comment_id: 5 }, status: 204 }),
    ],
    'approves, and says why': [
      github('POST /repos/{owner}/{repo}/pulls/{pull_number}/reviews', {
        body: { event: 'APPROVE', body: 'Well done' },
        answer: { id: 9 },
      }),
    ],

    'finds people who can review': [
      askGraphql({
        repository: {
          // Finds somebody only for exactly "ann". Any other text gives an empty list, not an
          // error, and `pageInfo` says that no page follows.
          assignableUsers: ({ query }: { readonly query: string }) => ({
            nodes: query === 'ann' ? [person] : [],
            pageInfo: { hasNextPage: false, hasPreviousPage: false },
          }),
        },
      }),
    ],
    'adds a reviewer to those that there are': [
      github('POST /repos/{owner}/{repo}/pulls/{pull_number}/requested_reviewers', {
        body: { reviewers: ['bob'] },
        answer: { ...orders, requested_reviewers: [ann, bob] },
      }),
    ],
    'removes a reviewer': [
      github('DELETE /repos/{owner}/{repo}/pulls/{pull_number}/requested_reviewers', {
        body: { reviewers: ['bob'] },
        answer: orders,
      }),
    ],

    'lists repositories': [
      github('GET /user/repos', {
        query: { affiliation: 'owner,collaborator,organization_member', sort: 'updated', per_page: 100, page: 1 },
        headers: { link: '<https://api.github.com/user/repos?per_page=100&page=2>; rel="next"' },
        answer: [{ name: 'site', owner: { login: 'ann' }, default_branch: 'main' }],
      }),
      github('GET /user/repos', {
        query: { affiliation: 'owner,collaborator,organization_member', sort: 'updated', per_page: 100, page: 2 },
        answer: [{ name: 'models', owner: { login: 'shop' }, default_branch: 'main' }],
      }),
    ],
    'lists branches': [
      github('GET /repos/{owner}/{repo}/branches', {
        query: { per_page: 100, page: 1 },
        answer: [{ name: 'main' }, { name: 'orders/new' }],
      }),
    ],
    'lists a folder, its folders first': [
      github(content, {
        path: { path: 'crm' },
        query: { ref: 'main' },
        answer: [
          { type: 'file', name: 'a.json', path: 'crm/a.json' },
          { type: 'file', name: 'submodule', path: 'crm/submodule', download_url: null },
          { type: 'dir', name: 'old', path: 'crm/old', download_url: null },
        ],
      }),
    ],
    'knows a missing file from a missing repository': [
      github('HEAD /repos/{owner}/{repo}/contents/{path}', {
        path: { path: 'crm/b.json' },
        query: { ref: 'main' },
        status: 404,
      }),
      github('HEAD /repos/{owner}/{repo}'),
    ],
    'reads the latest version of a file': [
      github('GET /repos/{owner}/{repo}/commits', {
        query: { sha: 'main', path: 'crm/ä b.json', per_page: 1, page: 1 },
        answer: [{ sha: 'c1' }],
      }),
      github(content, {
        path: { path: 'crm/ä b.json' },
        query: { ref: 'c1' },
        answer: { type: 'file', encoding: 'base64', content: 'eyLD\nqSI6MX0=\n', sha: 'f1' },
      }),
    ],
    'commits a file': [
      github(write, {
        path: { path: 'crm/a.json' },
        body: { message: 'Orders', branch: 'main', content: 'eyLDqSI6MX0=', sha: 'f1' },
        answer: { commit: { sha: 'c2' }, content: { sha: 'f2' } },
      }),
    ],
    'commits nothing over what somebody else has changed': [
      github(write, {
        path: { path: 'crm/a.json' },
        body: { message: 'Orders', branch: 'main', content: 'e30=', sha: 'f1' },
        status: 409,
        raw: { message: 'crm/a.json does not match f1' },
      }),
    ],
    'creates a branch': [
      github('POST /repos/{owner}/{repo}/git/refs', {
        body: { ref: 'refs/heads/orders/new', sha: 'c1' },
        answer: { object: { sha: 'c1' } },
      }),
    ],
    'says that a branch is there already': [
      github('POST /repos/{owner}/{repo}/git/refs', {
        body: { ref: 'refs/heads/main', sha: 'c1' },
        status: 422,
        raw: { message: 'Reference already exists' },
      }),
    ],
    'knows what a repository was forked from': [
      github('GET /repos/{owner}/{repo}', {
        answer: {
          fork: true,
          parent: {
            full_name: 'upstream/models',
            default_branch: 'main',
            clone_url: 'https://git.example/upstream/models.git',
            ssh_url: 'git@git.example:upstream/models.git',
          },
        },
      }),
    ],
    'lists forks': [askGraphql({ repository: repositoryNamed('shop/models', [repositoryNamed('bob/models')]) })],
  },
};
