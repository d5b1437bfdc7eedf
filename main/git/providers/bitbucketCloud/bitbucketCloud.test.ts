/*
 * Plays operations of the Bitbucket Cloud client against prepared exchanges, each with the request
 * that is expected and the answer to it. A test passes an operation and its request to
 * `playProvider`, then checks the outcome, or compares `asked` with `expected` where the requests
 * themselves matter. Several answers link to a next page on another host, while the exchange that
 * follows states just the query, since nothing else of a link may be used. The last tests call
 * helpers directly, without any exchange.
 */
import { expect, test } from 'vitest';
import type { PagedList } from '../../../../common/git/providers.ts';
import { bitbucketCloud, bitbucketCloudStage as stage } from '../../../../testing/providers/bitbucketCloud.ts';
import { playProvider } from '../../../../testing/providers/playProvider.ts';
import { toTerm } from './api.ts';
import { pullRequest, repository } from './routes.ts';
import { findLinkedFile } from './repositories.ts';

const ann = { uuid: '11', nickname: 'ann' };
/**
 * Takes a single digit, as the zero before it is fixed: 8 gives 14:08. The minutes set the order
 * of the events.
 */
const at = (minute: number) => `2026-03-31T14:0${minute}:00Z`;

/**
 * Plays the same three answers for whichever page of events is asked for. Together they hold five
 * events, at the minutes 8, 7, 6, 5 and 2, so pages of three split them into three and two. The
 * deleted comment at minute 4 makes no event.
 */
const readStory = async (reviewEventsPage: number) => {
  const { outcome } = await playProvider({
    stage,
    exchanges: [
      bitbucketCloud(`GET ${pullRequest}/activity`, {
        query: { pagelen: 50 },
        answer: {
          next: 'https://elsewhere.example/2.0/activity?ctx=older&pagelen=50',
          values: [
            { update: { date: at(8), changes: { status: { new: 'fulfilled' }, title: { old: 'A', new: 'B' } } } },
            { update: { date: at(7), changes: { reviewers: { added: [ann] } } } },
          ],
        },
      }),
      bitbucketCloud(`GET ${pullRequest}/activity`, {
        query: { pagelen: 50, ctx: 'older' },
        answer: {
          values: [
            { approval: { date: at(5), user: ann } },
            { comment: { id: 1, created_on: at(4), deleted: true } },
            { update: { date: at(2), changes: { status: { new: 'open' } } } },
          ],
        },
      }),
      bitbucketCloud(`GET ${pullRequest}/commits`, {
        query: { pagelen: 100 },
        answer: { values: [{ hash: 'c2', date: at(6), author: { raw: 'Bob <b> <bob@shop.example>' } }] },
      }),
    ],
    operation: 'getReviewEvents',
    request: { prNumber: 7, reviewEventsPage, elementsPerPage: 3 },
  });
  return outcome;
};

// The commit at minute 6 comes from a list of its own and must be placed between the two activity
// pages, after the update at 7 and before the approval at 5. The first update makes one event, for
// its title; its status 'fulfilled' adds none.
test('a story is told from its end, page by page', async () => {
  expect(await readStory(1)).toMatchObject({
    hasMoreReviewEvents: true,
    reviewEvents: [
      { event: 'renamed', rename: { from: 'A', to: 'B' } },
      { event: 'updated', addedReviewerEvents: [{ reviewer: { username: 'ann' } }] },
      { event: 'committed', sha: 'c2', author: { username: 'Bob' } },
    ],
  });
  expect(await readStory(2)).toMatchObject({
    hasMoreReviewEvents: false,
    reviewEvents: [{ event: 'reviewed', state: 'approved', author: { username: 'ann' } }, { event: 'opened' }],
  });
});

