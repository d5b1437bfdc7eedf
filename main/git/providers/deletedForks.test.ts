/*
 * Checks that a pull request from a deleted fork still reports a foreign owner for its source
 * branch, at four providers. Each scene plays a raw answer that lacks the source repository, and
 * all must lead to the same outcome.
 */
import { expect, test } from 'vitest';
import { bitbucketCloud, bitbucketCloudStage } from '../../../testing/providers/bitbucketCloud.ts';
import { bitbucketServer, bitbucketServerStage } from '../../../testing/providers/bitbucketServer.ts';
import { github, githubStage } from '../../../testing/providers/github.ts';
import { gitlab, gitlabStage } from '../../../testing/providers/gitlab.ts';
import { playProvider } from '../../../testing/providers/playProvider.ts';
import { pullRequest } from './bitbucketCloud/routes.ts';
import { pullRequest as serverPullRequest } from './bitbucketServer/routes.ts';

const ann = { id: 11, username: 'ann', name: 'Ann' };

// The missing fork looks different each time: GitHub sends `repo: null`, GitLab
// `source_project_id: null` and Bitbucket Cloud `repository: null`, while Bitbucket Server leaves
// `repository` out of `fromRef`.
test.each([
  {
    stage: githubStage,
    exchanges: [
      github('GET /repos/{owner}/{repo}/pulls/{pull_number}', {
        raw: { state: 'open', user: null, head: { ref: 'main', repo: null, user: null }, base: { repo: { id: 1 } } },
      }),
    ],
  },
  {
    stage: gitlabStage,
    exchanges: [
      gitlab('GET /projects/{id}/merge_requests/{iid}', {
        raw: { source_branch: 'main', source_project_id: null, target_project_id: 1, author: ann },
      }),
    ],
  },
  {
    stage: bitbucketCloudStage,
    exchanges: [
      bitbucketCloud(`GET ${pullRequest}`, {
        raw: {
          source: { branch: { name: 'main' }, repository: null },
          destination: { branch: { name: 'main' }, repository: { full_name: 'shop/models' } },
        },
      }),
    ],
  },
  {
    stage: bitbucketServerStage,
    exchanges: [
      bitbucketServer(`GET ${serverPullRequest}`, {
        raw: { fromRef: { displayId: 'main' }, toRef: { displayId: 'main', repository: { id: 1 } } },
      }),
    ],
  },
])('a branch of a deleted fork isn’t taken for one of the repository at $stage.connection.provider', async (scene) => {
  const { outcome } = await playProvider({ ...scene, operation: 'getPullRequestByNumber', request: { prNumber: 7 } });
  // `deleteMergedBranch` spares a branch only if it has an owner. With an empty one, merging this
  // pull request could delete the repository's own `main`.
  expect(outcome).toMatchObject({ sourceBranch: 'main', sourceBranchOwner: 'unknown' });
  expect(outcome).not.toHaveProperty('sourceBranchRepoUrl');
});
