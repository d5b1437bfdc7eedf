import { spawn } from 'node:child_process';
import { mkdir, readdir, readlink, rm, symlink, writeFile } from 'node:fs/promises';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';
import type {} from '../../common/channels/instances.ts';
import type { RequestOf } from '../../common/messages/channels.ts';
import { toPlainError } from '../../common/messages/plainError.ts';
import { hasDisplay } from '../environment.ts';
import { createTemporaryFolder } from '../files/temporaryFolder.ts';
import { writeLog } from '../log/writeLog.ts';

/**
 * Whether the application also runs elsewhere with this folder. Every instance that asks answers to others from then
 * on, at a socket of its own. One that was killed leaves its name behind, but nobody answers there: a process number
 * alone could by now belong to any other program. Where nothing can be written, on a full disk for example, this one can't
 * be found; it still finds the others.
 */
export const isAnotherInstanceRunning = async (folder: string): Promise<boolean> => {
  await announce(folder).catch((error: unknown) =>
    writeLog({ kind: 'warn', title: 'Announcing this instance', data: toPlainError(error) }),
  );
  const others = (await readdir(folder).catch(() => [])).filter((name) => name !== ownName);
  const answers = await Promise.all(others.map((name) => isAnswering(folder, name)));

  return answers.includes(true);
};

/**
 * Starts the application once more. Neither waits for the other, nor ends with it. Without a display, both belong to the
 * terminal, which alone can tell the new one's address and end it.
 */
export const startInstance = (request: RequestOf<'instances:start'>): void => {
  const { modelPath, updateReferences, isReadOnly, startsNewModel } = request;
  const flags = [
    ...(updateReferences === undefined ? [] : [`--${updateReferences ? '' : 'no-'}updatereferences`]),
    ...(isReadOnly ? ['--readonly'] : []),
  ];
  const withoutModel = startsNewModel ? ['open', '--action=createNewProject'] : [];
  const words = modelPath === undefined ? withoutModel : ['open', `--model=${modelPath}`, ...flags];
  const instance = spawn(process.execPath, [startFile, ...words], {
    detached: hasDisplay(),
    stdio: hasDisplay() ? 'ignore' : 'inherit',
    windowsHide: true,
  });
  instance.on('error', (error) =>
    writeLog({ kind: 'error', title: 'Starting another instance', data: toPlainError(error) }),
  );
  instance.unref();
};

const startFile = join(import.meta.dirname, '../start.js');

const ownName = String(process.pid);
const announced = new Map<string, Promise<void>>();
const sockets = createTemporaryFolder('instance');
let socketCount = 0;

const announce = (folder: string): Promise<void> => {
  const known = announced.get(folder) ?? listen(folder);
  announced.set(folder, known);
  return known;
};

const listen = async (folder: string): Promise<void> => {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const path = join(folder, ownName);
  await rm(path, { force: true });
  const address = process.platform === 'win32' ? pipeOf(ownName) : join(sockets.get(), String(++socketCount));
  await new Promise<void>((resolve, reject) => {
    const server = createServer((socket) => socket.destroy());
    server.unref();
    server.on('error', reject);
    server.listen(address, resolve);
  });
  // Pipes of Windows stand in no folder, so a file tells others that there is one. Elsewhere a link leads there: the folder
  // may have a longer path than a socket can, or lie on a disk that knows none.
  await (process.platform === 'win32' ? writeFile(path, '') : symlink(address, path));
};

const isAnswering = async (folder: string, name: string): Promise<boolean> => {
  const address = process.platform === 'win32' ? pipeOf(name) : await readlink(join(folder, name)).catch(() => '');
  return new Promise((resolve) => {
    const socket = connect(address || join(folder, name));
    socket.on('connect', () => {
      socket.destroy();
      resolve(true);
    });
    const removeName = () => rm(join(folder, name), { force: true }).catch(() => {});
    socket.on('error', () => resolve(removeName().then(() => false)));
  });
};

const pipeOf = (name: string): string => `\\\\.\\pipe\\quorvelan-studio-${name}`;
