import { createHmac } from 'node:crypto';
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import ssh2 from 'ssh2';
import { afterEach, expect, test, vi } from 'vitest';
import { mongoDbTarget as target } from '../../../config/builtInTargets.ts';
import { createCertificate } from '../../../testing/servers/certificate.ts';
import { startMongoDb } from '../../../testing/servers/mongoDbServer.ts';
import { openService } from '../../../testing/servers/openService.ts';
import { startSshServer } from '../../../testing/servers/sshServer.ts';
import { mongoDbService } from '../mongoDb/mongoDbService.ts';
import { openTunnel } from './sshTunnel.ts';

afterEach(() => void vi.unstubAllEnvs());

const createFolder = (): string => mkdtempSync(join(tmpdir(), 'ssh-'));

const write = (text: string, folder = createFolder(), name = 'file'): string => {
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, name), text);
  return join(folder, name);
};

test('a server behind a tunnel is known by its own name, and nothing stays open', async () => {
  const tls = createCertificate('db.inside.example');
  const keys = ssh2.utils.generateKeyPairSync('ecdsa', {
    bits: 256,
    passphrase: 'open',
    cipher: 'aes256-ctr',
    rounds: 1,
  });
  await using server = await startMongoDb({ tls });
  await using ssh = await startSshServer({ publicKey: keys.public });
  const connection = {
    port: server.port,
    sslType: 'Server validation',
    certAuthority: write(tls.cert),
    useSshTunel: true,
    sshAddress: ssh.host,
    sshPort: ssh.port,
    sshUserName: 'ann',
    privateKey: write(keys.private),
    sshPrivateKeyPassphrase: 'open',
  };
  const open = (more: object) =>
    openService(mongoDbService, {
      target,
      connection: { ...connection, ...more },
      settings: { queryRequestTimeout: 1500 },
    });

  await (await open({ host: 'db.inside.example' })).close();
  expect(ssh.forwards[0]).toBe(`db.inside.example:${server.port}`);
  await expect(open({ host: 'other.example' })).rejects.toThrow('does not match');
  await expect(open({ host: 'db.inside.example', port: 1 })).rejects.toThrow(
    'The SSH server can’t reach db.inside.example:1',
  );
  await expect(open({ host: 'db.inside.example', sshPrivateKeyPassphrase: 'wrong' })).rejects.toThrow('can’t be used');
  await expect(open({ host: 'db.inside.example', sshPrivateKeyPassphrase: '' })).rejects.toThrow('no passphrase given');
  await expect.poll(() => [ssh.countConnections(), server.countConnections()]).toEqual([0, 0]);
});

const otherKey = ssh2.utils.generateKeyPairSync('ecdsa', { bits: 256 }).public;

test.each([
  ['an unknown server', () => `elsewhere ${otherKey}`, 'right', undefined],
  ['its own key', (name: string, key: string) => `${name} ${otherKey}\nshop,${name} ${key}`, 'right', undefined],
  ['another key', (name: string) => `${name} ${otherKey}`, 'right', 'shows another key'],
  ['another key, under a pattern', () => `[127.0.*]:* ${otherKey}`, 'right', 'shows another key'],
  ['another key, under a hashed name', (name: string) => `${hash(name)} ${otherKey}`, 'right', 'shows another key'],
  ['a revoked key', (name: string, key: string) => `@revoked ${name} ${key}`, 'right', 'shows another key'],
  ['a wrong password', () => '', 'wrong', 'refused the login of "ann"'],
])('logging in with %s', async (_case, getKnownHosts, sshTunnelPassword, sentence) => {
  await using ssh = await startSshServer({ password: 'right' });
  const home = createFolder();
  write(getKnownHosts(`[${ssh.host}]:${ssh.port}`, ssh.hostKey), join(home, '.ssh'), 'known_hosts');
  vi.stubEnv('HOME', home).stubEnv('USERPROFILE', home);

  const opening = openTunnel({
    sshTunnelHostname: ssh.host,
    sshTunnelPort: ssh.port,
    sshTunnelUsername: 'ann',
    sshTunnelPassword,
    host: 'db',
    port: 1,
  });
  await (sentence ? expect(opening).rejects.toThrow(sentence) : (await opening).close());
  await expect.poll(ssh.countConnections).toBe(0);
});

const hash = (name: string): string => `|1|${btoa('salt')}|${createHmac('sha1', 'salt').update(name).digest('base64')}`;
