import { readFile, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';

// The folders of git's own files. They are needed whenever a repository is read, so they are found without running git,
// in files whose format git guarantees.

/** Finds the folder of this work tree. For a second work tree or a submodule, a file contains its path. */
export const findGitFolder = async (folder: string): Promise<string> => {
  const place = join(folder, '.git');
  const [, named] = /^gitdir: (.*)/.exec(await readText(place)) ?? [];
  return named ? resolve(folder, named) : place;
};

/** Finds the folder that all work trees of a repository share. */
export const findSharedFolder = async (gitFolder: string): Promise<string> =>
  resolve(gitFolder, (await readText(join(gitFolder, 'commondir'))).trim());

/**
 * Returns a text that changes with the repository's own settings. Undefined if the folder isn't the root of a
 * repository.
 */
export const findConfigurationVersion = async (folder: string): Promise<string | undefined> =>
  findVersion(join(await findSharedFolder(await findGitFolder(folder)), 'config'));

/** Returns a text that changes with the file. Undefined if there is none. */
export const findVersion = async (path: string): Promise<string | undefined> => {
  const file = await stat(path, { bigint: true }).catch(() => undefined);
  return file && [path, file.ino, file.size, file.mtimeNs, file.ctimeNs].join(' ');
};

const readText = (path: string): Promise<string> => readFile(path, 'utf8').catch(() => '');
