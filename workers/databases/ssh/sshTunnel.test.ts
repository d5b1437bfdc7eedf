/*
 * Tests SSH tunnels against real local servers, from the check of the host key to the closing of
 * connections. Each login reads the `known_hosts` file of a temporary home, which is set through
 * environment variables, so the person's own file isn't touched. The servers count connections and
 * record logins. That shows what a sentence in an error can't: that nothing stays open, and that
 * no password was sent too early.
 */
import { createHash, createHmac } from 'node:crypto';
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import ssh2 from 'ssh2';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { isCancellation } from '../../../common/cancellation.ts';
import { mongoDbTarget as target } from '../../../config/builtInTargets.ts';
import type { SshServer } from '../../../formats/databases/channels.ts';
import { createCertificate } from '../../../testing/servers/certificate.ts';
import { startMongoDb } from '../../../testing/servers/mongoDbServer.ts';
import { openService } from '../../../testing/servers/openService.ts';
import { startSshServer } from '../../../testing/servers/sshServer.ts';
import { mongoDbService } from '../mongoDb/mongoDbService.ts';
import { requireForPlugin } from '../../plugins/modulesForPlugins.ts';
import { openTunnel, type TunnelSettings } from './sshTunnel.ts';
import { askAboutServers } from './trustServer.ts';

afterEach(() => void vi.unstubAllEnvs());

const createFolder = (): string => mkdtempSync(join(tmpdir(), 'ssh-'));

const write = (text: string, folder = createFolder(), name = 'file'): string => {
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, name), text);
  return join(folder, name);
};

// The tunnel ends on a local port, but the certificate must be checked against the name in the
// connection.
test('a server behind a tunnel is known by its own name, and nothing stays open', async () => {
  const tls = createCertificate('db.inside.example');
  const keys = ssh2.utils.generateKeyPairSync('ecdsa', {
    bits: 256,
    passphrase: 'open',
    cipher: 'aes256-ctr',
    rounds: 1,
  });
  // `await using` stops the servers at the end of the test, even if an expectation fails.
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

  const home = createFolder();
  // Node.js finds the home through `HOME`, but on Windows through `USERPROFILE`.
  vi.stubEnv('HOME', home).stubEnv('USERPROFILE', home);
  write(`[${ssh.host}]:${ssh.port} ${ssh.hostKey}`, join(home, '.ssh'), 'known_hosts');
  await (await open({ host: 'db.inside.example' })).close();
  // The name reaches the SSH server unresolved, so this computer needn't know it.
  expect(ssh.forwards[0]).toBe(`db.inside.example:${server.port}`);
  // The tunnel itself opens here. It is TLS that refuses, as the certificate was made for
  // `db.inside.example`.
  await expect(open({ host: 'other.example' })).rejects.toThrow('does not match');
  await expect(open({ host: 'db.inside.example', port: 1 })).rejects.toThrow(
    'The SSH server can’t reach db.inside.example:1',
  );
  await expect(open({ host: 'db.inside.example', sshPrivateKeyPassphrase: 'wrong' })).rejects.toThrow('can’t be used');
  // An empty passphrase counts as none, which gives another sentence than a wrong one.
  await expect(open({ host: 'db.inside.example', sshPrivateKeyPassphrase: '' })).rejects.toThrow('no passphrase given');
  // Covers the failed attempts as well. Sockets close with a delay, hence the polling.
  await expect.poll(() => [ssh.countConnections(), server.countConnections()]).toEqual([0, 0]);
});

interface SshService {
  openTunnel(settings: TunnelSettings): Promise<unknown>;
  closeConsumer(): void;
}

/**
 * A well-formed key that belongs to none of the servers, so it is refused for being different and
 * not for being unreadable.
 */
const otherKey = ssh2.utils.generateKeyPairSync('ecdsa', { bits: 256 }).public;

interface SshAddress {
  readonly host: string;
  readonly port: number;
}

/** A person's home, and a login from there. */
const logInFrom = (home: string, ssh: SshAddress, sshTunnelPassword?: string) =>
  openTunnel(settleIn(home, ssh, sshTunnelPassword));

/**
 * Changes the environment for the whole process until `afterEach` restores it, so the home must be
 * settled before the tunnel opens.
 */
const settleIn = (home: string, ssh: SshAddress, sshTunnelPassword = 'right'): TunnelSettings => {
  vi.stubEnv('HOME', home).stubEnv('USERPROFILE', home);
  return {
    sshTunnelHostname: ssh.host,
    sshTunnelPort: ssh.port,
    sshTunnelUsername: 'ann',
    sshTunnelPassword,
    host: 'db',
    port: 1,
  };
};