// Six entries make five events. Minute 9 is compared with 7, past the vote at 8, and differs in
// its state: merged. 7 against 6 swaps ann for bob. 6 against 5 changes the title, although 5 is
// on the next page. 5 equals 4 and makes nothing, and 4 has nothing before it, so it opens the
// story.
test('an update that names no changes is compared with the one before it, on whatever page that is', async () => {
  const bob = { uuid: '12', nickname: 'bob' };
  const shown = { title: 'B', state: 'OPEN' } as const;
  const { outcome } = await playProvider({
    stage,
    exchanges: [
      bitbucketCloud(`GET ${pullRequest}/activity`, {
        query: { pagelen: 50 },
        answer: {
          next: 'https://elsewhere.example/2.0/activity?ctx=older&pagelen=50',
          values: [
            { update: { ...shown, date: at(9), author: ann, state: 'MERGED', reviewers: [bob] } },
            { changes_requested: { date: at(8), user: bob } },
            { update: { ...shown, date: at(7), reviewers: [bob] } },
            { update: { ...shown, date: at(6), reviewers: [ann] } },
          ],
        },
      }),
      bitbucketCloud(`GET ${pullRequest}/activity`, {
        query: { pagelen: 50, ctx: 'older' },
        answer: {
          next: '',
          values: [
            { update: { ...shown, date: at(5), title: 'A', reviewers: [ann] } },
            { update: { ...shown, date: at(4), title: 'A', reviewers: [ann] } },
          ],
        },
      }),
      bitbucketCloud(`GET ${pullRequest}/commits`, { query: { pagelen: 100 }, answer: {} }),
    ],
    operation: 'getReviewEvents',
    request: { prNumber: 7, reviewEventsPage: 1, elementsPerPage: 10 },
  });
  expect(outcome).toMatchObject({
    hasMoreReviewEvents: false,
    reviewEvents: [
      { event: 'merged', author: { username: 'ann' } },
      { event: 'reviewed', state: 'changesRequested', author: { username: 'bob' } },
      {
        event: 'updated',
        addedReviewerEvents: [{ reviewer: { username: 'bob' } }],
        removedReviewerEvents: [{ reviewer: { username: 'ann' } }],
      },
      { event: 'renamed', rename: { from: 'A', to: 'B' } },
      { event: 'opened', created: at(4) },
    ],
  });
});

// The first answer has no `reviewers`, so the PUT must not have them either. `toEqual` ignores
// undefined properties, which is why `close_source_branch` needn't be mentioned in the expected
// body. No fork is looked up afterwards, as the answer names neither source nor destination.
test('a new title removes no reviewers, although the answer doesn’t name them', async () => {
  const title = 'Add all orders';
  const description = 'All of them';
  const { asked, expected } = await playProvider({
    stage,
    exchanges: [
      bitbucketCloud(`GET ${pullRequest}`, { answer: { title: 'Add orders', summary: { raw: description } } }),
      bitbucketCloud(`PUT ${pullRequest}`, { body: { title, description }, answer: { title } }),
    ],
    operation: 'updatePR',
    request: { pullRequest: { number: 7, title, description } },
  });
  expect(asked).toEqual(expected);
});

// 'shop' is found in the slug of one workspace and in the name of the other, while CRM drops out.
// 'Our Shop' is on the second page but comes first in the result, so sorting has to wait until
// both pages are read. The second query consists of just what the link held, without `pagelen`.
test('workspaces are sorted and searched here, over all pages', async () => {
  const workspaces = 'GET /user/workspaces';
  const { outcome } = await playProvider({
    stage,
    exchanges: [
      bitbucketCloud(workspaces, {
        query: { pagelen: 100 },
        answer: {
          next: 'https://api.bitbucket.org/2.0/user/workspaces?page=2',
          values: [{ workspace: { slug: 'web-shop', name: 'Web' } }, { workspace: { slug: 'crm', name: 'CRM' } }],
        },
      }),
      bitbucketCloud(workspaces, {
        query: { page: '2' },
        answer: { values: [{ workspace: { slug: 's1', name: 'Our Shop' } }] },
      }),
    ],
    operation: 'getOrganizations',
    request: { searchName: 'shop' },
  });
  expect(outcome).toEqual({
    list: [
      { id: 's1', name: 'Our Shop' },
      { id: 'web-shop', name: 'Web' },
    ],
    paginationData: {},
  });
});

// Ann was asked and has voted, so she can't be removed. Bob voted without being asked and is
// marked as a participant. The third person has no vote and must be missing: `toMatchObject` also
// compares the length of arrays.
test('whoever has voted is listed, asked or not, and stays', async () => {
  const bob = { uuid: '12', nickname: 'bob' };
  const { outcome } = await playProvider({
    stage,
    exchanges: [
      bitbucketCloud(`GET ${pullRequest}`, {
        answer: {
          reviewers: [ann],
          participants: [
            { user: ann, role: 'REVIEWER', state: 'approved' },
            { user: bob, role: 'PARTICIPANT', state: 'approved' },
            { user: { uuid: '13' }, role: 'PARTICIPANT', state: null },
          ],
        },
      }),
    ],
    operation: 'getPullRequestByNumber',
    request: { prNumber: 7 },
  });
  expect(outcome).toMatchObject({
    reviewers: [
      { login: 'ann', disableRemoval: true },
      { login: 'bob', disableRemoval: true, participant: true },
    ],
  });
});

