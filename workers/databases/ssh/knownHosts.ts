import { createHmac } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

export interface KnownKey {
  /** "ssh-ed25519", "ssh-rsa", … */
  readonly type: string;
  readonly key: Buffer;
  readonly isRevoked: boolean;
}

export const getKnownHostsPath = (): string => join(homedir(), '.ssh', 'known_hosts');

/** The keys that the person's own SSH client has noted for a server. None where it has never met it. */
export const readKnownKeys = async (host: string, port: number): Promise<readonly KnownKey[]> => {
  const text = await readFile(getKnownHostsPath(), 'utf8').catch(() => '');
  const name = (port === 22 ? host : `[${host}]:${port}`).toLowerCase();

  return text.split('\n').flatMap((line) => {
    const [, marker, patterns = '', type = '', key = ''] =
      /^\s*(?:(@\S+)\s+)?([^#\s]\S*)\s+(\S+)\s+(\S+)/.exec(line) ?? [];
    // An authority's key says nothing about the server's own.
    if (!key || marker === '@cert-authority' || !namesHost(patterns, name)) return [];
    return { type, key: Buffer.from(key, 'base64'), isRevoked: marker === '@revoked' };
  });
};

/** A server that nobody has met is taken at its word. One that is known must show a key that it is known by. */
export const isKeyAcceptable = (known: readonly KnownKey[], shown: Buffer): boolean => {
  const same = known.filter(({ key }) => key.equals(shown));

  return same.length > 0 ? same.every(({ isRevoked }) => !isRevoked) : known.every(({ isRevoked }) => isRevoked);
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
