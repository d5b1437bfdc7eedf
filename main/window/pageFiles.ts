import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { isRunning } from '../processes/isRunning.ts';

/**
 * A window loads some of its files when they are first needed. People update the application while it is open, so its
 * files stay until no process that shows them is left.
 */

const getUsersFolder = (folder: string): string => join(folder, '.users');

/** Keeps the files of the page, until the returned function is called or this process ends. */
export const keepPageFiles = (folder: string): (() => void) => {
  const mark = join(getUsersFolder(folder), String(process.pid));
  try {
    mkdirSync(getUsersFolder(folder), { recursive: true });
    writeFileSync(mark, '');
  } catch {
    // Somebody else has installed the application, and updates it.
  }
  return () => {
    try {
      rmSync(mark, { force: true });
    } catch {
      // It only counts while this process runs.
    }
  };
};

/** Removes the files of earlier versions. */
export const removeEarlierFiles = (folder: string, present: ReadonlySet<string>): void => {
  const users = listNames(getUsersFolder(folder));
  if (users.some((user) => isRunning(Number(user)))) return;
  rmSync(getUsersFolder(folder), { recursive: true, force: true });
  for (const name of listNames(join(folder, 'assets')))
    if (!present.has(`assets/${name}`)) rmSync(join(folder, 'assets', name), { force: true });
};

const listNames = (folder: string): readonly string[] => {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
};
