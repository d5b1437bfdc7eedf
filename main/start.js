// Starts the application on any Node.js from 20 on: the window, or a command of the command line.
// Plain JavaScript, since an older Node.js can't load the rest. That one hands over to the Node.js of the project.
import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, realpathSync, statSync } from 'node:fs';
import * as nodeModule from 'node:module';
import { homedir } from 'node:os';
import { dirname, isAbsolute, join } from 'node:path';
import { findOwnNode, isNewEnough } from './ownNode.js';

// Whatever waits for a disk takes a thread, for ever if that is a server which is gone. With the usual four, a few such
// files would keep the application from writing its backups.
process.env.UV_THREADPOOL_SIZE ??= '64';
endWithCaller();
if (isNewEnough) {
  // Without it, everything would be compiled again at each start.
  const cache = makeCacheFolder();
  if (cache) nodeModule.enableCompileCache(cache);
  await import('./start.ts');
} else {
  handOver();
}

/**
 * Compiled code is run as it lies there, so nobody else may be able to put any there: not in the folder, and not by
 * putting another one in its place. The usual one, in the temporary folder, belongs to whoever makes it first.
 */
function makeCacheFolder() {
  const { env, platform } = process;
  const own = { win32: env.LOCALAPPDATA, darwin: join(homedir(), 'Library/Caches') }[platform] ?? env.XDG_CACHE_HOME;
  const folder = join(own || join(homedir(), '.cache'), 'quorvelan-studio', 'compiled');
  if (!isAbsolute(folder)) return undefined;
  try {
    // Windows guards the folders of each person by itself.
    const user = process.geteuid?.();
    if (user !== undefined && !isOutOfReach(folder, user)) return undefined;
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const { uid, mode } = statSync(folder);
    return user === undefined || (uid === user && (mode & 0o022) === 0) ? folder : undefined;
  } catch {
    return undefined;
  }
}

/** Whether nobody but this user and root could rename any part of the path. In a sticky folder, each renames their own. */
function isOutOfReach(place, user) {
  if (!existsSync(place)) return isOutOfReach(dirname(place), user);
  const path = realpathSync(place);
  const { uid, mode } = statSync(path);
  if (![0, user].includes(uid) || (mode & 0o1002) === 0o002) return false;
  return path === dirname(path) || isOutOfReach(dirname(path), user);
}

/**
 * Whoever ends npm, or the Node.js that has handed over, means the command that it runs. But npm only ends the shell
 * between them. The command hears of it once: told again, a window would close without the changes that no backup can
 * keep.
 */
function endWithCaller() {
  // Windows has no signals: it would end the process at once, before that has written a backup.
  const end = () => process.emit('SIGTERM', 'SIGTERM') || process.exit(1);
  if (process.channel) {
    process.once('disconnect', end);
    process.channel.unref();
    return;
  }
  if (process.env.npm_lifecycle_event !== 'cli') return;
  const shell = process.ppid;
  const watch = setInterval(() => {
    if (process.ppid === shell) return;
    clearInterval(watch);
    end();
  }, 200).unref();
}

function handOver() {
  const node = findOwnNode();
  if (!node) {
    console.error('The packages of the application are missing. "npm start" installs them.');
    process.exitCode = 1;
    return;
  }
  // By the channel, the other one knows when this one is gone.
  const child = spawn(node, process.argv.slice(1), { stdio: ['inherit', 'inherit', 'inherit', 'ipc'] });
  // A terminal tells both processes, a job only this one, which then waits for how the other ends. Two signals at once
  // count as one there. On Windows, the terminal always tells both.
  const signals = ['SIGINT', 'SIGTERM', 'SIGHUP'];
  for (const signal of signals) process.on(signal, () => process.platform === 'win32' || child.kill(signal));
  child.on('exit', (status, signal) => {
    for (const name of signals) process.removeAllListeners(name);
    if (signal) process.kill(process.pid, signal);
    else process.exitCode = status ?? 1;
  });
}
