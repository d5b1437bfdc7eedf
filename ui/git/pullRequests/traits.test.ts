/*
 * Checks that each verdict listed in the review traits leads to one request when a review is
 * created at that provider. The cases are built from the traits themselves, so a verdict added
 * there is tried here as well. Each case plays its provider's stage with no exchanges prepared and
 * counts what was asked.
 */
import { expect, test } from 'vitest';
import { azureDevOpsStage } from '../../../testing/providers/azureDevOps.ts';
import { orders } from '../../../testing/providers/behaviours.ts';
import { bitbucketCloudStage } from '../../../testing/providers/bitbucketCloud.ts';
import { bitbucketServerStage } from '../../../testing/providers/bitbucketServer.ts';
import { githubStage } from '../../../testing/providers/github.ts';
import { gitlabStage } from '../../../testing/providers/gitlab.ts';
import { playProvider } from '../../../testing/providers/playProvider.ts';
import { reviewTraits } from './traits.ts';

const stages = [githubStage, gitlabStage, bitbucketServerStage, bitbucketCloudStage, azureDevOpsStage];
/**
 * A provider gives as many cases as it has verdicts: two verdicts in its traits make two tests.
 */
const offered = stages.flatMap((stage) =>
  reviewTraits[stage.connection.provider].verdicts.map((event) => ({
    provider: stage.connection.provider,
    event,
    stage,
  })),
);

test.each(offered)('$provider takes the verdict $event', async ({ stage, event }) => {
  const request = { pullRequest: orders, event };
  const { asked } = await playProvider({ stage, exchanges: [], operation: 'createPRReview', request });
  // A client that knows no such verdict asks nothing.
  expect(asked).toHaveLength(1);
});
