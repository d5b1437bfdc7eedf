import { readFile, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';

// Where git keeps what is its own. Each reading of a repository needs it, so the files say it rather than another run of
// git: their form is part of what git promises.

/** Of this work tree alone. A second one of the same repository, or one inside of another, has a file that names it. */
export const findGitFolder = async (folder: string): Promise<string> => {
  const place = join(folder, '.git');
  const [, named] = /^gitdir: (.*)/.exec(await readText(place)) ?? [];
  return named ? resolve(folder, named) : place;
};

/** What all work trees of a repository share. */
export const findSharedFolder = async (gitFolder: string): Promise<string> =>
  resolve(gitFolder, (await readText(join(gitFolder, 'commondir'))).trim());

/** Another one after each change of the repository's own settings. Nothing where the folder isn't the root of one. */
export const findConfigurationVersion = async (folder: string): Promise<string | undefined> => {
  const path = join(await findSharedFolder(await findGitFolder(folder)), 'config');
  const file = await stat(path, { bigint: true }).catch(() => undefined);
  return file && [path, file.ino, file.size, file.mtimeNs, file.ctimeNs].join(' ');
};

const readText = (path: string): Promise<string> => readFile(path, 'utf8').catch(() => '');
