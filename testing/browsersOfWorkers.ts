import { createServer } from 'node:http';
import type { AddressInfo, Server } from 'node:net';
import type { Browser } from 'puppeteer-core';
import { launchBrowser } from '../main/window/browser.ts';

/** What a worker needs to open a window in its browser. */
export interface WorkerBrowser {
  readonly endpoint: string;
  /** Where to serve the page: as long as its address is the same, the browser needn't read its code again. */
  readonly tcpPort: number;
}

/**
 * Keeps a browser for each worker whose tests open a window (see `openInSharedBrowser.ts`), from the first of them to the
 * end of the run. In an open browser, a window takes a fifth of the time that one with a start takes.
 */
export const setup = async (): Promise<() => Promise<void>> => {
  const browsers = new Map<string, Browser>();
  const ports = new Map<string, number>();
  const start = async (worker: string): Promise<Browser> => {
    const browser = await launchBrowser({ pipe: false, args: ['--hide-scrollbars', '--process-per-site'] });
    browsers.set(worker, browser);
    browser.once('disconnected', () => browsers.delete(worker));
    // As long as one page of this machine is open, all others use its process.
    await (await browser.newPage()).goto(address);
    return browser;
  };
  const find = async (worker: string): Promise<WorkerBrowser> => {
    const browser = browsers.get(worker) ?? (await start(worker));
    const tcpPort = await findFreePort(ports.get(worker));
    ports.set(worker, tcpPort);
    return { endpoint: browser.wsEndpoint(), tcpPort };
  };

  const server = createServer(({ url = '' }, response) => {
    const [worker] = /\d+/.exec(url) ?? [];
    if (!worker) return response.setHeader('Content-Type', 'text/html').end('<!doctype html>');
    return find(worker).then(
      (found) => response.end(JSON.stringify(found)),
      (error: unknown) => response.writeHead(500).end(String(error)),
    );
  });
  const address = `http://127.0.0.1:${await listen(server, 0)}/`;
  process.env['BROWSERS_OF_WORKERS'] = address;
  return async () => {
    server.close();
    await Promise.all([...browsers.values()].map((browser) => browser.close()));
  };
};

/** Another program may have taken the last one meanwhile. */
const findFreePort = async (last = 0): Promise<number> => {
  const server = createServer();
  const port = await listen(server, last).catch(() => listen(server, 0));
  await new Promise((resolve) => server.close(resolve));
  return port;
};

const listen = (server: Server, port: number): Promise<number> =>
  new Promise((resolve, reject) =>
    server.once('error', reject).listen(port, '127.0.0.1', () => resolve((server.address() as AddressInfo).port)),
  );
