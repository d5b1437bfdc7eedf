import { execFileSync, spawn } from 'node:child_process';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { basename } from 'node:path';
import { createGunzip } from 'node:zlib';
import type { TestRepository } from '../gitRepository.ts';
import { listen } from './listen.ts';

interface Serving {
  /** A repository without a working folder: `createTestRepository({ isBare: true, files })`. */
  readonly repository: TestRepository;
  /** The password of "ann", who may read and write. Without a password, everybody may. */
  readonly password?: string;
}

/** Serves a repository over HTTP with git's own server, protected by a password. */
export const startGitServer = async ({ repository: { folder }, password }: Serving) => {
  const expected = `Basic ${btoa(`ann:${password}`)}`;
  const server = createServer((request, response) => {
    if (password === undefined || request.headers.authorization === expected)
      serveRepository(folder, request, response);
    else response.writeHead(401, { 'www-authenticate': 'Basic realm="git"' }).end('Who are you?');
  });
  const running = await listen(server);
  return { ...running, address: `http://${running.host}:${running.port}/${basename(folder)}` };
};

/** Answers like git's own server program, which would start two more processes for each request. */
export const serveRepository = (folder: string, request: IncomingMessage, response: ServerResponse) => {
  const { pathname, searchParams } = new URL(request.url ?? '', 'http://any');
  const isFirst = pathname.endsWith('/info/refs');
  const service = isFirst ? searchParams.get('service') : basename(pathname);
  if (service !== 'git-upload-pack' && service !== 'git-receive-pack') return void response.writeHead(404).end();

  const environment = { ...process.env, GIT_PROTOCOL: request.headers['git-protocol']?.toString() };
  const words = [service.replace('git-', ''), '--stateless-rpc', ...(isFirst ? ['--advertise-refs'] : []), folder];
  response.writeHead(200, { 'content-type': `application/x-${service}-${isFirst ? 'advertisement' : 'result'}` });
  if (isFirst && environment.GIT_PROTOCOL === 'version=2') {
    return void response.end((support ??= execFileSync('git', words, { env: environment })));
  }
  // Each line begins with its length.
  if (isFirst) response.write(`${service === 'git-upload-pack' ? '001e' : '001f'}# service=${service}\n0000`);
  const child = spawn('git', words, { env: environment, stdio: ['pipe', 'pipe', 'inherit'] });
  const body = request.headers['content-encoding'] === 'gzip' ? request.pipe(createGunzip()) : request;
  body.pipe(child.stdin).on('error', () => {});
  child.stdout.pipe(response);
};

/** In version 2 of its protocol, git first only asks what the server supports. The answer never changes. */
let support: Buffer | undefined;
