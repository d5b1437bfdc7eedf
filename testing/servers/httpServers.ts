import { createServer, request as forward, type RequestOptions, type ServerResponse } from 'node:http';
import { connect, createServer as createSocketServer } from 'node:net';
import { text } from 'node:stream/consumers';
import { listen } from './listen.ts';

export interface Asked {
  readonly url: URL;
  readonly headers: Readonly<Record<string, unknown>>;
  readonly body: string;
}

/**
 * Starts a server that answers with JSON, or only with a status. Answers with a `__type` are errors of AWS. Requests
 * without an answer are forwarded to the given port, or get 404.
 */
export const startJsonServer = (answer: (asked: Asked) => object | number | undefined, portBehind?: number) =>
  listen(
    createServer(async (request, response) => {
      const { url: path = '', method, headers } = request;
      const body = await text(request);
      const given = answer({ url: new URL(path, 'http://any'), headers, body });
      if (given === undefined && portBehind) passOn(response, { port: portBehind, path, method, headers }).end(body);
      else if (typeof given === 'object') response.writeHead('__type' in given ? 400 : 200).end(JSON.stringify(given));
      else response.writeHead(given ?? 404).end('{}');
    }),
  );

/** Starts a proxy for plain HTTP, which resolves every name to this machine. It requires this login: "ann:secret". */
export const startProxy = async (login: string) => {
  const hosts: string[] = [];
  const server = createServer((request, response) => {
    const { url = '', method, headers } = request;
    if (headers['proxy-authorization'] !== `Basic ${btoa(login)}`) return void response.writeHead(407).end();

    const { host, port, pathname, search } = new URL(url);
    hosts.push(host);
    request.pipe(passOn(response, { port, path: pathname + search, method, headers }));
  });
  return { ...(await listen(server)), hosts };
};

/** Starts a proxy for SOCKS 5 without a login, which forwards all connections to this port. */
export const startSocksProxy = (portBehind: number) =>
  listen(
    createSocketServer((socket) =>
      socket.once('data', () => {
        socket.write(Buffer.of(5, 0));
        socket.once('data', () => {
          const server = connect(portBehind, '127.0.0.1', () => {
            socket.write(Buffer.of(5, 0, 0, 1, 0, 0, 0, 0, 0, 0));
            socket.pipe(server).pipe(socket);
          }).on('error', () => socket.destroy());
        });
      }),
    ),
  );

const passOn = (response: ServerResponse, request: RequestOptions) =>
  forward({ ...request, host: '127.0.0.1', agent: false }, (answer) =>
    answer.pipe(response.writeHead(answer.statusCode!, answer.headers)),
  );
