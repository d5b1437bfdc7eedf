/*
 * Tests that reading a merged pull request by its number also tells its base. For GitHub this
 * takes the latest commits of the target branch and those of the pull request, while GitLab and
 * Azure DevOps answer with a single request.
 */
import { expect, test } from 'vitest';
import { azureDevOps, azureDevOpsStage } from '../../../testing/providers/azureDevOps.ts';
import { github, githubStage } from '../../../testing/providers/github.ts';
import { gitlab, gitlabStage } from '../../../testing/providers/gitlab.ts';
import { playProvider } from '../../../testing/providers/playProvider.ts';
import type { PullRequest } from '../../../common/git/providers.ts';
import { pullRequest as azurePullRequest } from './azureDevOps/routes.ts';

const repo = { id: 1 };
/**
 * These commits have neither a hash nor a date, so they can be matched just by message, and a base
 * can only come from the hash of a parent.
 */
const commit = (message: string, parent: string) => ({ commit: { message }, parents: [{ sha: parent }] });
/**
 * The size of a page equals the number of commits in the pull request, so one page of each list
 * suffices.
 */
const query = { per_page: 2 };

/** Of a pull request with two commits: those that the target branch has got, the newest first. */
const mergedAtGithub = (...merged: readonly object[]) => [
  github('GET /repos/{owner}/{repo}/pulls/{pull_number}', {
    raw: { number: 7, merged_at: '2026-03-31', merge_commit_sha: 'm2', commits: 2, head: { repo }, base: { repo } },
  }),
  github('GET /repos/{owner}/{repo}/commits', { query: { ...query, sha: 'm2' }, raw: merged }),
  github('GET /repos/{owner}/{repo}/pulls/{pull_number}/commits', {
    query,
    raw: [commit('Orders', 'b0'), commit('Invoices', 's1')],
  }),
];

// After the rebase, "Invoices" and "Orders" are found on the target branch, and the parent of the
// older one, m0, is the base. The squash has a message of its own that matches neither, so no base
// is expected.
test.each([
  {
    way: 'a rebase',
    stage: githubStage,
    exchanges: mergedAtGithub(commit('Invoices', 'm1'), commit('Orders', 'm0')),
    base: 'm0',
  },
  {
    way: 'a squash',
    stage: githubStage,
    exchanges: mergedAtGithub(commit('Add orders (#7)', 'm1'), commit('Others', 'm0')),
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
])('$stage.connection.provider tells what $way has brought', async ({ base, ...scene }) => {
  const { outcome, asked, expected } = await playProvider({
    ...scene,
    operation: 'getPullRequestByNumber',
    request: { prNumber: 7 },
  });
  // Compares the requests as well, so a further or missing one fails the test even if the base is
  // right.
  expect(asked).toEqual(expected);
  const { mergeCommitSha, mergeBaseSha } = outcome as PullRequest;
  expect([mergeCommitSha, mergeBaseSha]).toEqual(['m2', base]);
});
