/*
 * Tests the HTTP client and downloads against real servers on this machine, which play the server,
 * the proxy or the host of a configuration file. Each test gets fresh settings in a temporary
 * folder, a client, and a main window connected through a pair of local ports. A proxy's question
 * for a login therefore takes the whole way: from the client to the window, and back through the
 * proxy handlers. Names such as shop.example are never reached, since the proxy answers in their
 * place.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { gzipSync } from 'node:zlib';
import { createServer, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { ProxyLoginQuestion, ProxySetting } from '../../common/channels/proxy.ts';
import { createLocalPorts } from '../../common/messages/localPorts.ts';
import { createPeer, type Peer } from '../../common/messages/peer.ts';
import { createHandlers } from '../handlers/proxy.ts';
import { openSettings, type Settings } from '../settings/settings.ts';
import { createWindows } from '../window/windows.ts';
import { download } from './download.ts';
import { createHttpClient, type HttpClient } from './httpClient.ts';

let folder: string;
let settings: Settings;
let http: HttpClient;
let mainWindow: Peer;
/**
 * Filled by serve and emptied after each test, so index 0 is the first server of the running test.
 */
const servers: Server[] = [];

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'http-'));
  settings = openSettings(join(folder, 'settings'));
  const windows = createWindows();
  http = createHttpClient({ settings, windows });
  // One port belongs to the main process, the other to the page, which the tests play through
  // mainWindow.
  const [ownPort, portOfWindow] = createLocalPorts();
  windows.connect({
    id: 'main',
    port: ownPort,
    handlers: async () => createHandlers({ settings, loadHttp: async () => http }),
  });
  mainWindow = createPeer(portOfWindow);
});
afterEach(() => {
  // Closing alone would leave connections open that the client keeps for later requests.
  for (const server of servers.splice(0)) server.close().closeAllConnections();
  rmSync(folder, { recursive: true });
});

const serve = async (answer: RequestListener): Promise<string> => {
  const server = createServer(answer);
  servers.push(server);
  // Port 0 lets the system choose a free one.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
};

