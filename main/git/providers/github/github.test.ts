import { createEmulator } from 'emulate';
import { expect, test } from 'vitest';
import { openProviders } from '../../../../testing/providers/openProviders.ts';
import type { ConnectionData } from '../../../../common/git/providers.ts';

test('a model goes through a pull request on GitHub, without a clone', async () => {
  const emulator = await createEmulator({
    service: 'github',
    port: 0,
    seed: {
      tokens: { secret: { login: 'ann' } },
      github: { users: [{ login: 'ann' }], repos: [{ owner: 'ann', name: 'models', auto_init: true }] },
    },
  });
  const { http, ask } = openProviders();
  http.redirects.set({ routesMap: { 'https://api.github.com/*': emulator.url } });
  const connectionData: ConnectionData = {
    id: 'own',
    provider: 'github',
    domain: 'github.com',
    connectWith: 'token',
    accessToken: 'secret',
    currentRepo: { owner: 'ann', name: 'models' },
  };
  const place = { connectionData, repoOwner: 'ann', repoName: 'models' };
  try {
    const { commitSHA: parentCommitSHA = '' } = await ask('getRepositoryLocationHeadReference', place);
    const branch = { ...place, branchName: 'orders' };
    await ask('createBranchInRemoteRepository', { ...branch, parentCommitSHA });
    const file = { ...branch, filePath: 'crm/ä b.json' };
    const commit = { ...file, fileTextContent: '{"é":1}', commitMessage: 'Orders', changeType: 'add' as const };
    await ask('createCommitInRemoteRepository', commit);

    const pullRequest = await ask('openPullRequest', {
      connectionData,
      pullRequest: { title: 'Add orders', description: '', currentBranch: 'orders', targetBranch: 'main' },
    });
    const merged = await ask('mergePR', { connectionData, pullRequest, mergeMethod: 'squash' });
    expect([pullRequest.state, merged.state]).toEqual(['open', 'merged']);

    const read = await ask('getRepositoryFile', { ...file, branchName: 'main' });
    expect(read.fileTextContent).toBe('{"é":1}');
    const edit = { ...commit, branchName: 'main', changeType: 'edit' as const };
    await ask('createCommitInRemoteRepository', { ...edit, parentFileSHA: read.fileSHA, fileTextContent: '{}' });
    const stale = ask('createCommitInRemoteRepository', { ...edit, parentFileSHA: read.fileSHA });
    await expect(stale).rejects.toMatchObject({ code: 'requestConflictError' });
  } finally {
    await emulator.close();
  }
});
