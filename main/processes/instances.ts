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
 * Whether another instance of the application uses this folder. Each instance that calls this listens at a socket of
 * its own, which the others find by a file in the folder. A killed instance leaves that file behind, but doesn't
 * answer; its process number alone could already belong to another program. If the file can't be written, for example
 * on a full disk, this instance finds the others, but they don't find it.
 */
export const isAnotherInstanceRunning = async (folder: string): Promise<boolean> => {
  await announceInstance(folder);
  const others = (await readdir(folder).catch(() => [])).filter((name) => name !== ownName);
  const answers = await Promise.all(others.map((name) => isAnswering(folder, name)));

  return answers.includes(true);
};

/** Returns the name by which the others can find this instance from now on. */
export const announceInstance = async (folder: string): Promise<string> => {
  await announce(folder).catch((error: unknown) =>
    writeLog({ kind: 'warn', title: 'Announcing this instance', data: toPlainError(error) }),
  );
  return ownName;
};

/** Whether another instance of this name uses the folder. */
export const isInstanceRunning = async (folder: string, name: string): Promise<boolean> => {
  const names: readonly string[] = await readdir(folder).catch(() => []);
  return names.includes(name) && name !== ownName && isAnswering(folder, name);
};

/**
 * Starts another instance of the application, which runs independently of this one. Without a display, both stay
 * connected to the terminal, which shows the new address and can end it.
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
  // On Windows, pipes aren't files, so a file shows that there is one. On other systems a link leads to the socket,
  // since the folder's path may be too long for a socket, or its disk may not support them.
  await (process.platform === 'win32' ? writeFile(path, '') : symlink(address, path));
};

const isAnswering = async (folder: string, name: string): Promise<boolean> => {
  const address = process.platform === 'win32' ? pipeOf(name) : await readlink(join(folder, name)).catch(() => '');
  return new Promise((resolve) => {
    const socket = connect(address || join(folder, name)).resume();
    // Every instance hangs up at once. One that was killed while it waited for a disk can't end before that answers, and
    // its socket still takes calls.
    socket.on('end', () => resolve(true));
    socket.setTimeout(patience, () => {
      socket.destroy();
      resolve(false);
    });
    const removeName = () => rm(join(folder, name), { force: true }).catch(() => {});
    socket.on('error', () => resolve(removeName().then(() => false)));
  });
};

/** In milliseconds. */
const patience = 3000;

const pipeOf = (name: string): string => `\\\\.\\pipe\\quorvelan-studio-${name}`;
