/*
 * Runs requests through the real handlers of one main process, with a pair of local ports in place
 * of a window. All tests share that process and its settings, which stay in a temporary folder
 * until the last test is over. Each connection has a new peer, so a test can tell what the process
 * keeps from what goes with a window.
 */
import { existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { fromBase64, toBase64 } from '../common/base64.ts';
import { createLocalPorts } from '../common/messages/localPorts.ts';
import { createPeer } from '../common/messages/peer.ts';
import { createMainProcess } from './mainProcess.ts';
import { openSettings } from './settings/settings.ts';

const folder = mkdtempSync(join(tmpdir(), 'main-process-'));
afterAll(() => rmSync(folder, { recursive: true }));

const { handlers } = createMainProcess({ settings: openSettings(folder) });
const connect = () => {
  const [own, other] = createLocalPorts();
  createPeer(own, handlers);
  return createPeer(other);
};

/**
 * Takes "files.ts" as "files" but skips "files.test.ts", since the word must reach up to the final
 * ".ts" without another dot.
 */
const subjects = readdirSync(join(import.meta.dirname, 'handlers')).flatMap((name) => /^\w+(?=\.ts$)/.exec(name) ?? []);

test.each(subjects)('the handlers of %s load, and answer their own subject', async (subject) => {
  // A subject without a module gets an empty object, so anything else shows that the module was
  // found and created handlers.
  expect(await handlers(`${subject}:anything`)).not.toEqual({});
});

test('bytes go to a temporary folder and come back stretch by stretch; the folder goes with its window', async () => {
  const main = connect();
  const temporary = await main.request('files:createTemporaryFolder');
  const path = join(temporary, 'picture.png');
  // The pattern repeats after 251 bytes, so the two bytes from position 250 are 250 and 0.
  const bytes = Uint8Array.from({ length: 100_000 }, (_, index) => index % 251);
  await main.request('files:writeBytes', { path, bytes: toBase64(bytes), chosen: 'file' });

  const read = async (stretch: object) => fromBase64(await main.request('files:readBytes', { path, ...stretch }));
  expect(await Promise.all([{}, { start: 250, length: 2 }, { start: 100_000 }].map(read))).toEqual([
    bytes,
    Uint8Array.of(250, 0),
    Uint8Array.of(),
  ]);
  // This folder wasn't created on request, so it has to outlast both this call and the close.
  await main.request('files:removeTemporaryFolder', { path: folder });
  main.close();
  expect([temporary, folder].map(existsSync)).toEqual([false, true]);
});

test('a secret is kept, and no window starts with it', async () => {
  await connect().request('secrets:set', { key: 'connections', value: ['sesame'] });
  expect(await connect().request('secrets:get', { key: 'connections' })).toEqual(['sesame']);
  expect(JSON.stringify(await connect().request('window:start'))).not.toContain('sesame');
});
