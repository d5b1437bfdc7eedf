import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname, join, posix, sep } from 'node:path';
import { WebSocketServer, type WebSocket } from 'ws';
import type { Port } from '../../common/messages/peer.ts';
import { createSocketPort, type Socket } from '../../common/messages/socketPort.ts';
import { createAccess } from './access.ts';
import { keepPageFiles } from './pageFiles.ts';

export interface PageServer {
  /** The address of the pages, without a slash at the end. Browsers can only open it with the cookie. */
  readonly origin: string;
  /** The cookie that grants access. It is set in our own browsers directly, and never part of an address. */
  readonly cookie: { readonly name: string; readonly value: string };
  /**
   * The address of a route for a browser with the cookie. The key of the socket is after "#", which isn't sent to
   * servers.
   */
  addressOf(route: string): string;
  /** Creates an address that grants access to the first browser that opens it. */
  createOneTimeAddress(route: string): string;
  close(): void;
}

interface PageServerOptions {
  readonly folder: string;
  /** Called when a page connects, with the id of its window. A reloaded page connects again. */
  readonly onConnect: (windowId: string, port: Port) => void;
  /** By default, any that is free. */
  readonly tcpPort?: number | undefined;
}

const foreign = 'This window belongs to someone else. Open the address that the application printed.';
const usedUp =
  'This address opens the window once, in one browser, and has been used. To get another one, press Ctrl+C where the ' +
  'application was started, and start it again. What isn’t saved will be offered as a backup.';

/** Serves the window's page to browsers on this machine that have access, and connects it to this process. */
export const startPageServer = async ({ folder, onConnect, tcpPort = 0 }: PageServerOptions): Promise<PageServer> => {
  const access = createAccess();
  const withKey = (route: string) => `${route}#key=${access.socketKey}`;
  const server = createServer((request, response) => {
    if (access.takeOneTimeKey(request)) {
      const target = new URL(request.url ?? '/', 'http://localhost').pathname;
      response.writeHead(303, { 'Set-Cookie': access.cookieHeader, Location: withKey(target) }).end();
    } else if (request.url === '/empty') {
      response
        .writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' })
        .end('<!doctype html><title>Quorvelan</title>');
    } else if (!access.isAllowed(request)) {
      refuse(response, 403, request.url?.includes('?key=') ? usedUp : foreign);
    } else {
      void serveFile(folder, request, response);
    }
  });

  const sockets = new WebSocketServer({ noServer: true, maxPayload: 64 * 1024 * 1024 });
  server.on('upgrade', (request, socket, head) => {
    // Nothing else listens to errors of this socket, and an unhandled error would end the application.
    socket.on('error', () => socket.destroy());
    const [, windowId, key = ''] = /^\/messages\?window=([\w-]+)&key=([\w-]+)$/.exec(request.url ?? '') ?? [];
    if (!access.mayConnect(request, key) || windowId === undefined) {
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n');
      return;
    }
    sockets.handleUpgrade(request, socket, head, (opened: WebSocket) => {
      // After an error, the connection closes by itself, which also ends the requests that wait for it.
      opened.on('error', () => {});
      onConnect(windowId, createSocketPort(opened as Socket, 'the window'));
    });
  });

  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(tcpPort, '127.0.0.1', resolve));
  const releaseFiles = keepPageFiles(folder);
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  access.setHost(host);
  return {
    origin: `http://${host}`,
    cookie: access.cookie,
    addressOf: (route) => `http://${host}${withKey(route)}`,
    createOneTimeAddress: (route) => `http://${host}${route}?key=${access.createOneTimeKey()}`,
    close: () => {
      for (const socket of sockets.clients) socket.terminate();
      server.close();
      server.closeAllConnections();
      releaseFiles();
    },
  };
};

/**
 * Serves the files of the folder by name. All other paths are routes of the page. Files outside the folder are never
 * read.
 */
const serveFile = async (folder: string, { url = '/', method = '' }: IncomingMessage, response: ServerResponse) => {
  const path = pathOf(url);
  if (path === undefined || !['GET', 'HEAD'].includes(method)) return refuse(response, 400, 'Bad request');

  const type = contentTypes[extname(path)];
  const file = join(folder, type ? path : 'index.html');
  if (!file.startsWith(folder + sep)) return refuse(response, 403, 'Forbidden');
  const details = await stat(file).catch(() => undefined);
  if (!details?.isFile()) return refuse(response, 404, 'Not found');

  response.writeHead(200, {
    'Content-Type': type ?? 'text/html; charset=utf-8',
    'Content-Length': details.size,
    'Cache-Control': path.startsWith('/assets/') ? 'private, max-age=31536000, immutable' : 'no-cache',
    'Content-Security-Policy': contentPolicy,
    'X-Content-Type-Options': 'nosniff',
    'Referrer-Policy': 'no-referrer',
  });
  createReadStream(file)
    .on('error', () => response.destroy())
    .pipe(response);
};

const pathOf = (address: string): string | undefined => {
  try {
    return posix.normalize(decodeURIComponent(new URL(address, 'http://localhost').pathname));
  } catch {
    return undefined;
  }
};

const refuse = (response: ServerResponse, status: number, sentence: string) =>
  void response.writeHead(status, { 'Content-Type': 'text/plain; charset=utf-8' }).end(sentence);

const contentTypes: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
  '.woff': 'font/woff',
};

/**
 * Models are shown as text, links and pictures. If markup from a foreign model were shown by mistake, this policy
 * prevents its scripts. `unsafe-eval` is needed because schemas are compiled to functions, and inline styles because
 * elements have some.
 */
const contentPolicy = [
  "default-src 'self'",
  "script-src 'self' 'unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob: https:",
  "font-src 'self' data:",
  "worker-src 'self' blob:",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join('; ');
