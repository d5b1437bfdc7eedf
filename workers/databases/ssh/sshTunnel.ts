import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { type AddressInfo, createServer, isIPv6, type Socket } from 'node:net';
import ssh2, { type Client, type ConnectConfig, type ServerHostKeyAlgorithm } from 'ssh2';
import { judgeKey, type KnownKey, readKnownKeys } from './knownHosts.ts';
import { trustServer } from './trustServer.ts';

/** Plugins hand over the same record. */
export interface TunnelSettings {
  readonly sshTunnelHostname: string;
  readonly sshTunnelPort?: number | string | undefined;
  readonly sshTunnelUsername: string;
  /** "IDENTITY_FILE" logs in with a private key, all else with the password. */
  readonly sshAuthMethod?: string | undefined;
  readonly sshTunnelIdentityFile?: string | undefined;
  readonly sshTunnelPassphrase?: string | undefined;
  readonly sshTunnelPassword?: string | undefined;
  /** Where it leads, as the SSH server sees it. */
  readonly host: string;
  readonly port: number | string;
}

export interface Tunnel {
  /** Its end on this machine. */
  readonly options: { readonly host: string; readonly escapedHostForUrl: string; readonly port: number };
  /** Why it last dropped a connection. A client only sees that its socket closed. */
  getFailure(): string | undefined;
  close(): Promise<void>;
}

/** In milliseconds. */
const loginTime = 15_000;

/** A port on this machine whose connections come out behind an SSH server. */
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
      // A server that has stopped answering would never agree to an end.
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
      // After an error, the connection closes.
      if (isOver) return;
      isOver = true;
      // A person takes their time, and the server wouldn't wait: it is met anew.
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
        const verdict = judgeKey(known, key);
        isImpostor = verdict === 'another';
        if (verdict === 'unknown') unknownKey = key;
        return verdict === 'known';
      },
    });
  });
};

const readCredentials = async (settings: TunnelSettings): Promise<ConnectConfig> => {
  const { sshAuthMethod, sshTunnelIdentityFile: path = '' } = settings;
  // Only of a missing one does the library say that it is missing.
  const passphrase = settings.sshTunnelPassphrase || undefined;
  if (sshAuthMethod !== 'IDENTITY_FILE') return { password: settings.sshTunnelPassword ?? '' };

  const privateKey = await readFile(path).catch((error: Error) => error);
  const parsed = privateKey instanceof Error ? privateKey : ssh2.utils.parseKey(privateKey, passphrase);
  if (parsed instanceof Error) throw new Error(`The SSH key "${path}" can’t be used: ${parsed.message}`);
  if (![parsed].flat()[0]?.isPrivateKey()) throw new Error(`"${path}" is a public key. SSH needs the private one.`);
  return { privateKey: privateKey as Buffer, ...(passphrase && { passphrase }) };
};

/** A server has keys of several kinds. Asked for one that was never noted, it would look like an impostor. */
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
