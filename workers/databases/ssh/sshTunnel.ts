import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { type AddressInfo, createServer, isIPv6, type Socket } from 'node:net';
import ssh2, { type Client, type ConnectConfig, type ServerHostKeyAlgorithm } from 'ssh2';
import { compareKey, type KnownKey, readKnownKeys } from './knownHosts.ts';
import { trustServer } from './trustServer.ts';

/** The settings of a tunnel. Plugins use the same record. */
export interface TunnelSettings {
  readonly sshTunnelHostname: string;
  readonly sshTunnelPort?: number | string | undefined;
  readonly sshTunnelUsername: string;
  /** With "IDENTITY_FILE" a private key is used, otherwise the password. */
  readonly sshAuthMethod?: string | undefined;
  readonly sshTunnelIdentityFile?: string | undefined;
  readonly sshTunnelPassphrase?: string | undefined;
  readonly sshTunnelPassword?: string | undefined;
  /** The end of the tunnel, as the SSH server sees it. */
  readonly host: string;
  readonly port: number | string;
}

export interface Tunnel {
  /** The end of the tunnel on this computer. */
  readonly options: { readonly host: string; readonly escapedHostForUrl: string; readonly port: number };
  /** The reason for the last lost connection. A client only notices that its socket was closed. */
  getFailure(): string | undefined;
  close(): Promise<void>;
}

/** In milliseconds. */
const loginTime = 15_000;

/** Opens a port on this computer whose connections are forwarded by an SSH server. */
export const openTunnel = async (settings: TunnelSettings): Promise<Tunnel> => {
  const client = await logIn(settings);
  const sockets = new Set<Socket>();
  let failure: string | undefined;

  const listener = createServer((socket) => {
    sockets.add(socket);
    socket.on('error', () => socket.destroy()).on('close', () => sockets.delete(socket));
    const drop = ({ message }: Error): void => {
      failure = `The SSH server can’t reach ${settings.host}:${settings.port}: ${message}`;
      socket.destroy();
    };
    try {
      client.forwardOut(address, port, settings.host, Number(settings.port), (error, channel) => {
        if (error) return drop(error);
        if (socket.destroyed) return void channel.close();
        channel.on('error', drop).on('close', () => socket.end());
        socket.on('close', () => channel.close());
        socket.pipe(channel).pipe(socket);
      });
    } catch (error) {
      drop(error as Error);
    }
  });
  const closeListener = (): Promise<void> =>
    new Promise((resolve) => {
      listener.close(() => resolve());
      for (const socket of sockets) socket.destroy();
    });
  client.on('close', () => {
    failure = `The connection to the SSH server ${settings.sshTunnelHostname} broke off.`;
    void closeListener();
  });

  await once(listener.listen(0, 'localhost'), 'listening').catch((error: unknown) => {
    client.end();
    throw error;
  });
  const { address, port } = listener.address() as AddressInfo;
  return {
    options: { host: address, escapedHostForUrl: isIPv6(address) ? `[${address}]` : address, port },
    getFailure: () => failure,
    close: async () => {
      await closeListener();
      // A server that no longer answers would never confirm the end.
      client.end().destroy();
    },
  };
};

const logIn = async (settings: TunnelSettings, trusted?: KnownKey): Promise<Client> => {
  const { sshTunnelHostname: host, sshTunnelUsername: username } = settings;
  const port = Number(settings.sshTunnelPort) || 22;
  const [credentials, known] = await Promise.all([
    readCredentials(settings),
    trusted ? [trusted] : readKnownKeys(host, port),
  ]);
  const client = new ssh2.Client();
  let unknownKey: Buffer | undefined;
  let isImpostor = false;
  let isOver = false;

  return new Promise((resolve, reject) => {
    const fail = ({ message, level, code }: Error & { level?: string; code?: string }): void => {
      // An error also closes the connection.
      if (isOver) return;
      isOver = true;
      // A person needs time to answer, and the server wouldn't wait, so a new connection is opened afterwards.
      if (unknownKey) {
        client.destroy();
        return resolve(trustServer({ host, port }, unknownKey).then((key) => logIn(settings, key)));
      }
      const server = `The SSH server ${host}:${port}`;
      const sentence = isImpostor
        ? `${server} shows another key than the one in ${known[0]?.path}. Somebody may be listening in. If the server has a new key, remove its old line from that file.`
        : level === 'client-authentication'
          ? `${server} refused the login of "${username}". Check the user name, and the password or key.`
          : `${server} can’t be reached: ${message || code}`;
      reject(new Error(sentence));
      client.destroy();
    };
    client.on('ready', () => resolve(client));
    client.on('error', fail).on('close', () => fail(new Error('It closed the connection.')));
    client.connect({
      host,
      port,
      username,
      ...credentials,
      readyTimeout: loginTime,
      keepaliveInterval: 10_000,
      ...preferKnownKeys(known),
      hostVerifier: (key: Buffer) => {
        const verdict = compareKey(known, key);
        isImpostor = verdict === 'another';
        if (verdict === 'unknown') unknownKey = key;
        return verdict === 'known';
      },
    });
  });
};

const readCredentials = async (settings: TunnelSettings): Promise<ConnectConfig> => {
  const { sshAuthMethod, sshTunnelIdentityFile: path = '' } = settings;
  // The library only reports a missing passphrase if this is undefined.
  const passphrase = settings.sshTunnelPassphrase || undefined;
  if (sshAuthMethod !== 'IDENTITY_FILE') return { password: settings.sshTunnelPassword ?? '' };

  const privateKey = await readFile(path).catch((error: Error) => error);
  const parsed = privateKey instanceof Error ? privateKey : ssh2.utils.parseKey(privateKey, passphrase);
  if (parsed instanceof Error) throw new Error(`The SSH key "${path}" can’t be used: ${parsed.message}`);
  if (![parsed].flat()[0]?.isPrivateKey()) throw new Error(`"${path}" is a public key. SSH needs the private one.`);
  return { privateKey: privateKey as Buffer, ...(passphrase && { passphrase }) };
};

/** A server has keys of several types. If it showed one that isn't known yet, it would look like another server. */
const preferKnownKeys = (known: readonly KnownKey[]): ConnectConfig => {
  const noted = hostKeyAlgorithms.filter((algorithm) =>
    known.some(({ type, isRevoked }) => !isRevoked && type === algorithm.replace(/^rsa-sha2-\d+/, 'ssh-rsa')),
  );
  return { algorithms: { serverHostKey: [...new Set([...noted, ...hostKeyAlgorithms])] } };
};

const hostKeyAlgorithms: readonly ServerHostKeyAlgorithm[] = [
  'ssh-ed25519',
  'ecdsa-sha2-nistp256',
  'ecdsa-sha2-nistp384',
  'ecdsa-sha2-nistp521',
  'rsa-sha2-512',
  'rsa-sha2-256',
  'ssh-rsa',
];
