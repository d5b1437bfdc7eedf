/*
 * Plays a person who opens a file from a repository and then makes a model from an object in a
 * bucket, both served by servers that the test starts itself. The two connections are put into the
 * settings as secrets before the window opens, so the person has no form to fill in. The first
 * half ends by cancelling its dialog, so the model at the end comes from the second half alone.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openSettings } from '../main/settings/settings.ts';
import { mainWindowId } from '../main/window/openApplication.ts';
import { openInSharedBrowser } from './openInSharedBrowser.ts';
import { createPerson } from './person.ts';
import { startFakeGitlab } from './providers/fakeGitlab.ts';
import { startS3 } from './servers/storageServers.ts';

test(
  'a person finds a file far down in a repository, and makes a model of one in a bucket',
  { timeout: 120_000 },
  async () => {
    await using s3 = await startS3({ 'shop/orders.json': '{"total": 2.5}', 'shop/visits.json': '{"at": 1}' });
    // These are 101 names, from 100.json to 200.json, so zoo.json is the 102nd file. The person
    // reaches it by typing its name.
    const names = Array.from({ length: 101 }, (_, index) => `${100 + index}.json`);
    await using gitlab = await startFakeGitlab(Object.fromEntries([...names, 'zoo.json'].map((name) => [name, '{}'])));
    const account = { id: 'own', provider: 'gitlabServer', domain: gitlab.origin, connectWith: 'token' };
    const settings = openSettings(mkdtempSync(join(tmpdir(), 'cloud-files-')));
    settings.setSecret('connections', [{ ...s3.connection, id: 'lake' }]);
    settings.setSecret('gitProviderConnections', [{ ...account, username: 'ann', accessToken: 'secret-ann' }]);
    const application = await openInSharedBrowser({ isHidden: true, isMeasured: true, settings, onClose: () => {} });
    onTestFinished(application.close);
    const page = (await application.windows.whenConnected(mainWindowId)).page!.driver;
    const { click, see, type, press, findBox, getDocument } = createPerson(page);

    for (const name of ['File', 'Open From...', new URL(gitlab.origin).host]) await click(name);
    await see('shop');
    await type('shop');
    await press('Enter');
    await see('100.json');
    await type('zoo');
    await see('zoo.json');
    await click('Cancel');

    for (const name of ['Tools', 'Reverse-Engineer', 'Cloud Storage and Schema Registries...', 'Continue'])
      await click(name);
    await page.waitForSelector('.connection-list [aria-selected="true"]');
    await click('Connect');
    await (await page.waitForSelector('[role="treeitem"][title="shop"] .tree-toggle'))!.click();
    await see('orders.json');
    // The window may still be at work when orders.json shows up, so the click waits until the
    // store holds no long runs.
    await page.waitForFunction(() => globalThis.measuring!.store.getState().longRuns.length === 0);
    await click('orders.json');
    await click('Reverse-Engineer');
    await findBox('orders');

    // A list matches only at equal length, so visits.json must not have become a collection too.
    expect((await getDocument()).model.collections).toMatchObject([{ properties: [{ name: 'total' }] }]);
  },
);
