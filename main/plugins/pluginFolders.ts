import { mkdir, readdir, readFile, rename } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, join } from 'node:path';
import { toPlainError } from '../../common/messages/plainError.ts';
import { type PackageFile, readPluginTree } from '../../config/plugins/pluginTree.ts';
import { lockFolder } from '../files/lockFolder.ts';

export const getPluginsFolder = (): string => join(homedir(), '.quorvelan', 'plugins');
/** The folder of the plugins that are included in the application. They are installed like any others. */
export const includedFolder = join(import.meta.dirname, '../../examples');
export const getCustomizationsFolder = (): string => join(homedir(), '.quorvelan', 'custom');

export interface PluginPlace {
  readonly path: string;
  readonly package: PackageFile;
}

/** A folder whose package file can't be used, with the reason. */
export interface DamagedPlace {
  readonly path: string;
  readonly problem: string;
}

/** Finds every folder with a readable package file. Other folders are ignored. */
export const findPlugins = async (folder?: string): Promise<readonly PluginPlace[]> =>
  (await findPluginFolders(folder)).plugins;

/** Finds the plugins, and also the folders with a faulty package file, so that their authors get a message. */
export const findPluginFolders = async (folder = getPluginsFolder()): Promise<PluginFolders> => {
  await mkdir(folder, { recursive: true }).catch(() => {});
  const names = await readdir(folder).catch(listNothing);
  if (names.some((name) => isLost(name, names))) await changePlugins(folder, async () => {});
  return readPackages(folder);
};

/** If the folder can't be made here, nothing is installed. */
const listNothing = (error: NodeJS.ErrnoException): readonly string[] => {
  if (error.code === 'ENOENT') return [];
  throw error;
};

interface PluginFolders {
  readonly plugins: readonly PluginPlace[];
  readonly damaged: readonly DamagedPlace[];
}

const readPackages = async (folder: string): Promise<PluginFolders> => {
  const names = (await readdir(folder).catch(listNothing)).toSorted();
  const found = await Promise.all(
    names.filter((name) => !name.startsWith('.')).map((name) => readPackageFile(join(folder, name))),
  );
  const plugins = found.filter((place) => place !== undefined && 'package' in place);
  return {
    // Of several plugins with the same name, the one whose folder has that name is used: copied plugins usually are in
    // a folder with another name.
    plugins: plugins.toSorted((left, right) => Number(hasOwnName(right)) - Number(hasOwnName(left))),
    damaged: found.filter((place) => place !== undefined && 'problem' in place),
  };
};

const hasOwnName = ({ path, package: { name } }: PluginPlace): boolean =>
  basename(path).toUpperCase() === name.toUpperCase();

const readPackageFile = async (path: string): Promise<PluginPlace | DamagedPlace | undefined> => {
  const text = await readFile(join(path, 'package.json'), 'utf8').catch(() => undefined);
  if (text === undefined) return undefined;
  try {
    const packageFile: Partial<PackageFile> | undefined = readPluginTree([{ path: 'package.json', text }]).package;
    if (typeof packageFile?.name === 'string' && packageFile.name) return { path, package: packageFile as PackageFile };
    return { path, problem: 'The plugin has no "name".\nFile: package.json' };
  } catch (error) {
    return { path, problem: toPlainError(error).message };
  }
};

/**
 * Changes the plugins' folder, which several instances of the application share. Only one changes it at a time, and
 * gets the current list of plugins.
 */
export const changePlugins = async <Result>(
  folder: string,
  change: (plugins: readonly PluginPlace[]) => Promise<Result>,
): Promise<Result> => {
  const unlock = await lockFolder({ folder, name: '.lock', stale: 10_000 });
  try {
    await restoreLost(folder);
    return await change((await readPackages(folder)).plugins);
  } finally {
    await unlock();
  }
};

/** While a plugin is replaced, its old version has a name with this prefix. */
export const oldPrefix = '.old-';

const isLost = (name: string, names: readonly string[]): boolean =>
  name.startsWith(oldPrefix) && !names.includes(name.slice(oldPrefix.length));

/** Restores the old versions of plugins, if the application ended between the two steps of a replacement. */
const restoreLost = async (folder: string): Promise<void> => {
  const names = await readdir(folder);
  for (const name of names.filter((each) => isLost(each, names))) {
    await rename(join(folder, name), join(folder, name.slice(oldPrefix.length)));
  }
};
