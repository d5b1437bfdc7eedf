import { spawn } from 'node:child_process';
import { createServer } from 'node:net';
import ssh2 from 'ssh2';
import type { TestRepository } from '../gitRepository.ts';
import { listen } from './listen.ts';

interface Serving {
  /** A bare one. */
  readonly repository: TestRepository;
  readonly password: string;
}

/** The host of a repository, for "ann" and her password. Nobody knows its key yet. */
export const startGitSshServer = async ({ repository, password }: Serving) => {
  const hostKey = ssh2.utils.generateKeyPairSync('ecdsa', { bits: 256 });
  const ssh = new ssh2.Server({ hostKeys: [hostKey.private] }, (client) => {
    client.on('error', () => {});
    client.on('authentication', (login) =>
      login.method === 'password' && login.password === password ? login.accept() : login.reject(['password']),
    );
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
