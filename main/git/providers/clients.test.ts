/*
 * Plays each shared behaviour at the stages of five providers, and compares the requests made, the
 * outcome and the credentials sent. The table crosses stages with behaviours, so a behaviour that
 * is added runs for each of these providers.
 */
import { expect, test } from 'vitest';
import { behaviours, type Behaviour } from '../../../testing/providers/behaviours.ts';
import { azureDevOpsStage } from '../../../testing/providers/azureDevOps.ts';
import { bitbucketCloudStage } from '../../../testing/providers/bitbucketCloud.ts';
import { bitbucketServerStage } from '../../../testing/providers/bitbucketServer.ts';
import { githubStage } from '../../../testing/providers/github.ts';
import { gitlabStage } from '../../../testing/providers/gitlab.ts';
import { playProvider } from '../../../testing/providers/playProvider.ts';

const cases = [githubStage, gitlabStage, bitbucketServerStage, bitbucketCloudStage, azureDevOpsStage].flatMap((stage) =>
  Object.entries(behaviours as Readonly<Record<string, Behaviour>>).map(([name, behaviour]) => ({
    provider: stage.connection.provider,
    name: name as keyof typeof behaviours,
    stage,
    behaviour,
  })),
);

test.each(cases)('$provider $name', async ({ name, stage, behaviour: { operation, request, answer } }) => {
  const exchanges = stage.exchanges[name];
  const { outcome, asked, expected, credentials } = await playProvider({ stage, exchanges, operation, request });

  expect(asked).toEqual(expected);
  // An answer of the stage itself takes precedence over the shared one. `toMatchObject` needs
  // objects, so the lists around both sides allow outcomes that aren't any.
  expect([outcome]).toMatchObject([stage.answers?.[name] ?? answer]);
  expect([...credentials]).toEqual([stage.authorization]);
});
