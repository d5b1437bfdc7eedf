/*
 * Runs an SSH server in this process behind a plain TCP server, so that `listen` can count and
 * stop its connections. `logins` and `forwards` keep growing while it runs, which lets a test see
 * what a client tried.
 */
import { connect, createServer } from 'node:net';
import ssh2 from 'ssh2';
import { listen } from './listen.ts';

interface Login {
  readonly password?: string;
  /** The key as in `authorized_keys`. */
  readonly publicKey?: string;
}

/** Starts a server that accepts "ann" and forwards connections. It resolves every name to this machine. */
export const startSshServer = async ({ password, publicKey }: Login) => {
  const hostKey = ssh2.utils.generateKeyPairSync('ecdsa', { bits: 256 });
  const forwards: string[] = [];
  const logins: string[] = [];
  const ssh = new ssh2.Server({ hostKeys: [hostKey.private] }, (client) => {
    client.on('error', () => {});
    client.on('authentication', (login) => {
      logins.push(login.method);
      const isKnown =
        (login.method === 'password' && login.password === password) ||
        (login.method === 'publickey' && login.key.data.toString('base64') === publicKey?.split(' ')[1]);
      return login.username === 'ann' && isKnown ? login.accept() : login.reject();
    });
    client.on('tcpip', (accept, reject, { destIP, destPort }) => {
      forwards.push(`${destIP}:${destPort}`);
      const socket = connect(destPort, '127.0.0.1', () => {
        // Before the connection stands, an error refuses the channel. Afterwards the channel is
        // accepted, so `reject` has to go and later errors are ignored.
        socket.off('error', reject).on('error', () => {});
        socket.pipe(accept()).pipe(socket);
      }).once('error', reject);
      // `listen` knows just the incoming sockets, so this one must end with its client.
      client.once('close', () => socket.destroy());
    });
  });

  return {
    ...(await listen(createServer((socket) => ssh.injectSocket(socket)))),
    hostKey: hostKey.public,
    forwards,
    logins,
  };
};
