/*
 * Tests how the base of a merged pull request is found. The first test gives findMergeBase short
 * lists of commits, the second plays the requests of providers whose commits must be compared page
 * by page, and the third covers providers that name the base along with the pull request. Lists of
 * the target branch start with the newest commit.
 */
import { expect, test } from 'vitest';
import { azureDevOps, azureDevOpsStage } from '../../../testing/providers/azureDevOps.ts';
import { bitbucketCloud, bitbucketCloudStage } from '../../../testing/providers/bitbucketCloud.ts';
import { bitbucketServer, bitbucketServerStage } from '../../../testing/providers/bitbucketServer.ts';
import { github, githubStage } from '../../../testing/providers/github.ts';
import { gitlab, gitlabStage } from '../../../testing/providers/gitlab.ts';
import { playProvider } from '../../../testing/providers/playProvider.ts';
import { pullRequest as azurePullRequest } from './azureDevOps/routes.ts';
import { pullRequest as cloudPullRequest, repository as cloudRepository } from './bitbucketCloud/routes.ts';
import { pullRequest as serverPullRequest, repository as serverRepository } from './bitbucketServer/routes.ts';
import { findMergeBase } from './mergeBase.ts';

/** "hash: message", and "hash: message +" for a merge. */
const toCommits = (lines: readonly string[]) =>
  lines.map((line) => {
    // The message is matched lazily, so a closing " +" goes to the sign: "m: Merge +" has the
    // message "Merge" and two parents.
    const [, hash = '', message = '', sign] = /^(\w+): (.*?)( \+)?$/.exec(line) ?? [];
    // The message also serves as the date, so "c: Notes" and "z: Notes" count as the same commit
    // in spite of their hashes, as after a rebase.
    return { hash, message, written: message, parents: sign ? 2 : 1 };
  });
/**
 * Serves two commits at a time, with the index of the next one as the query. Three lines make a
 * page with next: 2 and a last page without it, so the lists are also read across pages.
 */
const inPages = (lines: readonly string[]) => async (start: number | undefined) => {
  const from = start ?? 0;
  return { commits: toCommits(lines.slice(from, from + 2)), ...(lines.length > from + 2 && { next: from + 2 }) };
};
/**
 * Fails like a request with the status 404, for which findMergeBase has fallbacks.
 */
const gone = async () => {
  throw Object.assign(new Error('Not found'), { status: 404, headers: {}, url: '', statusText: '' });
};
const own = ['c: Notes', 'b: Invoices', 'a: Orders'];

// After a rebase, z, y and x match the three own commits by message, so the next one, t, is the
// base. When a merge was left out, t ends the search because it matches nothing, though just three
// of four were found. In the fast-forward, c matches by its hash and t stands before "a", yet t is
// the base as the first foreign commit. A merge commit on top gives an empty result even if the
// own commits are gone, while a plain commit there is unclear.
test.each([
  ['a merge', own, ['m: Merge +', 'c: Notes', 't: Before'], {}],
  ['a squash', own, ['m: Orders and more', 't: Before'], {}],
  ['a rebase', own, ['z: Notes', 'y: Invoices', 'x: Orders', 't: Before'], { mergeBaseSha: 't' }],
  [
    'a rebase that leaves out a merge',
    ['d: Merge +', ...own],
    ['z: Notes', 'y: Invoices', 'x: Orders', 't: Before'],
    { mergeBaseSha: 't' },
  ],
  [
    'a fast-forward with a merge inside',
    ['c: Merge +', 'a: Orders'],
    ['c: Merge +', 't: News', 'a: Orders'],
    { mergeBaseSha: 't' },
  ],
  ['a merge of commits that are gone', gone, ['m: Merge +', 't: Before'], {}],
  ['one commit on top, of commits that are gone', gone, ['m: Orders', 't: Before'], { isUnclear: true }],
  [
    'one commit on top, of more than the provider lists',
    [...own, 'd: Second', 'e: First'],
    ['z: Notes', 't: Before'],
    { isUnclear: true },
  ],
  ['what is gone from the target branch', own, gone, { isUnclear: true }],
])('finds where the target branch stood before %s', async (_, ownCommits, merged, base) => {
  // Just the case with five own commits reaches the limit of 5. Its list then counts as cut off,
  // so the foreign commit after "Notes" proves nothing.
  const toPages = (given: readonly string[] | typeof gone) => (typeof given === 'function' ? given : inPages(given));
  expect(await findMergeBase({ getOwn: toPages(ownCommits), getMerged: toPages(merged), listedAtMost: 5 })).toEqual(
    base,
  );
});

/**
 * All commits share one date and have a single parent, so the message has to tell them apart and
 * none looks like a merge.
 */
