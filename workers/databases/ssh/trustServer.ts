import { createCancellation } from '../../../common/cancellation.ts';
import type { SshServer } from '../../../formats/databases/channels.ts';
import { describeServer, type KnownKey, noteKey } from './knownHosts.ts';

type Ask = (server: SshServer) => Promise<boolean>;

let ask: Ask | undefined;

/** For the session that begins. Plugins open tunnels, too, and have nobody to hand on. */
export const askAboutServers = (given: Ask | undefined): void => {
  ask = given;
  answers.clear();
};

/** By fingerprint: several databases may lie behind one server, and it is asked about once. */
const answers = new Map<string, Promise<KnownKey>>();

/** Before it gets any password. Who says "yes" is never asked about this key again. */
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
  // Where that file can't be written, it is asked about again next time.
  await noteKey(server, key).catch(() => {});
  return { type: keyType, key, isRevoked: false };
};