// Each case writes its own `known_hosts`. In the first, the server has two lines, and one matching
// key is enough, even in a list of names. A revoked key is treated like a wrong one. Only the last
// case gets as far as the password.
test.each([
  ['its own key', (name: string, key: string) => `${name} ${otherKey}\nshop,${name} ${key}`, 'right', undefined],
  ['another key', (name: string) => `${name} ${otherKey}`, 'right', 'shows another key'],
  ['another key, under a pattern', () => `[127.0.*]:* ${otherKey}`, 'right', 'shows another key'],
  ['another key, under a hashed name', (name: string) => `${hash(name)} ${otherKey}`, 'right', 'shows another key'],
  ['a revoked key', (name: string, key: string) => `@revoked ${name} ${key}`, 'right', 'shows another key'],
  ['a wrong password', (name: string, key: string) => `${name} ${key}`, 'wrong', 'refused the login of "ann"'],
])('logging in with %s', async (_case, getKnownHosts, password, sentence) => {
  await using ssh = await startSshServer({ password: 'right' });
  const home = createFolder();
  write(getKnownHosts(`[${ssh.host}]:${ssh.port}`, ssh.hostKey), join(home, '.ssh'), 'known_hosts');

  const opening = logInFrom(home, ssh, password);
  await (sentence ? expect(opening).rejects.toThrow(sentence) : (await opening).close());
  // A refused login must leave no connection behind, just like a closed tunnel.
  await expect.poll(ssh.countConnections).toBe(0);
});

test('a plugin closes the tunnels that it has opened, and no others', async () => {
  await using ssh = await startSshServer({ password: 'right' });
  const home = createFolder();
  write(`[${ssh.host}]:${ssh.port} ${ssh.hostKey}`, join(home, '.ssh'), 'known_hosts');
  const settings = settleIn(home, ssh);
  // Each call stands for another plugin, and each gets a service of its own.
  const [own, other] = [0, 1].map(() => requireForPlugin('@quorvelan/ssh-service') as SshService);

  await Promise.all([own!.openTunnel(settings), own!.openTunnel(settings), other!.openTunnel(settings)]);
  // Equal settings don't share a connection: two tunnels of the first plugin and one of the second
  // make three.
  expect(ssh.countConnections()).toBe(3);
  own!.closeConsumer();
  await expect.poll(ssh.countConnections).toBe(1);
  other!.closeConsumer();
});

test('a server that nobody knows gets no password before the person trusts it, and is known from then on', async () => {
  await using ssh = await startSshServer({ password: 'right' });
  const home = createFolder();
  const asked: SshServer[] = [];
  const answerWith = (isTrusted: boolean) =>
    askAboutServers(async (server) => {
      asked.push(server);
      return isTrusted;
    });
  // The handler is shared by the whole module, so it would otherwise answer in later tests.
  onTestFinished(() => askAboutServers(undefined));

  // Nobody can be asked yet, so the login fails with advice, and the password isn't sent.
  await expect(logInFrom(home, ssh)).rejects.toThrow(`log in once with "ssh -p ${ssh.port} ${ssh.host}"`);
  expect(ssh.logins).toEqual([]);

  answerWith(true);
  await (await logInFrom(home, ssh)).close();
  // The first login noted the key in `known_hosts`, so this one doesn't ask. That is why `asked`
  // has a single entry below.
  await (await logInFrom(home, ssh)).close();
  // `hostKey` is the type followed by the key in base64. The fingerprint is taken from the decoded
  // bytes, and SSH clients show it without padding.
  const fingerprint = createHash('sha256')
    .update(Buffer.from(ssh.hostKey.split(' ')[1] ?? '', 'base64'))
    .digest('base64');
  expect(asked).toEqual([
    {
      host: ssh.host,
      port: ssh.port,
      keyType: 'ecdsa-sha2-nistp256',
      fingerprint: `SHA256:${fingerprint.replace('=', '')}`,
    },
  ]);

  await using other = await startSshServer({ password: 'right' });
  // Puts the first server's key under the port of the second, as if that server had changed its
  // key. The person would still answer yes, but a different key is refused without asking.
  const noted = readFileSync(join(home, '.ssh/known_hosts'), 'utf8').replace(`:${ssh.port}`, `:${other.port}`);
  write(noted, join(home, '.ssh'), 'known_hosts');
  await expect(logInFrom(home, other)).rejects.toThrow('shows another key');

  answerWith(false);
  // A new home knows no servers, so the question is asked again. Declining counts as a
  // cancellation, not as a failure.
  await expect(logInFrom(createFolder(), other)).rejects.toSatisfy(isCancellation);
  expect(other.logins).toEqual([]);
});

/**
 * The hashed form of a name in `known_hosts`: the salt and an HMAC-SHA1 of the name, both in
 * base64. The name includes brackets and port, as it does in plain entries.
 */
const hash = (name: string): string => `|1|${btoa('salt')}|${createHmac('sha1', 'salt').update(name).digest('base64')}`;