// The file is looked up at c9, the commit that the branch search has returned, and is found there.
// No exchange for a write is listed, so the comparison of `asked` with `expected` also shows that
// the conflict is reported before anything is sent.
test('nothing is written over a file that somebody else has just created', async () => {
  const files = `HEAD ${repository}/src/{commit}/{path}` as const;
  const { outcome, asked, expected } = await playProvider({
    stage,
    exchanges: [
      bitbucketCloud(`GET ${repository}/refs/branches`, {
        query: { q: 'name="main"' },
        answer: { values: [{ target: { hash: 'c9' } }] },
      }),
      bitbucketCloud(files, { path: { commit: 'c9', path: 'a.json' }, query: { format: 'meta' } }),
    ],
    operation: 'createCommitInRemoteRepository',
    request: {
      repoOwner: 'shop',
      repoName: 'models',
      branchName: 'main',
      filePath: 'a.json',
      fileTextContent: '{}',
      commitMessage: 'Orders',
      changeType: 'add',
    },
  });
  expect(asked).toEqual(expected);
  expect(outcome).toMatchObject({ code: 'requestConflictError' });
});

test('a list goes on where its link leads', async () => {
  const branches = `GET ${repository}/refs/branches` as const;
  const place = { repoOwner: 'shop', repoName: 'models' };
  const next = 'https://elsewhere.example/2.0/any?pagelen=100&page=Kx7';
  const first = await playProvider({
    stage,
    exchanges: [bitbucketCloud(branches, { query: { pagelen: 100, sort: 'name' }, answer: { next, values: [] } })],
    operation: 'getRepositoryBranches',
    request: place,
  });
  // The caller hands this value back as it is. It carries `pagelen` and `page` from the link, so
  // the second request has no `sort`, which the link didn't contain.
  const { nextPage } = (first.outcome as PagedList<unknown>).paginationData;
  const second = await playProvider({
    stage,
    exchanges: [
      bitbucketCloud(branches, { query: { pagelen: 100, page: 'Kx7' }, answer: { values: [{ name: 'b' }] } }),
    ],
    operation: 'getRepositoryBranches',
    request: { ...place, page: nextPage },
  });
  expect(second.outcome).toEqual({ list: [{ name: 'b' }], paginationData: {} });
});

// The first answer has no result, just an address that ends in the task t1. The first look at the
// task finds it pending, without a `merge_result`, so it is asked for again. The second look
// brings the pull request itself, and no further read of it is needed.
test('a merge that takes long is waited for', async () => {
  const { outcome } = await playProvider({
    stage,
    exchanges: [
      bitbucketCloud(`POST ${pullRequest}/merge`, {
        body: {},
        status: 202,
        headers: { location: 'https://api.bitbucket.org/2.0/any/merge/task-status/t1' },
      }),
      bitbucketCloud(`GET ${pullRequest}/merge/task-status/{task_id}`, {
        path: { task_id: 't1' },
        answer: { task_status: 'PENDING' },
      }),
      bitbucketCloud(`GET ${pullRequest}/merge/task-status/{task_id}`, {
        path: { task_id: 't1' },
        answer: { task_status: 'SUCCESS', merge_result: { state: 'MERGED' } },
      }),
    ],
    operation: 'mergePR',
    request: { pullRequest: { number: 7 } },
  });
  expect(outcome).toMatchObject({ state: 'merged' });
});

// The quotes and the backslash are escaped, so the typed text can't end the value and add a
// condition of its own. `String.raw` keeps the backslashes of the expected term as they are
// written.
test('what a person types stays a value in a query', () => {
  expect(toTerm('name', 'a" OR name!="b\\', 'contains')).toBe(String.raw`name~"a\" OR name!=\"b\\"`);
});

// The path of the first link is decoded, so %C3%A4 becomes ä. The second link names a commit in
// its path and a branch in `at`; the commit is what counts, and no branch is returned.
test.each([
  ['https://bitbucket.org/shop/models/src/main/crm/%C3%A4.json', { branchName: 'main', filePath: 'crm/ä.json' }],
  [
    'https://bitbucket.org/shop/models/raw/c0ffee1/a.json?at=orders%2Fnew',
    { commitHash: 'c0ffee1', filePath: 'a.json' },
  ],
])('the link %s leads to a file', (url, file) => {
  expect(findLinkedFile(url, { domain: 'bitbucket.org' })).toEqual({ repoOwner: 'shop', repoName: 'models', ...file });
});
