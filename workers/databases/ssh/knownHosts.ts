import { createHash, createHmac } from 'node:crypto';
import { appendFile, mkdir, readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import type { SshServer } from '../../../formats/databases/channels.ts';

export interface KnownKey {
  /** "ssh-ed25519", "ssh-rsa", … */
  readonly type: string;
  readonly key: Buffer;
  readonly isRevoked: boolean;
  /** The file that contains the key. */
  readonly path?: string;
}

const getKnownHostsPath = (): string => join(homedir(), '.ssh', 'known_hosts');

const nameInFile = (host: string, port: number): string => (port === 22 ? host : `[${host}]:${port}`).toLowerCase();

/** The keys of a server that the person's own SSH client accepts. None if the server isn't known. */
export const readKnownKeys = async (host: string, port: number): Promise<readonly KnownKey[]> =>
  (
    await Promise.all(
      [getKnownHostsPath(), '/etc/ssh/ssh_known_hosts'].map(async (path) =>
        readKeys(await readFile(path, 'utf8').catch(() => ''), { path, name: nameInFile(host, port) }),
      ),
    )
  ).flat();

const readKeys = (
  text: string,
  { path, name }: { readonly path: string; readonly name: string },
): readonly KnownKey[] =>
  text.split('\n').flatMap((line) => {
    const [, marker, patterns = '', type = '', key = ''] =
      /^\s*(?:(@\S+)\s+)?([^#\s]\S*)\s+(\S+)\s+(\S+)/.exec(line) ?? [];
    // The key of an authority says nothing about the server's own.
    if (!key || marker === '@cert-authority' || !namesHost(patterns, name)) return [];
    return { type, key: Buffer.from(key, 'base64'), isRevoked: marker === '@revoked', path };
  });

/** A known server must show one of its known keys. */
export const compareKey = (known: readonly KnownKey[], shown: Buffer): 'known' | 'unknown' | 'another' => {
  const same = known.filter(({ key }) => key.equals(shown));
  if (same.length > 0) return same.every(({ isRevoked }) => !isRevoked) ? 'known' : 'another';
  return known.every(({ isRevoked }) => isRevoked) ? 'unknown' : 'another';
};

/** Describes a key in the way of SSH clients. It begins with the length and the name of its type. */
export const describeServer = (place: Pick<SshServer, 'host' | 'port'>, key: Buffer): SshServer => ({
  ...place,
  keyType: typeOf(key),
  fingerprint: `SHA256:${createHash('sha256').update(key).digest('base64').replace(/=+$/, '')}`,
});

const typeOf = (key: Buffer): string => key.toString('latin1', 4, 4 + key.readUInt32BE(0));

/** Adds a key to the file of known hosts, for this application and the person's own SSH client. */
export const addKnownKey = async ({ host, port }: Pick<SshServer, 'host' | 'port'>, key: Buffer): Promise<void> => {
  const path = getKnownHostsPath();
  await mkdir(dirname(path), { recursive: true, mode: 0o700 });
  const text = await readFile(path, 'utf8').catch(() => '');
  const begin = text === '' || text.endsWith('\n') ? '' : '\n';
  const line = `${nameInFile(host, port)} ${typeOf(key)} ${key.toString('base64')}\n`;
  await appendFile(path, begin + line, { mode: 0o600 });
};

const namesHost = (patterns: string, name: string): boolean => {
  const [, salt, hash] = /^\|1\|([^|]+)\|(.+)$/.exec(patterns) ?? [];
  if (salt) return createHmac('sha1', Buffer.from(salt, 'base64')).update(name).digest('base64') === hash;

  const fitting = patterns.split(',').filter((pattern) => toExpression(pattern.replace(/^!/, '')).test(name));
  return fitting.length > 0 && !fitting.some((pattern) => pattern.startsWith('!'));
};

const toExpression = (pattern: string): RegExp => {
  const source = pattern
    .replace(/[^\w*?]/g, '\\$&')
    .replace(/\*+/g, '.*')
    .replaceAll('?', '.');
  return new RegExp(`^${source}$`, 'i');
};
