/*
 * Scripts, scenario by scenario, the GitLab requests that one operation may send and the answers
 * it gets. Each scenario is a list of exchanges in the order of the conversation, so a lookup
 * stands before the change that depends on it. The scenarios share a few people, one merge request
 * and one note, and vary them by spreading, so that a difference stands out where it matters.
 * `playProvider` can play such a list below `pathBefore`, with the connection given here. The
 * entries in `answers` belong to the scenarios of the same name.
 */
import type { GitlabRoutes } from '../../main/git/providers/gitlab/api.ts';
import { exchangesOf } from '../servers/exchanges.ts';
import type { ProviderStage } from './behaviours.ts';

/**
 * These path values fill the placeholders of an exchange that gives none of its own. Most
 * scenarios therefore concern merge request 7 of `shop/models`, the same repository as
 * `currentRepo` in `playProvider`. An exchange names only what differs: `{ iid: 8 }` reads another
 * merge request, and `{ id: 2 }` asks for the project of a fork.
 */
export const gitlab = exchangesOf<GitlabRoutes>({ id: 'shop/models', iid: '7' });

/**
 * Ann is the person who is connected: her id 11 is also the `userId` of the connection below. That
 * is why the counts filter by 11 and the membership check asks for `user_id` 11. A different id
 * here has to change in those places too.
 */
const ann = { id: 11, username: 'ann', name: 'Ann' };
/**
 * Bob is the other person, whose id 12 appears in `reviewer_ids` when he is asked to review. He
 * also writes the reply in the story, so that one discussion has two authors.
 */
const bob = { id: 12, username: 'bob', name: 'Bob' };
/**
 * The merge request from which the other answers are derived. Both project ids are 1, so its
 * branch is in the repository itself; the fork scenario sets `source_project_id` to 2 and then
 * expects a request for project 2. Ann is already a reviewer, which is why adding Bob has to send
 * `[11, 12]` after reading the current list: the change carries the whole list, not just the
 * addition. `as const` keeps values such as 'opened' as literal types instead of widening them to
 * `string`.
 */
const orders = {
  web_url: 'https://git.example/shop/models/-/merge_requests/7',
  iid: 7,
  title: 'Add orders',
  description: 'All of them',
  state: 'opened',
  source_branch: 'orders',
  target_branch: 'main',
  source_project_id: 1,
  target_project_id: 1,
  author: ann,
  reviewers: [ann],
  merge_commit_sha: null,
} as const;
/**
 * A comment by a person, as `system` is false. The story spreads it into a system note with id 3
 * in discussion `d3`, and into Bob's reply with id 6 in `d4`. The entry in `answers` contains only
 * `d4`, and has the numeric ids 5 and 6 as strings.
 */
const note = { id: 5, body: 'Well done', author: ann, system: false };
/**
 * Finding, paging and counting share this route and differ only in their query. Being a `const`,
 * it keeps its literal type and so can still be matched with a key of `GitlabRoutes`.
 */
const requests = 'GET /projects/{id}/merge_requests';
/**
 * Editing the title, closing and changing reviewers all go through this one route, so the body
 * tells them apart. Closing sends `state_event: 'close'`, while the answer reports the result as
 * `state: 'closed'`.
 */
const change = 'PUT /projects/{id}/merge_requests/{iid}';
/**
 * The end of the path of a single comment, put after the merge request's path for both PUT and
 * DELETE. A comment is addressed by its discussion as well as its own id, so both scenarios give
 * the pair `'4'` and 5.
 */
const notes = 'discussions/{discussion_id}/notes/{note_id}';
/**
 * The part of the query that the four counting requests have in common. One item per page is
 * enough because the count comes from the `x-total` header and not from the length of the answer:
 * the reviewer request returns one merge request with a total of 2, and the one without a person
 * returns one with a total of 4.
 */
const listed = { scope: 'all', state: 'opened', per_page: 1 } as const;

/**
 * `pathBefore` has to agree with the domain that `playProvider` builds: it ends in `/base`, below
 * which the API is at `/api/v4`. The expected `authorization` carries the connection's token, so
 * the two change together. Failures are part of the script: a refused merge is followed by another
 * read of the merge request, and a missing file or member by a HEAD of the project, which tells it
 * from a missing repository. The story still has its comments though the state events answer 404.
 */
