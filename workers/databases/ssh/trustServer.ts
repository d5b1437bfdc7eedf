import { createCancellation } from '../../../common/cancellation.ts';
import type { SshServer } from '../../../formats/databases/channels.ts';
import { describeServer, type KnownKey, addKnownKey } from './knownHosts.ts';

type Ask = (server: SshServer) => Promise<boolean>;

let ask: Ask | undefined;

/** Sets how the person is asked in this session. Plugins open tunnels as well, and can't pass this on. */
export const askAboutServers = (given: Ask | undefined): void => {
  ask = given;
  answers.clear();
};

/** Answers by fingerprint: several databases may be behind the same server, but the person is asked once. */
const answers = new Map<string, Promise<KnownKey>>();

/**
 * Asks the person whether a server is the right one, before it gets any password. After a "yes", this key is never
 * asked about again.
 */
export const trustServer = (place: Pick<SshServer, 'host' | 'port'>, key: Buffer): Promise<KnownKey> => {
  const server = describeServer(place, key);
  const name = `${place.host}:${place.port} ${server.fingerprint}`;
  const answer = answers.get(name) ?? askAbout(server, key);
  answers.set(name, answer);
  return answer;
};

const askAbout = async (server: SshServer, key: Buffer): Promise<KnownKey> => {
  const { host, port, keyType, fingerprint } = server;
  const isTrusted = await ask?.(server).catch(() => undefined);
  if (isTrusted === undefined) {
    throw new Error(
      `The SSH server ${host}:${port} isn’t known here, so it gets no password. Its ${keyType} key has the fingerprint ` +
        `${fingerprint}. If that is right, make it known: test the connection in the window, or log in once with ` +
        `"ssh -p ${port} ${host}".`,
    );
  }
  if (!isTrusted) throw createCancellation(`The SSH server ${host}:${port} was not trusted.`);
  // If the file can't be written, the person is asked again next time.
  await addKnownKey(server, key).catch(() => {});
  return { type: keyType, key, isRevoked: false };
};
