/*
 * Takes a person from an empty settings folder to a model: a connection is made from a URI, one
 * collection is chosen, and its fields appear in the document. The server starts with a password,
 * which the URI carries and the settings must hold in the end.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openSettings } from '../main/settings/settings.ts';
import { mainWindowId } from '../main/window/openApplication.ts';
import { openInSharedBrowser } from './openInSharedBrowser.ts';
import { connectToMongoDb } from './connecting.ts';
import { createPerson } from './person.ts';
import { startMongoDb } from './servers/mongoDbServer.ts';

test('a person adds a connection, and makes a model of one of its collections', { timeout: 120_000 }, async () => {
  const shop = { orders: { documents: [{ _id: 1, total: 2.5 }] }, visits: { documents: [{ _id: 1 }] } };
  const { host, port, stop } = await startMongoDb({ databases: { shop }, password: 'open sesame' });
  onTestFinished(stop);
  const settings = openSettings(mkdtempSync(join(tmpdir(), 'connecting-')));
  const application = await openInSharedBrowser({ isHidden: true, isMeasured: true, settings, onClose: () => {} });
  onTestFinished(application.close);
  const page = (await application.windows.whenConnected(mainWindowId)).page!.driver;
  const { click, findBox, getDocument } = createPerson(page);

  // The space in the password has to be written as %20 in the URI, while the secret is expected
  // decoded, as “open sesame”.
  await connectToMongoDb(page, `mongodb://ann:open%20sesame@${host}:${port}`);
  await click('orders');
  await click('Reverse-Engineer');
  await findBox('orders');

  // Just one collection may be there, since visits wasn't chosen.
  expect((await getDocument()).model.collections).toMatchObject([{ properties: [{ name: '_id' }, { name: 'total' }] }]);
  expect(settings.getSecret('connections')).toMatchObject([{ target: 'MONGODB', mongodb_password: 'open sesame' }]);
});