describe('a proxy that wants a login', () => {
  const questions: ProxyLoginQuestion[] = [];
  const right = `Basic ${btoa('ada:secret')}`;

  // Runs after the outer preparation, so the settings are already new, and this proxy is
  // servers[0] in the tests below.
  beforeEach(async () => {
    questions.length = 0;
    const proxy = await serve((request, response) => {
      // A proxy gets the full address as the request's URL, so the echo shows which request came
      // through.
      if (request.headers['proxy-authorization'] !== right) response.writeHead(407).end();
      else response.end(JSON.stringify({ asked: request.url }));
    });
    await settings.set('proxy', { type: 'manual', address: proxy } satisfies ProxySetting);
  });

  const answerWith = (...passwords: readonly string[]) =>
    mainWindow.listen('proxy:loginWanted', (question) => {
      // push returns the new length, so the first question gets passwords[0]. When the passwords
      // run out, the answer has no login, which means giving up.
      const password = passwords[questions.push(question) - 1];
      const login = password === undefined ? {} : { login: { username: 'ada', password } };
      void mainWindow.request('proxy:answerLogin', { id: question.id, ...login });
    });

  test('is asked about once, however many requests wait, and never again', async () => {
    answerWith('secret');
    // All three requests are under way before the question is answered, and have to share the one
    // answer.
    const answers = await Promise.all(['a', 'b', 'c'].map((name) => http.get(`http://shop.example/${name}`)));
    expect(answers.map(({ body }) => body)).toEqual([
      { asked: 'http://shop.example/a' },
      { asked: 'http://shop.example/b' },
      { asked: 'http://shop.example/c' },
    ]);

    // This client has no window to ask, so it can only succeed with the login that was stored.
    const afterRestart = createHttpClient({ settings, windows: createWindows() });
    await afterRestart.get('http://shop.example/d');
    expect(questions).toHaveLength(1);
    // The login must not show up among the plain settings, which pages receive when they start.
    expect(settings.getAll()).not.toHaveProperty('proxySettings');
  });

  test('is asked about again when it refuses, until the person gives up', async () => {
    // The only password is refused, so a second question follows, which stays without a login and
    // ends the request.
    answerWith('wrong');
    await expect(http.get('http://shop.example/')).rejects.toThrow('requires a username and password');
    expect(questions).toMatchObject([
      { host: '127.0.0.1', isFirstAuthAttempt: true },
      { host: '127.0.0.1', username: 'ada', isFirstAuthAttempt: false },
    ]);
  });

  // A bare "%" isn't valid percent-encoding, so decoding "100%" strictly would throw. It has to
  // arrive unchanged.
  test('takes the one in its address, also with a bare "%"', async () => {
    // Accepts everything and returns the header it got. That isn't JSON, so the body is the plain
    // text.
    const proxy = await serve((request, response) => response.end(request.headers['proxy-authorization']));
    await settings.set('proxy', { type: 'manual', address: proxy.replace('//', '//ada:100%@') } satisfies ProxySetting);
    expect((await http.get('http://shop.example/')).body).toBe(`Basic ${btoa('ada:100%')}`);
  });

  test('refuses an outdated one in its address, and the person types the new one only once', async () => {
    const { address } = settings.get('proxy') as Extract<ProxySetting, { type: 'manual' }>;
    await settings.set('proxy', {
      type: 'manual',
      address: address.replace('//', '//ada:old@'),
    } satisfies ProxySetting);
    answerWith('secret');
    // The old password from the address is refused, and the question follows. The second request
    // and the new client must then prefer the stored login, although the address still holds the
    // old one.
    await http.get('http://shop.example/a');
    await http.get('http://shop.example/b');
    await createHttpClient({ settings, windows: createWindows() }).get('http://shop.example/c');
    expect(questions).toHaveLength(1);
  });

  test('has its time limit only while it works, not while the person types', async () => {
    mainWindow.listen('proxy:loginWanted', ({ id }) => {
      const login = { username: 'ada', password: 'secret' };
      // The person takes 1500 ms, longer than the limit of 1000 ms. This only works because each
      // attempt starts with a new time limit.
      setTimeout(() => void mainWindow.request('proxy:answerLogin', { id, login }), 1500);
    });
    expect((await http.get('http://shop.example/', { timeout: 1000 })).body).toEqual({ asked: 'http://shop.example/' });
  });

  test('hears the login before it leads to a server that speaks https', async () => {
    const logins: unknown[] = [];
    // For https, the client first asks the proxy for a tunnel with CONNECT, which Node reports as
    // this event and not as a request.
    servers[0]!.on('connect', ({ headers, url }, socket) => {
      logins.push([url, headers['proxy-authorization']]);
      // With the right login the proxy answers 502, so the test needs no server that speaks https.
      // The 502 in the error proves that the login was accepted.
      socket.end(`HTTP/1.1 ${headers['proxy-authorization'] === right ? 502 : 407} No\r\n\r\n`);
    });
    answerWith('secret');
    await expect(http.get('https://shop.example/')).rejects.toThrow('502');
    expect(logins).toEqual([
      ['shop.example:443', undefined],
      ['shop.example:443', right],
    ]);
  });
});

test('a proxy that nobody knows of and that wants a login is no reason called "undefined"', async () => {
  const address = await serve((_, response) => response.writeHead(407).end());
  await settings.set('proxy', { type: 'none' } satisfies ProxySetting);
  // The end of the pattern matters: no reason may follow the message.
  await expect(http.get(address)).rejects.toThrow(/can’t be reached$/);
});

test('a configuration file says which proxy serves an address', async () => {
  // Only the script is served. The proxy it names is never contacted, because the test just asks
  // for the decision.
  const pacFileUrl = await serve((_, response) =>
    response.end(`function FindProxyForURL(url, host) {
      return shExpMatch(host, "*.shop.example") ? "DIRECT" : "PROXY cache.example:3128; DIRECT";
    }`),
  );
  await settings.set('proxy', { type: 'file', pacFileUrl } satisfies ProxySetting);
  expect(await http.findProxy('https://models.shop.example/')).toBeUndefined();
  // Of several choices in the script's answer, the first one counts.
  expect(await http.findProxy('https://elsewhere.example/')).toBe('http://cache.example:3128');
});

test('a configuration file that never comes to an end holds nobody up', async () => {
  // The script loads normally, but its function loops forever, so only an interruption from
  // outside can end the call.
  const pacFileUrl = await serve((_, response) => response.end('function FindProxyForURL() { for (;;) {} }'));
  await settings.set('proxy', { type: 'file', pacFileUrl } satisfies ProxySetting);
  await expect(http.findProxy('https://models.shop.example/')).rejects.toThrow('interrupted');
});

