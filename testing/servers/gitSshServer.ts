import { spawn } from 'node:child_process';
import { createServer } from 'node:net';
import ssh2, { type ParsedKey, type PublicKeyAuthContext } from 'ssh2';
import type { TestRepository } from '../gitRepository.ts';
import { listen } from './listen.ts';

interface Serving {
  /** A repository without a working folder. */
  readonly repository: TestRepository;
  readonly password?: string;
  /** The key as a line of "authorized_keys". */
  readonly publicKey?: string;
}

/** Serves a repository over SSH for "ann" with her password or key. The server's own key isn't known to clients yet. */
export const startGitSshServer = async ({ repository, password, publicKey }: Serving) => {
  const known = publicKey === undefined ? undefined : (ssh2.utils.parseKey(publicKey) as ParsedKey);
  const hostKey = ssh2.utils.generateKeyPairSync('ecdsa', { bits: 256 });
  const ssh = new ssh2.Server({ hostKeys: [hostKey.private] }, (client) => {
    client.on('error', () => {});
    client.on('authentication', (login) => {
      const isPassword = login.method === 'password' && login.password === password;
      const isAnn = isPassword || (login.method === 'publickey' && known !== undefined && isOwner(known, login));
      if (isAnn) login.accept();
      else login.reject([known ? 'publickey' : 'password']);
    });
    client.on('session', (accept) =>
      accept().on('exec', (acceptCommand, _, { command }) => {
        const channel = acceptCommand();
        // "git-upload-pack '/srv/shop.git'"
        const child = spawn('git', ['shell', '-c', command]);
        channel.pipe(child.stdin);
        child.stdout.pipe(channel, { end: false });
        child.once('close', (status) => {
          channel.exit(status ?? 1);
          channel.end();
        });
      }),
    );
  });
  const running = await listen(createServer((socket) => ssh.injectSocket(socket)));
  return { ...running, address: `ssh://ann@${running.host}:${running.port}${repository.folder}` };
};

/** A client first asks whether the key is accepted, and then signs with it. */
const isOwner = (known: ParsedKey, { key, signature, blob, hashAlgo }: PublicKeyAuthContext): boolean =>
  known.getPublicSSH().equals(key.data) &&
  (signature === undefined || blob === undefined || known.verify(blob, signature, hashAlgo));