export const gitlabStage: ProviderStage = {
  connection: { provider: 'gitlabServer', connectWith: 'token', accessToken: 'glpat-secret', userId: '11' },
  pathBefore: '/base/api/v4',
  authorization: 'Bearer glpat-secret',
  exchanges: {
    'reads a pull request': [gitlab('GET /projects/{id}/merge_requests/{iid}', { answer: orders })],
    'reads one that was merged from a fork': [
      gitlab('GET /projects/{id}/merge_requests/{iid}', {
        path: { iid: 8 },
        answer: { ...orders, state: 'merged', merge_commit_sha: 'c0ffee', source_project_id: 2 },
      }),
      gitlab('GET /projects/{id}', { path: { id: 2 }, answer: { namespace: { full_path: 'people/bob' } } }),
    ],
    'opens a pull request': [
      gitlab('POST /projects/{id}/merge_requests', {
        body: {
          title: 'Add orders',
          description: 'All of them',
          source_branch: 'orders',
          target_branch: 'main',
          reviewer_ids: [],
          assignee_ids: [],
        },
        answer: orders,
      }),
    ],
    'opens one with a reviewer': [
      gitlab('POST /projects/{id}/merge_requests', {
        body: {
          title: 'Add orders',
          description: '',
          source_branch: 'orders',
          target_branch: 'main',
          reviewer_ids: [12],
          assignee_ids: [],
        },
        answer: { ...orders, reviewers: [bob] },
      }),
    ],
    'finds the open ones between two branches': [
      gitlab(requests, {
        query: { state: 'opened', source_branch: 'orders', target_branch: 'main' },
        answer: [orders, { ...orders, iid: 8, source_project_id: 2 }],
      }),
    ],
    'lists pull requests by page': [
      gitlab(requests, {
        query: {
          author_id: 11,
          scope: 'all',
          state: 'closed',
          order_by: 'created_at',
          sort: 'asc',
          per_page: 1,
          page: 1,
        },
        headers: { 'x-next-page': '2', 'x-prev-page': '' },
        answer: [{ ...orders, state: 'closed' }],
      }),
    ],
    'counts the open ones': [
      gitlab(requests, { query: { ...listed, author_id: 11 }, headers: { 'x-total': '1' }, answer: [orders] }),
      gitlab(requests, { query: { ...listed, assignee_id: 11 }, headers: { 'x-total': '0' }, answer: [] }),
      gitlab(requests, { query: { ...listed, reviewer_id: 11 }, headers: { 'x-total': '2' }, answer: [orders] }),
      gitlab(requests, { query: listed, headers: { 'x-total': '4' }, answer: [orders] }),
    ],
    'changes the title': [
      gitlab(change, {
        body: { title: 'Add all orders', description: 'All of them' },
        answer: { ...orders, title: 'Add all orders' },
      }),
    ],
    'closes a pull request': [
      gitlab(change, { body: { state_event: 'close' }, answer: { ...orders, state: 'closed' } }),
    ],
    'merges a pull request': [
      gitlab('PUT /projects/{id}/merge_requests/{iid}/merge', {
        body: { should_remove_source_branch: true },
        answer: { ...orders, state: 'merged' },
      }),
    ],
    'says that a merge was refused': [
      gitlab('PUT /projects/{id}/merge_requests/{iid}/merge', {
        body: {},
        status: 422,
        raw: { message: 'Not mergeable' },
      }),
      gitlab('GET /projects/{id}/merge_requests/{iid}', { answer: orders }),
    ],
    'offers the ways to merge that a repository allows': [
      gitlab('GET /projects/{id}', { answer: { merge_method: 'ff' } }),
    ],
    'refuses whom the repository refuses': [
      gitlab('GET /projects/{id}/members/all/{user_id}', { path: { user_id: 11 }, status: 404 }),
      gitlab('HEAD /projects/{id}'),
    ],

    'tells the story of a pull request': [
      gitlab('GET /projects/{id}/merge_requests/{iid}/discussions', {
        query: { per_page: 2, page: 1 },
        answer: [
          { id: 'd3', notes: [{ ...note, id: 3, system: true, body: 'marked the checklist item as done' }] },
          { id: 'd4', notes: [note, { ...note, id: 6, author: bob, body: 'Thank you' }] },
        ],
      }),
      gitlab('GET /projects/{id}/merge_requests/{iid}/resource_state_events', {
        query: { per_page: 100 },
        status: 404,
      }),
    ],
    'comments on a pull request': [
      gitlab('POST /projects/{id}/merge_requests/{iid}/discussions', { body: { body: 'Well done' }, status: 201 }),
    ],
    'changes a comment': [
      gitlab(`PUT /projects/{id}/merge_requests/{iid}/${notes}`, {
        path: { discussion_id: '4', note_id: 5 },
        body: { body: 'Better' },
        answer: { ...note, body: 'Better' },
      }),
    ],
    'deletes a comment': [
      gitlab(`DELETE /projects/{id}/merge_requests/{iid}/${notes}`, {
        path: { discussion_id: '4', note_id: 5 },
        status: 204,
      }),
    ],
    'approves, and says why': [
      gitlab('POST /projects/{id}/merge_requests/{iid}/discussions', { body: { body: 'Well done' }, status: 201 }),
      gitlab('POST /projects/{id}/merge_requests/{iid}/approve', { status: 201 }),
    ],

    'finds people who can review': [
      gitlab('GET /projects/{id}/users', { query: { search: 'ann', per_page: 20, page: 1 }, answer: [ann] }),
    ],
    'adds a reviewer to those that there are': [
      gitlab('GET /projects/{id}/merge_requests/{iid}', { answer: orders }),
      gitlab(change, { body: { reviewer_ids: [11, 12] }, answer: { ...orders, reviewers: [ann, bob] } }),
    ],
    'removes a reviewer': [
      gitlab('GET /projects/{id}/merge_requests/{iid}', { answer: { ...orders, reviewers: [ann, bob] } }),
      gitlab(change, { body: { reviewer_ids: [11] }, answer: orders }),
    ],

    'lists repositories': [
      gitlab('GET /projects', {
        query: {
          simple: true,
          membership: true,
          order_by: 'name',
          sort: 'asc',
          per_page: 100,
          page: 1,
          search: 'mod',
        },
        answer: [{ name: 'Our Models', path: 'models', namespace: { full_path: 'shop' }, default_branch: 'main' }],
      }),
    ],
    'lists branches': [
      gitlab('GET /projects/{id}/repository/branches', {
        query: { per_page: 100, page: 1 },
        answer: [{ name: 'main' }, { name: 'orders/new' }],
      }),
    ],
    'lists a folder, its folders first': [
      gitlab('GET /projects/{id}/repository/tree', {
        query: { ref: 'main', path: 'crm', per_page: 100, page: 1 },
        answer: [
          { type: 'blob', name: 'a.json', path: 'crm/a.json' },
          { type: 'commit', name: 'submodule', path: 'crm/submodule' },
          { type: 'tree', name: 'old', path: 'crm/old' },
        ],
      }),
    ],
    'knows a missing file from a missing repository': [
      gitlab('HEAD /projects/{id}/repository/files/{file_path}', {
        path: { file_path: 'crm/b.json' },
        query: { ref: 'main' },
        status: 404,
      }),
      gitlab('HEAD /projects/{id}'),
    ],
    'reads the latest version of a file': [
      gitlab('GET /projects/{id}/repository/files/{file_path}', {
        path: { file_path: 'crm/ä b.json' },
        query: { ref: 'main' },
        answer: { content: 'eyLDqSI6MX0=', commit_id: 'c9', last_commit_id: 'c1' },
      }),
    ],
    'commits a file': [
      gitlab('POST /projects/{id}/repository/commits', {
        body: {
          branch: 'main',
          commit_message: 'Orders',
          actions: [{ action: 'update', file_path: 'crm/a.json', content: '{"é":1}', last_commit_id: 'c1' }],
        },
        answer: { id: 'c2' },
      }),
    ],
    'commits nothing over what somebody else has changed': [
      gitlab('POST /projects/{id}/repository/commits', {
        body: {
          branch: 'main',
          commit_message: 'Orders',
          actions: [{ action: 'update', file_path: 'crm/a.json', content: '{}', last_commit_id: 'c1' }],
        },
        status: 400,
        raw: { message: 'You are attempting to update a file that has changed since you started editing it.' },
      }),
    ],
    'creates a branch': [
      gitlab('POST /projects/{id}/repository/branches', {
        body: { branch: 'orders/new', ref: 'c1' },
        answer: { commit: { id: 'c1' } },
      }),
    ],
    'says that a branch is there already': [
      gitlab('POST /projects/{id}/repository/branches', {
        body: { branch: 'main', ref: 'c1' },
        status: 400,
        raw: { message: 'Branch already exists' },
      }),
    ],
    'knows what a repository was forked from': [
      gitlab('GET /projects/{id}', {
        answer: {
          id: 1,
          forked_from_project: {
            id: 3,
            path_with_namespace: 'upstream/models',
            default_branch: 'main',
            http_url_to_repo: 'https://git.example/upstream/models.git',
            ssh_url_to_repo: 'git@git.example:upstream/models.git',
          },
        },
      }),
    ],
    'lists forks': [
      gitlab('GET /projects/{id}/forks', {
        query: { per_page: 100 },
        answer: [{ path_with_namespace: 'bob/models', ssh_url_to_repo: 'git@git.example:bob/models.git' }],
      }),
    ],
  },
  answers: {
    'offers the ways to merge that a repository allows': { enabledMergeMethods: ['fastForward'] },
    'tells the story of a pull request': {
      reviewEvents: [{ event: 'thread', id: 'd4', comments: [{ id: '5', author: { username: 'ann' } }, { id: '6' }] }],
    },
  },
};
