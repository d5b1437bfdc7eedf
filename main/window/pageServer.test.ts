/*
 * Sends real requests to a running page server and checks whom it lets in. All tests share that
 * server, which is started on a free port over a temporary folder and closed at the end. The plain
 * HTTP client sends headers, paths and upgrades just as they are written here.
 */
import { mkdtemp, writeFile } from 'node:fs/promises';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startPageServer, type PageServer } from './pageServer.ts';

let server: PageServer;

beforeAll(async () => {
  // The page folder lies inside this one, so `/../secret.json` would hit a real file if the path
  // weren't kept in.
  const outside = await mkdtemp(join(tmpdir(), 'quorvelan-'));
  const folder = await mkdtemp(join(outside, 'page-'));
  await writeFile(join(outside, 'secret.json'), '{}');
  await writeFile(join(folder, 'index.html'), '<!doctype html>');
  server = await startPageServer({ folder, onConnect: () => {} });
});
afterAll(() => server.close());

// Both paths that lead out give 404, not 403: they become `/secret.json` before they are joined to
// the folder, which has no such file. The disguised one only shows its dots after decoding, so it
// is normalized after that.
test.each([
  ['the secret is missing', '/main', { Cookie: '' }, 403],
  ['the secret is wrong', '/main', { Cookie: 'quorvelan=guessed' }, 403],
  ['another host is named', '/main', { Host: 'evil.example' }, 403],
  ['a foreign page asks', '/main', { Origin: 'http://evil.example' }, 403],
  ['the path leads out of the folder', '/../secret.json', {}, 404],
  ['the path leads out in disguise', '/%2e%2e%2fsecret.json', {}, 404],
  ['the one-time key was never given out', '/main?key=guessed', { Cookie: '' }, 403],
  ['all is well', '/main', {}, 200],
])('when %s, the page server answers as it must', async (_, path, headers, status) => {
  const { origin, cookie } = server;
  const own = { Cookie: `${cookie.name}=${cookie.value}` };
  const { hostname, port } = new URL(origin);
  const answer = await new Promise((resolve, reject) => {
    request({ hostname, port, path, headers: { ...own, ...headers } }, ({ statusCode }) => resolve(statusCode))
      .on('error', reject)
      .end();
  });
  expect(answer).toBe(status);
});

// The first four don't fit the pattern for `/messages`, so no window id is found. The last one
// fits, and fails by its key.
test.each(['//', '/messages', '/messages?window=main&', '/messages?window=main', '/messages?window=main&key=guessed'])(
  'a program that has caught the cookie can open no connection at %s, and ends nothing',
  async (path) => {
    const { hostname, port } = new URL(server.origin);
    const headers = {
      Cookie: `${server.cookie.name}=${server.cookie.value}`,
      Connection: 'Upgrade',
      Upgrade: 'websocket',
      'Sec-WebSocket-Version': '13',
      'Sec-WebSocket-Key': 'AAAAAAAAAAAAAAAAAAAAAA==',
    };
    const status = await new Promise((resolve, reject) => {
      const asking = request({ hostname, port, path, headers }, ({ statusCode }) => resolve(statusCode));
      asking
        .on('upgrade', () => resolve(101))
        .on('error', reject)
        .end();
    });
    expect(status).toBe(403);
  },
);

test('a one-time address lets one browser in, once', async () => {
  const address = server.createOneTimeAddress('/main');
  // Following the redirect would hide the 303 and its `Location`.
  const first = await fetch(address, { redirect: 'manual' });
  expect([first.status, first.headers.get('location')]).toEqual([303, expect.stringMatching(/^\/main#key=./)]);
  expect((await fetch(address, { redirect: 'manual' })).status).toBe(403);
});
