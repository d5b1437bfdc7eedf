import { basename, dirname, join, sep } from 'node:path';
import { printCommand } from '../../common/git/actions.ts';
import { createGitError } from '../../common/git/errorCodes.ts';
import { openSettings, type Settings } from '../settings/settings.ts';
import { runGitProcess } from './gitProcess.ts';
import { findRealPath } from '../../workers/findRealPath.ts';

// The settings in a repository name programs that git runs automatically: filters, hooks, connections to servers, and
// more with each version of git. If the folder comes from an archive or a shared disk, strangers may have written them.
// So git only runs there when the person trusts the folder. Until then, only commands that can't run programs are
// allowed.

let openedSettings: Settings | undefined;
export const setTrustSettings = (settings: Settings): void => void (openedSettings = settings);
const getSettings = (): Settings => (openedSettings ??= openSettings());

const settingsKey = 'trustedRepositories';
const listTrusted = () => (getSettings().getSecret(settingsKey) ?? []) as readonly string[];

/** Returns the environment for a command. Fails if the command could run programs that a stranger has chosen. */
export const guardCommand = async (folder: string, args: readonly string[]): Promise<NodeJS.ProcessEnv> => {
  const command = args.join(' ');
  if (readsSettings.test(command)) return {};
  const untrusted = await findUntrusted(folder);
  if (untrusted === undefined) return {};
  // For a missing object, git would otherwise run a program from the settings to fetch it.
  if (readsObjects.test(command)) return { GIT_ALLOW_PROTOCOL: 'none' };
  throw createGitError('untrustedRepository', explainDistrust(nameOf(untrusted)));
};

const readsSettings = /^(rev-parse --show-|symbolic-ref --quiet HEAD$|remote --verbose$)/;
const readsObjects = /^(rev-parse |cat-file --batch$)/;

const explainDistrust = (name: string): string =>
  `"${name}" was neither cloned nor made by this application, and its settings can make git run programs. ` +
  'If you trust the people who made this folder, open it once as a repository in the window and say so, or run: ' +
  printCommand({ args: ['config', '--global', '--add', 'safe.directory', name.replaceAll(sep, '/')] });

/** Returns the path of the repository's own folder if nobody has trusted it yet. */
export const findUntrusted = async (folder: string): Promise<string | undefined> => {
  if (knownFolders.has(folder)) return undefined;
  const place = await findPlace(folder);
  if (place === undefined) return undefined;
  if (!listTrusted().some((trusted) => isWithin(place, trusted)) && !(await isNamedToGit(place))) return place;
  knownFolders.add(folder);
  return undefined;
};

/** Trusted folders are remembered, since asking git before each command would be slow. */
const knownFolders = new Set<string>();

/**
 * Where the repository's own folder really is: the given folder may only lead there, and its settings may name any
 * other. Undefined where there is no repository, which git then says itself.
 */
const findPlace = async (folder: string): Promise<string | undefined> => {
  try {
    const place = await runGitProcess({ args: ['rev-parse', '--absolute-git-dir'], folder });
    return await findRealPath(place.toString().replace(/\r?\n$/, ''));
  } catch (error) {
    if (/not a git repository|cannot use bare repository/i.test((error as Error).message)) return undefined;
    throw error;
  }
};

/** The folders of other work trees and of submodules are inside that of the repository. */
const isWithin = (place: string, trusted: string): boolean => `${place}${sep}`.startsWith(`${trusted}${sep}`);

/**
 * Whether the folder was named as safe in git's settings, by the person or by whoever set up the machine, such as one
 * that only runs commands. The repository has no say in it.
 */
const isNamedToGit = async (place: string): Promise<boolean> => {
  const args = ['config', '--null', '--type=path', '--get-all', 'safe.directory'];
  const named = await runGitProcess({ args }).then(String, () => '');
  for (const path of named.split('\0').filter(Boolean)) {
    // "*" only means that folders of other users are allowed.
    const parent = /^(.+)[\\/]\*$/.exec(path)?.[1];
    const real = await findRealPath(parent ?? path).catch(() => undefined);
    if (real !== undefined && (isWithin(place, parent ? real : join(real, '.git')) || place === real)) return true;
  }
  return false;
};

export const nameOf = (place: string): string => (basename(place) === '.git' ? dirname(place) : place);

/** The answer is saved for the next runs. */
export const trustRepository = async (folder: string): Promise<void> => {
  const place = await findUntrusted(folder);
  if (place === undefined) return;
  await getSettings().changeSecret(settingsKey, (known) => [...((known ?? []) as readonly string[]), place]);
};
