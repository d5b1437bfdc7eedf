/*
 * Runs opening, merging, saving and branching against a fake server for each provider, through the
 * same store actions that the window uses. Each test starts a server, connects an account to it
 * and gets back the source that names its repository. Saves are started without awaiting them,
 * because they wait for dialogs that the test must answer first; only then is the result checked,
 * in the repository itself.
 */
import { expect, test, vi } from 'vitest';
import type {} from '../../common/channels/proxy.ts';
import { buildModelLink } from '../../common/git/modelLinks.ts';
import { cloudDomains } from '../../common/git/providerAddress.ts';
import { createFakeFiles } from '../../testing/providers/fakeFiles.ts';
import { fakeProviders, routeToProvider, type FakeProviderId } from '../../testing/providers/fakeProviders.ts';
import type { FakeServer } from '../../testing/providers/fakeServer.ts';
import { answer, host, printShop, shop, store } from '../../testing/windowRun.ts';
import { showDocument } from '../lifecycle/opening/showDocument.ts';
import { saveProject } from '../lifecycle/saving/saveModel.ts';
import { createConnection } from '../providers/connectionForm.ts';
import { saveConnection, tryConnection } from '../providers/connectionsDialog.ts';
import { modelPropertiesChanged } from '../store/mainModel.ts';
import { listPlace, type PlaceEntry, type RemotePlace } from './manager/remotePlace.ts';
import { openLink } from './openLink.ts';
import { saveToRepository } from './saving/saveToRepository.ts';

/**
 * The space, "#", "%" and the letters outside ASCII break any address in which the path isn't
 * encoded properly.
 */
const path = 'crm/größe #1 100%.json';

/** Fills in the form in front. */
const commit = async (newBranchName?: string) => {
  // A save reaches its dialog only after some asynchronous steps, so this waits until exactly one
  // is open. Its request is sent back as the answer, with the message and the branch replaced.
  await expect.poll(() => store.getState().dialogs).toHaveLength(1);
  const { request } = store.getState().dialogs[0]!;
  await answer({ ...(request as object), commitMessage: 'Mine', newBranchName });
};

const providers = Object.keys(fakeProviders) as FakeProviderId[];

/** With its repository, in which a file may have any name. */
const connect = async (provider: FakeProviderId, server: FakeServer) => {
  const living = fakeProviders[provider];
  vi.stubEnv('TEST_ENV', '1');
  // This has to come before tryConnection, which already sends a request to the provider.
  await host.main.request('proxy:setHttpRedirects', routeToProvider(living, server));
  // A cloud provider keeps its real domain and relies on the redirects. The others are addressed
  // at the fake server's own origin, with a base path where the fake has one.
  const domain = cloudDomains[provider] ?? server.origin + ('basePath' in living ? living.basePath : '');
  const typed = { ...('typed' in living && living.typed), accessToken: 'secret-ann' };
  // What tryConnection returns is saved, not what was typed, as in the dialog.
  const connection = await store.dispatch(tryConnection({ ...createConnection(provider, domain), ...typed }));
  await store.dispatch(saveConnection({ connection }));
  return {
    type: 'gitProviderApi',
    gitProvider: provider,
    gitProviderDomain: domain,
    filePath: path,
    repoOwner: 'shop',
    repoName: 'models',
    organizationName: 'acme',
  } as const;
};

test.each(providers)(
  'a model is found in a repository of %s, and two people who change it have both changes',
  { timeout: 60_000 },
  async (provider) => {
    await using server = await fakeProviders[provider].start({ [path]: printShop('Shop') });
    const source = await connect(provider, server);

    // The way that a person clicks: from the workspaces, where there are any, to the folder.
    const [account] = store.getState().providerAccounts;
    // Begins at the top, with no folders, and follows the first entry of each list. An entry
    // without a place is a file and ends the loop.
    let [level, found]: [RemotePlace | undefined, readonly PlaceEntry[]] = [{ folders: [] }, []];
    while (level) {
      found = (await store.dispatch(listPlace({ account: account!, place: level }))).list;
      level = found[0]?.place;
    }
    expect(found).toEqual([{ key: path, name: 'größe #1 100%.json' }]);

    const opened = store.dispatch(openLink(buildModelLink({ ...source, branchName: 'main' })));
    await answer('open');
    expect(await opened).toBe(true);

    const files = createFakeFiles(server.repository);
    // Committed after the model was opened, so the save below meets a change that it doesn't know
    // and asks about merging.
    files.commit({ branch: 'main', path, text: printShop('Shop', { description: 'Theirs' }), message: 'Theirs' });
    store.dispatch(modelPropertiesChanged({ modelName: 'Shop of Ann' }));
    const saved = store.dispatch(saveProject());
    await commit();
    await answer('merge');
    expect(await saved).toBe(true);
    expect(JSON.parse(files.read('main', path) ?? '')).toMatchObject({
      modelName: 'Shop of Ann',
      description: 'Theirs',
    });

    // No merge is answered this time: after the first save, the model is up to date with the
    // branch.
    store.dispatch(modelPropertiesChanged({ modelName: 'Shop of all' }));
    const savedAgain = store.dispatch(saveProject());
    await commit();
    expect(await savedAgain).toBe(true);
    expect(JSON.parse(files.read('main', path) ?? '')).toMatchObject({ modelName: 'Shop of all' });
    // Saving without a change succeeds but makes no commit. The array is evaluated in order, so
    // the head is read after the save.
    const last = files.findHead();
    expect([await store.dispatch(saveProject()), files.findHead()]).toEqual([true, last]);

    store.dispatch(modelPropertiesChanged({ modelName: 'Draft' }));
    const savedApart = store.dispatch(saveProject());
    await commit('feature/größe#2');
    expect(await savedApart).toBe(true);
    // The draft went to the new branch alone, and main still has the name from the save before.
    const names = ['main', 'feature/größe#2'].map((branch) => JSON.parse(files.read(branch, path) ?? '').modelName);
    expect(names).toEqual(['Shop of all', 'Draft']);
  },
);

test.each(providers)(
  'the first model makes the first branch of a repository of %s',
  { timeout: 60_000 },
  async (provider) => {
    await using server = await fakeProviders[provider].start({});
    // Deleting the ref leaves a repository without its main branch, as one is before its first
    // commit.
    server.repository.git('update-ref', '-d', 'refs/heads/main');
    const source = await connect(provider, server);
    store.dispatch(showDocument({ document: shop }));
    // The source names a branch that doesn't exist; the one given in the dialog is the one that
    // gets made.
    const saved = store.dispatch(saveToRepository({ ...source, branchName: 'not-there-yet' }));
    await commit('main');
    expect(await saved).toBe(true);
    // With -z git prints the path as it is. Otherwise it would quote and escape the letters
    // outside ASCII, and the path wouldn't be found.
    expect(server.repository.git('show', 'main', '--format=%s', '--name-status', '-z')).toContain(path);
  },
);
