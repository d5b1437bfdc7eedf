import { once } from 'node:events';
import type { AddressInfo, Server, Socket } from 'node:net';

/** A server for a test or a trial, on a free port of this machine. `await using` ends it. */
export interface TestServer extends AsyncDisposable {
  readonly host: string;
  readonly port: number;
  countConnections(): number;
  /** Stops the server at once, with all its connections. */
  stop(): Promise<void>;
}

export const listen = async (server: Server): Promise<TestServer> => {
  const sockets = new Set<Socket>();
  server.on('connection', (socket: Socket) => {
    sockets.add(socket);
    socket.on('error', () => {}).on('close', () => sockets.delete(socket));
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');

  const stop = (): Promise<void> =>
    new Promise((resolve) => {
      server.close(() => resolve());
      for (const socket of sockets) socket.destroy();
    });
  const { port } = server.address() as AddressInfo;
  return { host: '127.0.0.1', port, countConnections: () => sockets.size, stop, [Symbol.asyncDispose]: stop };
};