const toGithub = (message: string, sha: string) => ({
  sha,
  commit: { message, author: { date: '2026-03-30T10:00:00Z' } },
  parents: [{ sha: 'any' }],
});

// Each provider points to the next page in its own way: a link header, a start index, or an
// address with a page. The first page holds one commit on purpose: if reading stopped there, the
// pull request would seem to have a single commit, and findMergeBase would return no base.
test.each([
  {
    stage: githubStage,
    exchanges: [
      github('GET /repos/{owner}/{repo}/pulls/{pull_number}/commits', {
        query: { per_page: 100 },
        headers: { link: '<https://git.example/any?page=2>; rel="next"' },
        raw: [toGithub('Orders', 'a')],
      }),
      github('GET /repos/{owner}/{repo}/pulls/{pull_number}/commits', {
        query: { per_page: 100, page: 2 },
        raw: [toGithub('Invoices', 'b')],
      }),
      github('GET /repos/{owner}/{repo}/commits', {
        query: { sha: 'm2', per_page: 100 },
        raw: [toGithub('Invoices', 'm2'), toGithub('Orders', 'm1'), toGithub('Before', 'm0')],
      }),
    ],
  },
  {
    stage: bitbucketServerStage,
    exchanges: [
      bitbucketServer(`GET ${serverPullRequest}/commits`, {
        query: { limit: 100 },
        answer: { values: [{ id: 'b', message: 'Invoices' }], isLastPage: false, nextPageStart: 100 },
      }),
      bitbucketServer(`GET ${serverPullRequest}/commits`, {
        query: { start: 100, limit: 100 },
        answer: { values: [{ id: 'a', message: 'Orders' }], isLastPage: true },
      }),
      bitbucketServer(`GET ${serverRepository}/commits`, {
        query: { until: 'm2', limit: 100 },
        answer: {
          values: [
            { id: 'm2', message: 'Invoices' },
            { id: 'm1', message: 'Orders' },
            { id: 'm0', message: 'Before' },
          ],
        },
      }),
    ],
  },
  {
    stage: bitbucketCloudStage,
    exchanges: [
      bitbucketCloud(`GET ${cloudPullRequest}/commits`, {
        query: { pagelen: 100 },
        answer: { values: [{ hash: 'b', message: 'Invoices' }], next: 'https://git.example/any?pagelen=100&page=x2' },
      }),
      bitbucketCloud(`GET ${cloudPullRequest}/commits`, {
        query: { pagelen: 100, page: 'x2' },
        answer: { values: [{ hash: 'a', message: 'Orders' }] },
      }),
      bitbucketCloud(`GET ${cloudRepository}/commits`, {
        query: { include: 'm2', pagelen: 100 },
        answer: {
          values: [
            { hash: 'm2', message: 'Invoices' },
            { hash: 'm1', message: 'Orders' },
            { hash: 'm0', message: 'Before' },
          ],
        },
      }),
    ],
  },
])('all pages of $stage.connection.provider tell what a rebase has brought', async (scene) => {
  const { outcome, asked, expected } = await playProvider({
    ...scene,
    operation: 'getMergeBase',
    request: { pullRequest: { number: 7, mergeCommitSha: 'm2' } },
  });
  // The requests must match too, which shows that the second page was asked for with the right
  // query.
  expect(asked).toEqual(expected);
  // Both m2 and m1 match own commits by message, so m0 is the first that the merge didn't bring.
  expect(outcome).toEqual({ mergeBaseSha: 'm0' });
});

// One exchange is enough here, as no commits have to be compared. GitLab has neither a merge
// commit nor a squash commit in this case, so the merge is known by the sha of the request itself.
test.each([
  {
    stage: gitlabStage,
    exchange: gitlab('GET /projects/{id}/merge_requests/{iid}', {
      raw: {
        state: 'merged',
        sha: 'm2',
        merge_commit_sha: null,
        squash_commit_sha: null,
        diff_refs: { base_sha: 'm0' },
        author: { username: 'ann' },
      },
    }),
  },
  {
    stage: azureDevOpsStage,
    exchange: azureDevOps(`GET ${azurePullRequest}`, {
      answer: { status: 'completed', lastMergeCommit: { commitId: 'm2' }, lastMergeTargetCommit: { commitId: 'm0' } },
    }),
  },
])('$stage.connection.provider says it with the pull request', async ({ stage, exchange }) => {
  const { outcome } = await playProvider({
    stage,
    exchanges: [exchange],
    operation: 'getPullRequestByNumber',
    request: { prNumber: 7 },
  });
  expect(outcome).toMatchObject({ mergeCommitSha: 'm2', mergeBaseSha: 'm0' });
});
