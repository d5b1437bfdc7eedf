import { expect, test } from 'vitest';
import { azureDevOps, azureDevOpsStage } from '../../../testing/providers/azureDevOps.ts';
import { bitbucketCloud, bitbucketCloudStage } from '../../../testing/providers/bitbucketCloud.ts';
import { bitbucketServer, bitbucketServerStage } from '../../../testing/providers/bitbucketServer.ts';
import { github, githubStage } from '../../../testing/providers/github.ts';
import { gitlab, gitlabStage } from '../../../testing/providers/gitlab.ts';
import { playProvider } from '../../../testing/providers/playProvider.ts';
import type { PullRequest } from '../../../common/git/providers.ts';
import { pullRequest as azurePullRequest } from './azureDevOps/routes.ts';
import { pullRequest as cloudPullRequest, repository as cloudRepository } from './bitbucketCloud/routes.ts';
import { pullRequest as serverPullRequest, repository as serverRepository } from './bitbucketServer/routes.ts';

const repo = { id: 1 };
const own = ['Orders', 'Invoices'];
const rebased = [
  ['Invoices', 'm1'],
  ['Orders', 'm0'],
] as const;
const days: Readonly<Record<string, string>> = { Orders: '2026-03-29T10:00:00Z', Invoices: '2026-03-30T10:00:00Z' };
const mergeDay = '2026-03-31T10:00:00Z';

/** The target branch ends with commits that say the same as those of the pull request. */
const readAtGithub = (getDay: (message: string) => string | undefined) => [
  github('GET /repos/{owner}/{repo}/pulls/{pull_number}', {
    raw: { number: 7, merged_at: '2026-03-31', merge_commit_sha: 'm2', commits: 2, head: { repo }, base: { repo } },
  }),
  github('GET /repos/{owner}/{repo}/pulls/{pull_number}/commits', {
    query: { per_page: 100 },
    raw: own.map((message) => ({ commit: { message, author: { date: days[message] } }, parents: [] })),
  }),
  github('GET /repos/{owner}/{repo}/commits', {
    query: { sha: 'm2', per_page: 2 },
    raw: rebased.map(([message, sha]) => ({
      commit: { message, author: { date: getDay(message) } },
      parents: [{ sha }],
    })),
  }),
];

test.each([
  {
    way: 'a rebase',
    stage: githubStage,
    exchanges: readAtGithub((message) => days[message]),
    base: 'm0',
  },
  {
    way: 'a squash that is called like one of its commits',
    stage: githubStage,
    exchanges: readAtGithub(() => mergeDay),
    base: undefined,
  },
  {
    way: 'a merge whose commits are gone',
    stage: githubStage,
    exchanges: [
      ...readAtGithub(() => mergeDay).slice(0, 2),
      github('GET /repos/{owner}/{repo}/commits', { query: { sha: 'm2', per_page: 2 }, status: 404 }),
    ],
    base: undefined,
  },
  {
    way: 'a fast-forward',
    stage: gitlabStage,
    exchanges: [
      gitlab('GET /projects/{id}/merge_requests/{iid}', {
        raw: {
          state: 'merged',
          sha: 'm2',
          merge_commit_sha: null,
          squash_commit_sha: null,
          diff_refs: { base_sha: 'm0' },
          author: { username: 'ann' },
        },
      }),
    ],
    base: 'm0',
  },
  {
    way: 'a rebase',
    stage: azureDevOpsStage,
    exchanges: [
      azureDevOps(`GET ${azurePullRequest}`, {
        answer: { status: 'completed', lastMergeCommit: { commitId: 'm2' }, lastMergeTargetCommit: { commitId: 'm0' } },
      }),
    ],
    base: 'm0',
  },
  {
    way: 'a rebase',
    stage: bitbucketServerStage,
    exchanges: [
      bitbucketServer(`GET ${serverPullRequest}`, { answer: { id: 7, state: 'MERGED' } }),
      bitbucketServer(`GET ${serverPullRequest}/activities`, {
        query: { start: 0, limit: 100 },
        answer: { values: [{ action: 'MERGED', commit: { id: 'm2' } }] },
      }),
      bitbucketServer(`GET ${serverPullRequest}/commits`, {
        query: { limit: 100 },
        answer: { values: own.map((message) => ({ message })) },
      }),
      bitbucketServer(`GET ${serverRepository}/commits`, {
        query: { until: 'm2', limit: 2 },
        answer: { values: rebased.map(([message, id]) => ({ message, parents: [{ id }] })) },
      }),
    ],
    base: 'm0',
  },
  {
    way: 'a fast-forward',
    stage: bitbucketCloudStage,
    exchanges: [
      bitbucketCloud(`GET ${cloudPullRequest}`, { raw: { id: 7, state: 'MERGED', merge_commit: { hash: 'm2' } } }),
      bitbucketCloud(`GET ${cloudPullRequest}/commits`, {
        query: { pagelen: 100 },
        answer: { values: own.map((message) => ({ message })) },
      }),
      bitbucketCloud(`GET ${cloudRepository}/commits`, {
        query: { include: 'm2', pagelen: 2 },
        answer: { values: rebased.map(([message, hash]) => ({ message, parents: [{ hash }] })) },
      }),
    ],
    base: 'm0',
  },
  {
    way: 'a fast-forward to a merge of the target branch',
    stage: bitbucketCloudStage,
    exchanges: [
      bitbucketCloud(`GET ${cloudPullRequest}`, { raw: { id: 7, state: 'MERGED', merge_commit: { hash: 'm2' } } }),
      bitbucketCloud(`GET ${cloudPullRequest}/commits`, {
        query: { pagelen: 100 },
        answer: { values: [{ hash: 'm2' }, { hash: 'own' }] },
      }),
      bitbucketCloud(`GET ${cloudRepository}/commits`, {
        query: { include: 'm2', pagelen: 2 },
        answer: { values: [{ hash: 'm2', parents: [{ hash: 'own' }, { hash: 'm0' }] }, { hash: 'm0' }] },
      }),
    ],
    base: 'm0',
  },
])('$stage.connection.provider tells what $way has brought', async ({ base, ...scene }) => {
  const { outcome, asked, expected } = await playProvider({
    ...scene,
    operation: 'getPullRequestByNumber',
    request: { prNumber: 7 },
  });
  expect(asked).toEqual(expected);
  const { mergeCommitSha, mergeBaseSha } = outcome as PullRequest;
  expect([mergeCommitSha, mergeBaseSha]).toEqual(['m2', base]);
});