test('sends records as JSON, and tells what a server that refuses has to say', async () => {
  const address = await serve(async (request, response) => {
    // Response is only used here to collect the body of the request as text.
    const body = await new Response(request as never).text();
    response.writeHead(request.url === '/refused' ? 403 : 200, { 'x-next': '2' });
    response.end(JSON.stringify({ type: request.headers['content-type'], body }));
  });
  // The caller's own header must not displace the content type that the client adds for records.
  const answer = await http.post(address, { name: 'shop' }, { headers: { accept: 'application/json' } });
  expect(answer.body).toEqual({ type: 'application/json', body: '{"name":"shop"}' });
  // Sent as "x-next" and read as "X-Next", since the names of headers ignore case.
  expect(answer.headers.get('X-Next')).toBe('2');

  // A text is sent without being turned into JSON. The error carries status, parsed body and
  // headers of the refusal.
  await expect(http.put(`${address}/refused`, 'as it is')).rejects.toMatchObject({
    status: 403,
    body: { body: 'as it is' },
    headers: { 'x-next': '2' },
  });
});

test('a server that isn’t there, or takes too long, is named', async () => {
  // Accepts connections but never answers, so only the time limit ends the request.
  const silent = await serve(() => {});
  const host = new URL(silent).host;
  await expect(http.get(silent, { timeout: 50 })).rejects.toMatchObject({
    message: `${host} takes too long to answer.`,
    code: 'ETIMEDOUT',
  });
  // Now nobody listens at the port any more, which turns the same address into a refused
  // connection.
  servers[0]!.close().closeAllConnections();
  await expect(http.get(silent)).rejects.toMatchObject({ code: 'ECONNREFUSED' });
});

test.each(['http', 'https'])('a proxy that isn’t there is named, and not the %s server behind it', async (protocol) => {
  const proxy = await serve(() => {});
  // Starting and closing a server yields a port at which nobody listens.
  servers[0]!.close();
  await settings.set('proxy', { type: 'manual', address: proxy } satisfies ProxySetting);
  await expect(http.get(`${protocol}://shop.example`)).rejects.toMatchObject({
    message: `Cannot connect to the proxy server ${proxy.slice(7)}. Please check proxy settings and try again.`,
    code: 'ECONNREFUSED',
  });
});

test('tests can put servers of their own in place of real ones', async () => {
  const address = await serve((request, response) => response.end(request.url));
  // The part matched by "*" is kept behind the prefix: /x?y=1 arrives at the local server as
  // /mock/x?y=1.
  http.redirects.set({ routesMap: { 'https://api.shop.example/*': address }, routePrefix: '/mock' });
  expect((await http.get('https://api.shop.example/x?y=1')).body).toBe('/mock/x?y=1');
});

test('an answer that is small on its way, and has no end, is refused before it fills the memory', async () => {
  // 16 MiB of zeros shrink to a few kilobytes. Sent 20 times, they unpack to 320 MiB, so the limit
  // has to count unpacked bytes.
  const zeros = gzipSync(Buffer.alloc(16 << 20));
  const address = await serve((_, response) => {
    response.writeHead(200, { 'content-encoding': 'gzip' });
    for (let count = 0; count < 20; count++) response.write(zeros);
  });
  await expect(http.get(address)).rejects.toThrow('too large');
});

describe('a download', () => {
  test('tells how far it is', async () => {
    const address = await serve((_, response) => response.end('zipped'));
    const progress: unknown[] = [];
    // The content has exactly 6 bytes, which shows that a download may be as large as the limit.
    const content = await download({ http, address, limit: 6, onProgress: (step) => progress.push(step) });
    expect([String(content), progress]).toEqual(['zipped', [{ received: 6, total: 6 }]]);
  });

  test('fails when it breaks off, or doesn’t end', async () => {
    // The connection is cut only after the first piece was handed over, and only for /cut.
    // Otherwise it stays open without an end.
    const address = await serve(({ url }, response) =>
      response.write('the first half', () => url === '/cut' && response.destroy()),
    );
    await expect(download({ http, address: `${address}/cut`, limit: 1000 })).rejects.toThrow('broke off');
    // The 14 bytes of the first piece already exceed the limit of 5, so the download fails without
    // waiting for the end.
    await expect(download({ http, address, limit: 5 })).rejects.toThrow('too large');
  });
});
