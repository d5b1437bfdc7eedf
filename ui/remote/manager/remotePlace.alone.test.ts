/*
 * Browses repositories of five providers from a list of repositories through a folder to the text
 * of a file, and checks how typed folder and file names are treated. Each step plays its own
 * prepared exchanges on a server started for it, and compares the requests made with those
 * expected. The steps depend on their order: the repository found first becomes part of the place
 * from which the folder and the file are read.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type {} from '../../../common/channels/proxy.ts';
import { isFileName } from '../../../common/fileName.ts';
import { azureDevOpsStage } from '../../../testing/providers/azureDevOps.ts';
import { behaviours, type ProviderStage } from '../../../testing/providers/behaviours.ts';
import { bitbucketCloudStage } from '../../../testing/providers/bitbucketCloud.ts';
import { bitbucketServerStage } from '../../../testing/providers/bitbucketServer.ts';
import { githubStage } from '../../../testing/providers/github.ts';
import { gitlabStage } from '../../../testing/providers/gitlab.ts';
import { playExchanges } from '../../../testing/servers/exchanges.ts';
import { host, store } from '../../../testing/windowRun.ts';
import { readAccounts } from '../../providers/accounts.ts';
import { readRemoteFile } from '../remoteFiles.ts';
import { toSource } from './dataSources.ts';
import { addFolders, listPlace, type RemotePlace } from './remotePlace.ts';

beforeEach(() => void vi.stubEnv('TEST_ENV', '1'));
afterEach(() => void vi.unstubAllEnvs());

const stages = [githubStage, gitlabStage, bitbucketServerStage, bitbucketCloudStage, azureDevOpsStage] as const;

test.each(stages.map((stage) => [stage.connection.provider, stage] as const))(
  'repositories of %s are browsed down to a file',
  async (_, stage: ProviderStage) => {
    // The server has to run before its address is known, and redirects and connection have to
    // point to it before `act` asks anything. `await using` closes it on leaving, also when an
    // expectation fails.
    const perform = async <Answer>(behaviour: keyof typeof behaviours, act: () => Promise<Answer>): Promise<Answer> => {
      await using server = await playExchanges(stage.exchanges[behaviour], stage.pathBefore);
      const address = `http://${server.host}:${server.port}`;
      const { main } = host;
      const routesMap = Object.fromEntries((stage.hosts ?? []).map((each) => [`${each}/*`, address]));
      await main.request('proxy:setHttpRedirects', { routesMap });
      // The stage's fields are spread last, so a stage can replace the defaults before them, such
      // as the domain.
      const connection = { id: 'own', domain: `${address}/base`, connectWith: 'token', ...stage.connection } as const;
      await main.request('providers:saveConnection', { connection });
      const answer = await act();
      expect(server.asked).toEqual(server.expected);
      return answer;
    };
    const list = async (place: RemotePlace, searchName?: string) => {
      // Read anew on each call, because every `perform` saves the connection again with the
      // address of its own server.
      const [account] = await store.dispatch(readAccounts);
      return (await store.dispatch(listPlace({ account: account!, place, searchName }))).list;
    };

    // With a group given, `listPlace` skips the list of groups, so all the stages go straight to
    // the repositories, searched for "mod".
    const [found] = await perform('lists repositories', () =>
      list({ group: { id: 'shop', name: 'Shop' }, folders: [] }, 'mod'),
    );
    expect(found).toMatchObject({ name: 'models', detail: expect.stringMatching(/^shop$/i) });
    // Only Azure DevOps sends the group from here on, as `organizationName` "acme"; for the others
    // the repository's owner and name are enough.
    const folder = {
      group: { id: 'acme', name: 'Acme' },
      repository: { ...found!.place!.repository!, ownerName: 'shop' },
      branchName: 'main',
      folders: [{ name: 'crm' }],
    };
    const entries = await perform('lists a folder, its folders first', () => list(folder));
    // "old" is a directory, so its place has two folders, "crm" and "old". A file has no place,
    // hence undefined.
    expect(entries.map(({ name, place }) => [name, place?.folders.length])).toEqual([
      ['old', 2],
      ['a.json', undefined],
    ]);
    const file = await perform('reads the latest version of a file', async () => {
      const [account] = await store.dispatch(readAccounts);
      return store.dispatch(readRemoteFile(toSource(account!, folder, { key: 'crm/ä b.json' })));
    });
    expect(file).toMatchObject({ text: '{"é":1}', source: { latestCommitSHA: 'c1' } });
  },
);

test('a new folder may be several, and the name of a file has to be one everywhere', () => {
  // The parts are "a", "", ".." and "b" after trimming; the empty one and the dots are dropped.
  // "crm" was there before, so it isn't marked as new.
  expect(addFolders({ folders: [{ name: 'crm' }] }, ' a / /../b').folders).toEqual([
    { name: 'crm' },
    { name: 'a', isNew: true },
    { name: 'b', isNew: true },
  ]);
  expect(['orders v1.2', ' ', 'a:b', 'a\tb'].map(isFileName)).toEqual([true, false, false, false]);
});
