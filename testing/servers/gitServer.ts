import { execFileSync, spawn } from 'node:child_process';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { basename, dirname, join } from 'node:path';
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
      serveRepositories(dirname(folder), request, response);
    else response.writeHead(401, { 'www-authenticate': 'Basic realm="git"' }).end('Who are you?');
  });
  const running = await listen(server);
  return { ...running, address: `http://${running.host}:${running.port}/${basename(folder)}` };
};

/** The path is only determined once, since each start of a program copies the memory tables of this large process. */
let backendProgram: string | undefined;
const findBackend = () =>
  (backendProgram ??= join(execFileSync('git', ['--exec-path'], { encoding: 'utf8' }).trim(), 'git-http-backend'));

/** The repositories in a folder, by their names. */
export const serveRepositories = (folder: string, request: IncomingMessage, response: ServerResponse) => {
  const [path = '', query = ''] = (request.url ?? '').split('?');
  const backend = spawn(findBackend(), {
    env: {
      ...process.env,
      GIT_PROJECT_ROOT: folder,
      GIT_HTTP_EXPORT_ALL: '1',
      REMOTE_USER: 'ann',
      REQUEST_METHOD: request.method,
      PATH_INFO: decodeURIComponent(path),
      QUERY_STRING: query,
      CONTENT_TYPE: request.headers['content-type'],
      HTTP_CONTENT_ENCODING: request.headers['content-encoding'],
      GIT_PROTOCOL: request.headers['git-protocol']?.toString(),
    },
    stdio: ['pipe', 'pipe', 'inherit'],
  });
  request.pipe(backend.stdin).on('error', () => {});

  let head: Buffer | undefined = Buffer.alloc(0);
  backend.stdout.on('data', (chunk: Buffer) => {
    if (!head) return response.write(chunk);
    head = Buffer.concat([head, chunk]);
    const end = head.indexOf('\r\n\r\n');
    if (end < 0) return;
    const headers = new Map(
      head
        .toString('latin1', 0, end)
        .split('\r\n')
        .map((line) => line.split(/: (.*)/s) as [string, string]),
    );
    response.writeHead(
      Number.parseInt(headers.get('Status') ?? '200'),
      [...headers].flatMap(([k, v]) => [k, v]),
    );
    response.write(head.subarray(end + 4));
    head = undefined;
  });
  backend.once('close', () => response.end());
};
