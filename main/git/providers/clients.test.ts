import { expect, test } from 'vitest';
import type { ConnectionData } from '../../../common/git/providers.ts';
import { behaviours, type Behaviour } from '../../../testing/providers/behaviours.ts';
import { githubStage } from '../../../testing/providers/github.ts';
import { gitlabStage } from '../../../testing/providers/gitlab.ts';
import { openProviders } from '../../../testing/providers/openProviders.ts';
import { playExchanges } from '../../../testing/servers/exchanges.ts';

const stages = [githubStage, gitlabStage];

const { ask } = openProviders();

const cases = stages.flatMap((stage) =>
  Object.entries(behaviours as Readonly<Record<string, Behaviour>>).map(([name, behaviour]) => ({
    ...stage,
    provider: stage.connection.provider,
    name: name as keyof typeof behaviours,
    behaviour,
  })),
);

test.each(cases)('$provider $name', async ({ name, behaviour, connection, exchanges, answers, ...stage }) => {
  const { operation, request, answer } = behaviour;
  await using server = await playExchanges(exchanges[name], stage.pathBefore);
  const connectionData: ConnectionData = {
    id: 'own',
    domain: `http://${server.host}:${server.port}/base`,
    connectWith: 'token',
    currentRepo: { owner: 'shop', name: 'models' },
    ...connection,
  };
  const given: unknown = await ask(operation, { ...request, connectionData } as never).catch((error: unknown) => error);

  expect(server.asked).toEqual(server.expected);
  expect([given]).toMatchObject([answers?.[name] ?? answer]);
  expect([...server.credentials]).toEqual([stage.authorization]);
});
