/*
 * Finds out whether a git program can be used and which version it has. A configured path must
 * exist and have the right file name before it is started, while the system's git is started by
 * its bare name. Both then go through the same reading of the version, and failures on the way
 * become git errors with a code. Only the first check at startup goes on to search other folders
 * and report where git is on the path.
 */
import { access, readdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, delimiter, join } from 'node:path';
import { succeeds } from '../../common/succeeds.ts';
import type { GitClient } from '../../common/git/channels.ts';
import { createGitError } from '../../common/git/errorCodes.ts';
import type { RequestOf } from '../../common/messages/channels.ts';
import { writeGitLog } from './gitLog.ts';
import { runGitProcess } from './gitProcess.ts';
import { runProgram } from '../processes/runProgram.ts';

/**
 * Checks which git is installed and whether it runs. When the application starts, it is also looked for outside of the
 * path.
 */
export const checkGitClient = async (request: RequestOf<'git:checkGitClient'>): Promise<GitClient> => {
  const { useSystemGitClient, gitBinaryPath = '', isInit = false } = request;
  if (!useSystemGitClient) await checkPath(gitBinaryPath);
  const binary = useSystemGitClient ? 'git' : gitBinaryPath;
  // Outside of startup, or with a configured path, the error is passed on unchanged.
  const found = await readVersion(binary).catch((error: unknown) =>
    isInit && useSystemGitClient ? findElsewhere(error) : Promise.reject(error),
  );
  // The text "PATH" stands in when no folder of the path has the file, even if git was found
  // elsewhere.
  return { ...found, ...(isInit && { systemGitBinaryPath: (await findOnPath()) ?? 'PATH' }) };
};

const fileName = process.platform === 'win32' ? 'git.exe' : 'git';

const checkPath = async (path: string): Promise<void> => {
  if (!(await isThere(path))) throw createGitError('gitClientNotFound', `There is no file "${path}".`);
  // Case is ignored in the given path, so "Git.EXE" is accepted on Windows.
  if (basename(path).toLowerCase() === fileName) return;
  throw createGitError('gitClientExecutableWrongName', `The name of the file is not "${fileName}": ${path}`);
};

const readVersion = async (binary: string): Promise<GitClient> => {
  if (process.platform === 'darwin') await checkDeveloperTools(binary);
  const said = await runGitProcess({ args: ['version'], binary }).catch((error: Error) => {
    throw createGitError('gitClientNotExecutable', error.message);
  });
  // Removes all before the first digit: "git version 2.39.2" becomes "2.39.2". Anything after the
  // number stays.
  return { gitVersion: said.toString().replace(/^\D*/, '').trim() };
};

/** On a Mac without the developer tools, "git" only opens a dialog that offers to install them. */
const checkDeveloperTools = async (binary: string): Promise<void> => {
  // A bare "git" is looked up first, to learn which file would be started.
  const path = binary === 'git' ? await findOnPath() : binary;
  if (path !== '/usr/bin/git' || (await succeeds(runProgram('xcode-select', ['-p'])))) return;
  throw createGitError('gitClientNotExecutable', 'Git comes with the developer tools: run "xcode-select --install".');
};

const findElsewhere = async (error: unknown): Promise<GitClient> => {
  const path = await findGitBinaryPath();
  // The first error is kept, since it tells why the usual git didn't run.
  if (!path) throw error;
  const client = await readVersion(path);
  writeGitLog({ message: `Found git executable path: ${path}` });
  return { ...client, gitBinaryCustomFoundPath: path };
};

/**
 * Finds git in its usual folders. On Windows it isn't always on the path, and some desktop clients include their own.
 */
const findGitBinaryPath = async (): Promise<string | undefined> => {
  if (process.platform !== 'win32') return undefined;
  const clientFolder = join(homedir(), String.raw`AppData\Local\GitHubDesktop`);
  // A folder that can't be read counts as having no versions.
  const versions = await readdir(clientFolder).catch(() => []);
  return findFirst([
    String.raw`C:\Program Files\Git\bin\git.exe`,
    ...versions.map((version) => join(clientFolder, version, String.raw`resources\app\git\cmd\git.exe`)),
  ]);
};

const findOnPath = (): Promise<string | undefined> =>
  findFirst((process.env['PATH'] ?? '').split(delimiter).map((folder) => join(folder, fileName)));

/**
 * Checks one path after another, so the order of the list decides which file wins.
 */
const findFirst = async (paths: readonly string[]): Promise<string | undefined> => {
  for (const path of paths) if (await isThere(path)) return path;
  return undefined;
};

/**
 * Without a mode, this only tests that the path exists, not that it can be run.
 */
const isThere = (path: string): Promise<boolean> => succeeds(access(path));
